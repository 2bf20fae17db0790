import { flagOf, listOf, numberOf, readText, recordOf, textOf } from '../gate/read'

type Fields = Readonly<Record<string, unknown>>

export const readRaw = (raw: unknown): unknown => raw

/** One text for each seat: "5,3,,0". None for an empty record. */
export function readBySeat(raw: unknown): readonly string[] {
  if (Array.isArray(raw)) return raw.map(readText)
  const text = readText(raw)
  return text ? text.split(',') : []
}

/** Seats written as digits ("02") or as a list. */
export const readSeats = (raw: unknown): readonly number[] =>
  Array.isArray(raw) ? raw.flatMap(seat => numberOf(seat) ?? []) : (readText(raw).match(/\d/g) ?? []).map(Number)

/** The members of a structured record; undefined for a text or an empty record. */
export const readFields = (raw: unknown): Fields | undefined => (recordOf(raw) === raw ? recordOf(raw) : undefined)

const TEXTS = [
  ...['id', 'type', 'group', 'chainid', 'title', 'icon', 'founder', 'team_id', 'club_id', 'reger', 'back', 'room'],
  ...['location', 'baseno', 'operator', 'teacher', 'manage', 'hall', 'roomchatid', 'roomchatchannel', 'currsymbol'],
] as const
const FLAGS = [
  ...['tourcompleted', 'teams', 'viewproto', 'withrobots', 'coinche', 'prefa', 'cube', 'teaching', 'vugraph'],
  ...['mayfounderstop', 'escape', 'solo', 'pinned', 'official', 'showmytimer'],
] as const

export interface Tour {
  readonly id: string
  readonly name: string
  readonly offline: boolean
  readonly match: boolean
  readonly teams: boolean
}

/** What the service says of a table. A text that it left out is empty. */
export interface GameInfo
  extends Readonly<Record<(typeof TEXTS)[number], string>>,
    Readonly<Record<(typeof FLAGS)[number], boolean>> {
  /** The seat count. */
  readonly sides: number | undefined
  readonly admins: readonly string[]
  readonly tour: Tour | undefined
  /** All fields as they came, for those that only one feature reads. */
  readonly raw: Fields
}

/** No table has more, a gathering of two teams included. */
export const LARGEST_TABLE = 20

function readSeatCount(raw: unknown): number | undefined {
  const count = numberOf(raw) ?? -1
  return Number.isInteger(count) && count >= 0 && count <= LARGEST_TABLE ? count : undefined
}

export function gameInfoOf(raw: Fields): GameInfo {
  const tour = readFields(raw.tour)
  const texts = Object.fromEntries(TEXTS.map(name => [name, readText(raw[name])]))
  const flags = Object.fromEntries(FLAGS.map(name => [name, flagOf(raw[name])]))
  return {
    ...(texts as Record<(typeof TEXTS)[number], string>),
    ...(flags as Record<(typeof FLAGS)[number], boolean>),
    sides: readSeatCount(raw.sides),
    admins: readBySeat(raw.admins).map(id => id.trim()),
    tour: tour && {
      id: readText(tour.id),
      name: readText(tour.name),
      offline: flagOf(tour.offline),
      match: flagOf(tour.match),
      teams: flagOf(tour.teams),
    },
    raw,
  }
}

function readGame(raw: unknown): GameInfo | undefined {
  const fields = readFields(raw)
  return fields && gameInfoOf(fields)
}

export interface DealInfo {
  /** 0: unknown. */
  readonly number: number
  /** The vulnerable sides as the service wrote them: "02", "ns", "all". Undefined when it says nothing of them. */
  readonly vuln: string | undefined
  readonly dealer: number | undefined
  readonly scoring: string
  /** The preferans seat that sits this deal out. */
  readonly prefdummy: number | undefined
  readonly undertitle: string
  readonly raw: Fields
}

/** A side letter or a seat digit as the seat's number. */
export function seatOfSide(side: string): number | undefined {
  const index = side ? 'NESWnesw0123'.indexOf(side[0]!) : -1
  return index < 0 ? undefined : index % 4
}

export function readDeal(value: unknown): DealInfo {
  const raw = recordOf(value)
  return {
    number: numberOf(raw.number) ?? 0,
    vuln: textOf(raw.vuln),
    dealer: seatOfSide(readText(raw.dealer)),
    scoring: readText(raw.scoring),
    prefdummy: numberOf(raw.prefdummy),
    undertitle: readText(raw.undertitle),
    raw,
  }
}

/** Two moments of the service between which a bar drains. */
export interface Countdown {
  readonly timerto?: number | undefined
  readonly timerfrom?: number | undefined
}

export interface BigState extends Countdown {
  readonly text: string
  readonly type?: string | undefined
  readonly winner?: number | undefined
  /** The seats that the text is about. */
  readonly places?: readonly number[] | undefined
  readonly protocol?: string | undefined
  /** How long it shows, ms. */
  readonly period?: number | undefined
  readonly hidetime?: number | undefined
}

function readCountdown(raw: unknown): Countdown {
  const { timerto, timerfrom } = recordOf(raw)
  return { timerto: numberOf(timerto), timerfrom: numberOf(timerfrom) }
}

function readBigState(raw: unknown): BigState | undefined {
  const fields = readFields(raw)
  if (!fields) return readText(raw) ? { text: readText(raw) } : undefined
  return {
    ...readCountdown(fields),
    text: readText(fields.text),
    type: textOf(fields.type),
    winner: numberOf(fields.winner),
    places: readSeats(fields.places),
    protocol: textOf(fields.protocol),
    period: numberOf(fields.period),
    hidetime: numberOf(fields.hidetime),
  }
}

export interface TableEvent {
  readonly type: string
  /** Undefined for an event that came as a bare word. */
  readonly text: string | undefined
}

function readEvent(raw: unknown): TableEvent {
  const fields = readFields(raw)
  return fields
    ? { type: readText(fields.type), text: readText(fields.text) }
    : { type: readText(raw), text: undefined }
}

/** Ratings by seat come as a list, or as a record whose keys are seats. */
function readRatings(raw: unknown): readonly (readonly [seat: number, rating: string])[] {
  const entries = readFields(raw) ? Object.entries(recordOf(raw)) : [...readBySeat(raw).entries()]
  return entries.map(([seat, rating]) => [Number(seat), readText(rating)] as const).filter(([, rating]) => rating)
}

/** The records that every table knows, each with its reader. A kind spreads this into its own map. */
export const TABLE_RECORDS = {
  game: readGame,
  title: readText,
  tv: (raw: unknown) => readText(recordOf(raw).phase),
  tour: (raw: unknown) => numberOf(recordOf(raw).time),
  deal: readDeal,
  author: (raw: unknown) => readFields(raw) && readText(recordOf(raw).icon),

  players: readBySeat,
  secretplayer: readText,
  timers: readBySeat,
  bids: readBySeat,
  whiteside: numberOf,
  ratings: readRatings,
  presence: readBySeat,
  robotplays: readSeats,
  outs: (raw: unknown) => numberOf(raw) ?? 0,
  nochat: readSeats,

  waiting: readSeats,
  arrows: readSeats,
  move: readRaw,
  cardmove: readRaw,
  tricks: (raw: unknown) => (listOf(raw).length > 0 || readText(raw) ? readBySeat(raw) : undefined),
  toast: readText,
  msg: readText,
  playsound: (raw: unknown) => (typeof raw === 'string' ? raw : ''),

  state: readText,
  strstate: readText,
  bigstate: readBigState,
  automove: readCountdown,
  event: readEvent,
  lastevent: readRaw,
  closed: (raw: unknown) => readText(readFields(raw)?.reason ?? raw),
  giveup: readBySeat,
  undo: readRaw,
  claimaccepted: (raw: unknown) => readFields(raw) && readText(recordOf(raw).tricks),

  contract: readText,
  dealinitial: readText,
  trump: readText,
  bidbox: readRaw,
  onebidbox: readRaw,
  kitapi: readRaw,

  /** These two the table writes itself. */
  placechanged: readRaw,
  gaveup: readRaw,
}
