/** Game codes as table briefs write them. */
export type GameCode = 'RB' | 'RP' | 'RD' | 'RF' | 'XC' | 'XD' | 'XO' | 'XX' | 'G' | 'D' | 'P' | 'H'

/** What a table needs to know of its game. */
export interface GameKind {
  /** The client's module for it. */
  group: string
  type: string
  id: string
  /** Its name, and the picture of its room. */
  title: string
  icon: string
  seats: number
  /** Seconds that a deal or a round lasts, about; a game has several. */
  lasts: number
}

export const GAMES: Readonly<Record<GameCode, GameKind>> = {
  RB: { group: 'cards', type: 'bridge', id: 'BRIDGE', title: '{Bridge}', icon: 'bridge', seats: 4, lasts: 60 },
  RP: { group: 'cards', type: 'pref', id: 'PREF', title: '{Prefgame}', icon: 'pref', seats: 4, lasts: 50 },
  RD: { group: 'cards', type: 'belot', id: 'BELOT4', title: '{Belot}', icon: 'belote', seats: 4, lasts: 45 },
  RF: { group: 'cards', type: 'durak', id: 'DURAK', title: '{Durak}', icon: 'durak', seats: 3, lasts: 25 },
  XC: { group: 'board', type: 'chess', id: 'CHESS', title: '{Chess}', icon: 'chess', seats: 2, lasts: 45 },
  XD: { group: 'board', type: 'checkers', id: 'CHECKERS', title: '{Checkers}', icon: 'checkers', seats: 2, lasts: 35 },
  XO: { group: 'board', type: 'othello', id: 'OTHELLO', title: '{Boardgame}', icon: 'board', seats: 2, lasts: 30 },
  XX: { group: 'board', type: 'go', id: 'GO', title: '{Boardgame}', icon: 'board', seats: 2, lasts: 60 },
  G: { group: 'bg', type: 'bg', id: 'SBG', title: '{Gammon}', icon: 'bg', seats: 2, lasts: 30 },
  D: { group: 'domino', type: 'domino', id: 'DOMINO4', title: '{Domino}', icon: 'domino', seats: 4, lasts: 30 },
  P: { group: 'poker', type: 'poker', id: 'POK_TEXAS', title: '{Poker}', icon: 'poker', seats: 9, lasts: 90 },
  H: {
    group: 'chipoker',
    type: 'chipoker',
    id: 'CHIO_CLASSIC',
    title: '{Chipoker}',
    icon: 'poker',
    seats: 3,
    lasts: 35,
  },
}
