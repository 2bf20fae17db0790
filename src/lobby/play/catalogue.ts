/*
 * Builds the list of games for which a user can open a table. `entry` makes one record,
 * `bridgeTable` makes one with the marks common to bridge tables, and a function per family lists
 * its rows. A row that an edition lacks becomes `false`, and `catalogue` joins the families and
 * drops those, keeping the order. The `env` flags are read on every call, whereas the exported
 * entries are built once as the module loads. `readDefinition` later turns such a record into the
 * form that halls and pickers filter by.
 */
import { deployment } from '../../base/deployment'
import { env } from '../../base/env'
import type { TableForm } from './schemas'
import * as forms from './schemas'

/** A game of which the user can open a table; `readDefinition` tells what the marks mean. */
export interface EntryRecord {
  /** Its last dotted part is what the service is asked for. */
  game: string
  title: string
  /**
   * Given here for every entry, so `readDefinition` skips its short names and takes `game` as it
   * stands.
   */
  hallid: string
  icon?: string | undefined
  custom?: TableForm | undefined
  /** Goes into the command as it stands. */
  params?: string
  execute?: string
  /**
   * Without a subtitle `readDefinition` draws 2 to 8 players as figures: 4 gives four of them, 9
   * gives an empty text.
   */
  players?: number
  /**
   * Compared with the club's `numericid` as text. Left out, it limits nothing; an empty list
   * matches no club, so the entry is offered nowhere.
   */
  onlyclubs?: readonly string[]
  __notour?: boolean
  /**
   * Takes the entry out of the table picker outside clubs. The tournament picker looks at
   * `__notour` alone.
   */
  __teamonly?: boolean
  /** Nobody is kept out by rating or experience. */
  __noaccess?: boolean
  __order?: number
  /** Command keys, and where their values lie in the session's `recent`. */
  __recent?: Readonly<Record<string, string>>
}

type Row = EntryRecord | false

/**
 * `more` is spread last and therefore wins over the named arguments too, which the teaching table
 * of `bridge` needs.
 */
const entry = (
  hallid: string,
  game: string,
  title: string,
  icon?: string,
  custom?: TableForm,
  more?: Partial<EntryRecord>,
): EntryRecord => ({ game, title, hallid, icon, custom, ...more })

const bridgeTable = (title: string, more: Partial<EntryRecord>): EntryRecord => ({
  ...entry('bridge', 'BRIDGE', title),
  __notour: true,
  __noaccess: true,
  ...more,
})

/** The table that a recent company continues at. */
export const COMPANY_ENTRY = bridgeTable('{Bridge}', {
  players: 4,
  __recent: { dealset: 'server.bridge.dealset_next' },
})
/**
 * Neither this entry nor the two below is a row of `catalogue()`. They are built while the module
 * loads, so `entry` and `bridgeTable` have to be declared above them.
 */
export const ROBOTS_ENTRY = bridgeTable('{Withrobots}', { params: 'robogame=1' })
export const TEACHING_ENTRY = bridgeTable('{Studytable}', { params: 'goal=teaching' })
export const MATCH_ENTRY = entry('bridge', 'bridge.bridge', '{Bridge}, {match}', 'swords', forms.bridgeMatch)

/** The games of this edition, in the order of their pickers. */
export function catalogue(): EntryRecord[] {
  // `domino`, `pineapple`, `boards` and `others` are constants declared further down, so this
  // function can run only after the whole module has loaded.
  const rows = [...domino(), ...bridge(), ...pineapple(), ...preferans(), ...cardGames(), ...boards(), ...gammon()]
  return [...rows, ...belote(), ...others()].filter(row => row !== false)
}

const domino = (): Row[] => [
  entry('domino', 'DOMINO-CLASSIC', '{Domino}', 'domino', forms.domino),
  entry('domino', 'DOMINO-5', '{Muggins}', 'domino', forms.muggins()),
  entry('domino', 'DOMINO-CLASSIC_pair', '{Domino} 2x2', 'domino', forms.inPairs(forms.domino)),
  entry('domino', 'DOMINO-5_pair', '{Muggins} 2x2', 'domino', forms.inPairs(forms.muggins())),
]

function bridge(): Row[] {
  const { LOCALTEST, OZVENA, ZENTOLA, KOBRINA, DEBUG } = env
  // The two marks leave these rows to the table pickers of clubs. The action "createvugraphmatch"
  // becomes `toureditnew.createvugraphmatch`.
  const vugraph = (title: string, action: string, __order: number): EntryRecord => ({
    ...entry('bridge', 'bridge', `{Vugraph}: ${title}`, deployment.vugraphIcon),
    ...{ execute: `toureditnew.${action}`, __notour: true, __teamonly: true, __order },
  })
  // Its `game` and `icon` replace the "BRIDGE" and the missing icon that `bridgeTable` would give.
  const teaching = { game: 'cards.BRIDGE.BRIDGE', icon: 'professor', params: 'mp=1 goal=teaching', __order: 10 }
  const rubber = { params: 'rubber=yes', __notour: true, __order: 1 }
  // With all five flags off, three rows remain: both vugraphs and the rubber table. With OZVENA
  // alone on, the rubber table gives way to `COMPANY_ENTRY`.
  return [
    !LOCALTEST && vugraph('{Match}', 'createvugraphmatch', 100),
    !LOCALTEST && vugraph('{Any}', 'createvugraphbridge', 101),
    !OZVENA && entry('bridge', 'cards.bridge', '{Rubber}', 'rubberduck', undefined, rubber),
    DEBUG && !OZVENA && !ZENTOLA && bridgeTable('{Teaching}', teaching),
    KOBRINA && bridgeTable('{Bridge}', { params: 'tourgroup=brimps' }),
    OZVENA && COMPANY_ENTRY,
  ]
}

/**
 * The keys keep their written order because none is a whole number; a key such as "7" would move
 * to the front.
 */
const pineapple = (): Row[] =>
  Object.entries({ PINE: '{Pine}', PINE7: '2-7', '4PINE': '{Big}' }).map(([game, title]) =>
    entry('chipoker', `chio.CHIO.CHIPOKER-${game}`, title, 'pineapple', forms.chinesePoker),
  )

function preferans(): Row[] {
  const { ZENTOLA } = env
  const pref = (game: string, title: string, icon: string, form: TableForm) =>
    entry('pref', `cards.PREFGAME.${game}`, title, icon, form)
  // Five rows with ZENTOLA, otherwise three. The first and the bandit row exist in both cases, but
  // with another form or another game name.
  return [
    pref('PREF', '{Prefgame}', 'pref', ZENTOLA ? forms.preferans() : forms.shortPreferans),
    pref('SKAK', '{Skak_}', 'pref_horse', forms.skak),
    ZENTOLA && pref('PREF-KZ', '{Pref_kz}', 'pref', forms.kazakhPreferans),
    pref(ZENTOLA ? 'PREF-BANDIT' : 'BANDIT', '{Bandit}', 'pref_pistol', forms.bandit()),
    ZENTOLA && pref('PREF-HUSSAR', '{_Hussar}', 'prefpool2', forms.hussar),
  ]
}

function cardGames(): Row[] {
  if (env.ZENTOLA) return []
  // Some editions gather these games in the hall "sandbox"; durak keeps its own hall everywhere.
  const own = (hall: string) => (env.L_LEGACY || env.VIZIDOVOVADI ? 'sandbox' : hall)
  const durak = (game: string, title: string, form?: TableForm, params = '') =>
    entry('durak', game, title, 'jesterhat', form, { params })
  const thousand = { params: 'glen=1001 golden=no remiz=minus flank=0' }
  // The first row has either a form or the fixed "mp=2", depending on LOCALTEST.
  return [
    env.LOCALTEST ? durak('DURAK', '{Podkid}', forms.durak) : durak('DURAK', '{Podkid}', undefined, 'mp=2'),
    durak('DURAKP', '{Perevodnoy}', forms.durak),
    durak('DURAK4', '{Podkid} 👥', forms.timeOnly, 'mp=4'),
    durak('DURAK4_P', '{Perevodnoy} 👥', forms.timeOnly, 'mp=4'),
    entry(own('1000'), 'cards.G1000.G1000', '{Game1000}', 'barrel', undefined, thousand),
    entry(own('king'), 'KING', '{King_game}', 'king', forms.king),
    entry(own('king'), 'KING-ZAKAZ', '{_Kingz}', 'king', forms.kingByOrder),
    entry(own('hearts'), 'HEARTS', '{_Hearts}', 'twohearts', forms.hearts),
    entry(own('updown'), 'cards.updown.updown', '{Updown}', 'simpleladder', forms.upAndDown),
  ]
}

const boards = (): Row[] => [
  entry('draughts', 'board.DRAUGHTSGAME.DRAUGHTS-RUSSIAN', '{Draughts}', 'wcheckers', forms.draughts8),
  entry('draughts', 'board.DRAUGHTSGAME.BRASIL', '{Brasil}', 'wcheckers', forms.draughts8),
  entry('draughts', 'board.DRAUGHTSGAME.CH100', '{Checkers} 100', 'wcheckers', forms.draughts10),
  entry('draughts', 'board.DRAUGHTSGAME.PODDAVKI', '{Poddavki_}', 'wcheckers', forms.draughts8),
  entry('chess', 'board.CHESSGAME.CHESS', '{Chess}', 'wknight', forms.chess),
  entry('chess', 'board.CHESSGAME.CHESSGIVE', '{Giveaway}', 'wknight', forms.chess),
  entry('draughts', 'board.XO.RENFREE', '{Fiveinarow}', 'board'),
  entry('draughts', 'board.XO.UGOLKI', '{Ugolki}', 'board', forms.ugolki),
  entry('draughts', 'board.XO.OTHELLO', '{Othello}', 'board'),
]

function gammon(): Row[] {
  if (env.OZVENA) return []
  // Without a configured club the list must be empty rather than undefined, or the entry would be
  // offered to everybody.
  const forOneClub = { __notour: true, onlyclubs: deployment.drawGammonClub ? [deployment.drawGammonClub] : [] }
  // "bg-long?draw" is cut at the "?" into the same `gamedef` as "bg-long"; the suffix keeps the
  // two entries distinct.
  return [
    entry('bg', 'bg-short', '{_Sbg_}', 'bg', forms.shortGammon),
    entry('bg', 'bg-long', '{_Lbg_}', 'bg', forms.longGammon),
    entry('bg', 'bg-short_hyper', '{Hyper}', undefined, forms.hypergammon),
    entry('bg', 'bg-short_nack', '{_Ng_}', undefined, forms.shortGammon),
    entry('bg', 'bg-long_crazy', '{_Crazybg_}', undefined, forms.longGammon),
    entry('bg', 'bg-long_nard', '{Nardegammon}', undefined, forms.nardegammon),
    !env.ZENTOLA && entry('bg', 'bg-long?draw', '{_Lbg_}, {withadraw}', 'bg', forms.longGammonWithDraw, forOneClub),
  ]
}

function belote(): Row[] {
  if (env.OZVENA) return []
  return [
    entry('belot', 'belot-2', '{Belot}', undefined, forms.belot),
    env.ZENTOLA && entry('belot', 'belot-4', '{Belot} 2x2'),
    entry('belot', 'deb-2', '{Deberc}', undefined, forms.deberc),
    entry('belot', 'deb-301', '{Deberc}-301', undefined, forms.plainDeberc),
    entry('belot', 'deb-udar', '{Deberc_udar}', undefined, forms.plainDeberc),
  ]
}

const others = (): Row[] => [
  (env.ZENTOLA || env.LOCALTEST) &&
    entry('poker', 'poker', '{Cashgame}', 'poker', forms.cashGame, { __teamonly: !env.LOCALTEST }),
  env.LOCALTEST && entry('sandbox', 'cards.burkozel.burkozel', '{Burkozel}', 'goat'),
]
