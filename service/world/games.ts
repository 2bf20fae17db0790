/** Game codes as table briefs write them. */
export type GameCode = 'RB' | 'RP' | 'RD' | 'RF' | 'XC' | 'XD' | 'XO' | 'XX' | 'G' | 'D' | 'P' | 'H'

/** What a table needs to know of its game. */
export interface GameKind {
  /** The client's module for it. */
  group: string
  type: string
  id: string
  seats: number
  /** Seconds that a game lasts, about; short, so that a visitor sees some end. */
  lasts: number
}

export const GAMES: Readonly<Record<GameCode, GameKind>> = {
  RB: { group: 'cards', type: 'bridge', id: 'BRIDGE', seats: 4, lasts: 140 },
  RP: { group: 'cards', type: 'pref', id: 'PREF', seats: 4, lasts: 120 },
  RD: { group: 'cards', type: 'belot', id: 'BELOT4', seats: 4, lasts: 90 },
  RF: { group: 'cards', type: 'durak', id: 'DURAK', seats: 3, lasts: 50 },
  XC: { group: 'board', type: 'chess', id: 'CHESS', seats: 2, lasts: 100 },
  XD: { group: 'board', type: 'checkers', id: 'CHECKERS', seats: 2, lasts: 70 },
  XO: { group: 'board', type: 'othello', id: 'OTHELLO', seats: 2, lasts: 60 },
  XX: { group: 'board', type: 'go', id: 'GO', seats: 2, lasts: 150 },
  G: { group: 'bg', type: 'bg', id: 'SBG', seats: 2, lasts: 60 },
  D: { group: 'domino', type: 'domino', id: 'DOMINO4', seats: 4, lasts: 60 },
  P: { group: 'poker', type: 'poker', id: 'POK_TEXAS', seats: 9, lasts: 200 },
  H: { group: 'chipoker', type: 'chipoker', id: 'CHIO_CLASSIC', seats: 3, lasts: 70 },
}
