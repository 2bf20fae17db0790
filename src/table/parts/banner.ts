/*
 * Shows what the game reports in passing: a state banner, a bar for a pending automatic move,
 * failure text, notices and sounds. The route_ methods take the incoming records, and the last
 * state stays in `bigState` so that a change of seats or of the banner's place can draw it again.
 * Every such redraw passes through `draw`, which first cancels the previous hide timer and then
 * decides between hiding and showing.
 */
import { env } from '../../base/env'
import { asWritten, type Markup, markup } from '../../base/markup'
import { bridge } from '../../base/phone-app'
import type { End } from '../../base/scope'
import { encodeText } from '../../base/text'
import { localizePlain, setContent } from '../../lang/phrases'
import { withDemo } from '../../lobby/tables/titles'
import { makeCool } from '../../runtime/celebrations'
import { construct, hide, show } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { playSound } from '../../runtime/sounds'
import { makeProgress } from '../clocks/progress'
import type { Game } from '../game'
import { playEffect } from '../optional'
import type { BigState, Countdown, TableEvent } from '../records'
import type { Routes } from '../routes'

declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** A message in the phone's own window. */
    alert?(message: { title: string; text: string }): void
  }
}

const FAIL_MS = 3000
const NEXT_TABLE_MS = 1500

/** What the table says in passing: the banner, the bar before an automatic move, notices. */
export class Banner implements Routes {
  bigState: BigState | undefined
  /**
   * While this is true `draw` still stores each state but keeps the banner hidden, so
   * `giveWay(false)` can bring back the latest one.
   */
  private givesWay = false
  private stopHiding: End | undefined
  private automove: HTMLElement | undefined
  private endFail: End | undefined

  constructor(private readonly game: Game) {}

  route_bigstate(state?: BigState): void {
    this.draw(state)
    // After a game its sheet has the word.
    this.game.postgame.check()
  }

  private draw(state?: BigState): void {
    const { game } = this
    const { elbigstate } = game.areas
    this.bigState = state
    // Without this the timer of an earlier banner would hide the one drawn now.
    this.stopHiding?.()
    if (state?.type !== 'endofmatch') game.vgame.news.tellOnce('victory', undefined)
    else if (state.winner === game.seats.myPlace && game.vgame.news.tellOnce('victory', state)) celebrate()
    const content = state && this.contentOf(state)
    // `hidetime` is shifted by TIMESERVERDIFF before it is compared with the game clock: 10000
    // with a difference of 200, at 9000 on the clock, leaves 1200 ms. At 10200 nothing is left and
    // the banner is hidden.
    const period = state?.hidetime ? state.hidetime + env.TIMESERVERDIFF - game.clock.now() : undefined
    if (!state || !content || this.givesWay || (period !== undefined && period <= 0)) {
      void hide(elbigstate)
      return
    }
    setContent(elbigstate, content, { game })
    elbigstate.dataset.textstyle = ''
    if (state.timerto) elbigstate.append(makeProgress(state))
    void show(elbigstate)
    if (game.newLayout) game.watcher.call('layout:request', 'bigstate')
    // The time left until `hidetime` wins over `period`; with neither, the banner stays until the
    // next draw.
    const ms = period ?? state.period
    if (ms) this.stopHiding = game.scope.after(game.clock, ms, () => void hide(elbigstate))
  }

  /** Whoever runs the table has a panel in the banner's place. */
  giveWay(on: boolean): void {
    if (on === this.givesWay) return
    this.givesWay = on
    this.route_bigstate(this.bigState)
  }

  /** The names in a banner, and whether it is about the user, depend on the seats. */
  route_players(): void {
    const state = this.bigState
    // A banner with a `period` is not redrawn, since that would start its time anew. The end of a
    // match is, because `draw` compares the winner with the user's seat.
    if (state?.type === 'endofmatch' || (state?.places?.length && !state.period)) this.route_bigstate(state)
  }

  /**
   * Undefined means no banner. Seats without a name drop out, so names Ann and Bob with a text
   * give "Ann; Bob: text".
   */
  private contentOf({ type, text, places = [], protocol }: BigState): Markup | undefined {
    const { seats } = this.game
    if (type === 'endofgame' || type === 'endofmatch') return undefined
    if (type === 'waiting' && places.length === 1 && places[0] === seats.myPlace) return undefined
    const names = places.flatMap(seat => seats.getUserName(seat) || []).join('; ')
    if (!names && !text && !protocol) return undefined
    const link = protocol && markup` <a href="${env.CLIENTHOST}/protocol/${encodeText(protocol)}">{Protocol}</a>`
    return markup`${asWritten(names)}${names && text && ': '}${withDemo(text)}${link}`
  }

  route_automove(countdown: Countdown): void {
    // The old bar goes first, so at most one stands; a countdown without `timerto` just removes
    // it.
    this.myMoveDone()
    if (!countdown.timerto) return
    this.automove = makeProgress(countdown)
    this.automove.classList.add('automove')
    this.game.areas.playZone.append(this.automove)
  }

  myMoveDone(): void {
    this.automove?.remove()
    this.automove = undefined
  }

  route_event({ type, text }: TableEvent): void {
    // An empty text becomes the {Badluck} phrase, while an undefined one shows nothing.
    if (type === 'clearstates') this.endFail?.()
    else if (type === 'fail' && text !== undefined) this.showFail(text || '{Badluck}')
  }

  private showFail(text: string): void {
    const { areas, moments, clock } = this.game
    this.endFail?.()
    // Ending this scope removes the element. That happens once the effect started at FAIL_MS has
    // finished, or sooner on `clearstates` or the next failure.
    const shown = moments.deal.child()
    const element = construct('.failtext', areas.topPanel)
    setContent(element, text)
    shown.add(() => element.remove())
    shown.after(clock, FAIL_MS, () => void playEffect('explode', element).then(() => shown.end()))
    this.endFail = () => shown.end()
  }

  route_closed(reason: string): void {
    const { info, scope, clock, vgame } = this.game
    const isNew = vgame.news.tellOnce('closed', reason)
    // Only the notices depend on `isNew`; the request for the next table does not.
    const say = (text: string) => isNew && toast(text)
    if (reason === 'limit') say('{Poollimit}')
    else if (reason === 'empty') say(info.isPoolTable ? '{Pooldaydone}' : '{Poolempty}')
    else if (reason === 'closed' && !info.isPoolTable) say('{Poolclosed}')
    // The next table is asked for even when this one is gone by then.
    else if (reason === 'closed' && !scope.ended) clock.after(NEXT_TABLE_MS, () => window.ozuRobots?.play?.())
  }

  route_claimaccepted(tricks: string | undefined): void {
    if (tricks !== undefined) toast(`{Claimaccepted}. {Tricks}: ${tricks}`)
  }

  route_toast(text: string): void {
    toast(text)
  }

  route_msg(text: string): void {
    if (!text.startsWith('-')) this.route_toast(text)
  }

  route_playsound(name: string): void {
    // The name must start with a word character and go on with word characters, dots or hyphens:
    // "win-2" is played, "a/b" and an empty name are not.
    if (/^\w[\w.-]*$/.test(name)) void playSound(name)
  }
}

function celebrate(): void {
  void makeCool({ code: 'win' })
  bridge()?.alert?.({ title: localizePlain('{Matchcompleted}'), text: localizePlain('{Victory}!') })
}
