/** The settings of a new table, game by game. Field names travel to the service as they stand here. */
import { env } from '../../base/env'
import { phraseWith } from '../../base/text'
import type { EditField, EditOption, EditResult, EditSchema, FieldHandler, FormHandler } from '../../forms/schema'
import { boardPreview, CHESS, DRAUGHTS_8, DRAUGHTS_10, type Preview, ugolkiPreview } from './previews'

/** A settings form, and what follows from its result. Shared by all who open it: never changed. */
export interface TableForm {
  /**
   * The settings form spreads this into a new object before it adds fields of its own, which is
   * what lets one form serve every table. Keys that begin with an underscore do not count as
   * something to set: a schema that has no other keys opens no form.
   */
  fields: EditSchema
  preview?: Preview
  /** The game that the values make, and the values that are left to send. */
  variant?(result: EditResult): { game: string; result: EditResult }
  /** Names the table in the offer to repeat it; `captions` are the texts of the chosen options. */
  shortTitle?(result: EditResult, captions: Readonly<Record<string, string>>): string
}

/**
 * Starts empty and hidden; the settings form fills in the text and shows the line once the service
 * has named a price. Its order is one less than that of the switch for paying for everyone, 1001.
 */
export const RENT: EditField = { type: 'info', text: '', __order: 1000, __hide: true }

const time: EditField = { __type: 'smarttimer' }
const rent = RENT
/**
 * The first item of each pair is the value, the second its caption: upTo(1, 3) gives 1 with '1
 * {game}', and 3 with the 'Topoints' phrase filled in with 3.
 */
const upTo = (...points: number[]): EditOption[] =>
  points.map(each => [each, each === 1 ? '1 {game}' : phraseWith('Topoints', each)])
const counted = (...seats: number[]): EditOption[] => seats.map(each => [each, `👤${each}`])
/**
 * Repeats the sign once per seat, so drawn(3) is captioned '👤👤👤' where counted(3) has '👤3'. Both
 * give the same value, the number 3, so they can be mixed in one list.
 */
const drawn = (...seats: number[]): EditOption[] => seats.map(each => [each, '👤'.repeat(each)])
/**
 * The unit goes into the value only: perGame('m', 6) makes 'game 6m' and perGame('', 5) makes
 * 'game 5', while both captions end in {min}.
 */
const perGame = (unit: string, ...minutes: number[]): EditOption[] =>
  minutes.map(each => [`game ${each}${unit}`, `${each}{min}`])
/**
 * Read anew at each call. The forms that depend on it are functions for that reason: a constant
 * would fix the answer when the module loads.
 */
const hasTrialRules = () => env.ZENTOLA || env.LOCALTEST

/**
 * Other code compares with the value '1': it hides the fair-control switch, and it leaves the
 * match length out of a remembered table's title.
 */
const GAME_OR_MATCH = [
  ['1', '1 {game}'],
  ['G2', '2 {game_num:2}'],
  ['G4', '4 {game_num:4}'],
]

// ---- Backgammon, belote

export const shortGammon: TableForm = {
  fields: { mtype: upTo(1, 3, 5, 7, 9, 11), time, cube: true, showpips: true, rent },
}
export const longGammon: TableForm = { fields: { mtype: upTo(1, 2, 3, 4, 5), time, showpips: true, rent } }
/**
 * The values carry a G, as in 'G4', while the captions are the bare numbers. The underscore keeps
 * `_bgdraw` out of what counts as a setting.
 */
export const longGammonWithDraw: TableForm = {
  fields: { mtype: [2, 4, 6, 8].map(games => [`G${games}`, games]), _bgdraw: 'true', time, showpips: true, rent },
}
export const nardegammon: TableForm = { fields: { mtype: upTo(3, 4, 5, 7, 9, 11), time, showpips: true, rent } }
export const hypergammon: TableForm = { fields: { mtype: upTo(5, 7, 9), time, cube: true, showpips: true, rent } }
export const belot: TableForm = { fields: { time, cube: false } }
export const deberc: TableForm = { fields: { mtype: upTo(1, 2, 3, 4, 5), time, cube: false, mars: true, rent } }
export const plainDeberc: TableForm = { fields: { mtype: upTo(1, 2, 3, 4, 5), time, rent } }

// ---- Preferans

const PREF_TYPES = [
  ['piter', '{Piter}'],
  ['sochi', '{Sochi}'],
  ['rostov', '{Rostov}'],
]
const PREF_TIMES = [
  ['1m addon 3m', '1{min} + 3{min}'],
  ['1m addon 5m', '1{min} + 5{min}'],
  ['2m addon 5m', '2{min} + 5{min}'],
]
const NAMED_TIMES = [
  ['3m addon 5m', '{Standard} (3+5)'],
  ['2m addon 5m', '{Middle} (2+5)'],
  ['1m addon 5m', '{Fast} (1+5)'],
]
const DEALS_36 = ['D36', '{Deals}: 36']

export const preferans = (): TableForm => ({
  fields: {
    _localid: 'prefcustom',
    _game: 'pref',
    mp: drawn(3, 4),
    type: PREF_TYPES,
    preflength: { min: 10, max: 50, default: 30 },
    time: PREF_TIMES,
    prefkaski: false,
    whist10: false,
    bpgames: true,
    remiz3: true,
    pprize: { title: '{Widowprize}', default: true, __visibleif: ({ type, mp }) => type !== 'rostov' && mp === '4' },
    rent,
    ...(hasTrialRules() && { whistrdoubled: false, longwhist: false }),
  },
  // Joins the caption of the type, not its value, to the length: 'sochi' with 30 gives
  // '{Sochi}/30'.
  shortTitle: (result, captions) => `${captions.type}/${result.preflength}`,
})
export const shortPreferans: TableForm = {
  fields: {
    _localid: 'prefmini',
    mp: counted(3, 4),
    _game: 'pref',
    type: PREF_TYPES,
    preflength: [20, 30, 40, DEALS_36, ['demo', '{Demo}']],
    time: PREF_TIMES,
    rent,
  },
}
export const hussar: TableForm = {
  fields: {
    _localid: 'hussarcustom',
    _game: 'pref-hussar',
    type: PREF_TYPES,
    preflength: [27, 30, 50, 75, 100, DEALS_36],
    time: PREF_TIMES,
    bpgames: true,
    rent,
  },
}
export const kazakhPreferans: TableForm = {
  fields: { _localid: 'prefkz', _game: 'pref-kz', mp: counted(3, 4), time: NAMED_TIMES, rent },
}
export const skak: TableForm = {
  fields: {
    _localid: 'skakcustom',
    _game: 'skak',
    mp: { options: counted(3, 4), default: '4' },
    time: NAMED_TIMES,
    rent,
  },
}
export const bandit = (): TableForm => ({
  fields: {
    _localid: 'prefbandit',
    mp: counted(2, 3),
    _game: 'bandit',
    bandittype: [
      ['short', '{Short} (10 {deal_num:10})'],
      ['full', '{Big} (30 {deal_num:30})'],
    ],
    rent,
    ...(hasTrialRules() && { 'banditselectwhist#Whist type select': false }),
  },
})

// ---- Other card games

const KING_RULES = {
  boys: [
    ['both', '{King_boysall}'],
    ['jacks', '{King_boysjacks}'],
  ],
  eralash: true,
}

/**
 * Two and three seats are drawn as rows of signs, four as '👤4'; the values are still 2, 3 and 4.
 */
export const durak: TableForm = { fields: { mp: [...drawn(2, 3), ...counted(4)], time } }
export const timeOnly: TableForm = { fields: { time } }
export const king: TableForm = {
  fields: { mp: [...drawn(3), ...counted(4)], time: perGame('m', 6, 8, 10), ...KING_RULES },
}
export const kingByOrder: TableForm = { fields: { mp: counted(3, 4), time: perGame('m', 13, 8, 10), ...KING_RULES } }
/**
 * The caption names only the first number: the value '2 addon 2' reads '2{min}'.
 */
export const hearts: TableForm = { fields: { time: [1, 2, 3].map(each => [`${each} addon 2`, `${each}{min}`]) } }
export const upAndDown: TableForm = { fields: { mp: counted(2, 3, 4), cards: [32, 52], time: perGame('', 5, 7, 9) } }
export const bridgeMatch: TableForm = {
  fields: {
    _localid: 'bridgematchcustom',
    _game: 'bridge',
    _collect: 'match',
    title: { type: 'input', default: '', size: 10 },
    scoring: ['IMP', 'Patton', 'Board-a-match'],
    boardcount: [8, 16, 20, 24, 32, 48, 64],
    resit: true,
    spectators: true,
    results: false,
  },
}

// ---- Poker

/** Where the dealer chooses the game, the dealer chooses its limit too, and ten hands would run out of cards. */
const followPokerRule: FieldHandler = ({ pokerrule }, _line, _name, form) => {
  const isChoice = pokerrule === 'DEALERCHOICE'
  // Runs in both directions: leaving the dealer's choice enables the two fields again. The `!`
  // marks rely on the form having labels for `limit`, `twoflops` and `mp`, so a form without them
  // cannot use this handler.
  for (const name of ['limit', 'twoflops'])
    form.getLabel(name)!.querySelector<HTMLInputElement>('[name]')!.disabled = isChoice
  const seats = form.getLabel('mp')!.querySelector('select')!
  seats.querySelector<HTMLOptionElement>('[value="10"]')!.disabled = isChoice
  // Disabling an option does not deselect it, so a form that stood at 10 seats has to be moved to
  // 8 here. Other seat counts stay as they are, and going back to another game does not restore
  // the 10.
  if (isChoice && seats.value === '10') seats.value = '8'
}

export const chinesePoker: TableForm = { fields: { _localid: 'chiocustom', mp: counted(2, 3), rent } }
/**
 * In a club that has stakes to offer, the settings form replaces the `BB` list with them; the key
 * must stay `BB` for that.
 */
export const cashGame: TableForm = {
  fields: {
    _pokermoney: 'cash',
    BB: [1, 2, 5, 10, 20, 50, 100, 200],
    pokerrule: {
      title: '{Game}',
      options: [
        ['TEXAS', '{Texas}'],
        ['OMAHA4', '{Omaha}-4'],
        ['OMAHA5', '{Omaha}-5'],
        ['OMAHA4_HILOW', '{Omaha}-4 Hi/Lo'],
        ['HOLDEM6', '6+ {short}'],
        ['DEALERCHOICE', '{Dealerchoice}'],
      ],
      __onchange: followPokerRule,
    },
    limit: [
      ['FL', 'L - limit'],
      ['HPL', 'HPL - Half-pot Limit'],
      ['PL', 'PL - Pot Limit'],
      ['NL', 'NL - No Limit'],
    ],
    twoflops: false,
    stack: {
      options: [
        ['cap', '{Short} 20-40 BB'],
        ['std', '{Standard} 50-100 BB'],
        ['deep', '{Deep} 100-250 BB'],
      ],
      default: 'std',
    },
    mp: { options: ['1x1', '6', '8', '10'], default: '10' },
  },
  // Uses the short value of the limit, since its caption is long: 'NL' with Texas gives 'NL
  // {Texas}'. With the dealer's choice the limit is disabled, so the title leaves it out.
  shortTitle: ({ pokerrule, limit }, captions) =>
    pokerrule === 'DEALERCHOICE' ? `${captions.pokerrule}` : `${limit} ${captions.pokerrule}`,
}

// ---- Domino

export const domino: TableForm = {
  fields: {
    mp: drawn(2, 3, 4),
    dominosize: { title: '{Type}', options: [3, 6, 9, 12, 15, 18], default: 6 },
    glen: [101, 201, 301, 501],
    mtype: GAME_OR_MATCH,
    time: perGame('m', 6, 8, 10),
    showtilescount: true,
    twodoubles: false,
  },
}
export const muggins = (): TableForm => ({
  fields: {
    mp: drawn(2, 3, 4),
    glen: [100, 250, 500],
    time: perGame('m', 6, 8, 10),
    twodoubles: false,
    ...(!env.KOBRINA && { 'div5#{Fullrecord}': false }),
  },
})
/**
 * Blanks out the choice of seats and fixes `_mp` at 4 instead. Only the fields are carried over: a
 * preview, `variant` or `shortTitle` of the given form would be lost.
 */
export const inPairs = ({ fields }: TableForm): TableForm => ({ fields: { ...fields, mp: undefined, _mp: 4 } })

// ---- Board games

const BOARD_GAME: EditSchema = {
  mtype: GAME_OR_MATCH,
  time,
  mycolor: [
    ['white', '⚪\uFE0F {White}'],
    ['black', '⚫\uFE0F {Black}'],
  ],
  swapcolor: true,
}
const TRIANGLE = ['triangle', '{Triangle}']

/** On another board the arrangement keeps its place in the list. */
const keepArrangement: FormHandler = (values, target, form) => {
  // Without this check every change in the form would copy the hidden list's position over the
  // arrangement that the user has just picked.
  if (target.getAttribute('name') !== 'board') return
  // In a key such as 'standing#{Arrangement}' the part before the # is the field's name. The two
  // lists must stay equally long and in matching order, because the position is what gets copied:
  // 3x3 becomes 3x4, 3x4 becomes 4x4, and the triangle stays a triangle.
  const [small, large] = ['standing', 'standing10'].map(name => form.getLabel(name)!.querySelector('select')!)
  const [from, to] = values.board === '10' ? [small!, large!] : [large!, small!]
  to.selectedIndex = from.selectedIndex
  // Setting `selectedIndex` from code fires no change event, so the new value is written into
  // `values` by hand.
  values[to.name] = to.value
}

export const draughts8: TableForm = { fields: BOARD_GAME, preview: boardPreview('s8', DRAUGHTS_8) }
export const draughts10: TableForm = { fields: BOARD_GAME, preview: boardPreview('s10', DRAUGHTS_10) }
export const chess: TableForm = { fields: BOARD_GAME, preview: boardPreview('s8', CHESS) }
export const ugolki: TableForm = {
  fields: {
    ...BOARD_GAME,
    'board#{Board}': [
      ['8', '8x8'],
      ['10', '10x10'],
    ],
    'moves#{Type}': [
      ['', '{Classic}'],
      ['diag', '{Diagonal}'],
    ],
    'standing#{Arrangement}': { options: ['3x3', '3x4', TRIANGLE], __visibleif: ({ board }) => board !== '10' },
    'standing10#{Arrangement}': { options: ['3x4', '4x4', TRIANGLE], __visibleif: ({ board }) => board === '10' },
    __onchange: keepArrangement,
  },
  preview: ugolkiPreview,
  // Board '10' with 'diag' gives UGOLKI10_DIAG, and the choice in `standing10` is sent as
  // `standing`, replacing the one from the small board. Board '8' with the classic moves gives
  // plain UGOLKI and keeps `standing`. `board`, `moves` and `standing10` themselves are not sent,
  // since the game's name now carries the first two.
  variant: ({ board, moves, standing10 = '', ...rest }) => ({
    game: `UGOLKI${board === '10' ? '10' : ''}${moves === 'diag' ? '_DIAG' : ''}`,
    result: board === '10' ? { ...rest, standing: standing10 } : rest,
  }),
}
