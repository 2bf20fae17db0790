import { makeplno } from '../../cards/deal/cards'
import { playedCards } from './play'
import { type PbnTag, pbnBlocks, pbnTags, withoutComments } from './tags'

/** A board read from PBN: every tag under its name in lower case, and what is made of them. */
export interface PbnBoardRecord {
  [tag: string]: unknown
  deal?: string
  dealer?: string
  /** The hands as written: "akq.jt9..2", or "-" for one that is not given. */
  n?: string
  e?: string
  s?: string
  w?: string
  /** Other layouts of the same deal. */
  variants?: string[]
  /** The dealer, ":", and the calls: "N:1C,Pass,1NT". */
  auction?: string
  leader?: string
  /** The cards in the order played, one code after another. */
  p?: string
  mode?: string
  /** The solver's seat in a puzzle. */
  me?: string
  puzzle?: string
  /** The rules of the robots. */
  strategy?: string
  /** For North-South. */
  score?: number
  players?: string[]
  boardno?: number
  /** The text that the board was read from. */
  pbn?: string
  /** The same deal as it was played at several tables. */
  protocols?: PbnBoardRecord[]
}

/** Fields that are made, never taken from a tag of the same name: they hold no text. */
const MADE = new Set(['variants', 'players', 'boardno', 'protocols'])

/** Some programs write "N-S", and "?" for what they do not know. */
const tidy = (value: string): string | undefined =>
  value.replace(/^([ne])\W([sw])$/i, '$1$2').replace(/^\?$/, '') || undefined

/** Calls as some programs write them, and as everybody reads them. */
const OTHER_CALLS: readonly (readonly [RegExp, string])[] = [
  [/\ball[\s-]?pass\b/gi, 'AP'],
  [/\br(?:e|e-)?dbl\b/gi, 'XX'],
  [/\bdbl\b/gi, 'X'],
]
const callsOf = (section: string): string =>
  OTHER_CALLS.reduce((text, [written, call]) => text.replace(written, call), withoutComments(section))

/** Reads the boards of a PBN text; nothing when the text holds no tag. Blocks that repeat a deal join its board. */
export function parse_pbn(text: string): PbnBoardRecord[] | undefined {
  const boards: PbnBoardRecord[] = []
  let former: { tags: PbnTag[]; record: PbnBoardRecord } | undefined
  let hasTags = false
  for (const block of pbnBlocks(text)) {
    const tags = pbnTags(block, former?.tags ?? [])
    hasTags ||= tags.length > 0
    const record = readBoard(tags)
    if (!record.deal) continue
    const board = boards.at(-1)
    if (board && former && former.record.deal === record.deal && former.record.dealer === record.dealer) {
      board.protocols ??= [former.record]
      board.protocols.push(record)
    } else {
      boards.push({ ...record, pbn: block.trim() })
    }
    former = { tags, record }
  }
  return hasTags ? boards : undefined
}

function readBoard(tags: readonly PbnTag[]): PbnBoardRecord {
  const texts = Object.fromEntries(
    tags.filter(({ name }) => !MADE.has(name)).map(({ name, value, section }) => [name, value ?? section]),
  )
  const record: PbnBoardRecord = { ...texts }
  for (const name of ['dealer', 'vulnerable']) {
    if (texts[name] !== undefined) record[name] = tidy(texts[name].trim())
  }
  for (const tag of tags) readTag(record, tag)
  const play = tags.findLast(({ name }) => name === 'play')
  if (play) record.p = playedCards(withoutComments(play.section), record)
  if (texts.score !== undefined) record.score = parsepbnscore(texts.score, texts.declarer)
  if (texts.board && Number.isFinite(Number(texts.board))) record.boardno = Number(texts.board)
  record.players = ['north', 'east', 'south', 'west'].map(seat => texts[seat] ?? '')
  return record
}

/** Fills in what a tag means beyond its text. */
function readTag(record: PbnBoardRecord, { name, value = '', section }: PbnTag): void {
  switch (name) {
    case 'deal':
      fillDeal(record, value)
      break
    case 'variant':
      if (value) (record.variants ??= []).push(value)
      break
    case 'auction':
      record.auction = `${value || record.dealer || 'N'}:${callsOf(section).replace(/\s+/g, ',')}`
      break
    case 'play':
      record.leader = value
      break
    case 'puzzle': {
      const [me = '', puzzle = ''] = value.split(/[\s:]+/)
      Object.assign(record, { mode: 'puzzle', me, puzzle })
      if (section) record.strategy = section
      break
    }
    case 'strategy':
      if (section) record.strategy = section
  }
}

/** Gives the seats the hands of "E:akq.j..2 ...": the first to the named seat, the others clockwise from it. */
export function fillDeal(record: PbnBoardRecord, deal: string): PbnBoardRecord {
  const [, first, hands = ''] = /^(?:(\w):)?(.*)$/s.exec(deal.trim()) ?? []
  const single = hands.trim().split(/\s/)
  // Two blanks leave a hand out, unless they stand between all hands.
  const parts = single.length > 4 ? hands.trim().split(/\s+/) : single
  for (const [index, hand] of parts.slice(0, 4).entries()) {
    const seat = (['n', 'e', 's', 'w'] as const)[(makeplno(first) + index) % 4]
    if (seat) record[seat] = hand
  }
  return record
}

/** The score for North-South of "NS 620", "EW 100" or "620", which is the declarer's. */
export function parsepbnscore(score: string, declarer = ''): number {
  const [, side, points] = /^\s*(?:(NS|EW)\s+)?([+-]?\d+)/i.exec(score) ?? []
  const value = Number(points ?? 0)
  if (side) return side.toUpperCase() === 'EW' ? 0 - value : value
  if (value < 0) return 0
  return /^[ew]/i.test(declarer) ? 0 - value : value
}
