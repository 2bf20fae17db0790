import type { Clock } from '../../base/clock'
import type { End } from '../../base/scope'
import { listOf, numberOf, recordOf } from '../../gate/read'
import { person } from '../../gate/session'
import type { Deal } from './deal'
import { boardsOf, fieldText, isBlank, isUnreadable, readStartData, type StartData } from './start-data'

export type PuzzleText = 'description' | 'hint' | 'solution'

export interface BoardProgress {
  started?: boolean
  completed?: boolean
  /** The text that was shown last. */
  viewed?: PuzzleText
}

export interface Position {
  boardIndex: number
  /** The hands as dealt, and what else the board gave: together they tell one deal from another. */
  PBN: string
  given: string
  /** The calls, the contract and the cards played. */
  a: string
  c: string
  _p: string
}

export interface ProgressRecord {
  /** Whose it is; a guest has no name. */
  by?: string | undefined
  /** The deals themselves, when only this device has them. */
  data?: StartData | undefined
  /** Where the board in view stands. */
  state?: Position | undefined
  /** Where the user left the deals of the viewer, the latest last. */
  left?: readonly Position[]
  boards: Record<number, BoardProgress>
  currentBoard: number
  /** What the event's viewer showed. */
  place?: string | undefined
  /** The completed share of a set: "67%". */
  status?: string
}

const WRITE_PAUSE = 500
/** More than any evening's boards. */
const MOST_LEFT = 100

/** What a record lacks that was damaged or comes from another build; what this one does not know stays in it. */
export function readProgress(kept: unknown): ProgressRecord | undefined {
  if (!kept) return undefined
  const record = recordOf(kept)
  const data = readStartData(record.data)
  const hasDeals = !isBlank(data) && !boardsOf(data).every(isUnreadable)
  const boards = Object.entries(recordOf(record.boards)).map(([index, mark]) => [index, recordOf(mark)])
  return {
    ...record,
    data: hasDeals ? data : undefined,
    state: positionsOf([record.state])[0],
    left: positionsOf(listOf(record.left)),
    boards: Object.fromEntries(boards),
    currentBoard: numberOf(record.currentBoard) ?? 0,
  }
}

const positionsOf = (list: readonly unknown[]): Position[] =>
  list.map(recordOf).flatMap(position => {
    const boardIndex = numberOf(position.boardIndex)
    const text = (name: string) => fieldText(position, name)
    const texts = { PBN: text('PBN'), given: text('given'), a: text('a'), c: text('c'), _p: text('_p') }
    return boardIndex === undefined ? [] : { ...position, boardIndex, ...texts }
  })

const givenBy = ({ board, mode, myplace }: Deal): string =>
  [mode, myplace, ...['auction', 'contract', 'declarer', 'p', '_p', 'move'].map(name => fieldText(board, name))].join()

export const isSameDeal = (deal: Deal, { PBN, given }: Position): boolean =>
  PBN === deal.layouts.own.startPBN && given === givenBy(deal)

/** The positions of all other deals. */
const without = ({ boardIndex, PBN, given }: Position, left: readonly Position[] = []): Position[] =>
  left.filter(each => each.boardIndex !== boardIndex || each.PBN !== PBN || each.given !== given)

/** Lays the boards of `added` behind those of `mine`, each with what was done to it. One that is there already stays. */
export function beside(mine: ProgressRecord, added: ProgressRecord, isAddedInView = false): ProgressRecord {
  const boards = mine.data ? [...boardsOf(mine.data)] : []
  const texts = boards.map(board => JSON.stringify(board))
  const numbers = (added.data ? boardsOf(added.data) : []).map(board => {
    const known = texts.indexOf(JSON.stringify(board))
    return known < 0 ? boards.push(board) - 1 : known
  })
  const newIndex = (index: number) => numbers[index] ?? index
  const moved = (position: Position) => ({ ...position, boardIndex: newIndex(position.boardIndex) })
  const { state, currentBoard, place } = added
  const view = { state: state && moved(state), currentBoard: newIndex(currentBoard), place }
  const marks = Object.entries(added.boards).map(([index, mark]) => [newIndex(Number(index)), mark])
  const data = mine.data ?? added.data
  return {
    ...mine,
    data: data && { ...data, payload: { ...data.payload, boards } },
    left: [...(added.left ?? []).map(moved), ...(mine.left ?? [])].slice(-MOST_LEFT),
    boards: { ...Object.fromEntries(marks), ...mine.boards },
    ...(isAddedInView && view),
  }
}

/** Bids and plays the deal up to a stored position, without telling the table. */
export function restorePosition(deal: Deal, { a, c, _p }: Position): void {
  const { auction, trick, contract } = deal
  if (deal.isonemove) return
  if (!deal.ispuzzle) {
    if (a) deal.readAuction(a)
    else auction.clear()
    contract.parse(c)
  }
  if (!contract.isvalid) {
    deal.redeal()
    return
  }
  if (!_p.startsWith(trick.history_str) || trick.cardsplayed === 0) {
    deal.next = deal.openingLeader
    deal.redeal()
  }
  trick.playCardsBBO(_p.slice(trick.history_str.length))
}

/** How far the user has come with a table's boards, kept on the device. */
export class Progress {
  record: ProgressRecord = { by: person(), boards: {}, currentBoard: 0 }
  private boardCount = 1
  private cancelWrite: End | undefined

  constructor(
    private readonly keep: (record: ProgressRecord) => void,
    private readonly clock: Clock,
  ) {}

  /** Goes on with a record, or begins one for other boards. Either way the deals that were left stay known. */
  begin(boardCount: number, data?: StartData, former: ProgressRecord = this.record, goesOn = false): void {
    this.flush()
    this.boardCount = boardCount
    const { by, left = [] } = former
    this.record = goesOn ? { ...former, boards: { ...former.boards } } : { by, left, boards: {}, currentBoard: 0 }
    this.keepData(data)
  }

  /** Keeps the deals at once, if only this device has them. */
  keepData(data: StartData | undefined): void {
    this.record.data = data
    if (data) this.keep(this.record)
  }

  /** Where the user left this deal. */
  leftAt(deal: Deal, boardIndex: number): Position | undefined {
    const { state, left = [] } = this.record
    return [state, ...left].findLast(each => each?.boardIndex === boardIndex && isSameDeal(deal, each))
  }

  /** The deal in view becomes another one. */
  forget(): void {
    const { state, left } = this.record
    if (state) this.record.left = without(state, left)
  }

  get board(): BoardProgress {
    return this.record.boards[this.record.currentBoard] ?? {}
  }

  markBoard(change: BoardProgress): void {
    const { record } = this
    record.boards[record.currentBoard] = { ...this.board, ...change }
    const completed = Object.values(record.boards).filter(board => board.completed).length
    record.status = `${Math.round((100 * completed) / this.boardCount)}%`
    this.writeSoon()
  }

  /** `played`: the cards, where they are not on the table at the moment. */
  keepState(deal: Deal, place?: string, played = deal.trick.history_str): void {
    const { layouts, auction, contract } = deal
    const state = {
      boardIndex: this.record.currentBoard,
      PBN: layouts.own.startPBN,
      given: givenBy(deal),
      a: auction.noted_str,
      // A contract on all tricks is told from one without a declarer by its level.
      c: contract.isvalid ? `${contract.declarer}${contract.levelname === 'all' ? 'all' : ''}${contract.contract}` : '',
      _p: played,
    }
    // A puzzle begins anew.
    if (deal.isviewer) this.record.left = [...without(state, this.record.left), state].slice(-MOST_LEFT)
    Object.assign(this.record, { place, state })
    this.writeSoon()
  }

  private writeSoon(): void {
    this.cancelWrite?.()
    this.cancelWrite = this.clock.after(WRITE_PAUSE, () => this.flush())
  }

  /** Writes at once what waits to be written. */
  flush(): void {
    if (!this.cancelWrite) return
    this.cancelWrite()
    this.cancelWrite = undefined
    this.keep(this.record)
  }
}
