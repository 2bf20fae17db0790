import type { Clock } from '../../base/clock'
import type { ObjectStore } from '../../base/indexed'
import type { End } from '../../base/scope'
import type { Deal } from './deal'
import { fieldText } from './start-data'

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
  /** Where the board in view stands. */
  state?: Position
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

const givenBy = ({ board, mode, myplace }: Deal): string =>
  [mode, myplace, ...['auction', 'contract', 'declarer', 'p', '_p', 'move'].map(name => fieldText(board, name))].join()

export const isSameDeal = (deal: Deal, { PBN, given }: Position): boolean =>
  PBN === deal.layouts.own.startPBN && given === givenBy(deal)

/** The positions of all other deals. */
const without = ({ boardIndex, PBN, given }: Position, left: readonly Position[] = []): Position[] =>
  left.filter(each => each.boardIndex !== boardIndex || each.PBN !== PBN || each.given !== given)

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
  record: ProgressRecord = { boards: {}, currentBoard: 0 }
  private boardCount = 1
  private cancelWrite: End | undefined

  constructor(
    private readonly id: string,
    private readonly store: ObjectStore<ProgressRecord>,
    private readonly clock: Clock,
  ) {}

  read(): Promise<ProgressRecord | undefined> {
    return this.store.get(this.id)
  }

  /** Goes on with a record, or begins one for other boards. Either way the deals that were left stay known. */
  begin(boardCount: number, former: ProgressRecord = this.record, goesOn = false): void {
    this.flush()
    this.boardCount = boardCount
    this.record = { currentBoard: 0, ...(goesOn ? former : { left: former.left ?? [] }), boards: {} }
    if (goesOn) this.record.boards = { ...former.boards }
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
    void this.store.put(this.record, this.id)
  }
}
