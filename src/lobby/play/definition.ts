import { flagOf, listOf, numberOf, recordOf, textOf } from '../../gate/read'

/** What a seat costs. A freemium fee is waived for those who pay for the hall. */
export interface Fee {
  freemium: boolean
  crells: number | undefined
}

/** A quick-match queue as the service describes it, or a game of which the user can open a table. */
export interface Definition {
  /** "cards.PREF.SKAK"; what follows a "?" only tells entries apart. */
  game: string
  /** The same without that suffix, split at the dots. */
  gamedef: readonly string[]
  hallid: string | undefined
  title: string
  icon: string | undefined
  subtitle: string
  timecontrol: string
  descr: string | undefined
  active: boolean | undefined
  sortorder: number | undefined
  /** Its place in the pickers. */
  pickerOrder: number | undefined
  fee: Fee | undefined
  accessloot: boolean
  testers: boolean
  noguests: boolean
  /** A click asks for a seat at once. */
  instant: boolean
  /** The queue makes a table, and stands among the new tables. */
  creategame: boolean
  /** An action that takes the place of the registration. */
  execute: string | undefined
  /** Numbers of the only clubs that offer it. */
  onlyclubs: readonly string[] | undefined
  teamOnly: boolean
  noTour: boolean
  /** As it was given. */
  record: Readonly<Record<string, unknown>>
}

/** Short names of games, for queues that name no hall. */
const ALIASES = new Map<string, { game: string; icon?: string; hallid?: string; phrase?: string }>(
  Object.entries({
    sbg: { game: 'bg.BG.SBG', icon: 'bg', hallid: 'bg', phrase: '_Sbg_' },
    lbg: { game: 'bg.BG.LBG', icon: 'bg', hallid: 'bg', phrase: '_Lbg_' },
    nlbg: { game: 'bg.BG.NLBGG', icon: 'bg', hallid: 'bg', phrase: '_Nlbg' },
    ch100: { game: 'board.DRAUGHTSGAME100.CH100', icon: 'wcheckers', hallid: 'draughts', phrase: 'ch100_' },
    brasil: { game: 'board.DRAUGHTSGAME.BRASIL', icon: 'wcheckers', hallid: 'draughts', phrase: 'brasil_' },
    poolcheckers: { game: 'board.DRAUGHTSGAME.POOLCHECKERS', icon: 'wcheckers', hallid: 'draughts' },
    poddavki: { game: 'board.DRAUGHTSGAME.PODDAVKI', icon: 'wcheckers', hallid: 'draughts' },
    chess: { game: 'board.CHESSGAME.CHESS', icon: 'wknight', hallid: 'chess' },
    bridge: { game: 'cards.BRIDGE.BRIDGE', icon: 'bridge', hallid: 'bridge' },
    pref: { game: 'cards.PREF.PREF', hallid: 'pref' },
    skak: { game: 'cards.PREF.SKAK', icon: 'pref_horse' },
    pref_kz: { game: 'cards.PREF.PREF_KZ' },
    pref_hardpiter: { game: 'cards.PREF.PREF_HARDPITER' },
  }),
)

/** One hall goes by two names. */
export const hallName = (id: string): string => (id.toLowerCase() === 'checkers' ? 'draughts' : id.toLowerCase())

/** Undefined for a record that names no game. */
export function readDefinition(value: unknown): Definition | undefined {
  const given = recordOf(value)
  const alias = given.hallid ? undefined : ALIASES.get(textOf(given.game) ?? '')
  const record: Definition['record'] = { ...given, ...alias }
  const text = (field: string) => textOf(record[field]) || undefined
  const game = text('game')
  if (!game) return undefined
  const gamedef = game.split('?')[0]!.split('.')
  const hall = game.includes('chi') ? 'chipoker' : (text('hallid') ?? text('hallicon') ?? gamedef[1])
  return {
    game,
    gamedef,
    hallid: hall && hallName(hall),
    title: text('_title') ?? text('title') ?? (alias?.phrase ? `{${alias.phrase}}` : ''),
    icon: text('icon'),
    subtitle: text('subtitle') ?? playersIcons(numberOf(record.players) ?? 0),
    timecontrol: text('timecontrol') ?? '',
    descr: text('descr'),
    active: record.active === undefined ? undefined : flagOf(record.active),
    sortorder: numberOf(record.sortorder),
    pickerOrder: numberOf(record.__order),
    fee: readFee(text('bet') ?? text('fbet') ?? text('rent'), numberOf(record.forstart)),
    accessloot: !!record.accessloot,
    testers: flagOf(record.testers),
    noguests: flagOf(record.noguests),
    instant: flagOf(record.instant),
    creategame: flagOf(record.creategame),
    execute: text('execute'),
    onlyclubs: record.onlyclubs ? listOf(record.onlyclubs).map(String) : undefined,
    teamOnly: flagOf(record.__teamonly),
    noTour: flagOf(record.__notour),
    record,
  }
}

/** "50", "?50" or "?". A plain fee of nothing is none: nobody could ever pay it. */
function readFee(text: string | undefined, forstart: number | undefined): Fee | undefined {
  if (!text) return undefined
  const freemium = text.startsWith('?')
  const crells = Number(freemium ? text.slice(1) : text) || forstart
  return freemium || crells ? { freemium, crells } : undefined
}

/** Whether the user has to buy something first. */
export const isFeeDue = ({ freemium, crells = 0 }: Fee, paysForHall: boolean, balance: number): boolean =>
  !(freemium && paysForHall) && !(crells > 0 && balance >= crells)

function playersIcons(count: number): string {
  if (count === 8) return '👤👤👤👤 👤👤👤👤'
  return count >= 2 && count <= 7 ? '👤'.repeat(count) : ''
}

/** Of a queue in which the user waits, until somebody says what it is. */
export const UNNAMED = readDefinition({ game: '?' })!
