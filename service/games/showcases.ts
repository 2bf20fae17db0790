/*
 * Lists ready-made tables as plain data, looked up by number. An entry pairs the wish for a table
 * with optional extras: a role for the visitor, further records, a penalty. Nothing here seats
 * anybody or starts a game; the only work is done once at load, when a few seat lists are cut from
 * a shared array and one list of past winners is mapped into records.
 */
import type { TableWish } from '../areas/tables'
import type { Records } from './referee'

/** A table that shows one of the rarer things around a game. It is made when somebody opens "/g/<its number>". */
export interface Showcase {
  /**
   * The order of `seats` matters: 7013 alternates ids and robots to place '6' and '7' at indexes 0
   * and 2. The list may also be shorter than another one for the same game: 7007 names three seats
   * for bridge, 7006 four.
   */
  wish: TableWish
  /** What the first visitor becomes there. */
  role?: 'operator' | 'teacher' | 'director' | 'captain'
  /**
   * Kept apart from `wish.record`, and the same name can have another form in each: in 7002 `rent`
   * is an object in the wish but the string '10,10' here.
   */
  records?: Records
  /** The visitor has a thing that forbids sitting down, until it is annulled. */
  hasPenalty?: boolean
}

/**
 * `slice(1)` leaves three robots and `slice(2)` two, so a visitor in front makes four seats or
 * three. 7006, 7009 and 7011 use this very array, not a copy: changing the seats of one in place
 * would change all three.
 */
const ROBOTS = ['robot', 'robot', 'robot', 'robot']
/**
 * 7006 takes this object as it is, so `id` has to equal that key. 7009 spreads it and then writes
 * its own `id`; with the spread last, 7006 would win.
 */
const MATCH = { id: 7006, name: 'Lions – Owls', match: true }

/**
 * A number without an entry gives undefined at run time, though the type promises a `Showcase`.
 * Renumbering takes more than the key: 7013 repeats its number in `tour.id`, and 7006 mentions
 * 7009 in 'game_7009'.
 */
export const SHOWCASES: Readonly<Record<number, Showcase>> = {
  7001: { wish: { game: 'questions', title: 'Questions', seats: ['visitor', 'robot'] } },
  7002: {
    wish: {
      game: 'chess',
      title: 'A table for rent',
      seats: ['visitor'],
      founder: 'visitor',
      record: { rent: { value: 10, crells: 10 } },
    },
    records: { rent: '10,10', rentinfo: { base: 10, mult: [1, 1] } },
  },
  7003: {
    wish: {
      game: 'chess',
      title: 'Challenge the grandmaster',
      seats: ['6', 'robot'],
      record: { gross: { uin: '6', rank: 'gm', first: '', rent: 50, draw: 20, defeat: 0, minmoves: 12 } },
    },
    records: { waitinglist: '7;8', grosshistory: [0, 0, -1, 0, 1].map(winner => ({ winner })) },
  },
  7004: {
    wish: { game: 'durak', title: 'Missions', seats: ['visitor', ...ROBOTS.slice(1)] },
    records: {
      missions: {
        list: [
          {
            plno: 0,
            name: 'Aces',
            reward: '250',
            text: 'Beat a card with the ace of each of these suits.',
            done: 1,
            total: 3,
            targets: [{ goal: '♠', done: true }, { goal: '♥' }, { goal: '♦' }],
          },
          { plno: 0, reward: 'A day of premium', text: 'Win five games.', done: 4, total: 5 },
        ],
      },
    },
  },
  7005: {
    wish: { game: 'gathering', title: 'Lions – Owls', seats: ['6', '7', 'free', '8', '9', '10'], founder: 'visitor' },
  },
  7006: {
    wish: {
      game: 'bridge',
      title: 'Lions – Owls',
      seats: ROBOTS,
      record: { tour: MATCH, teams: [{ title: 'Lions' }, { title: 'Owls' }] },
    },
    records: { team_score: '12,9', team_othertable: { tblno: 2, brief: '4♠ S =', item: 'game_7009' } },
  },
  7007: { wish: { game: 'bridge', title: 'Run by you', seats: ROBOTS.slice(1), still: true }, role: 'operator' },
  // The teacher's panel is the bridge edition's.
  7008: {
    wish: { game: 'bridge', title: 'A lesson', seats: ROBOTS.slice(1), still: true, record: { teaching: true } },
    role: 'teacher',
    records: { dealset: { title: 'Lessons · The finesse (1/8)' }, settings: { timer: '', boardset: {} } },
  },
  7009: {
    wish: { game: 'bridge', title: 'Directed by you', seats: ROBOTS, record: { tour: { ...MATCH, id: 7009 } } },
    role: 'director',
  },
  7010: { wish: { game: 'chess', title: 'A penalty is in the way', seats: ['robot'] }, hasPenalty: true },
  7011: { wish: { game: 'bridge', title: 'Watch all hands', seats: ROBOTS, record: { kibi: 'premium' } } },
  7012: {
    wish: { game: 'chess', title: 'Your rules', seats: ['visitor'], founder: 'visitor', record: { founderconv: 1 } },
  },
  7013: {
    wish: {
      game: 'bridge',
      title: 'Your team plays',
      seats: ['6', 'robot', '7', 'robot'],
      record: { kibi: 'nolimits', tour: { id: 7013, name: 'Team Cup', teams: true } },
    },
    role: 'captain',
  },
  7020: {
    wish: { game: 'chess', title: 'Face to face', seats: ['visitor', 'visitor'], record: { media: { mode: 'all' } } },
  },
  // The founder's switch is the bridge edition's.
  7021: {
    wish: {
      game: 'bridge',
      title: 'Bridge with video',
      seats: ['visitor', 'robot', 'visitor', 'robot'],
      founder: 'visitor',
      record: { media: { mode: 'all' }, mediacontrol: true },
    },
  },
  // The first visitor teaches; the second is the pupil.
  7022: {
    wish: {
      game: 'bridge',
      title: 'A lesson with video',
      seats: ['visitor', 'robot', 'visitor', 'robot'],
      record: { teaching: true, media: { mode: 'all' }, mediacontrol: true },
    },
    role: 'teacher',
  },
  7041: {
    wish: {
      game: 'prefa',
      title: 'The Master’s shield',
      seats: ['visitor', 'robot', 'robot'],
      record: { canuseprofessor: true },
    },
    records: {
      profshield: { state: 'none' },
      professor: { lastdeal: { dealno: 0, diff: 1, mistakes: [2], solvedtricks: 7 } },
    },
  },
  7091: { wish: { game: 'belote', seats: ['visitor', ...ROBOTS.slice(1)] } },
  7092: { wish: { game: 'king', seats: ['visitor', ...ROBOTS.slice(1)] } },
  7093: { wish: { game: 'thousand', seats: ['visitor', ...ROBOTS.slice(2)] } },
  7094: { wish: { game: 'prefa', seats: ['visitor', ...ROBOTS.slice(2)] } },
}
