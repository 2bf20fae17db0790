/*
 * Holds, as plain data, which settings each game's tournaments have and which values they offer,
 * with a few helpers that build recurring lists. `gamePath` turns short codes into a path, and
 * `tourParams` is keyed by such paths: "skak" becomes "pref-skak", whose entry is `pref_skak`. An
 * entry may name another as its base and then add to its main fields or replace them. Settings
 * common to the games stand in `SHARED` under their full names, and `buyinField` makes the one
 * description that depends on a club's currency. The lists are shared between entries, so a change
 * to one reaches every game that uses it.
 */
import { phraseWith } from '../../base/text'
/** A value, or [value, caption]. "?" before a value closes it to demo tournaments, "!" all values behind it. */
export type Option = string | number | readonly [value: string | number, caption: string]

/**
 * One setting, described without markup. The condition in `__disableif` names its field in full:
 * "common.movement=playoff" on `options.latereg` fades late registration while the playoff system
 * is selected. `FormSheets` passes it on as a data attribute of the field's line.
 */
export interface Description {
  /**
   * Applies where the draft holds no value. It may differ in type from the option it means, such
   * as '3' for 3, because the form compares the two as text.
   */
  default?: string | number | boolean
  options?: readonly Option[]
  /** A selection unless given. */
  type?: 'input' | 'number' | 'hidden' | 'checkbox' | 'smarttimer' | 'bridgedistribution'
  /**
   * Limits for a field that takes a number, both inclusive in the sense of the input's own `min`
   * and `max`; `boards`, for instance, runs from 2 to 1000.
   */
  min?: number
  max?: number
  __title?: string
  /** "<group>.<field>", where the field belongs to another group. */
  __name?: string
  /** "<group>.<field>=<value>": the field is faded while that holds. */
  __disableif?: string
  /** A flag of the service's reply without which the field is not offered. */
  ifonlyset?: string
  /** Whatever the service's lists say. */
  editable?: true
  /** Only the declarative editor offers it. */
  isDeclarative?: true
  /** The declarative editor sets clocks freely; this one starts so there. */
  clock?: string
  /** The declarative editor has it among the conventions. */
  isConvention?: true
}

/**
 * A bare list is enough where only the options matter, and a boolean where even those are not
 * needed, as for `showtilescount`. The full description is for a setting that also needs a
 * default, a type, limits or a condition.
 */
export type Descriptor = readonly Option[] | boolean | Description
/** A key that begins with "_" belongs to the conventions, and stands among the main fields all the same. */
export type Fields = Readonly<Record<string, Descriptor>>

/**
 * `fields` and `common` both hold main fields, and the choice between them decides what becomes of
 * the base's. `draughts_russian` uses `fields` to add its openings to what `draughts` has; an
 * entry that must not take over the base's main fields needs `common`.
 */
export interface GameEntry {
  /** The entry whose members lie under this one. */
  base?: string
  /**
   * Written either as a bare phrase key, such as "Backgammon", or as text with keys in braces,
   * such as "{Domino} 2x2".
   */
  phrase?: string
  /** Main fields that join those of the base. */
  fields?: Fields
  /** Main fields that stand in place of the base's. */
  common?: Fields
  /**
   * Not the only source of conventions: a main field can join them through a leading "_" in its
   * key, or through `isConvention` in the declarative editor.
   */
  conventions?: Fields
  /** In the declarative editor the fields begin with these. */
  first?: readonly string[]
  /** In the declarative editor the conventions stand among the main fields. */
  hasInlineConventions?: true
}

/**
 * Counts from 1 and includes the last number: 4 gives 1, 2, 3, 4, and 0 gives an empty list.
 */
const upTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)
/**
 * For a value the game fixes but the form must still carry. `FormSheets` renders it as a hidden
 * input without caption or line.
 */
const hidden = (value: string): Description => ({ type: 'hidden', default: value })
/**
 * The mark goes before the value and not into the caption: a length of 5 with "?" gives the value
 * "?5", while the phrase is still made from 5.
 */
const matchTo = (length: number, mark = ''): Option => [`${mark}${length}`, phraseWith('Topoints', length)]

/**
 * Each "?" closes just its own value, so demo tournaments keep auto, 1 and 5, and 7 to 10 are
 * closed to them.
 */
const FEW_ROUNDS: Option[] = ['auto', 1, 5, '?7', '?8', '?9', '?10']
/**
 * The "!" on the first value leaves auto open and closes 1 to 6 to demo tournaments. Anything
 * inserted after auto is closed along with them.
 */
const SIX_ROUNDS: Option[] = ['!auto', ...upTo(6)]
/**
 * Same rule as above, so demo tournaments have auto alone. The numbers run from 1 to 12 and then
 * go on with 14 and 15; 13 is not offered.
 */
const MANY_ROUNDS: Option[] = ['!auto', ...upTo(12), 14, 15]
/**
 * The empty first value lets a convention stay undecided, which is distinct from an explicit no.
 */
const YES_NO: Option[] = [['', ''], 'yes', 'no']
/**
 * Shared by three entries, each of which sets it as `common`. In the values "2+f" and "3+f" the
 * final follows the given number of rounds, as the captions show.
 */
const PREF_VARIANT: Fields = { rounds: { options: [['2+f', '2 + {final}'], 3, ['3+f', '3 + {final}']], default: '3' } }
const FIRST_MOVE: Option = ['firstmove', '{Firstmove} (7)']
/**
 * Wraps any number of options into a single field named `debut`, ready to serve as an entry's
 * `fields`. The flag moves it among the conventions in the declarative editor, while the key
 * without "_" leaves it a main field elsewhere.
 */
const openings = (...options: Option[]): Fields => ({ debut: { options, isConvention: true } })
/**
 * Used by both `draughts_checkers` and `draughts_pool`. Here "no" carries no "!", unlike the
 * Russian list, so these openings are not closed to demo tournaments.
 */
const CHECKERS_OPENINGS = openings('no', ['idf', 'IDF (745)'], ['idf_w', 'IDF W (149)'], FIRST_MOVE)
/** Sub-sheets that only the declarative editor has. */
const FREE_CLOCK: Description = { type: 'smarttimer', isDeclarative: true }
const DEAL_SOURCE: Description = { type: 'bridgedistribution', isDeclarative: true }

/**
 * Three at a table is open to all, and the "!" closes four to demo tournaments. The preference
 * entry and `durak_perevod` share the list, the latter for the declarative editor only.
 */
const PLAYERS_AT_TABLE: Option[] = [
  ['!3', '3👤/{table}'],
  [4, '4👤/{table}'],
]

/**
 * Used directly by four entries, and reached through `base` by the other draughts and the chess
 * entries, so a change here spreads widely. The chess ones bring their own `time`. For the system,
 * each "?" closes one value and leaves demo tournaments auto; for `tgames`, the single "!" on 1
 * closes everything after it.
 */
const draughtsParams: Fields = {
  time: {
    options: [
      ...'1+0 1+1 2+0 2+1 2+2 3+0 3+1 3+2 4+2 5+0 5+3 5+5 6+0 7+0 7+5 8+5 10+0 10+2 20+10'.split(' '),
      ['0+2', '⚡0+2'],
    ],
    default: '2+2',
  },
  tgames: ['!1', 2, 'M2', 4, 'M4'],
  movement: ['auto', '?swiss', '?roundrobin16', ['?playoff', '{Playoff}']],
  rounds: MANY_ROUNDS,
}

/** The settings of each game's tournaments, for both editors, by game path with its first "-" written "_". */
export const tourParams: Readonly<Record<string, GameEntry>> = {
  bridge: {
    fields: {
      scoring: [['MP', '%'], 'IMP'],
      movement: [
        ['swiss', '{Swiss}'],
        ['swiss2i', '{Swiss}+2D'],
        ['mitchell2w', '{Mitchell} 2w'],
      ],
      source: DEAL_SOURCE,
      boards: { min: 2, max: 1000, default: 18 },
      boardsperround: ['auto', 1, 2, 3, 4],
      boardtime: { min: 4, max: 20, default: '7' },
      timermode: [
        ['round', '{Tround}'],
        ['pair', '{Forpair}'],
      ],
      fsbrmb: { type: 'checkbox', ifonlyset: 'fsbr' },
    },
  },

  bg: {
    phrase: 'Backgammon',
    first: ['mtype', 'timecontrol', 'movement', 'rounds'],
    fields: {
      movement: [['!playoff', '{Playoff}'], 'auto', 'swiss', 'roundrobin16'],
      mtype: [[1, '1 {game}'], matchTo(3), matchTo(5, '?'), matchTo(7, '?'), matchTo(9, '?')],
      _timecontrol: hidden('match'),
      time: { options: ['4+1', '4+2', '4+3', ['5+1', '5{min} + 1{sec}'], '5+2', '5+3'], default: '5+1' },
      rounds: FEW_ROUNDS,
    },
  },
  bg_short: { base: 'bg', phrase: 'Backgammon' },
  bg_long: { base: 'bg', phrase: '_Lbg' },
  bg_long_nard: { base: 'bg', phrase: 'Nardegammon' },
  bg_short_nack: { base: 'bg', phrase: 'Nackgammon' },
  bg_short_hyper: { base: 'bg', phrase: '_Hyperbg' },
  bg_long_crazy: { base: 'bg', phrase: '_Crazybg' },

  domino: {
    phrase: 'Domino',
    fields: { goal: ['101', ['8d', '8 {deal_num:8}']], time: FREE_CLOCK, rounds: FEW_ROUNDS },
  },
  'domino-classic_pair': { base: 'domino', phrase: '{Domino} 2x2' },
  'domino-5': { base: 'domino', phrase: 'Muggins' },
  'domino-5_pair': { base: 'domino', phrase: '{Muggins} 2x2' },

  pref: {
    phrase: 'pref',
    common: {
      preftype: [
        ['piter', '{Piter}'],
        ['sochi', '{Sochi}'],
        ['rostov', '{Rostov}'],
        ['vmk', '{VMK}'],
      ],
      rounds: ['!3', 4, 5, ['3+f', '3 + {final}'], ['4+f', '4 + {final}'], ['knockout', '🥊{knockout}']],
      boardsperround: ['!24', 36, 48],
      prefplayers: PLAYERS_AT_TABLE,
      dealtimeall: hidden('100s'),
    },
    conventions: { remiz3: YES_NO, prefkaski: YES_NO, whist10: YES_NO, longwhist: YES_NO },
  },
  pref_skak: { phrase: 'races', common: PREF_VARIANT, conventions: {} },
  pref_kz: { common: PREF_VARIANT },
  pref_hardpiter: { common: PREF_VARIANT },

  updown: {
    phrase: 'Updown',
    fields: {
      time: hidden('6m'),
      _minus: [
        ['tricks', '{Tricks}'],
        ['contract', '{Contract}'],
      ],
      _deck: [32, 52],
      rounds: SIX_ROUNDS,
    },
  },
  king: { phrase: '_king', fields: { rounds: SIX_ROUNDS } },
  g1000: { phrase: 'game1000', fields: { rounds: SIX_ROUNDS } },

  durak: {
    phrase: 'durakgame',
    fields: {
      mtype: [[1, '1 {game}'], ['?G2', '2 {games_}'], ...[2, 3, 4, 5].map(length => matchTo(length, '?'))],
      _timecontrol: hidden('game'),
      time: { options: ['1+0', '1+1', '2+0', '2+1', '2+2', '3+0', '3+1', 5], default: '2+1', clock: '2+1' },
      rounds: MANY_ROUNDS,
    },
    conventions: { showtilescount: true },
    hasInlineConventions: true,
  },
  durak_perevod: { fields: { prefplayers: { options: PLAYERS_AT_TABLE, isDeclarative: true } } },

  draughts: { fields: draughtsParams, conventions: { startpos: { type: 'input' } } },
  renfree: { fields: draughtsParams },
  ugolki: { fields: draughtsParams },
  othello: { fields: draughtsParams },
  draughts_russian: {
    base: 'draughts',
    fields: openings(
      '!no',
      ['qv', 'QV (772)'],
      ['idf', 'IDF (745)'],
      ['idf_w', 'IDF W (150)'],
      FIRST_MOVE,
      ['EQUAL', '{Equal} (43)'],
      ['equal_new', '{Equal}+ (101)'],
      ['FMJD', 'FMJD (736)'],
      ['FMJD_A', 'FMJD-A (496)'],
      ['FMJD_B', 'FMJD-B (94)'],
      ['FMJD_C', 'FMJD-C (144)'],
    ),
  },
  draughts_checkers: { base: 'draughts', fields: CHECKERS_OPENINGS },
  draughts_pool: { base: 'draughts', fields: CHECKERS_OPENINGS },
  draughts_brasil: { base: 'draughts', fields: openings('no', ['idf-brasil', 'IDF (736)'], FIRST_MOVE) },

  chess: {
    base: 'draughts',
    fields: { time: { options: [['10', '10{min}'], '7+5', '7+2', '5+5', '5+3'], default: '10' } },
  },
  chess_blitz: {
    base: 'draughts',
    fields: { time: { options: [['!5', '5{min}'], '4+1', '3+3', '3+0', '2+2'], default: '5' } },
  },
  chess_bullet: { base: 'draughts', fields: { time: { options: [['2', '2{min}'], '1+1', '1+0'], default: '2' } } },

  poker: {
    common: {
      bounty: { options: ['no', ['progressive', '{Progressive}']], default: 'progressive' },
      game: [
        ['POKER-TEXAS', '{Texas}'],
        ['POKER-OMAHA', '{Omaha}-4'],
        ['POKER-OMAHA5', '{Omaha}-5'],
        ['POKER-OMAHA_LOW', '{Omaha}-4 Hi/Lo'],
        ['POKER-HOLDEM6', '6+ {short}'],
        ['POKER-DEALERCHOICE', '{Dealerchoice}'],
      ],
      _limit: {
        options: [
          ['FL', 'L - limit'],
          ['HPL', 'HPL - Half-pot Limit'],
          ['PL', 'PL - Pot Limit'],
          ['NL', 'NL - No Limit'],
        ],
        default: 'NL',
      },
      _secondflop: { type: 'checkbox', __title: '{Twoflops}' },
      maxplayers: {
        __title: '{Players}',
        options: [
          ['2', '1x1'],
          ['6', '👤6'],
          ['8', '👤8'],
          ['10', '👤10'],
        ],
        default: '6',
      },
      speed: [
        ['normal', '{Standard}'],
        ['turbo', '{Turbo}'],
        ['hyper', '{Hyper}'],
      ],
    },
  },

  deb: { phrase: '{Deberc}', fields: { _timecontrol: hidden('match') } },
  chipoker: { phrase: '{Chipoker}' },
  belot: { phrase: '{Belot}' },
  hearts: { phrase: '{_Hearts}', fields: { rounds: SIX_ROUNDS } },
  burkozel: { phrase: '{Burkozel}', fields: { rounds: SIX_ROUNDS } },
}

/** Rooms and pickers name some games by a code that does not tell the family. */
const PATHS = new Map([
  ['skak', 'pref-skak'],
  ['bandit', 'pref-bandit'],
  ['belote', 'belot'],
  ['checkers', 'draughts'],
  ['brasil', 'draughts-brasil'],
  ['ch100', 'draughts-100'],
  ['poddavki', 'draughts-giveaway'],
  ['chessgive', 'chess-giveaway'],
  ['durakp', 'durak-perevod'],
  ['durak4', 'durak-pairs'],
  ['durak4_p', 'durak-perevod_pairs'],
])

/** The path under which a game's settings stand: "pref-skak" for "skak". */
export const gamePath = (game: string): string => PATHS.get(game) ?? game

/**
 * Captions by bare field name, without the group. `registration.noselfreg` is the one entry in
 * `SHARED` without a `__title`, and its caption stands here under `noselfreg`.
 */
export const fieldNames: Readonly<Record<string, string>> = {
  mtype: '{Match}',
  tgames: '{Gamesinround}',
  boards: '{Totalboards}',
  boardtime: '{Minutesperboard}',
  fsbrmb: 'MasterPoints RU',
  prefplayers: '{Preferably}',
  paymodel: '{Entryfee}',
  preftype: '{Type}',
  startpos: '{Arrangement}',
  movement: '{System}',
  goal: '{Goal}',
  noselfreg: '{Noselfreg}',
}

/** Settings that are the same for all games, by their full names. */
export const SHARED = {
  'options.skiproundscore': { __title: '{Roundskip}', options: [['', '{Auto}'], '50%', '60%', '75%', '100%'] },
  'options.latereg': {
    __title: '{Lateregistration}',
    options: ['no', ...upTo(4).map((round): Option => [round, phraseWith('Roundno', round)]), ['always', '{Always}']],
    default: 1,
    __disableif: 'common.movement=playoff',
  },
  'options.registrationperiod': {
    __title: '{Registrationstart}',
    options: [
      ['', '{Now}'],
      ['1d', '1 {day}'],
      ['1h', '1 {hour}'],
    ],
  },
  'options.kibi': {
    __title: '{Kibitzers}',
    options: [
      ['all', '{Yes}'],
      [0, '{No}'],
    ],
  },
  'options.distribution': {
    __title: '{Distribution}',
    options: [
      ['', '{Default}'],
      ['goulash', '{Goulash}'],
    ],
  },
  'access.fixfio': { __title: '{Fullnamesonly}', type: 'checkbox' },
  'access.gender': {
    __title: '{Gender}',
    options: [
      ['', '{Any}'],
      ['m', '♂ {men}'],
      ['w', '♀ {women}'],
    ],
  },
  'access.allowedteams': { __title: '{Teams}', type: 'input' },
  'access.allowedplayers': { __title: '{Players}', type: 'input' },
  'registration.noselfreg': { type: 'checkbox', editable: true },
  'teams.nplayers': { __title: '{Players}', min: 2, max: 20, default: 4 },
  'teams.minonline': { __title: '{Minonline}', min: 0, max: 10, default: 0 },
  'teams.manualseating': {
    __title: '{Seating}',
    options: [
      ['1', '{Yes}'],
      [0, '{No}'],
    ],
  },
  'robot.invite': { __title: '{Robots}', min: 0, max: 100, default: 0 },
} as const satisfies Record<string, Description>

/**
 * Prices without the club's share, which `buyinField` adds as a tenth: 100 becomes the value
 * "100+10", and 0.1 becomes "0.1+0.01". The price of 100 has to stay in the list, because the
 * default "100+10" is written out and would otherwise match no option. The caption adds the
 * currency, and with an empty one the trailing space is trimmed off.
 */
const BUYINS = [0.1, 0.5, 1, 2, 5, 10, 20, 50, 100, 200, 500, 1000, 1500, 2000, 5000, 10_000, 20_000, 50_000, 100_000]

/** The price of entry in a club's money, and a tenth of it for the club. */
export const buyinField = (currency: string): Description => ({
  __title: '{Entryfee}',
  options: BUYINS.map(price => [`${price}+${price / 10}`, `${price} +${price / 10} ${currency}`.trimEnd()]),
  default: '100+10',
})
