/*
 * Checks GammonLogic on random positions against a brute-force search. drawCase invents a position
 * with its dice, legalWays finds the legal ways to play it, and cellsOf and summarise translate
 * position and result into the form the logic uses. The test then plays one random way hop by hop
 * on both sides, compares before each hop, and undoes everything at the end. Seeds come from the
 * rule names, so a failing case can be repeated.
 */
import { describe, expect, it } from 'vitest'
import { seededRandom } from '../../base/clock'
import { GammonLogic } from './logic'
import type { Colour, Stack } from './position'

// A second, plain engine: it counts points by the mover's pips to go (25 is the bar, 0 the off tray) and tries
// every order of the dice to the end.

interface Table {
  rules: string
  /**
   * With this, a checker that hits on one of the six home points has to hold that point for the
   * rest of the turn.
   */
  caucasian: boolean
  /**
   * With this, a wall that shuts the rival in may not even arise on the way; without it, only the
   * end of the turn must be free of one.
   */
  block6: boolean
  dice: number[]
}

interface Place {
  /** By pips to go; "o" is the mover's checker, "r" the rival's, the bottom one first. */
  points: string[]
  rivalOff: number
  /**
   * How many checkers have left the head in this turn; it may start above 0.
   */
  fromHead: number
  held: number[]
}

interface Hop {
  from: number
  to: number
  /**
   * Kept beside from and to, since a checker can leave the board with a larger die than it needs.
   */
  die: number
  hit: boolean
}

const isShort = ({ rules }: Table) => ['short', 'hyper', 'nack', 'tapa'].includes(rules)

/**
 * Leaves the given place unchanged and returns a new one, so the search can try other hops from
 * the same place. Undefined means that the rules forbid the hop.
 */
function hop(table: Table, place: Place, from: number, die: number): (Place & { hit: boolean }) | undefined {
  const { rules, dice } = table
  const { points, held, fromHead } = place
  const to = Math.max(0, from - die)
  const short = isShort(table)
  const source = points[from]!
  const goal = points[to]!
  // Looks into the whole stack and not just at its top, so a checker pinned under a rival counts
  // as well.
  const ownFrom = (pips: number) => points.some((stack, at) => at >= pips && stack.includes('o'))
  // The top checker must be the mover's, and while one waits on the bar no other may move.
  if (!source.endsWith('o') || (from < 25 && points[25] !== '')) return undefined
  if (held.includes(from) && source.length === 1) return undefined
  // In the long games a single rival blocks a point; in the short ones it takes more than one
  // checker.
  if (to > 0 && goal.endsWith('r') && (!short || goal.length > 1)) return undefined
  // Leaving the board needs everybody in the last six points. A die that is too large also needs
  // nothing farther back: a 6 takes a checker off from 4 only if no own checker stands on 5 or
  // beyond.
  if (to === 0 && (from > 6 || ownFrom(7) || (die > from && ownFrom(from + 1)))) return undefined
  if (rules === 'crazy' && from <= 6 && die !== from) return undefined
  if (!short && from === 24 && fromHead > 0) {
    // A second checker may leave the head only with a double 3, 4 or 6, and only while 14 are
    // still there, that is, right after the first one of the game.
    const isRich = dice[0] === dice[1] && [3, 4, 6].includes(dice[0]!)
    if (!isRich || fromHead > 1 || source.length !== 14) return undefined
    // For 3 and 4 the landing after this one must be free of the rival too: with fours the hop
    // from 24 to 20 also looks at 16.
    if (dice[0] !== 6 && points[to - die]!.endsWith('r')) return undefined
  }
  // After a double 3 that has brought two from the head, the last checker on 21 must stay; crazy
  // rules know no such limit.
  if (!short && rules !== 'crazy' && fromHead === 2 && dice[0] === 3 && from === 21 && source.length === 1) {
    return undefined
  }
  const hit = short && rules !== 'tapa' && goal === 'r'
  const next = [...points]
  next[from] = source.slice(0, -1)
  // A checker that is hit simply disappears from the point. The search needs no rival bar, as only
  // the mover's hops are tried.
  next[to] = `${hit ? '' : goal}o`
  return {
    points: next,
    rivalOff: place.rivalOff,
    fromHead: fromHead + (from === 24 && !short ? 1 : 0),
    held: hit && table.caucasian && to <= 6 ? [...held, to] : held,
    hit,
  }
}

/** Six held points in a row that no rival has passed, seen on the rival's way: he has `(pips + 12) % 24` to go. */
function isShutIn(table: Table, { points, rivalOff }: Place): boolean {
  if (isShort(table) || rivalOff > 0) return false
  // Goes over points 13 to 24 and then 1 to 8, which starts at the end of the rival's way and runs
  // back along it.
  const way = Array.from({ length: 20 }, (_, step) => points[((step + 12) % 24) + 1]!.at(-1) ?? '.').join('')
  // Cut at the first rival checker, so only a wall in front of his foremost one counts. One that
  // he has already passed with a checker is allowed.
  return way.split('r')[0]!.includes('oooooo')
}

/** All hops in all orders; those that play the most pips are the legal ones. */
function legalWays(table: Table, start: Place, dice: number[]): Hop[][] {
  const ways: Hop[][] = []
  const walk = (place: Place, left: number[], way: Hop[]) => {
    // The set tries equal dice once per level; a double would otherwise yield the same ways many
    // times.
    for (const die of new Set(left)) {
      const rest = left.toSpliced(left.indexOf(die), 1)
      for (let from = 25; from > 0; from--) {
        const next = hop(table, place, from, die)
        if (!next) continue
        const longer = [...way, { from, to: Math.max(0, from - die), die, hit: next.hit }]
        const shutIn = isShutIn(table, next)
        if (!shutIn) ways.push(longer)
        if (!shutIn || !table.block6) walk(next, rest, longer)
      }
    }
  }
  walk(start, dice, [])
  const pips = (way: Hop[]) => way.reduce((sum, each) => sum + each.die, 0)
  // Counts the dice and not the distance travelled. If 6 and 5 can each be played but not both,
  // the ways with the 6 win; with no way at all the maximum is 0.
  const most = Math.max(0, ...ways.map(pips))
  return ways.filter(way => pips(way) === most)
}

interface Case {
  table: Table
  place: Place
  colour: Colour
}

/** Both sides on a few points each; narde also fresh from the head, and with long rows. */
function drawCase(rules: string, random: (below: number) => number): Case {
  const isOneOf = (chance: number) => random(chance) === 0
  const die = 1 + random(6)
  // The draws share one random sequence, so adding a draw or changing their order changes the
  // cases that follow.
  const table = { rules, dice: [die, isOneOf(2) ? die : 1 + random(6)], caucasian: isOneOf(2), block6: isOneOf(2) }
  const short = isShort(table)
  const scene = short ? 'any' : ['any', 'head', 'row'][random(3)]
  // A reach of 6 puts the checkers home, which brings up many cases of bearing off.
  const reach = [6, 12, 24][random(3)]!
  const ownPoints = Array.from({ length: 2 + random(6) }, () => 1 + random(reach))
  if (scene === 'head') ownPoints.fill(24)
  if (scene === 'row') {
    const first = 1 + random(18)
    // Seven points in a row, 24 at the farthest, with each left out once in six on average: whole
    // walls come up as well as broken ones.
    for (let pips = first; pips < first + 7; pips++) if (!isOneOf(6)) ownPoints.unshift(pips)
  }
  const points = Array<string>(26).fill('')
  // Fourteen and not fifteen: in the scene "head" this is the stack after its first checker has
  // gone, in keeping with the 1 in fromHead below.
  for (let n = 0; n < 14; n++) points[ownPoints[n % ownPoints.length]!] += 'o'
  const rivalPoints = Array.from({ length: 1 + random(5) }, () => 1 + random(24)).filter(pips => !points[pips])
  for (const pips of rivalPoints) points[pips] += isOneOf(3) ? 'rr' : 'r'
  // Puts a pinned checker on the board, with either side on top, which the draws above cannot
  // produce.
  if (rules === 'tapa' && rivalPoints[0]) points[rivalPoints[0]] = isOneOf(2) ? 'rooo' : 'orr'
  if (short && isOneOf(6)) points[25] = 'o'.repeat(1 + random(2))
  const fromHead = short ? 0 : scene === 'head' ? 1 : random(3)
  return { table, place: { points, rivalOff: isOneOf(6) ? 1 : 0, fromHead, held: [] }, colour: isOneOf(2) ? 0 : 1 }
}

/** The cell that is so many pips from the mover's tray. */
function cellOf(table: Table, colour: Colour, pips: number): number {
  if (pips === 25) return 24 + colour
  if (pips === 0) return 26 + colour
  // For colour 0 one pip is cell 11 and 24 pips are cell 12; for colour 1 it is the reverse, as
  // the two run against each other.
  if (isShort(table)) return (colour ? 11 + pips : 36 - pips) % 24
  // Here both run the same way, half a round apart: 24 pips are cell 0 for colour 0 and cell 12
  // for colour 1.
  return (colour ? 36 - pips : 24 - pips) % 24
}

function cellsOf({ table, place, colour }: Case): Stack[] {
  const cells = Array.from({ length: 28 }, (): Stack => [])
  const rival = colour ? 0 : 1
  place.points.forEach((stack, pips) => {
    cells[cellOf(table, colour, pips)] = [...stack].map(checker => (checker === 'o' ? colour : rival))
  })
  cells[26 + rival] = Array<Colour>(place.rivalOff).fill(rival)
  return cells
}

/** The first hops of the ways, and how far their checker can run on. */
function summarise(ways: Hop[][], name: (pips: number) => number) {
  const singles = new Map<string, string>()
  const steps = new Set<string>()
  // Sorted by the first die, so when two dice lead off the board from the same cell, the entry
  // with the smaller one is kept.
  for (const way of ways.toSorted((one, other) => one[0]!.die - other[0]!.die)) {
    const { from, to, die, hit } = way[0]!
    const key = `${name(from)}-${name(to)}`
    if (!singles.has(key)) singles.set(key, `${key} ${die}${hit ? '!' : ''}`)
    let last = way[0]
    for (const next of way) {
      // A run goes on while the same checker moves and ends after a hit, so the hop that hits is
      // still part of it.
      if (next !== way[0] && (last!.hit || next.from !== last!.to)) break
      steps.add(`${name(from)}-${name(next.to)}`)
      last = next
    }
  }
  return { singles: [...singles.values()].sort(), steps: [...steps].sort() }
}

describe('against every order of the dice', () => {
  it.each(['short', 'hyper', 'nack', 'tapa', 'long', 'crazy'])('%s', rules => {
    const random = dice(rules.charCodeAt(0))
    for (let n = 0; n < 200; n++) {
      const drawn = drawCase(rules, random)
      const { table, place, colour } = drawn
      // A double is played four times.
      const left = table.dice[0] === table.dice[1] ? [...table.dice, ...table.dice] : table.dice
      let ways = legalWays(table, place, left)
      const logic = new GammonLogic(rules, { caucasian: Number(table.caucasian), block6: String(Number(table.block6)) })
      const cells = cellsOf(drawn)
      logic.start(cells, colour, table.dice, undefined, place.fromHead)
      const found = () => ({
        singles: logic
          .singles()
          .map(({ from, to, die, kill }) => `${from}-${to} ${die}${kill ? '!' : ''}`)
          .sort(),
        steps: logic
          .steps()
          .map(({ from, to }) => `${from}-${to}`)
          .sort(),
      })
      const name = (pips: number) => cellOf(table, colour, pips)
      while (ways.length > 0) {
        // The message carries the number and the drawn case, enough to find a failure again.
        expect(found(), JSON.stringify({ n, ...drawn })).toEqual(summarise(ways, name))
        const { from, to, die } = ways[random(ways.length)]![0]!
        // The die is named because from and to alone may not tell which one was used.
        expect(logic.play(name(from), name(to), [die])).toBe(true)
        // Keeps the ways that begin with the hop just played, without that hop. Once none has
        // anything left, the turn is over.
        ways = ways.filter(way => way[0]!.from === from && way[0]!.die === die).map(way => way.slice(1))
        ways = ways.filter(way => way.length > 0)
      }
      // Also holds where no hop was possible at all: the loop has then not run, and the logic must
      // be complete from the start.
      expect([logic.complete, found()]).toEqual([true, { singles: [], steps: [] }])
      // The work is done in the condition: it undoes until undo reports that nothing is left.
      while (logic.undo());
      // Everything has to be as it was at the start, including fromhead, which returns to its
      // drawn value and not to 0.
      expect([logic.cells, logic.left, logic.playedpips, logic.fromhead, logic.restrict]).toEqual([
        cells,
        left,
        0,
        place.fromHead,
        [],
      ])
    }
  })
})

/** Draws below a limit, the same in every run. */
function dice(seed: number): (below: number) => number {
  const random = seededRandom(seed)
  return below => Math.floor(random() * below)
}
