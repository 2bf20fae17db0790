import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { phraseWith } from '../../base/text'
import { session } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { hide, makeVisible, show } from '../../runtime/kit/elements'
import type { Game } from '../game'
import { loadOptional } from '../optional'
import { type BigState, readFields } from '../records'
import type { Routes } from '../routes'

type Result = ReturnType<typeof readFields>

const RECORDS = { lastgame: readFields }
/** So late the record of a result may come. */
const LATE_MS = 2000

/** When the sheet after a game shows, and what it offers to do next. */
export class Postgame implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  /** What the sheet tells: its own record or, where that comes late or never, the words that ended the game. */
  private result: Result
  /** Its own record, which may still be that of the game before. */
  private record: Result
  private drawn: Result
  /** The user has closed the sheet to look at the table. */
  private isDismissed = false
  /** The user was asked after this game whether they play again. */
  private wasAsked = false

  constructor(private readonly game: Game) {}

  start(): void {
    this.game.areas.postGameBrief.querySelector('.close')!.addEventListener('click', () => {
      this.isDismissed = true
      this.check()
    })
    this.game.scope.add(Bus.on('regerschanged', () => this.check()))
  }

  get canPlayMore(): boolean {
    const { dialogs, phase, seats, info } = this.game
    if (dialogs.currentDialog?.code === 'onemore') return true
    return !phase.inprogress && seats.isPlayer && info.gameInfo.reger !== '' && seats.maxPlayers === 2
  }

  private get hasRecord(): boolean {
    return this.record !== undefined && this.record === this.result
  }

  route_lastgame(result: Result): void {
    if (result || this.hasRecord) this.setResult(result)
    this.record = result
  }

  route_bigstate(state: BigState | undefined): void {
    const isEnd = state?.type === 'endofgame' || state?.type === 'endofmatch'
    if (isEnd && !this.hasRecord) this.setResult({ winner: state.winner, reason: state.text, baseno: state.protocol })
  }

  /** The next game has begun. */
  ongameend(): void {
    this.setResult(undefined)
  }

  private setResult(result: Result): void {
    if (JSON.stringify(result) !== JSON.stringify(this.result)) this.isDismissed = false
    this.result = result
    void this.draw()
  }

  /** Who has won depends on where the user sits. */
  onplacechanged(old: number | undefined): void {
    if (old === undefined) void this.draw()
  }

  watch_question(): void {
    this.wasAsked ||= this.game.dialogs.currentDialog?.code === 'onemore'
    this.check()
  }

  /** The next game may end just as this one did. */
  route_state(): void {
    const { phase, moments, clock } = this.game
    if (phase.inprogress) this.isDismissed = this.wasAsked = false
    // The service may not repeat the record of a game that has ended just like the one before.
    if (phase.isfinished) moments.game.after(clock, LATE_MS, () => this.result || this.setResult(this.record))
    if (this.tellsNextGame) this.check()
  }

  /** The banner says who plays again. */
  private tellsNextGame = false

  /** Who plays again, as far as it is known while somebody has yet to say so. */
  private nextGame(): string {
    const { banner, dialogs, phase, seats } = this.game
    if (!phase.isfinished || !seats.isRealPlayer) return ''
    const people = seats.all.filter(({ user, isRobot }) => user && !isRobot)
    const told = banner.bigState?.type === 'waiting' ? banner.bigState.places : undefined
    const hasAgreed = this.wasAsked && !dialogs.currentDialog
    const isAwaited = (seat: number) => (told ? told.includes(seat) : hasAgreed && seat !== seats.myPlace)
    const amAwaited = isAwaited(seats.myPlace)
    const others = people.filter(({ place, isme }) => !isme && isAwaited(place) !== amAwaited)
    const names = others.flatMap(({ place }) => seats.getUserName(place) || []).join(', ')
    if (!names || !(told || hasAgreed)) return ''
    return phraseWith(amAwaited ? 'Readytoplayagain' : 'Waitingforanswer', names)
  }

  check(): void {
    const { areas, phase, info, dialogs, say, banner } = this.game
    const { postGameBrief: brief } = areas
    const isReplaced = env.OZVENA && info.isbridge
    const isShown = phase.isfinished && this.drawn !== undefined && !isReplaced && !this.isDismissed
    const thanks = say.mySay === 'TFG'
    void makeVisible(brief, isShown)
    const nextGame = this.nextGame()
    setContent(brief.querySelector('.nextgame')!, nextGame)
    if (isShown || (isReplaced && phase.isfinished)) void hide(areas.elbigstate)
    else if (nextGame) {
      setContent(areas.elbigstate, nextGame)
      void show(areas.elbigstate)
    } else if (this.tellsNextGame) {
      this.tellsNextGame = false
      banner.route_bigstate(banner.bigState)
    }
    this.tellsNextGame = nextGame !== ''
    this.showPlayMore(this.canPlayMore && !thanks)
    void makeVisible(brief.querySelector('.say')!, thanks)
    // The table's own buttons step back while the sheet has the same, and return when it is closed.
    areas.dialog.classList.toggle('nodisplay', isShown && this.canPlayMore && dialogs.currentDialog !== undefined)
    areas.buttons.say.hidden = isShown && thanks
  }

  /** At a queue's table the button joins the queue, and a second press leaves it. */
  private showPlayMore(on: boolean): void {
    const button = this.game.areas.postGameBrief.querySelector<HTMLElement>('.playmore')!
    const isQueued = session.isReged(this.game.info.gameInfo.reger)
    void makeVisible(button, on)
    if (isQueued === button.classList.contains('primary')) setContent(button, isQueued ? '⏳ {Cancel}' : '{Playagain}')
    button.classList.toggle('primary', !isQueued)
  }

  private async draw(): Promise<void> {
    const { game, result } = this
    const sheet = result && (await loadOptional('mods/lastgame'))
    if (result !== this.result || game.DONE) return
    if (result) sheet?.drawLastGame(game, result)
    this.drawn = sheet && result
    this.check()
  }
}
