/*
 * Chooses and plays cards for the robot seats of a puzzle, and shows in the viewer what cards and
 * contracts are worth. A turn goes through robotMove, which plays a prescribed card if there is
 * one and otherwise asks the move service or the solver. The turn scope ties timers and pending
 * answers to one position: cancel ends it, and code that awaited an answer looks at `ended` before
 * acting. The table of tricks runs apart from the turns and is guarded by the identity of its
 * waiting object instead.
 */
import { type Clock, type Random, sleep } from '../../base/clock'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { type CardCode, seatLetter } from '../../cards/deal/cards'
import type { Question } from '../../dds/front'
import { numberOf, recordOf } from '../../gate/read'
import type { Deal } from './deal'
import type { Frames } from './frames'
import type { Play } from './play'
import type { Fields } from './start-data'
import { bestCards, cardsOfPlay, type Valued } from './votes'

/** Who thinks for the robots. Both reject when they have no answer. */
export interface Thinkers {
  solve(game: Deal['game'], question: Question): Promise<Fields>
  askService(game: Deal['game'], request: Fields): Promise<CardCode>
}

export interface RobotsView {
  readonly deal: Deal
  readonly frames: Frames
  readonly clock: Clock
  readonly play: Pick<Play, 'cardMove' | 'tryCard' | 'legalCards'>
  positionChanged(): void
}

/** The user must be able to follow the play. */
const ROBOT_PAUSE = 600
const SERVICE_PAUSE = 500

/** Plays the seats that are not the user's, and tells in the viewer what each card and each contract is worth. */
export class Robots {
  /** The tricks of each declarer in each strain; `waiting` while they are worked out. */
  ddSolution: Fields | undefined
  /** Ends with the turn: an answer or a card that comes later is dropped. */
  private turn = new Scope()
  /** The contract's result after each card of the seat to move. */
  private marks = new Map<CardCode, string>()
  /**
   * Set by markOf, shown once by askSolver and then emptied. cancel leaves it alone, so it
   * outlives the turn in which the card was played.
   */
  private lastMark = ''
  private requests = 0
  private isReported = false

  constructor(
    private readonly solo: RobotsView,
    private readonly thinkers: Thinkers,
    private readonly random: Random = Math.random,
  ) {}

  /**
   * Ending the scope stops a card that waits in playLater. The new scope belongs to the next turn,
   * while calls under way still hold the ended one. The marks go too, so markOf has to be called
   * before this.
   */
  cancel(): void {
    this.turn.end()
    this.turn = new Scope()
    this.marks = new Map()
  }

  /** The mark of the card that is being played; it shows until the next ones are known. */
  markOf(card: CardCode): string {
    this.lastMark = this.marks.get(card) ?? ''
    return this.lastMark
  }

  playLater(card: CardCode, delay: number): void {
    this.turn.after(this.solo.clock, delay, () => this.solo.play.cardMove(card))
  }

  async robotMove(): Promise<void> {
    const { deal, frames, play } = this.solo
    // Kept in a local because cancel replaces the field: only the scope of this call can tell
    // whether its own turn is over.
    const { turn } = this
    if (!deal.isFullyKnown || !deal.contract.isvalid || deal.mode === 'build') return
    const played = deal.trick.history_str
    // The prescribed play counts as long as the cards so far match it: with "sks5s2" given and
    // "sk" played, the slice is "s5". After a deviation, or past the end, it is empty and the
    // thinkers are asked.
    const given = deal.boardData.p.startsWith(played) ? deal.boardData.p.slice(played.length, played.length + 2) : ''
    if (play.legalCards.includes(given)) return this.playLater(given, 0)
    const isRemote = deal.ispref && deal.mode === 'move'
    try {
      await (isRemote ? this.askService(turn) : this.askSolver(turn))
    } catch (failure) {
      if (turn.ended) return
      const text = messageOf(failure)
      log(isRemote ? `solo solver: ${text}` : `solo dds: ${text} board=${deal.ddsPBN()}`)
      frames.set({ ddnextplay: '' })
      if (this.isReported) return
      this.isReported = true
      if (isRemote || deal.ispuzzle) deal.alert('{Analysisunavailable}')
      slot('bugReport')?.(isRemote ? `solo solver: ${text}` : `solo dds (${deal.game}): ${text}`)
    }
  }

  private async askSolver(turn: Scope): Promise<void> {
    const { deal, frames, clock } = this.solo
    const { layouts, next, contract } = deal
    // The solver's own time counts towards the pause: an answer after 400 ms waits 200 more, one
    // after 900 ms is played without further delay.
    const due = clock.now() + ROBOT_PAUSE
    if (deal.isviewer) frames.set({ ddnextplay: { next, prognosis: this.lastMark || '??' } })
    this.lastMark = ''
    // A puzzle is solved in each live layout where the seat to move holds cards; otherwise the
    // current one is enough. Promise.all keeps this order, so answers[0] belongs to the first
    // layout asked, and is missing if none qualified.
    const asked = deal.ispuzzle ? layouts.live.filter(({ hands }) => hands[next]?.count) : [layouts.current]
    const answers = await Promise.all(
      asked.map(async layout => {
        const answer = await this.thinkers.solve(deal.game, {
          requestid: ++this.requests,
          action: 'nextPlays',
          board: deal.ddsPBN(layout),
          trump: contract.trump.toUpperCase(),
          plays: deal.trick.ddsPlays,
          declarer: deal.ispref ? contract.declarer : undefined,
        })
        if (!Array.isArray(answer.plays) || answer.plays.length === 0) throw new Error('no answer')
        return { plays: answer.plays, misere: answer.misere === true } satisfies Valued
      }),
    )
    if (turn.ended || !answers[0]) return
    if (deal.isviewer) this.showMarks(answers[0])
    else if (deal.ispuzzle) this.playLater(this.chooseCard(answers), Math.max(0, due - clock.now()))
  }

  private showMarks(answer: Valued): void {
    const { deal, frames } = this.solo
    const { next, contract, declarertricks: trickstaken } = deal
    const inhand = deal.hands[next]?.count ?? 0
    const declarerplays = deal.isDeclarerSide(next)
    for (const play of contract.level > 0 ? answer.plays : []) {
      // `score` counts tricks for the side to move. That seat has yet to play to this trick, so
      // its card count equals the tricks still open. A defender with 5 cards and score 2 leaves
      // declarer 3; with 6 already taken, the mark is the result for 9.
      const tricks = trickstaken + (declarerplays ? play.score : inhand - play.score)
      for (const card of cardsOfPlay(play)) this.marks.set(card, contract.getDiffResult(tricks))
    }
    const prognosis = declarerplays ? 'best' : 'worst'
    const { level } = contract
    frames.set({ ddnextplay: { ...answer, next, inhand, trickstaken, level, declarerplays, prognosis } })
  }

  private chooseCard(answers: readonly Valued[]): CardCode {
    const { deal, play } = this.solo
    const best = bestCards(answers, deal.layouts.changedsuits)
    const played = deal.trick.current.cards.map(({ card }) => card)
    const ruled = deal.strategy?.select({ plno: deal.next, best, legal: play.legalCards, played })
    return ruled ?? best[Math.floor(this.random() * best.length)]!
  }

  private async askService(turn: Scope): Promise<void> {
    const { deal, play, clock } = this.solo
    const request = {
      game: deal.game,
      next: deal.next,
      dummy: deal.prefDummy,
      contract: deal.contract.contract,
      declarer: deal.contract.declarer,
      trick: deal.trick.web_str.replaceAll(',', ''),
      action: 'card',
      professor: true,
      legal: play.legalCards.join(''),
      hands: deal.hands.map(hand => hand?.PBN),
    }
    // The sleep is a lower limit, not an addition: an answer after 200 ms is held until 500, while
    // a rejection comes through at once.
    const [card] = await Promise.all([this.thinkers.askService(deal.game, request), sleep(SERVICE_PAUSE, clock)])
    if (!turn.ended) play.tryCard(card)
  }

  // ---- The table of a full deal

  dropTable(): void {
    this.ddSolution = undefined
    this.solo.frames.set({ ddsolution: '' })
  }

  async ddTable(): Promise<void> {
    const { deal, frames } = this.solo
    if (this.ddSolution || !deal.isbridge || deal.ispuzzle || deal.isonemove || !deal.isFullDeal) return
    const waiting = { waiting: true, allowSetAuction: deal.isviewer }
    // This object is the token of the request. If dropTable ran meanwhile, or a newer call stored
    // its own, the comparison after the await fails and the old table is thrown away.
    this.ddSolution = waiting
    frames.set({ ddsolution: waiting })
    const table = await this.thinkers.solve('bridge', { board: `N:${deal.layouts.own.startPBN}` }).catch(failure => {
      log(`solo dds: ${messageOf(failure)}`)
    })
    if (this.ddSolution !== waiting) return
    // A failure is not asked again for the same cards.
    const strains = table && Object.fromEntries([...'SHDCN'].map(strain => [strain, table[strain]]))
    this.ddSolution = strains ? { ...strains, allowSetAuction: deal.isviewer } : { error: true }
    frames.set({ ddsolution: strains ? this.ddSolution : '' })
    this.checkContractFirstSolution()
    this.solo.positionChanged()
  }

  checkContractFirstSolution(): void {
    const { contract, trick } = this.solo.deal
    // For 3NT by south, strain N and seat S pick one number; 10 tricks against 9 needed give "+1".
    // The forecast is for the untouched deal, so it is left out once a card has been played.
    const tricks = numberOf(recordOf(this.ddSolution?.[contract.trump.toUpperCase()])[seatLetter(contract.declarer)])
    if (tricks === undefined || !contract.isvalid || trick.cardsplayed > 0) return
    this.solo.frames.set({ ddprognosis: { prognosis: contract.getDiffResult(tricks) } })
  }
}
