/*
 * Plays a scripted bidding exercise with one user and writes the table's state as text records.
 * goData compiles the script, goBoard reads one board of it, and godeal starts a fresh Attempt,
 * which holds all that a replay throws away. Each step then runs the waiting script lines, enters
 * the fork that matches the calls so far, and either bids for another seat or opens the bid box
 * and waits for move. The clock puts a pause between steps, and stop ends the attempt. The board
 * reached and its statistics are kept in the store.
 */
import type { Clock } from '../../base/clock'
import type { End } from '../../base/scope'
import type { Storage } from '../../base/storage'
import { phraseWith } from '../../base/text'
import { readSeat } from '../../cards/deal/cards'
import { numberOf, recordOf } from '../../gate/read'
import {
  type Board,
  getNextBids,
  normalCall,
  precompile,
  readAction,
  readBoard,
  type Script,
  splitWord,
} from './practice-script'

/** "<name>_board" is the board that an exercise has reached, "<name>_board_<n>" the statistics of one. */
export type PracticeKeys = Record<string, string>

export interface PracticeTools {
  readonly clock: Clock
  readonly store: Storage<PracticeKeys>
  /** Takes the table's records as wire text. */
  output(text: string): void
  log(text: string): void
}

type Stat = 'attempts' | 'fails' | 'misses' | 'done'

const GAME = {
  solo: true,
  sides: 4,
  type: 'bridge',
  group: 'cards',
  id: 'BRIDGE',
  icon: 'bridge',
  pairs: 1,
  title: '{_Bridge}',
}
/**
 * Seat digits by the side that a script's board line names. Any other word gives undefined, which
 * JSON leaves out of the game record.
 */
const VULNERABLE = new Map(Object.entries({ ns: '02', ew: '13', all: '0123' }))
const SPECIALS = { p: 'pass', x: 'double', xx: 'redouble' }
/**
 * In rising order within a level: add finds the next higher strain by its position here.
 */
const STRAINS = 'cdhsn'
/**
 * Milliseconds before the next step; the notice of a wrong call stays as long.
 */
const PAUSE = 1000

/** One attempt at a board. */
class Attempt {
  readonly calls: string[] = []
  /** The call that stands at each seat. */
  readonly bids = ['', '', '', '']
  /** The user's last value by the kind of the move. */
  readonly mymove = new Map<string, string>()
  /**
   * Seat and code of each call: a pass by seat 0 and one club by seat 1 give "0p,1c1,".
   */
  auction = ''
  minbid = 'c1'
  /**
   * Passes in a row that would end the auction now: four at the start, three after any other call.
   */
  leftPasses = 4
  /** The fork that was entered last; none in the main section. */
  fork: string | undefined
  /** What is still to run of the current section. */
  lines: string[]
  /**
   * True from the opening of the bid box until a call is taken, so one question accepts one call.
   */
  isAsked = false
  inprogress = true

  constructor(
    main: readonly string[],
    public next: number,
  ) {
    // Copied because runLines empties the list, while the board's own lines must serve the next
    // replay.
    this.lines = [...main]
  }

  get bidLine(): string {
    return this.calls.join(' ')
  }

  add(code: string): void {
    this.auction += `${this.next}${code},`
    this.leftPasses = code === 'p' ? this.leftPasses - 1 : 3
    this.bids[this.next] = code === 'p' ? 'pass' : code
    this.calls.push(code)
    this.next = (this.next + 1) % 4
    // The seat to call loses its old call, except when the auction has just ended: then the last
    // round stays on show.
    if (this.leftPasses > 0) this.bids[this.next] = ''
    const [, strain, level] = /^([cdhsn])([1-7])$/.exec(code) ?? []
    // The lowest bid above this one: s2 gives n2, and n2 gives c3. Passes and doubles match no
    // strain and leave the limit alone.
    if (strain)
      this.minbid = strain === 'n' ? `c${Number(level) + 1}` : `${STRAINS[STRAINS.indexOf(strain) + 1]}${level}`
  }
}

/** Runs a bidding exercise: bids for the other seats from its script, and holds the user to the script's system. */
export class Ruler {
  script: Script = { title: '', boards: [] }
  private boardNumber: number
  private board: Board = readBoard([])
  private deal: Attempt | undefined
  /**
   * goBoard does not reset the two seats, so a board that names none goes on with those of the
   * board before.
   */
  private opener: number | undefined
  private me: number | undefined
  /**
   * Goes out ahead of the first record only; send empties it.
   */
  private header: string
  private cancelStep: End | undefined
  private cancelNotice: End | undefined

  constructor(
    readonly name: string,
    private readonly tools: PracticeTools,
  ) {
    this.header = `SET ${name}.\n`
    // Nothing stored, or something that is not a number, means board 1.
    this.boardNumber = Number(tools.store.get(`${name}_board`)) || 1
  }

  goData(text: string): void {
    // The waiting step belongs to the attempt being dropped, and would otherwise go on bidding
    // against the new script's board. Until a board is dealt, move ignores its input.
    this.cancelStep?.()
    this.deal = undefined
    this.script = precompile(text)
    // A script may have become shorter since the last visit.
    this.goBoard(Math.min(this.boardNumber, this.script.boards.length))
  }

  goBoard(number: number): void {
    // Boards count from 1. A number outside the script changes nothing, as with "continue" on the
    // last board.
    const lines = this.script.boards[number - 1]
    if (!lines) return
    this.boardNumber = number
    this.tools.store.set(`${this.name}_board`, String(number))
    this.board = readBoard(lines)
    let vuln: string | undefined
    // Settings are read ahead of the run, since the game record and the first turn depend on them.
    // "board n ew" makes n the opener and sets vuln to "13"; lines inside forks are not looked at.
    for (const [command, seat, more = ''] of this.board.main.map(line => line.split(/\s+/))) {
      if (command === 'opener' || command === 'board') this.opener = readSeat(seat)
      if (command === 'board') vuln = VULNERABLE.get(more.toLowerCase())
      if (command === 'me') this.me = readSeat(seat)
    }
    this.send('game', { ...GAME, vuln })
    this.godeal(this.getTitle())
  }

  /** "bid s1", "replay", "continue"; any other move passes the turn on. */
  move(text: string): void {
    const { deal } = this
    const [kind, rest] = splitWord(text)
    const value = splitWord(rest)[0]
    if (!deal) return
    // Stored before the step runs, because .ifbid and .ifmove lines compare against it.
    deal.mymove.set(kind, kind === 'bid' ? normalCall(value) : value)
    if (kind === 'replay') this.godeal()
    else if (kind === 'continue') this.goBoard(this.boardNumber + 1)
    else if (kind === 'bid') this.takeBid(deal, normalCall(value))
    else {
      // Such a move uses up the turn but adds no call to the auction.
      deal.next = (deal.next + 1) % 4
      this.goOn(deal)
    }
  }

  private getTitle(): string {
    const { title, boards } = this.script
    if (boards.length === 1) return title || '{Problem}'
    return `${title && `${title}. `}${phraseWith('Dealno', `${this.boardNumber}/${boards.length}`)}`
  }

  private godeal(notice?: string): void {
    const deal = (this.deal = new Attempt(this.board.main, this.opener ?? 0))
    this.send('state', 'started')
    this.send('bids', ',,,')
    for (const record of ['bigstate', 'dialog', 'auction', 'video', 'bidbox']) this.send(record, '')
    for (const seat of deal.bids.keys()) this.send(`${seat}_hand`, '13')
    if (notice) this.teacherNotice(notice, 2000)
    this.increaseStat('attempts')
    this.runLines(deal)
    // Does no harm if the main section already reached "ok" or "fail": goOn leaves a finished
    // attempt alone.
    this.resume(deal)
  }

  private resume(deal: Attempt): void {
    // At most one step waits, so a replay or a quick move replaces the earlier one instead of
    // running beside it.
    this.cancelStep?.()
    this.cancelStep = this.tools.clock.after(PAUSE, () => this.goOn(deal))
  }

  private goOn(deal: Attempt): void {
    const entered = new Set<string | undefined>([deal.fork])
    this.runLines(deal, entered)
    // A fork named exactly like the auction is an ending. Once its lines have run without "ok" or
    // "fail", the loop comes to the same name again and enter stops the attempt as failed. A
    // finished or stuck auction without such a fork is stopped there too, as not found.
    while (deal.inprogress && (deal.leftPasses === 0 || this.board.forks.has(deal.bidLine) || this.isStuck(deal))) {
      this.enter(deal, deal.bidLine, entered)
      this.runLines(deal, entered)
    }
    // Without an opener there is no bidding: the board only runs its lines and answers moves.
    if (deal.inprogress && this.opener !== undefined) this.goBid(deal)
  }

  /** Another seat is to call in a begun auction, and the script has no call for it. */
  private isStuck({ bidLine, next }: Attempt): boolean {
    return bidLine !== '' && next !== this.me && getNextBids(this.board, bidLine).length === 0
  }

  /** `entered`: the forks of this step; coming to one again would never end. */
  private enter(deal: Attempt, name: string, entered: Set<string | undefined>): void {
    const lines = this.board.forks.get(name)
    if (!lines) this.stop(deal, `Fork ${name} not found`, false)
    else if (entered.has(name)) this.stop(deal, 'Торговля окончена', false)
    else {
      this.tools.log(`Switched to fork ${name}`)
      entered.add(name)
      deal.fork = name
      // Entering is a jump with no return: the rest of the section before is dropped, so lines
      // after a .goto that is taken do not run.
      deal.lines = [...lines]
    }
  }

  private goBid(deal: Attempt): void {
    const allowed = getNextBids(this.board, deal.bidLine)
    if (deal.next === this.me) {
      // Each allowed word brings its own comma: p and x give "pass,double,".
      const spec = Object.entries(SPECIALS).map(([code, word]) => (allowed.includes(code) ? `${word},` : ''))
      deal.isAsked = true
      this.send('bidbox', {
        only: allowed.join(),
        type: 'bridge',
        skipexplain: true,
        first: deal.minbid,
        spec: spec.join(''),
      })
    } else if (allowed.length > 1) this.tools.log(`Different bids ${deal.bidLine}`)
    else if (allowed[0]) this.doBid(deal, allowed[0])
    else this.stop(deal, 'Торговля остановилась', false)
  }

  private takeBid(deal: Attempt, code: string): void {
    // Drops a call that no open question waits for, such as a second click during the pause.
    if (!deal.isAsked || !deal.inprogress) return
    deal.isAsked = false
    // A record that has not changed would not open the box again.
    this.send('bidbox', '')
    // The forks themselves are the system. With "s1 p h2" and "s1 p s2" in the script, h2 and s2
    // are both right after "s1 p"; h3 is a miss, and the box opens again.
    if (getNextBids(this.board, deal.bidLine).includes(code)) this.doBid(deal, code)
    else {
      this.increaseStat('misses')
      this.teacherNotice('Эта заявка не из системы. Ещё раз', PAUSE)
      this.goBid(deal)
    }
  }

  private doBid(deal: Attempt, code: string): void {
    if (deal.calls.length === 4) this.send('infoshow', 'auction')
    deal.add(code)
    this.send('bids', deal.bids.join())
    this.send('auction', deal.auction)
    this.resume(deal)
  }

  private runLines(deal: Attempt, entered = new Set<string | undefined>()): void {
    // Checked before each line, so nothing after "ok" or "fail" runs.
    while (deal.inprogress && deal.lines.length > 0) {
      const line = deal.lines.shift()!
      const fork = line.startsWith('.') ? this.forkOfAction(deal, line) : this.doline(deal, line)
      if (fork) this.enter(deal, fork, entered)
    }
  }

  private forkOfAction({ mymove }: Attempt, line: string): string | undefined {
    const action = readAction(line)
    if (!action) this.tools.log(`Unknown action ${line}`)
    // A plain .goto has no kind and jumps at once. ".ifbid 1S strong" goes to the fork "strong"
    // only if the user's last bid was s1.
    return action && (!action.kind || mymove.get(action.kind) === action.value) ? action.fork : undefined
  }

  private doline(deal: Attempt, line: string): undefined {
    const [command, text] = splitWord(line)
    const [where, shown] = splitWord(text)
    // Commands for a seat need something after it as well. "me s" without cards is therefore just
    // the setting that goBoard has read, and shows no hand.
    const seat = readSeat(where)
    if (command === 'fail' || command === 'ok') this.stop(deal, text, command === 'ok')
    else if (command === 'message') this.showBanner(text)
    else if (command === 'video') this.send('video', text)
    else if (seat === undefined || !shown) return
    else if (command === 'me' || command === 'hand') this.send(`${seat}_hand`, shown)
    else if (command === 'bid') {
      // Changes only what is displayed at the seat; the auction, the turn and the lowest bid stay
      // as they are.
      deal.bids[seat] = shown
      this.send('bids', deal.bids.join())
    }
  }

  private stop(deal: Attempt, text: string, isSolved: boolean): void {
    const isLast = this.boardNumber === this.script.boards.length
    deal.inprogress = false
    const stats = this.increaseStat(isSolved ? 'done' : 'fails')
    this.send('state', 'finished')
    this.send('dialog', !isSolved ? 'replay' : isLast ? 'completereplay' : 'continuereplay')
    if (text) this.showBanner(isSolved ? `OK. ${text}` : text)
    this.tools.log(`Board ${this.boardNumber} ${isSolved ? 'solved' : 'failed'}: ${text} ${JSON.stringify(stats)}`)
  }

  /** Nothing is counted once a board is solved. */
  private increaseStat(kind: Stat): Record<Stat, number> {
    const key = `${this.name}_board_${this.boardNumber}`
    const kept = recordOf(this.tools.store.json(key))
    // Tested against the record as it was before, so the solving itself still counts: done goes
    // from 0 to 1, and from then on all four numbers stand still.
    const count = (name: Stat) => (numberOf(kept[name]) ?? 0) + Number(name === kind && !kept.done)
    const stats = { attempts: count('attempts'), fails: count('fails'), misses: count('misses'), done: count('done') }
    this.tools.store.setJson(key, stats)
    return stats
  }

  private teacherNotice(text: string, ms: number): void {
    this.showBanner({ text, author: 'teacher' })
    // Set after showBanner, which cancels the timer of the notice before; that timer would
    // otherwise wipe this text too early.
    this.cancelNotice = this.tools.clock.after(ms, () => this.showBanner(''))
  }

  private showBanner(value: string | object): void {
    this.cancelNotice?.()
    this.send('bigstate', value)
  }

  private send(record: string, value: string | object): void {
    // A record is one line, so a line break within a text would begin another; JSON escapes its
    // own.
    const text = typeof value === 'string' ? value.replace(/\p{Cc}/gu, ' ') : JSON.stringify(value)
    const { header } = this
    this.header = ''
    this.tools.output(`${header}.${record} ${text}\n`)
  }
}
