import { Bus } from '../base/bus'
import { type Clock, sleep, systemClock } from '../base/clock'
import { messageOf } from '../base/failure'
import { log, reportFailure } from '../base/log'
import { type End, Scope } from '../base/scope'
import { stored } from '../base/storage'
import { checkAuth } from '../core/me/sign-in'
import { News } from '../core/news'
import { commandLine } from '../gate/protocol/command-line'
import { flagOf, recordOf, textOf } from '../gate/read'
import { session } from '../gate/session'
import type { Change, RecordHandler, Subscription } from '../gate/types'
import { wsGate } from '../gate/ws-gate'
import { leaveSoloPage } from '../runtime/history'
import { show } from '../runtime/kit/elements'
import { beforeChange } from '../runtime/kit/press'
import { closeBigWindows, makeBigWindow, toast } from '../runtime/kit/windows'
import { gameLoaders } from '../runtime/modules/game-modules'
import { front } from '../runtime/shell/front'
import { swiper } from '../runtime/shell/swiper'
import { cssInject } from '../runtime/styles'
import { type Told, whatIsOver, widest } from './evidence'
import type { Game } from './game'
import { HeldRecords } from './held-records'
import type { KindModule } from './kind'
import { NextHands } from './next-hands'
import type { ReplayParams } from './parts/replay'
import { PrivateParts } from './private-parts'
import { Retelling } from './retelling'
import { forGate, type RawRoute, type RouteTable } from './routes'
import type { SoloDriver } from './solo'

declare module '../base/bus' {
  interface BusEvents {
    gameopen: { game: Game }
  }
}

export interface VgameOptions {
  id: string
  /** A game chain, "draughts-100"; its first part tells the kind. */
  game?: string | undefined
  /** The kind, where there is no chain. */
  type?: string | undefined
  solo?: SoloDriver | undefined
  /** It may be watched without signing in. */
  freeKibi?: boolean | undefined
  replay?: boolean | undefined
  /** The parameters of a replay link; such an item is not subscribed. */
  setproto?: string | ReplayParams | undefined
  nosubscription?: boolean | undefined
  /** It shows in a window, not as a page. */
  bigwindow?: boolean | undefined
  autoshow?: boolean | undefined
  onclick?: ((event: MouseEvent) => void) | undefined
  onready?: ((game: Game) => void) | undefined
  clock?: Clock | undefined
}

/** "game" stands for a kind that the table's own record has yet to name. */
const KINDS = ['game', 'bg', 'gammon', 'board', 'chio', 'chipoker', 'cards', 'domino', 'match', 'poker']
export const isValidType = (kind: string): boolean => KINDS.includes(kind)

const SIGN_IN_PATIENCE = 2000
const DENIED_PAUSE = 3000
const MOST_MISSED = 32

const registry = new Map<string, Vgame>()
const bare = (item: string) => item.replace('game_', '')

/** The owner of one game item: it holds the item's topic, builds its table once, and lets both go at the end. */
export class Vgame {
  /** "31" */
  readonly id: string
  /** The gate's topic: "game_31". */
  readonly item: string
  readonly clock: Clock
  /** Resolves with the table; with nothing when the item ends first. */
  readonly whenReady: Promise<Game | undefined>
  game: Game | undefined
  /** The kind whose modules were asked for last. */
  type: string | undefined
  ready = false
  DONE = false
  /** Told while the kind was still loading. The mirror does not keep events, so a kind that needs them looks here. */
  readonly missedEvents: [record: string, value: unknown][] = []
  private sub: Subscription | undefined
  /** The registration that the table came from. */
  private group: string | undefined
  /** Each table that hears the records, and the form in which the gate has it. */
  private readonly routes = new Map<RouteTable, RouteTable>()
  private readonly signatures = new Set<string>()
  private readonly scope = new Scope()
  readonly heldRecords: HeldRecords
  readonly privateParts: PrivateParts
  private readonly nextHands = new NextHands((part, isNew) => {
    for (const record of [...(this.heldRecords.names.get(part) ?? [])]) if (isNew(record)) this.tellAgain(part, record)
  })
  readonly news: News
  private readonly retelling: Retelling
  /** What was told before the line was lost. */
  private before: Told = {}
  /** Records are being taken off the table. */
  private isTakingOff = false
  private settle: (game: Game | undefined) => void = () => {}

  constructor(readonly options: VgameOptions) {
    this.id = bare(options.id)
    this.item = /^(_|tv-)/.test(this.id) ? this.id : `game_${this.id}`
    this.clock = options.clock ?? systemClock
    this.whenReady = new Promise(resolve => (this.settle = resolve))
    this.news = new News(this.item)
    this.heldRecords = new HeldRecords({
      clock: this.clock,
      isTold: () => wsGate.connPhase.phase === 'online' && this.heldRecords.has('game'),
      empty: (part, records) => this.takeOff(part, records),
    })
    this.privateParts = new PrivateParts({
      held: this.heldRecords.names,
      mayHear: (part, record) => this.game?.roles.mayHear(part, record) ?? true,
      isOwn: part => this.game?.roles.isOwn(part) ?? false,
      tell: (part, record, isGone) => this.tellAgain(part, record, isGone),
    })
    this.retelling = new Retelling({
      clock: this.clock,
      progress: () => {
        const isOnline = wsGate.connPhase.phase === 'online'
        if (!isOnline && session.isPlaying(this.id)) return 'unsigned'
        if (!isOnline || !this.heldRecords.has('game')) return 'nothing'
        return this.heldRecords.isPartMissing ? 'public' : 'all'
      },
      resume: hear => this.catchUp(hear),
    })
    const known = registry.get(this.id)
    // biome-ignore lint/correctness/noConstructorReturn: there is one object for each item, whoever asks for it
    if (known) return known
    registry.set(this.id, this)
    this.setGame(options.game || options.type)
    if (this.isFedHere) {
      this.scope.add(this.addRecordKeeper())
      return
    }
    if (!options.solo) {
      leaveSoloPage()
      this.scope.add(wsGate.on('open', () => this.lineIsBack()))
      this.scope.add(() => this.heldRecords.end())
      this.scope.add(() => this.retelling.end())
    }
    void this.subscribe()
  }

  /** Opens the item, or gives the one that is open; nothing for a kind that does not exist. */
  static set(
    id: string,
    kind?: string,
    onready?: (game: Game) => void,
    options: Omit<VgameOptions, 'id'> = {},
  ): Vgame | undefined {
    if (kind && !isValidType(kind)) return void log(`Not a valid type ${kind}`)
    const known = Vgame.find(id)
    if (known) {
      log(`Vgame.set: REUSE ${known.id} (existing type ${known.type}), requested ${kind}`)
      return known
    }
    log(`Vgame.set: CREATE new Vgame ${bare(id)} with type ${kind}`)
    const vgame = new Vgame({ type: kind, ...options, id })
    if (onready) void vgame.whenReady.then(game => game && onready(game))
    return vgame
  }

  static find = (id: string): Vgame | undefined => registry.get(bare(id))
  static findGame = (id: string): Game | undefined => Vgame.find(id)?.game
  static all = (): Vgame[] => [...registry.values()]
  static findWithRobots = (): Vgame | undefined => Vgame.all().find(({ game }) => game?.info.gameInfo.withrobots)

  /** The user looks at something else, which stays in front. */
  static otherPageShown({ game }: Vgame): boolean {
    const shown = swiper().current
    return shown !== undefined && shown !== game?.holder && !shown.classGame?.obsolete
  }

  get solo(): SoloDriver | undefined {
    return this.options.solo
  }

  get isReplay(): boolean {
    return Boolean(this.options.setproto || this.options.replay)
  }

  get isFedHere(): boolean {
    return Boolean(this.options.nosubscription || this.options.setproto)
  }

  // ---- The table and its kind

  setGame(chain: string | undefined): void {
    const [kind = ''] = chain?.split('-') ?? []
    void this.setType(/chess|draughts|ugolki/.test(kind) ? 'board' : kind)
  }

  async setType(given: string): Promise<void> {
    const kind = given === 'chio' ? 'chipoker' : given
    if (!isValidType(kind) || kind === this.type) return
    performance.mark(`table type ${kind}`)
    log(`vgame: loading modules game and ${kind}`)
    this.type = kind
    stored.set('lastGameType', kind)
    try {
      const [table, module] = await Promise.all([loadTable(), kind === 'game' ? undefined : loadKind(kind)])
      if (this.DONE) this.endedWhileLoading()
      else this.build(table, kind, module)
    } catch (failure) {
      // The loader has told the user. Released, the item can be opened again.
      if (messageOf(failure).startsWith('Import failed')) log(`vgame: ${this.item}: ${messageOf(failure)}`)
      else reportFailure(failure, `vgame: ${this.item}`)
      this.release()
    }
  }

  private endedWhileLoading(): void {
    if (this.game) return
    if (!Vgame.otherPageShown(this)) Bus.fire('bobup', { p: '', reason: 'gamenotfound' })
    toast('{Gamenotfound}')
  }

  private build(Table: typeof Game, kind: string, module: KindModule | undefined): void {
    const game = (this.game ??= new Table(this))
    if (module && game.moduleType !== kind) {
      log(`vgame: creating ${kind} for ${this.item} (game#${game.instanceId})`)
      game.moduleType = kind
      // A move may be told as an event alone, and then the stored position is behind it.
      if (this.missedEvents.some(([record]) => record !== 'event')) wsGate.refresh(this.item)
      new module.default(game)
    }
    if (this.ready) return
    this.ready = true
    const { onclick, onready, autoshow } = this.options
    if (onclick) game.scope.listen(game.holder, 'click', onclick)
    this.settle(game)
    if (this.isReplay) void game.replay.prepareReplay()
    onready?.(game)
    if (!autoshow) return
    const go = () => {
      closeBigWindows()
      void this.show()
    }
    // Somebody has pressed for a replay; a game of the user's own comes by itself.
    if (this.isReplay) go()
    else front().begins(game, go)
  }

  /** A table that is ready is in front at once: whoever brings it there by itself looks whether it has come. */
  async show(): Promise<void> {
    const game = this.ready ? this.game : await this.whenReady
    if (!game || this.DONE) return
    Bus.fire('gameopen', { game })
    if (!this.options.bigwindow) return game.floatme()
    if (!game.holder.parentElement) {
      const window = makeBigWindow({ closebutton: true })
      window.classList.add('protobigwindow')
      window.append(game.holder)
      window.onHide = () => {
        game.replay.protocol?.stop()
        leaveSoloPage()
      }
      game.scope.add(() => window.remove())
    }
    await show(game.holder.parentElement!)
  }

  // ---- The topic

  /** Nobody but the page writes the records of such an item. */
  private addRecordKeeper(): End {
    const keep: RecordHandler = (_, __, change) => this.noteRecord(change)
    wsGate.addParser(this.item, keep)
    return () => wsGate.removeParser(this.item, keep)
  }

  private noteRecord(change: Change): void {
    this.heldRecords.heard(change)
    this.privateParts.heard(change)
    this.nextHands.heard(change, this.clock.now())
  }

  private async subscribe(): Promise<void> {
    if (this.item.startsWith('game_g') && !(await this.mayCome())) return
    if (this.DONE) return
    this.sub = wsGate.subscribe(this.item, (value, record, change) => {
      const { type } = change
      this.noteRecord(change)
      if (type === 'send' && record && !this.game?.moduleType) this.noteMissed(record, value)
      if (type === 'done') this.topicEnded(value)
      else this.parser(value, record)
    })
    this.routes2sub()
  }

  /** Such items are not open to everybody. */
  private async mayCome(): Promise<boolean> {
    const isFree = Boolean(this.options.freeKibi || this.game?.around.freeKibi?.())
    if (!isFree) await Promise.race([checkAuth(), sleep(SIGN_IN_PATIENCE, this.clock)])
    if (session.uid ? flagOf((await wsGate.sendCommand(commandLine('askcome', { item: this.item }))).allow) : isFree)
      return true
    log(`Not allowed to open game ${this.id}`)
    this.release()
    if (!session.uid) void checkAuth()
    return false
  }

  /** The table hears the item's records from now on, first those that are there already. */
  addParser(table: RouteTable, comment = ''): End {
    if (!this.DONE && !this.routes.has(table)) {
      this.warnOfTwin(table, comment)
      const heard = this.heardBy(table)
      this.routes.set(table, heard)
      wsGate.addParser(this.item, forGate(heard))
    }
    return () => {
      const heard = this.routes.get(table)
      if (heard) wsGate.removeParser(this.item, forGate(heard))
      this.routes.delete(table)
    }
  }

  /** The table hears its records through the retelling, and of the private ones only the user's. */
  private heardBy(table: RouteTable): RouteTable {
    const hear =
      (row: RawRoute): RawRoute =>
      (raw, name, change) => {
        if (this.sub && !this.news.isNew(name, raw, change)) return
        // Only this record tells a player whom nobody sees which seat is theirs.
        const isForAll = this.isTakingOff || name === 'secretplayer'
        this.retelling.hear(() => {
          if (!isForAll && !this.privateParts.isOpen(change.secret ?? '', name)) return
          const told = this.game ? this.game.moments.hear(change) : change
          if (!told) return
          row(told === change ? raw : told.value, name, told)
        })
      }
    return Object.fromEntries(Object.entries(table).map(([record, rows]) => [record, [rows].flat().map(hear)]))
  }

  private tellAgain(part: string, minor: string, isGone = false): void {
    const value = isGone ? '' : wsGate.get(`${part ? `${this.item}#${part}` : this.item}.${minor}`)
    const change: Change = { type: 'snapshot', minor, value, ...(part && { secret: part }) }
    this.isTakingOff = isGone
    for (const table of [...this.routes.values()]) {
      for (const row of [table[minor] ?? []].flat()) row(value, minor, change)
    }
    this.isTakingOff = false
  }

  /** Two large tables with the same records are most likely one module built twice. */
  private warnOfTwin(table: RouteTable, comment: string): void {
    const minors = Object.keys(table).sort()
    if (minors.length <= 3) return
    const signature = `comment=${comment} minors=[${minors}]`
    if (this.signatures.has(signature)) console.error(new Error(`DUP addParser item=${this.item} ${signature}`))
    this.signatures.add(signature)
  }

  private routes2sub(): void {
    for (const table of this.routes.values())
      wsGate.removeParser(this.item, forGate(table)).addParser(this.item, forGate(table))
  }

  /** Feeds records to the table as if the service had set them. A text has a line for each: "state play". */
  route(input: string | Readonly<Record<string, unknown>> | undefined): void {
    if (input && !this.DONE) wsGate.setLocal(this.item, typeof input === 'string' ? readLines(input) : input)
  }

  /** Until all records have come again, nobody knows which game, deal or turn it is. */
  private lineIsBack(): void {
    if (!this.retelling.isOn) this.before = this.told
    this.heldRecords.awaitAnew()
    this.news.lineIsBack()
    if (!this.game || Object.keys(this.before).length === 0) return
    this.retelling.begin()
    this.game.moments.doubt()
  }

  private catchUp(hear: () => void): void {
    const { game, before, told } = this
    const over = widest(whatIsOver(before, told), game?.kind.whatIsOver?.(told))
    if (over) {
      log(`vgame: ${this.item}: another ${over} since the line was lost`)
      game?.moments.end(over)
    }
    beforeChange()
    hear()
    this.heldRecords.emptyAwaited()
    this.privateParts.openAll()
    game?.moments.trust()
  }

  /** The records that hold something; what is private to this user counts before what all are told. */
  private get told(): Told {
    const parts = [...this.heldRecords.names].map(([part, names]) => {
      const topic = part ? `${this.item}#${part}` : this.item
      return Object.fromEntries([...names].map(name => [name, wsGate.get(`${topic}.${name}`)]))
    })
    return Object.assign({}, ...parts)
  }

  private takeOff(part: string, records: readonly string[]): void {
    // One hand may have run out of cards while the others are still shown.
    if (part === 'kibi' && !this.heldRecords.hasPart(part)) this.game?.kibitz.checkKibiAll(false)
    log(`vgame: ${this.item} no longer has ${part && `#${part} `}${records.join()}`)
    this.isTakingOff = true
    wsGate.setLocal(part ? `${this.item}#${part}` : this.item, Object.fromEntries(records.map(name => [name, ''])))
    this.isTakingOff = false
    // What is the user's by another part, or everybody's, may have stood under the same name.
    if (part) this.privateParts.retell()
  }

  private noteMissed(record: string, value: unknown): void {
    if (this.missedEvents.push([record, value]) > MOST_MISSED) this.missedEvents.shift()
  }

  private parser(value: unknown, record: string | null): void {
    const { group, id, type } = recordOf(value)
    if (record === 'event' && (type ?? value) === 'done') this.release()
    else if (record === 'phase' && id === 'ended') this.listInGroup(false)
    else if (record === 'info' && textOf(group)) {
      this.group = textOf(group)
      this.listInGroup(true)
    }
  }

  private topicEnded(status: unknown): void {
    if (status === 'DENIED' && session.isPlaying(this.id)) {
      log('Game Denied. I play here. Wait 3sec and resubscribe...')
      this.sub?.release()
      this.sub = undefined
      this.heldRecords.awaitAnew()
      this.scope.after(this.clock, DENIED_PAUSE, () => void (this.sub ?? this.subscribe()))
      return
    }
    if (status === 'DENIED') toast('{Accessdenied}')
    // Nobody misses the table of a former round.
    else if (status === 'NOTFOUND' && !(this.game?.phase.isfinished && Vgame.otherPageShown(this)))
      toast('{Gamenotfound}')
    this.release()
  }

  /** The play selector reads which tables of a registration are open. */
  private listInGroup(isListed: boolean): void {
    if (!this.group) return
    const topic = `reger_${this.group}`
    const held = wsGate.get(`${topic}.mygames`)
    const mygames = held instanceof Set ? held : new Set()
    if (isListed) mygames.add(this)
    else if (!mygames.delete(this)) return
    wsGate.setLocal(topic, { mygames })
  }

  /** The end of the item, for good; it can be opened anew afterwards. */
  release(): void {
    if (this.DONE) return
    this.DONE = true
    this.settle(undefined)
    registry.delete(this.id)
    this.scope.end()
    this.listInGroup(false)
    this.sub?.release()
    for (const table of this.routes.values()) wsGate.removeParser(this.item, forGate(table))
    this.routes.clear()
    if (this.isFedHere) wsGate.dropLocal(this.item)
    const staysElsewhere = this.options.bigwindow || Vgame.otherPageShown(this)
    this.game?.done()
    if (staysElsewhere) log(`vgame: release ${this.item} — another page is in front, staying there`)
    else Bus.fire('bobup', { p: '', reason: 'vgame release' })
  }
}

async function loadTable(): Promise<typeof Game> {
  const [module] = await Promise.all([gameLoaders.promiseGameModule('game'), cssInject('game')])
  return (module as typeof import('./game')).default
}

async function loadKind(kind: string): Promise<KindModule | undefined> {
  const module = (await gameLoaders.promiseGameModule(kind)) as KindModule | undefined
  await module?.ready?.()
  return module
}

function readLines(text: string): Record<string, string> {
  const lines = text.split('\n').map(line => /^(\S+)\s*(.*)$/s.exec(line.trim()))
  return Object.fromEntries(lines.flatMap(line => (line ? [[line[1]!, line[2]!]] : [])))
}
