/*
 * Turns a replay link or stored options into the records a live table would get, so that a
 * finished game is shown through the ordinary routes. prepareReplay marks the table as a replay,
 * waits for the gameplay module and only then feeds the parameters through setProto. Frames can
 * also come singly through addFrame, which loads the module itself when it is not there yet.
 */
import { loadModule } from '../../runtime/modules/loader'
import type { Game } from '../game'
import type Gameplay from '../replay/gameplay'
import type { Frame } from '../replay/gameplay'

export type ReplayParams = Readonly<Record<string, string>>

const SIDE_LETTERS = ['', 'n', 'ns', 'sew', 'nesw']

/** The seat strings of a replay link: its `plrs`, or its names "h0" … and "nn", "sn" …. */
export function playersOfLink(params: ReplayParams, seats: number): string {
  if (params.plrs !== undefined) return params.plrs
  const names = Array.from({ length: seats }, (_, seat) => {
    const side = SIDE_LETTERS[seats]?.[seat]
    // An "h" name goes before the side's name. Commas become spaces because the result is itself
    // joined by commas.
    return (params[`h${seat}`] || (side && params[`${side}n`]) || '').replaceAll(',', ' ')
  })
  // Only empty seats at the end are dropped, as a gap must keep later players in place: A, empty,
  // C, empty gives ":A,:,:C".
  const named = names.slice(0, names.findLastIndex(Boolean) + 1)
  return named.map(name => (name.includes(':') ? name : `:${name}`)).join(',')
}

/** Makes the table show a game that is over. */
export class Replay {
  viewProtocol = false
  protocol: Gameplay | undefined

  constructor(private readonly game: Game) {}

  private async load(): Promise<Gameplay | undefined> {
    const module = await loadModule('mods/gameplay')
    if (!module || this.game.DONE) return undefined
    // Calls that waited for the module together end up with one shared Gameplay, since the first
    // to get here stores it.
    return (this.protocol ??= new module.default(this.game))
  }

  async addFrame(frame: Frame): Promise<void> {
    ;(this.protocol ?? (await this.load()))?.addFrame(frame)
  }

  async prepareReplay(): Promise<void> {
    this.viewProtocol = true
    await this.load()
    await this.setProto(this.game.vgame.options.setproto)
  }

  async setProto(given: string | ReplayParams | undefined): Promise<void> {
    if (!given) return
    const { vgame, seats, kind } = this.game
    const params = typeof given === 'string' ? Object.fromEntries(new URLSearchParams(given)) : given
    const { bets, cash, btn, bb, p } = params
    const poker = { bets, cash, dealerbutton: btn, blinds: bb && { big: bb } }
    vgame.route({
      players: playersOfLink(params, seats.maxPlayers),
      game: { chainid: params.game ?? vgame.options.game, viewproto: true, title: params.title ?? '' },
      matchscore: params.scoreBar ?? '',
      ...Object.fromEntries(Object.entries(poker).filter(([, value]) => value)),
    })
    if (!p || !kind.parseProto) return
    await kind.parseProto(p, params)
    this.protocol?.goLast()
  }
}
