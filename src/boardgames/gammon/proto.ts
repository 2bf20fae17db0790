/*
 * Turns a textual game record into replay frames and log cells. A generator walks the
 * dot-separated entries in order, carrying the side to move, the cube value and an opening
 * snapshot that is used once, and passes rolls and doubles on to generators of their own. The
 * consumer awaits a frame before it takes the next entry, so the order of the yields decides which
 * frame names a log cell without a text.
 */
import type { Game } from '../../table/game'
import type { Frame } from '../../table/replay/gameplay'
import { barOf, type Colour, letterOf, other, startPosition } from './position'

/** A frame of the replay, or a cell of its log; a cell without a text takes the name of the frame before it. */
export type Entry = { frame: Frame } | { column: Colour; text?: string }

const FRAME_MS = 500

/** A record counts points from the mover's side: 25 is the bar, 0 is off. */
export function proto2real(point: number, isShort: boolean, side: Colour): number {
  if (point === 0) return barOf(side) + 2
  if (point === 25) return barOf(side)
  // The sides of the short game run in opposite directions: point 24 is cell 11 for black, but
  // cell 12 for white.
  if (isShort && side === 1) return (point + 11) % 24
  return !isShort && side === 0 ? 24 - point : (36 - point) % 24
}

/** Counts the uses of the dice that a step of so many pips makes: up while gathering them, down while playing. */
function adddicecounter(first: number, second: number, pips: number, uses: number[], direction: 1 | -1): void {
  // Gathering stops at four uses of a double or one of a plain die, playing at zero.
  const limit = direction < 0 ? 0 : first === second ? 4 : 1
  const add = (die: number, times = 1) => (uses[die] = (uses[die] ?? 0) + direction * times)
  // A die at its limit passes the step on: two checkers borne off from point 5 with 65 count the
  // 5, then the 6.
  if ((pips === first || pips === second) && uses[pips] !== limit) add(pips)
  else if (pips > first && pips > second) {
    // A combined step makes several uses: 12 pips with 66 count two sixes, 4 pips with 31 one of
    // each die.
    add(first, first === second ? pips / first : 1)
    if (first !== second) add(second)
  } else if (pips < second && [0, 1].includes((uses[second] ?? 0) + direction)) add(second)
  else add(first)
}

/** "66h": the dice with what is gone of them. */
function calcleftdices(first: number, second: number, uses: readonly number[]): string {
  if (first !== second) return [first, second].map(die => die + (uses[die] ? '' : 'f')).join('')
  // Each die shown for a double stands for two uses, and the second goes first: three left give
  // "66h", one gives "6h6f".
  const left = uses[first] ?? 0
  return [left, Math.max(0, left - 2)].map(count => first + (['f', 'h'][count] ?? '')).join('')
}

function* readRoll(roll: string, parts: readonly string[], side: Colour, isShort: boolean, start?: object) {
  const [first = 0, second = 0] = [...roll].map(Number)
  const drops = parts.indexOf('Drops')
  const points = (drops < 0 ? parts : parts.slice(0, drops)).map(Number)
  const steps = points.flatMap((from, index) =>
    index % 2 || index + 1 === points.length ? [] : { from, to: points[index + 1]! },
  )
  const uses = Array<number>(7).fill(0)
  const bgdices = () => letterOf(side) + calcleftdices(first, second, uses)
  const name = (parts.length === 0 ? '⭕' : side ? '⚫' : '⚪') + roll
  // All steps are counted before the first frame, so a die that none of them uses shows as gone at
  // once: "w52" gives "w5f2f".
  for (const { from, to } of steps) adddicecounter(first, second, from - to, uses, 1)
  const play = { arrows: String(side), bgdices: bgdices() }
  yield { frame: start ? { name, snapshot: { ...start, ...play } } : { name, play, duration: FRAME_MS } }
  for (const { from, to } of steps) {
    adddicecounter(first, second, from - to, uses, -1)
    const bgmove = [from, to].map(point => proto2real(point, isShort, side)).join(' ')
    yield { frame: { name, play: { bgmove, bgdices: bgdices() }, duration: FRAME_MS } }
  }
  yield { column: side }
  if (drops >= 0) yield { column: side, text: 'Drops' }
}

function* readDouble(cube: number, isTaken: boolean, side: Colour): Generator<Entry> {
  const mark = cube === 1 ? '🟡' : cube === 2 ? '🟠' : '🔴'
  const frame = (name: string, play: Record<string, string>) => ({ frame: { name, play, duration: FRAME_MS } })
  yield frame(`${mark} Double`, { cube: `${2 * cube}:${side}:?` })
  yield { column: side, text: `${mark} x ${2 * cube}` }
  yield isTaken
    ? frame(`${mark}✔`, { cube: `${2 * cube}:${other(side)}` })
    : frame(`${mark} Drop`, { state: 'finished' })
  yield { column: other(side) }
}

/** Reads "w31-8-5-6-5.double-2.64-24-18-18-14". The record is trusted. */
export function* readRecord(record: string, bgtype: string): Generator<Entry> {
  let side: Colour = 0
  let cube = 1
  let start: object | undefined = { bgpos: startPosition(bgtype), cube: '' }
  for (const entry of record.split('.')) {
    const [head = '', ...parts] = entry.split('-')
    if (/^drop/i.test(head)) yield { column: side, text: 'Drops' }
    else if (head === 'double') {
      // The answer repeats the doubled value: with the cube at 2, "double-4" is a take and
      // "double-0" a drop.
      const isTaken = Number(parts[0]) === 2 * cube
      yield* readDouble(cube, isTaken, side)
      if (isTaken) cube *= 2
    } else {
      if (/^[wb]/.test(head)) side = head[0] === 'b' ? 1 : 0
      const roll = head.replace(/^[wb]/, '')
      // An entry without a roll, as after a trailing dot, ends the whole reading.
      if (!roll) return
      yield* readRoll(roll, parts, side, bgtype.includes('short'), start)
      start = undefined
      side = other(side)
    }
  }
}

export async function parse({ replay }: Game, record: string, bgtype: string): Promise<void> {
  for (const entry of readRecord(record, bgtype)) {
    if ('frame' in entry) await replay.addFrame(entry.frame)
    else replay.protocol?.addLog(entry.column, entry.text)
  }
}
