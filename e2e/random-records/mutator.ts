/*
 * Makes damaged gate lines out of sound ones. `readLine` takes a text apart, `mutatedLines` picks
 * lines and sends most of their decoded values through `mutate`, which hands strings to
 * `mutateText`, and `writeLine` joins the parts again. Chance comes from the `random` passed down
 * through the calls, so a seeded one repeats the run, and one draw more or less changes what
 * follows it.
 */
import { wireValue } from '../../service/lines'
import { between, pick } from '../../service/world/random'
import type { Random } from '../../src/base/clock'
import { decodeValue } from '../../src/gate/protocol/values'

/**
 * Some sit just past a limit: 2 ** 31 is one more than a signed 32-bit integer holds, and 2 ** 53
 * one more than the largest safe integer.
 */
const NUMBERS = [-1, 0, 1, 2, 3, 4, 7, 11, 64, 0.5, -2.5, 1000, 99_999, 2 ** 31, -(2 ** 31), 2 ** 53, 1e21, 1e308]
const TEXTS = [
  ...['', ' ', ',', ',,,,,,,,,,,,', ':', ';', '-', '*', '?', '.', '#', '%', '%E0%A4', '\\', '(', '[', '{', '{}', '{a'],
  ...['"', "']", 'a\nb', 'a b', '\ud83d', '🂡♠', 'NaN', 'Infinity', 'null', 'true', '<b>x', '<img src=x>'],
  ...['__proto__', 'constructor', 'toString', 'length', 'x'.repeat(5000), '9'.repeat(400)],
]
/**
 * The same objects are handed out again and again, so `mutate` has to build new values and leave
 * its input as it was.
 */
const SHAPES: unknown[] = [null, true, false, [], {}, [null], [[]], [{}], { length: 1e9 }, { toString: 1, valueOf: 1 }]

const anything = (random: Random): unknown => pick(random, pick<unknown[]>(random, [NUMBERS, TEXTS, SHAPES]))

/** Most records are texts with a grammar of their own, so the damage is done inside them. */
function mutateText(text: string, random: Random): string {
  // The capturing group keeps the matches among the pieces: "e2-e4" gives e, 2, -, e, 4, and
  // joining them restores the text.
  const words = text.split(/(\d+|[a-z]+)/i).filter(Boolean)
  const at = between(random, 0, text.length)
  const swap = (word: unknown) => words.toSpliced(between(random, 0, words.length - 1), 1, String(word)).join('')
  return pick(random, [
    () => text.slice(0, at),
    () => text.slice(at),
    () => text.slice(0, at) + pick(random, TEXTS) + text.slice(at),
    () => text.repeat(pick(random, [2, 3, 40])).slice(0, 20_000),
    () => shuffled(words, random).join(''),
    () => swap(''),
    () => swap(pick(random, words) ?? ''),
    () => swap(pick(random, TEXTS)),
    () => swap(pick(random, NUMBERS)),
    () => text.replace(/\d+/g, digits => (random() < 0.3 ? String(pick(random, NUMBERS)) : digits)),
  ])()
}

/** The value with one thing wrong somewhere in it. */
function mutate(value: unknown, random: Random): unknown {
  if (random() < 0.12) return anything(random)
  if (random() < 0.04) return pick(random, [[value], { value }, JSON.stringify(value)])
  if (typeof value === 'string') return mutateText(value, random)
  // The three numbers in ten that get past this line are not objects, so the next line turns them
  // into anything.
  if (typeof value === 'number' && random() < 0.7) return pick(random, NUMBERS)
  if (value === null || typeof value !== 'object') return anything(random)
  const entries = Object.entries(value)
  if (entries.length === 0) return anything(random)
  const at = between(random, 0, entries.length - 1)
  const [key, member] = entries[at]!
  const way = random()
  if (way < 0.15) entries.splice(at, 1)
  else if (way < 0.2) entries.push([String(pick(random, [...TEXTS, ...NUMBERS])), member])
  else if (way < 0.23) entries.push(...Array.from({ length: 100 }, (_, n): [string, unknown] => [key + n, member]))
  else entries[at] = [key, mutate(member, random)]
  // An array drops the keys: what was added lands at its end, and what was removed leaves no hole.
  // In an object, an added key that was there already replaces the earlier value.
  return Array.isArray(value) ? entries.map(([, each]) => each) : Object.fromEntries(entries)
}

function shuffled<T>(list: readonly T[], random: Random): T[] {
  return list
    .map(item => ({ item, place: random() }))
    .sort((a, b) => a.place - b.place)
    .map(({ item }) => item)
}

/** A line of the gate about one record: `PUSH chat_room_9.message -seq=3 {…}`. */
export interface Line {
  verb: string
  topic: string
  record: string
  /** "-seq=3 ", or nothing. */
  flags: string
  wire: string
}

/**
 * Gives one line or none, so that `flatMap` drops texts that do not fit. The space after the
 * record is required even before an empty value, and the value may run over line breaks.
 */
export function readLine(text: string): Line[] {
  const [, verb, topic = '', record = '', flags = '', wire = ''] =
    /^(SET|SEND|MSET|LIST|PUSH) ([^ .]+)\.(\S+) (-seq=\d+ )?(.*)$/s.exec(text) ?? []
  return verb ? [{ verb, topic, record, flags, wire }] : []
}

export const writeLine = ({ verb, topic, record, flags, wire }: Line) => `${verb} ${topic}.${record} ${flags}${wire}`

/**
 * So many lines made of sound ones. Each record has the same chance, however seldom the service sends it; in between,
 * runs of lines come in their true order, so that the damage meets a game that is under way.
 */
export function mutatedLines(sound: readonly Line[], rare: readonly Line[], count: number, random: Random): Line[] {
  const byRecord = (lines: readonly Line[]) =>
    [...new Set(lines.map(({ record }) => record))].map(name => lines.filter(({ record }) => record === name))
  const [usual, others] = [byRecord(sound), byRecord([...sound, ...rare])]
  const any = () => pick(random, pick(random, random() < 0.7 ? usual : others))
  const lines: Line[] = []
  const damaged = (line: Line): Line => {
    const way = random()
    if (way < 0.03) return { ...line, verb: 'DEL', flags: '', wire: '' }
    if (way < 0.1 && line.flags) return { ...line, flags: `-seq=${pick(random, [...NUMBERS, 'x'])} ` }
    if (line.verb === 'MSET') return { ...line, wire: mutateText(line.wire, random).replaceAll('\n', ' ') }
    // With flags, a line below 0.1 has already returned, so it is lines without flags that take
    // the value of another pick here. The loop then damages the value at least once, and again
    // with a chance of 0.35 each time.
    let value = decodeValue(way < 0.08 ? any().wire : line.wire)
    do value = mutate(value, random)
    while (random() < 0.35)
    // The mirror drops an item whose number it has had.
    return { ...line, flags: line.flags && `-seq=${lines.length} `, wire: wireValue(value) }
  }
  // A run may overshoot: with `count` 2000 and 1999 lines made, 15 more give 2014. `sound` must
  // not be empty, since every turn draws from it.
  while (lines.length < count) {
    const from = between(random, 0, sound.length - 1)
    if (random() < 0.02) lines.push(...sound.slice(from, from + 15))
    else lines.push(random() < 0.1 ? any() : damaged(any()))
  }
  return lines
}
