import type { Clock } from '../../base/clock'
import { log } from '../../base/log'
import { Scope } from '../../base/scope'
import type { Deal } from './deal'
import type { Frames } from './frames'
import type { Progress } from './progress'
import { fieldText } from './start-data'
import { goalText } from './titles'

export interface PuzzleView {
  readonly deal: Deal
  readonly frames: Frames
  readonly clock: Clock
  readonly progress: Pick<Progress, 'board' | 'markBoard'>
  /** Another board of the set, or another puzzle of the series. */
  readonly hasSequel: boolean
  startPhase(): void
  positionChanged(): void
  showTexts(): void
  solved(): void
}

const TEXTS_PAUSE = 100
const GOAL_SHOWN = 2000
const START_PAUSE = 1000
/** There is an auction to read first. */
const LONG_START_PAUSE = 3000
const LOSS_PAUSE = 1500

/** Which side has won, once the tricks decide it. */
export function winnerOf(deal: Deal): 'declarer' | 'defence' | undefined {
  const { declarertricks, whistertricks, targettricks, startCards } = deal
  if (deal.contract.trump === 'm') {
    return declarertricks > 0 ? 'defence' : whistertricks === startCards ? 'declarer' : undefined
  }
  if (declarertricks >= targettricks) return 'declarer'
  return whistertricks > startCards - targettricks ? 'defence' : undefined
}

/** The start and the end of a puzzle, and the answer to a one-move question. */
export class Puzzle {
  result: 'win' | 'lose' | undefined
  /** The user is given a moment to look before the play begins. */
  isStarting = false
  private timers = new Scope()

  constructor(private readonly solo: PuzzleView) {}

  reset(): void {
    this.result = undefined
    this.stopWaiting()
  }

  stopWaiting(): void {
    this.isStarting = false
    this.timers.end()
    this.timers = new Scope()
  }

  start(withTexts: boolean): void {
    const { deal, frames, clock, progress } = this.solo
    if (!deal.ispuzzle || !deal.isbridge) return
    const { completed, viewed } = progress.board
    progress.markBoard({ started: true })
    deal.auction.fixit()
    if (withTexts && deal.board.description && !completed && !viewed) {
      this.timers.after(clock, TEXTS_PAUSE, () => this.solo.showTexts())
    }
    if (deal.contract.isvalid && !deal.isonemove && deal.trick.cardsplayed <= 1) {
      frames.set({ bigstate: { text: goalText(deal), period: GOAL_SHOWN } })
    }
    this.isStarting = true
    this.timers.after(clock, deal.auction.length > 4 ? LONG_START_PAUSE : START_PAUSE, () => this.solo.startPhase())
  }

  /** Whether the puzzle is decided; the play then stops. */
  checkDone(): boolean {
    const { deal, frames, clock, progress } = this.solo
    if (this.result) return true
    const winner = deal.ispuzzle && deal.contract.isvalid && winnerOf(deal)
    if (!winner) return false
    this.result = (winner === 'declarer') === deal.declarerplay ? 'win' : 'lose'
    if (this.result === 'win') {
      progress.markBoard({ completed: true })
      this.solo.solved()
      this.stop()
    } else {
      frames.set({ arrows: '' })
      this.timers.after(clock, LOSS_PAUSE, () => {
        frames.set({ event: { type: 'fail', text: '{Badluck}' } })
        this.stop()
      })
    }
    this.solo.positionChanged()
    return true
  }

  /** `value`: a card, or a call in its short form. */
  answer(value: string): void {
    const { deal, frames, progress } = this.solo
    const all = fieldText(deal.board, 'marks', 'grades')
    this.result = 'win'
    deal.sendHands(deal.seats.filter(seat => deal.setOpened(seat, true)))
    progress.markBoard({ completed: true, viewed: 'solution' })
    this.solo.solved()
    this.stop()
    if (all) frames.set({ lastgame: { text: '', grades: { all, value } } })
    this.solo.positionChanged()
  }

  private stop(): void {
    const { deal, frames, hasSequel } = this.solo
    const dialog = this.result === 'win' && hasSequel ? 'continuereplay' : deal.isonemove ? '' : 'replay'
    frames.set({ state: 'finished', arrows: '', dialog })
    log('Stopped: no reason')
  }
}
