import { log } from '../base/log'
import { isVisible } from '../runtime/kit/elements'
import { gameLoaders } from '../runtime/modules/game-modules'
import type { LazyModules, ModuleName } from '../runtime/modules/loader'
import type { Game } from './game'
import { loadOptional } from './optional'
import type { GameInfo } from './records'
import { appendRoute, type Routes, type RouteTable } from './routes'

/** An add-on that is loaded with the first value of its record, and reads the values itself. */
export interface Extension {
  parse(value: unknown, record?: string): void
}

export interface CenterAuction extends Extension {
  checkShow?(): void
  /** After every layout pass of a card table. */
  checkPosition?(): void
  toggleShow?(): void
  hide?(): void
  /** Puts the explanation of a seat's last bid into its bubble. */
  setLastBidExplain?(seat: number, force: boolean): void
  contractClick?(): void
  bidClick?(bid: { plno: number; code: string | undefined }): void
}

export interface BidBox extends Extension {
  hide(): void
  readonly container: HTMLElement
}

/** The extensions of a table that have been built. */
export interface Ext {
  pool?: Extension
  claim?: Extension & { readonly holder?: HTMLElement; readonly isVisible?: boolean; panelClaim?(): void }
  auction_little?: Extension
  auction_center?: CenterAuction
  lastdeal?: Extension & { checkBadgeDup?(): void; setMyResText?(text: string, isGood: boolean): void }
  kitapi?: Extension
}

export interface ExtensionOptions {
  record: string
  /** The load name, where it is not the record's. */
  module?: string
  type?: 'little' | 'center'
  /** Tables whose chain holds this word have none. */
  nogame?: string
}

const EXTENSIONS: Readonly<Record<Exclude<keyof Ext, 'kitapi'>, ExtensionOptions>> = {
  pool: { record: 'pool' },
  claim: { record: 'claim' },
  auction_little: { record: 'auction', type: 'little' },
  auction_center: { record: 'auction', type: 'center', nogame: 'belot4' },
  lastdeal: { record: 'lastdeal', module: 'handrecord', nogame: 'poker' },
}

type Maker = new (game: Game, options?: ExtensionOptions) => Extension

/** Loads what only some games need, when their records first ask for it. */
export class Extensions implements Routes {
  readonly _route: RouteTable = {}
  bidbox: BidBox | undefined
  /** The latest `bidbox` record. */
  lastBidbox: unknown
  /** What an operator is to bid for the seats. */
  private lastOneBidbox: unknown
  private lastKitapi: unknown
  private readonly asked = new Set<string>()
  /** Values wait in a line while their module loads. */
  private readonly lines = new Map<string, { module: Promise<Maker | undefined>; values: unknown[] }>()

  constructor(private readonly game: Game) {}

  start(): void {
    for (const [key, options] of Object.entries(EXTENSIONS)) {
      appendRoute(this._route, options.record, value => this.extend(key as keyof Ext, options, value))
    }
  }

  get isBidboxVisible(): boolean {
    return this.bidbox !== undefined && isVisible(this.bidbox.container)
  }

  private extend(key: keyof Ext, options: ExtensionOptions, value: unknown): void {
    const { game } = this
    const isUnwanted = () =>
      (options.type === 'little' && game.isSolo) ||
      (options.nogame !== undefined && game.info.gameInfo.chainid.toLowerCase().includes(options.nogame))
    if (isUnwanted()) return
    const built = game.ext[key]
    if (built) built.parse(value, options.record)
    else {
      // The record of the game may come after this one, so the chain is looked at again.
      this.whenLoaded(key, options.module ?? options.record, value, (Made, each) => {
        if (!isUnwanted()) (game.ext[key] ??= new Made(game, options)).parse(each, options.record)
      })
    }
  }

  private whenLoaded(key: string, name: string, value: unknown, take: (Made: Maker, value: unknown) => void): void {
    const waiting = this.lines.get(key)
    if (waiting) return void waiting.values.push(value)
    const line = { module: loadMaker(name), values: [value] }
    this.lines.set(key, line)
    void line.module.then(Made => {
      this.lines.delete(key)
      if (Made && !this.game.DONE) for (const each of line.values) take(Made, each)
    })
  }

  route_bidbox(value: unknown): void {
    this.lastBidbox = value
    this.showBidbox()
  }

  route_onebidbox(value: unknown): void {
    this.lastOneBidbox = value
    if (this.game.roles.canOperate) this.showBidbox()
  }

  onrightschanged(): void {
    if (this.bidbox || this.lastOneBidbox) this.showBidbox()
  }

  private showBidbox(): void {
    const { roles, seats } = this.game
    const value = (roles.canOperate && !seats.isRealPlayer && this.lastOneBidbox) || this.lastBidbox
    if (this.bidbox) this.bidbox.parse(value)
    else {
      this.whenLoaded('bidbox', 'bidbox', value, (Made, each) => {
        this.bidbox ??= new Made(this.game) as BidBox
        this.bidbox.parse(each)
      })
    }
  }

  route_kitapi(value: unknown): void {
    this.lastKitapi = value
    this.game.ext.kitapi?.parse(value)
  }

  route_game(info: GameInfo | undefined): void {
    const { game } = this
    if (info?.coinche) {
      this.once('mods/coinche', module => game.contracts.addWriter(module.contractHtml))
    }
    if (info?.prefa) {
      this.once('mods/prefa', ({ contractHtml, Kitapi }) => {
        game.contracts.addWriter(contractHtml)
        game.ext.kitapi = new Kitapi(game)
        if (this.lastKitapi !== undefined) game.ext.kitapi.parse(this.lastKitapi)
      })
    }
    if (game.info.isbridge) {
      this.once('mods/voice', voice => voice.autoInstallIfEnabled(game))
    }
  }

  private once<K extends ModuleName>(name: K, install: (module: LazyModules[K]) => void): void {
    if (this.asked.has(name)) return
    this.asked.add(name)
    void loadOptional(name).then(module => {
      if (!module) this.asked.delete(name)
      else if (!this.game.DONE) install(module)
    })
  }
}

/** After a failure the next value tries again. */
async function loadMaker(name: string): Promise<Maker | undefined> {
  try {
    return ((await gameLoaders.promiseGameExtend(name)) as { default: Maker } | undefined)?.default
  } catch {
    log(`game: going on without ${name}`)
    return undefined
  }
}
