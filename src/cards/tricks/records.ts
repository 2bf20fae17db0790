import { log } from '../../base/log'
import { numberOf, readText, textOf } from '../../gate/read'
import { readBySeat, readFields, readRaw, TABLE_RECORDS } from '../../table/records'
import type { Routes } from '../../table/routes'

type Fields = Readonly<Record<string, unknown>>

/** Lines and the places in them are counted as seats are; empty places are made up to the one that is named. */
const MOST_PLACES = 64

/** Seat 0 is a seat like any other; "" and -1 are none. */
export function readSeat(raw: unknown): number | undefined {
  const seat = numberOf(raw)
  return seat !== undefined && Number.isInteger(seat) && seat >= 0 && seat < MOST_PLACES ? seat : undefined
}

const listOf = (raw: unknown): readonly unknown[] =>
  Array.isArray(raw) ? raw : typeof raw === 'string' ? [...raw] : []
/** An optional list, which may also come empty. */
const givenList = (raw: unknown): readonly unknown[] | undefined =>
  Array.isArray(raw) && raw.length > 0 ? raw : undefined
const cardsOf = (raw: unknown): string => (Array.isArray(raw) ? raw.map(readText).join('') : readText(raw))

/** An empty value says "nothing"; any other that cannot be read leaves a line in the log. */
function unread(record: string, raw: unknown): undefined {
  if (raw) log(`cards: ${record} skipped, cannot read ${JSON.stringify(raw)}`)
  return undefined
}

/** The place of a trick string's entry that names no seat: the middle of the last trick. */
const CENTRE_LINE = 4

export interface TrickEntry {
  place: number
  cards: string
}

/** "3d9,*0da": the cards in the order in which they were played. */
export function readTrick(raw: unknown): TrickEntry[] {
  const entries = readText(raw).split(',').filter(Boolean)
  return entries.map(entry => {
    const [, seat, cards = ''] = /^\*?(\d)?(.*)$/s.exec(entry) ?? []
    return { place: seat ? Number(seat) : CENTRE_LINE, cards }
  })
}

export interface CardMove {
  /** The value as it came. */
  text: string
  seat: number
  /** A bare seat: what it has played returns to its hand. */
  isTakeBack: boolean
  /** A card list, or "*" for the whole hand. */
  cards: string
  target: string | undefined
}

/** "2sa", "1hk:trash", "0d6:B12", or the bare seat "2"; "266" is the double six of seat 2. */
export function readCardMove(raw: unknown): CardMove | undefined {
  const text = readText(raw)
  const match = /^(\d)([^:]*)(?::([^:]*))?/.exec(text)
  if (!match) return unread('cardmove', raw)
  const [, seat, cards = '', target] = match
  return { text, seat: Number(seat), isTakeBack: text.length === 1, cards, target: target || undefined }
}

export interface TrickEnd {
  taker: number | undefined
  /** The hand that leads next. */
  next: number | undefined
  /** Who plays that hand: the declarer when the dummy leads. */
  player: number | undefined
  /** How long the service waits before it offers the lead, in ms. */
  pause: number
}

/** The taker's seat, or {plno | owner, next, next_real, pause}. */
export function readTrickEnd(raw: unknown): TrickEnd | undefined {
  if (raw == null || raw === '') return undefined
  const fields = readFields(raw)
  const bare = readSeat(raw)
  if (!fields) return { taker: bare, next: bare, player: bare, pause: 0 }
  const next = readSeat(fields.next)
  return {
    taker: readSeat(fields.plno) ?? readSeat(fields.owner),
    next,
    player: readSeat(fields.next_real) ?? next,
    pause: numberOf(fields.pause) ?? 0,
  }
}

export interface OfferedCards {
  seat: number | undefined
  cards: string
  /** Holder keys joined by "+"; empty for the seat's trick place. */
  targets: string
}

export interface Offer {
  plno: number | undefined
  entries: readonly OfferedCards[]
  /** Card lists joined by ";"; an empty text stands for the whole hand. */
  groups: string | undefined
  /** How many cards are chosen in one move; 0 for a single card. */
  multi: number
  min: number | undefined
  max: number | undefined
  /** Caption of the drop button. */
  text: string
}

export interface MoveRecord {
  /** All that came: kinds that extend the card table read fields of their own. */
  raw: Fields
  /** The seat that an operator's `onemove` is meant for. */
  plno: number | undefined
  on: Offer | undefined
  /** The special buttons to show, each with its caption or "". */
  special: ReadonlyMap<string, string>
  /** The codes of the cards that count as a wrong choice, in one text. */
  wrong: string
}

/** {"on":{"plno":0,"cards":"da53,hk:B10+B11"},"special":"beru hvatit:{Pass}"} */
export function readMove(raw: unknown): MoveRecord | undefined {
  const fields = readFields(raw)
  if (!fields) return unread('move', raw)
  const on = readFields(fields.on)
  const specials = readText(fields.special).split(/[\s,]+/)
  return {
    raw: fields,
    plno: readSeat(fields.plno) ?? readSeat(on?.plno),
    on: on && readOffer(on),
    special: new Map(
      specials.filter(Boolean).map(special => {
        const [name = '', ...caption] = special.split(':')
        return [name.toLowerCase(), caption.join(':')]
      }),
    ),
    wrong: Array.isArray(fields.wrong) ? fields.wrong.map(readText).join(',') : readText(fields.wrong),
  }
}

function readOffer(on: Fields): Offer {
  const plno = readSeat(on.plno)
  const entries = readText(on.cards).split(',').filter(Boolean)
  return {
    plno,
    entries: entries.map(entry => {
      const parts = entry.split(':')
      const seat = plno ?? readSeat(parts.shift())
      return { seat, cards: parts[0] ?? '', targets: parts[1] ?? '' }
    }),
    groups: textOf(on.groups),
    multi: numberOf(on.multi) ?? 0,
    min: numberOf(on.min) || undefined,
    max: numberOf(on.max) || undefined,
    text: readText(on.text),
  }
}

/** "sa,12" and "sa,?12" become the hand string "sa?12": the open card with the count of the pack on it. */
export function readPack(raw: unknown): string {
  const [cards = '', left = ''] = readText(raw).split(',')
  if (left.startsWith('?')) return cards + left
  return Number(left) ? `${cards}?${left}` : cards
}

export interface Talon {
  cards: string
  target: string
  from: string
}

/** "<cards>[:<target>[:<from>]]"; with the target "l" the cards are a trick string. */
function readTalon(raw: unknown): Talon {
  const [cards = '', target = '', from = ''] = readText(raw).split(':')
  return { cards, target, from }
}

function readUnflop(raw: unknown): { plno: number | undefined; trick: TrickEntry[] } | undefined {
  const fields = readFields(raw)
  return fields ? { plno: readSeat(fields.plno), trick: readTrick(fields.cards) } : unread('unflop', raw)
}

export interface BattleState {
  except: number | undefined
  /** A line that is left out stays as it is. */
  lines: readonly (string | undefined)[] | undefined
}

function readBattle(raw: unknown): BattleState | undefined {
  const fields = readFields(raw)
  if (!fields) return unread('battle', raw)
  const lines = givenList(fields.lines)?.map(line => (line == null ? undefined : readText(line)))
  return { except: readSeat(fields.except), lines }
}

export interface BattleMove {
  cards: string
  from: number | undefined
  to: number | undefined
  line: number
  /** The position of each card in the line. */
  on: readonly (number | undefined)[]
  /** The cards leave as a trick, and do not join the hand. */
  trick: boolean
}

function readBattleMove(raw: unknown): BattleMove | undefined {
  const fields = readFields(raw)
  if (!fields) return unread('battle move', raw)
  return {
    cards: cardsOf(fields.cards),
    from: readSeat(fields.from),
    to: readSeat(fields.to),
    line: readSeat(fields.line) ?? 0,
    on: (Array.isArray(fields.on) ? fields.on : [fields.on]).map(readSeat),
    trick: Boolean(fields.trick),
  }
}

export interface MakeableTricks {
  waiting: boolean
  /** Strain and seat are capital letters. */
  tricks(strain: string, seat: string): number
}

function readMakeable(raw: unknown): MakeableTricks | undefined {
  const fields = readFields(raw)
  if (!fields) return unread('ddsolution', raw)
  if (fields.error) return undefined
  return {
    waiting: Boolean(fields.waiting),
    tricks: (strain, seat) => numberOf(readFields(fields[strain])?.[seat]) ?? 0,
  }
}

export interface Solution {
  cards: string
  marks: readonly string[]
  tricks: readonly (number | undefined)[]
  best: number | undefined
}

function readSolution(raw: unknown): Solution | undefined {
  const fields = readFields(raw)
  if (!fields) return unread('solution', raw)
  return {
    cards: cardsOf(fields.cards),
    marks: listOf(fields.marks).map(readText),
    tricks: listOf(fields.tricks).map(numberOf),
    best: numberOf(fields.best),
  }
}

export interface NextPlay {
  /** `cards` are all that score the same: "sakq". */
  plays: readonly { cards: string; score: number }[] | undefined
  next: number | undefined
  trickstaken: number
  level: number
  declarerplays: boolean | undefined
  misere: boolean
  inhand: number | undefined
  prognosis: string
}

export function readNextPlay(raw: unknown): NextPlay | undefined {
  const fields = readFields(raw)
  if (!fields) return unread('ddnextplay', raw)
  const plays = givenList(fields.plays)?.map(play => readFields(play) ?? {})
  return {
    plays: plays?.map(({ suit, rank, equals, score }) => ({
      cards: (readText(suit) + readText(rank) + cardsOf(equals)).toLowerCase(),
      score: numberOf(score) ?? 0,
    })),
    next: readSeat(fields.next),
    trickstaken: numberOf(fields.trickstaken) ?? 0,
    level: numberOf(fields.level) ?? 0,
    declarerplays: fields.declarerplays == null ? undefined : Boolean(fields.declarerplays),
    misere: Boolean(fields.misere),
    inhand: numberOf(fields.inhand),
    prognosis: readText(fields.prognosis),
  }
}

const readPrognosis = (raw: unknown): string => readText(readFields(raw)?.prognosis ?? raw)

export const CARD_RECORDS = {
  ...TABLE_RECORDS,
  hands: readBySeat,
  move: readMove,
  onemove: readMove,
  cardmove: readCardMove,
  undocardmove: readText,
  cardmoves: readTrick,
  tricklast: readTrick,
  trickdone: readTrickEnd,
  unflop: readUnflop,
  talon: readTalon,
  pack: readPack,
  /** "<count>[:<more>]" for each seat or side. */
  tricks: (raw: unknown) => readBySeat(raw).map(entry => entry.split(':')[0] ?? ''),
  dealpoints: readBySeat,
  battle: readBattle,
  bbattle: readBattle,
  battleexcept: readSeat,
  bmove: readBattleMove,
  bflop: readBattleMove,
  bdraw: readBattleMove,
  ddsolution: readMakeable,
  solution: readSolution,
  ddnextplay: readNextPlay,
  ddprognosis: readPrognosis,
  missions: readRaw,
  professor: readRaw,
}

export type CardRoutes = Routes<typeof CARD_RECORDS>
