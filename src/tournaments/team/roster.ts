import { phraseWith } from '../../base/text'
import { flagOf, listOf, readText, recordOf } from '../../gate/read'

export type Mode = 'score' | 'seating'

export interface Score {
  text: string
  mark: 'good' | 'bad' | ''
}

/** Players with the smaller problem stand first in the reserve. */
const PROBLEM_ORDER = ['', '$', 'f', 'f$', 'r']

/** Reads "=+12#w". */
function readScore(given: string): Score {
  const [, text = '', mark] = /^=?[!?]?(.*?)(#[wl])?$/s.exec(given) ?? []
  return { text, mark: mark === '#w' ? 'good' : mark === '#l' ? 'bad' : '' }
}

/** One team of a tournament, as its topic tells: who is in it, who sits where, and how the tables score. */
export class Roster {
  name: string | undefined
  isPairs = false
  /** The listed players and what keeps each from playing: "f" no full name, "$" not paid, other marks. */
  readonly problems = new Map<string, string>()
  mayInvite = false
  round = ''
  /** The game of each live table. */
  games: string[] = []
  total: Score | undefined
  scores: Score[] = []
  /** Players by place, "" for a free one; a drop changes them before the service has answered. */
  places: Record<Mode, string[]> = { score: [], seating: [] }
  private readonly told: Record<Mode, string[]> = { score: [], seating: [] }
  private chosen: Mode = 'seating'

  /** Pairs have no planned seating. */
  get mode(): Mode | undefined {
    return this.isPairs && this.chosen === 'seating' ? undefined : this.chosen
  }

  /** What a drop changes: the running round, or the seating of the next one. */
  get plan(): string {
    return `${this.mode} ${this.round}`
  }

  get seats(): readonly string[] {
    return this.mode ? this.places[this.mode] : []
  }

  get emptyPlaces(): number {
    return this.seats.filter(uin => !uin).length
  }

  get reserve(): string[] {
    const rank = (uin: string) => Math.max(0, PROBLEM_ORDER.indexOf(this.problems.get(uin) ?? ''))
    return [...this.problems.keys()].filter(uin => !this.seats.includes(uin)).sort((a, b) => rank(a) - rank(b))
  }

  take(record: string | null, value: unknown): void {
    const text = readText(value)
    if (record === 'full') {
      this.name = readText(recordOf(value).name)
      this.isPairs = flagOf(recordOf(value).pairgame)
    } else if (record === 'tables') {
      const tables = listOf(value).map(recordOf)
      this.games = tables.map(({ game }) => readText(game))
      this.seat(
        'score',
        tables.map(({ id }) => readText(id)),
      )
      this.chosen = tables.length > 0 ? 'score' : 'seating'
    } else if (!text) return
    else if (record === 'players') this.list(text.split(',').filter(Boolean))
    else if (record === 'scorestr') [this.total, ...this.scores] = text.split(',').map(readScore)
    else if (record === 'seating') {
      const [, round = '', places = ''] = /^(?:(\d*):)?(.*)$/s.exec(text) ?? []
      this.round = round
      this.seat('seating', places.split(','))
    }
  }

  toggleMode(): void {
    this.chosen = this.chosen === 'seating' && this.games.length > 0 ? 'score' : 'seating'
  }

  isSeated(uin: string): boolean {
    return this.mode === 'score' && this.seats.includes(uin)
  }

  canDrag(uin: string): boolean {
    return !this.problems.get(uin) && !this.isSeated(uin)
  }

  /** Puts the player on the place and gives who was there; that one takes the player's former place, if any. */
  exchange(place: number, uin: string): string {
    if (!this.mode) return ''
    const seats = this.places[this.mode]
    const former = seats[place] ?? ''
    const from = seats.indexOf(uin)
    if (from >= 0) seats[from] = former
    seats[place] = uin
    return former
  }

  /** Takes back what the service has refused. */
  restore(): void {
    this.places = structuredClone(this.told)
  }

  private seat(mode: Mode, players: string[]): void {
    this.told[mode] = players
    this.places[mode] = [...players]
  }

  private list(entries: readonly string[]): void {
    const flag = entries.find(entry => entry.startsWith('+'))
    if (flag) this.mayInvite = Number(flag[1]) > 0
    const pairs = entries.filter(entry => entry !== flag).map(entry => entry.split(':'))
    const listed = new Map(pairs.map(([uin = '', problem = '']) => [uin, problem]))
    for (const uin of this.problems.keys()) if (!listed.has(uin)) this.problems.delete(uin)
    for (const [uin, problem] of listed) this.problems.set(uin, problem)
  }
}

/** What stands in the way of playing: the user's own problem, else places that are empty. */
export function warningOf(roster: Roster, me: string | undefined): string {
  const own = roster.problems.get(me ?? '')
  if (own) return `{You_are_not_participating}${own === 'f' ? '. {Fixit}' : own === '$' ? '. {Needtopay}' : ''}`
  return roster.emptyPlaces > 0 ? `{Not_enough_players}: ${roster.emptyPlaces}` : ''
}

export function captionOf({ mode, round, emptyPlaces, seats }: Roster): string {
  if (mode !== 'seating') return mode ? '{Livescores}' : ''
  const filled = emptyPlaces > 0 && `{Players}: ${seats.length - emptyPlaces}/${seats.length}`
  return ['{Seating}', round && phraseWith('Roundno', round), filled].filter(Boolean).join('. ')
}

export function reserveCaption({ reserve, problems, mayInvite }: Roster): string {
  if (reserve.length === 0) return mayInvite ? '{Noreserveplayers}' : ''
  const cold = reserve.filter(uin => problems.get(uin)).length
  const hot = reserve.length - cold
  return [hot > 0 && `{Reserve}: ${hot}`, cold > 0 && `{Notready}: ${cold}`].filter(Boolean).join('. ')
}
