import { capitalize } from '../../base/text'
import type { Reger } from './reger'

/** In the order of their buttons. */
export const FIXED_HALLS =
  'pref bg board belot bridge sandbox domino durak poker chipoker chess draughts king 1000 updown'.split(' ')

/** Halls whose id, taken as a phrase, would name something else: a card, a deal. */
const TITLES = new Map([
  ['pref', '{Prefgame}'],
  ['bg', '{Gammon}'],
  ['board', '{Boardgames}'],
  ['sandbox', '{Othergames}'],
  ['draughts', '{Checkers}'],
  ['king', '{King_game}'],
  ['hearts', '{_Hearts}'],
  ['1000', '{Game1000}'],
])

/** A family of games, with its queues and the tables that one can open in it. */
export class Hall {
  readonly members = new Set<Reger>()

  constructor(readonly id: string) {}

  get title(): string {
    return TITLES.get(this.id) ?? `{${capitalize(this.id)}}`
  }

  get icon(): string {
    return this.id === 'draughts' ? 'checkers' : this.id
  }

  get regers(): Reger[] {
    return [...this.members].filter(reger => reger.id)
  }

  /** What its picker offers outside clubs. */
  get createGameSelect(): Reger[] {
    return [...this.members].filter(({ makesTable, params }) => makesTable && !params.teamOnly)
  }

  get createTeamGameSelect(): Reger[] {
    return [...this.members].filter(reger => !reger.id)
  }

  get createTourSelect(): Reger[] {
    return this.createTeamGameSelect.filter(({ params }) => !params.noTour)
  }
}

export const halls = new Map<string, Hall>()

export function hallOf(id: string): Hall {
  const hall = halls.get(id) ?? new Hall(id)
  halls.set(id, hall)
  return hall
}
