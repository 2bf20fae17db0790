import type { CatalogGame, GameCategory, GamePart, GamesTable } from './catalog'

/** What a game has besides the usual: a phrase "_<code>", a slug like its code, no short name. */
type Details = Partial<Pick<CatalogGame, 'name' | 'phrase' | 'short' | 'slug' | 'category' | 'hidden' | 'pairs'>>
type Row = readonly [gid: number, id: string, parentgid: number, part: GamePart | null, players: number, Details?]

const pairs = true
const hidden = true

const ROWS: readonly Row[] = [
  [1, 'CHESS', 265, 'chess', 2, { name: 'Chess', phrase: 'chess' }],
  [2, 'DRAUGHTS', 202, 'checkers', 2, { name: 'Russian draughts', short: 'draughts_' }],
  [3, 'PODDAVKI', 202, 'checkers', 2, { name: 'Giveaway draughts', short: 'poddavki_' }],
  [4, 'CHECKERS', 202, 'checkers', 2, { name: 'English draughts' }],
  [5, 'CH100', 202, 'checkers', 2, { name: 'International draughts', short: 'ch100_' }],
  [6, 'OTHELLO', 203, 'board', 2, { name: 'Reversi' }],
  [7, 'GO', 203, 'board', 2, { name: 'Go' }],
  [8, 'BRIDGE', 0, 'bridge', 4, { name: 'Bridge', phrase: 'bridge', pairs }],
  [9, 'PREF', 209, 'pref', 4, { name: 'Preferans' }],
  [10, 'BELOT4', 210, 'belot', 4, { name: 'Belote for four', pairs }],
  [11, 'DEBERC', 211, 'belot', 2, { name: 'Deberc' }],
  [12, 'KINGZ', 67, 'sandbox', 4, { name: 'King to order' }],
  [13, 'HEARTS', 0, 'sandbox', 4, { name: 'Hearts' }],
  [14, 'UPDOWN', 0, 'sandbox', 2, { name: 'Up and down' }],
  [15, 'SBG', 215, 'bg', 2, { name: 'Backgammon', short: '_sbg_' }],
  [16, 'LBG', 215, 'bg', 2, { name: 'Long nardy', short: '_lbg_' }],
  [17, 'RENJU', 34, 'board', 2, { name: 'Renju' }],
  [18, 'POOLCHECKERS', 202, 'checkers', 2, { name: 'Pool checkers' }],
  [19, 'HYPERBG', 215, 'bg', 2, { name: 'Hypergammon' }],
  [20, 'CRAZYBG', 215, 'bg', 2, { name: 'Crazy nardy', short: '_crazybg_' }],
  [21, 'WARCHESS', 265, 'chess', 2, { name: 'War chess' }],
  [22, 'CHESSGIVE', 265, 'chess', 2, { name: 'Giveaway chess' }],
  [23, 'UGOLKI', 223, 'board', 2, { name: 'Corners' }],
  [24, 'BOLTCHESS', 265, 'chess', 2, { name: 'Blindfold chess' }],
  [25, 'BUGHOUSE', 265, 'chess', 4, { name: 'Bughouse', pairs }],
  [26, 'BERG', 0, 'sandbox', 2, { name: 'Berg', slug: 'sandbox' }],
  [27, 'BERG4', 26, 'sandbox', 4, { pairs }],
  [29, 'BELOT', 210, 'belot', 2, { name: 'Belote', slug: 'belote' }],
  [30, 'NG', 215, 'bg', 2, { name: 'Nackgammon', short: '_ng_' }],
  [31, 'DOMINO', 231, 'domino', 4, { name: 'Dominoes' }],
  [32, 'DOMINO4', 231, 'domino', 4, { pairs }],
  [33, 'MAH', 0, 'sandbox', 4, { name: 'Mahjong', category: 'mah' }],
  [34, 'RENFREE', 203, 'board', 2, { name: 'Five in a row' }],
  [35, 'RENCLASS', 34, 'board', 2, { name: 'Classic renju' }],
  [36, 'BANDIT', 209, 'pref', 4, { name: 'Bandit' }],
  [37, 'SKAK', 209, 'pref', 4, { name: 'Races', short: 'skak_' }],
  [38, 'POKER', 0, 'poker', 9, { name: 'Poker', phrase: 'poker', hidden }],
  [39, 'UPDOWN4', 14, 'sandbox', 4],
  [40, 'UGOLKI_DIAG', 223, 'board', 2],
  [41, 'UGOLKI10_DIAG', 223, 'board', 2],
  [42, 'HUSSAR', 209, 'pref', 2, { name: 'Hussar' }],
  [43, 'G1000', 0, 'sandbox', 3, { name: 'Thousand' }],
  [44, 'PREF_STRIKE', 209, 'pref', 4, { hidden }],
  [45, 'DURAKP', 49, 'durak', 2, { name: 'Durak with passing' }],
  [46, 'BURKOZEL', 0, 'sandbox', 2, { name: 'Burkozel', slug: 'sandbox' }],
  [47, 'POK_TEXAS', 38, 'poker', 10, { name: 'Texas' }],
  [48, 'POK_OMAHA', 38, 'poker', 10, { name: 'Omaha' }],
  [49, 'DURAK', 0, 'durak', 2, { name: 'Durak', short: '_durak_' }],
  [50, 'CGK', 0, 'brain', 6, { category: 'brain' }],
  [51, 'QUORVIN', 0, 'brain', 4, { name: 'Quorvin', phrase: 'quorvin', category: 'brain' }],
  [52, 'VESTORAN', 0, 'brain', 4],
  [53, 'DOMINO5', 231, 'domino', 4, { name: 'All fives' }],
  [54, 'UDAR', 211, 'belot', 2, { name: 'Deberc with a strike' }],
  [55, 'BRASIL', 202, 'checkers', 2, { name: 'Brazilian draughts', short: 'brasil_' }],
  [56, 'OTHELLO10', 6, 'board', 2],
  [57, 'DURAK4', 49, 'durak', 4, { pairs }],
  [58, 'CHIPOKER', 0, 'poker', 4, { name: 'Chinese poker', category: 'chio' }],
  [59, 'DOMINO5P', 231, 'domino', 4, { pairs }],
  [60, 'OTHELLOP', 6, 'board', 4, { pairs }],
  [61, 'OTHELLOP10', 6, 'board', 4, { pairs }],
  [62, 'SHASHKI2', 202, 'checkers', 2],
  [63, 'BURKOZEL4', 46, 'sandbox', 4, { pairs }],
  [64, 'UGOLKI10', 223, 'board', 2],
  [65, 'CHESS_QUICK', 265, 'chess', 2, { name: 'Blitz chess' }],
  [66, 'CHESS_BULLET', 265, 'chess', 2, { name: 'Bullet chess' }],
  [67, 'KING', 0, 'sandbox', 4, { name: 'King' }],
  [68, 'NLBG', 215, 'bg', 2, { name: 'Nardgammon' }],
  [69, 'CHIO_CLASSIC', 58, 'poker', 0, { name: 'Chinese open poker', short: '_chio_classic_', category: 'chio' }],
  [70, 'CHIO_TURBO', 58, 'poker', 0, { short: '_chio_turbo_', category: 'chio' }],
  [71, 'CHIO_PINE', 58, 'poker', 0, { name: 'Pineapple', short: '_chio_pine_', category: 'chio' }],
  [72, 'CHIO_4PINE', 58, 'poker', 0, { short: '_chio_4pine_', category: 'chio' }],
  [73, 'CHIO_PINE7', 58, 'poker', 0, { short: '_chio_pine7_', category: 'chio' }],
  [74, 'INFECTION', 203, 'board', 2, { name: 'Infection', hidden }],
  [75, 'CHIO_TURBOPINE', 58, 'poker', 0, { short: '_chio_turbopine_', category: 'chio' }],
  [76, 'CHIO_TURBOPINE7', 58, 'poker', 0, { short: '_chio_turbopine7_', category: 'chio' }],
  [77, 'BELOT_KLABR', 211, 'belot', 2],
  [78, 'BELOT_KLABR4', 210, 'belot', 4, { pairs }],
  [79, 'CHIO_MIX124', 58, 'poker', 0, { short: '_chio_mix124_', category: 'chio' }],
  [80, 'DURAK_T_P', 49, 'durak', 2],
  [81, 'SBG_CUSTOM', 215, 'bg', 2],
  [82, 'CONNECT6', 0, 'board', 2, { name: 'Connect six', hidden }],
  [83, 'POK_HOLDEM6', 38, 'poker', 10, { name: 'Short deck' }],
  [84, 'PREF_KZ', 209, 'pref', 4],
  [85, 'BELOT_BAZAR', 210, 'belot', 4, { short: 'belot_bazar_', pairs }],
  [86, 'POK_OMAHA_LOW', 38, 'poker', 10, { name: 'Omaha hi-lo' }],
  [87, 'BGTAPA', 215, 'bg', 2, { name: 'Tapa' }],
  [88, 'DURAK4_P', 49, 'durak', 4, { pairs }],
  [89, 'BRIDGE_BIDDING', 8, 'bridge', 2, { slug: 'bridge', pairs }],
  [90, 'BRIDGE_MINI', 8, 'bridge', 4, { slug: 'bridge', pairs }],
  [91, 'DEBERC_301', 211, 'belot', 2],
  [92, 'CHESS_OO', 265, 'chess', 2, { phrase: 'chessnocastling' }],
  [93, 'PREF_HARDPITER', 209, 'pref', 4],
  [94, 'POK_DEALERCHOICE', 38, 'poker', 10],
  [95, 'POK_OMAHA5', 38, 'poker', 10],
  [96, 'POK_OMAHA5_LOW', 38, 'poker', 10],

  [200, 'REFERIES', 0, null, 2, { hidden, category: null }],
  [201, 'SQMIX', 203, 'board', 2, { name: 'Square games mix', short: '_sqmix_', category: null }],
  [202, 'DRAUGHTSGAME', 203, 'checkers', 2, { slug: 'checkers' }],
  [203, 'BOARDGAME', 0, null, 2, { phrase: 'boardgame' }],
  [205, 'DRAUGHTSGAME100', 203, 'checkers', 2, { phrase: null, hidden }],
  [209, 'PREFGAME', 0, 'pref', 4, { slug: 'pref' }],
  [210, 'BELOTGAME', 0, 'belot', 2, { slug: 'belote', phrase: 'belotgame' }],
  [211, 'DEBERCGAME', 0, 'belot', 2, { phrase: 'debercgame' }],
  [215, 'BG', 0, 'bg', 2, { name: '_GAMMON', phrase: 'bg' }],
  [223, 'UGOL', 203, 'board', 2],
  [231, 'DOMINOGAME', 0, 'domino', 4, { slug: 'domino' }],
  [265, 'CHESSGAME', 203, 'chess', 2, { slug: 'chess' }],

  [310, 'BELOT4O', 0, 'vip', 2, { name: '_BELOT4O', hidden }],
  [311, 'DEBERCO', 0, 'vip', 2, { name: '_DEBERCO', hidden }],
  [316, 'LBGO', 0, 'vip', 2, { name: '_LBGO', hidden }],
  [399, 'DEBELOTO', 0, 'vip', 2, { name: '_DEBELOTO', hidden }],
  [401, 'SGS', 0, 'vip', 2, { name: '_SGS', phrase: null, hidden }],
  [402, 'SCS', 0, 'vip', 2, { name: '_SCS', phrase: null, hidden }],
  [403, 'MSF', 0, 'vip', 2, { name: '_MSF', phrase: null, hidden }],
  [600, 'ROBOTS', 0, null, 2, { phrase: 'robots', category: 'cards', hidden }],
]

const CATEGORIES: Partial<Record<GamePart, GameCategory>> = {
  board: 'board',
  checkers: 'board',
  bridge: 'cards',
  pref: 'cards',
  belot: 'cards',
  sandbox: 'cards',
  durak: 'cards',
  poker: 'cards',
  vip: 'cards',
  bg: 'gammon',
  domino: 'domino',
  brain: 'brain',
}

const FIRST_GROUP = 200
const rows = new Map(ROWS.map(row => [row[0], row]))
const groups = new Set(ROWS.map(row => row[2]))

function familyOf([, id, parentgid]: Row): string {
  const parent = rows.get(parentgid)
  return parent ? familyOf(parent) : id
}

function gameOf(row: Row): CatalogGame {
  const [gid, id, parentgid, part, players, details] = row
  const code = id.toLowerCase()
  const leaf = !groups.has(gid)
  return {
    id,
    gid,
    parentgid,
    family: familyOf(row),
    part,
    slug: code,
    name: null,
    phrase: `_${code}`,
    short: null,
    category: (part && CATEGORIES[part]) ?? null,
    // Groups that are no games themselves are there only to hold others.
    hidden: !leaf && gid >= FIRST_GROUP,
    leaf,
    players,
    pairs: false,
    ...details,
  }
}

/** The games of the site and the groups that they belong to. */
export const gamesTable: GamesTable = { games: ROWS.map(gameOf) }
