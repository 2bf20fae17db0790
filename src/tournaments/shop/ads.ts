/** Full-screen advertisements for those who pay nothing. */

import { Bus } from '../../base/bus'
import { type Clock, systemClock } from '../../base/clock'
import type { AdNetwork } from '../../base/deployment'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { media } from '../../base/read-env'
import { Scope } from '../../base/scope'
import { fillSlot } from '../../base/slots'
import { tabStored } from '../../base/storage'
import { paysKnown } from '../../core/me/payments'
import { core } from '../../core/state'
import { flagOf, numberOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { phrases } from '../../lang/active'
import { allAds } from '../../runtime/ads'
import { hide } from '../../runtime/kit/elements'
import { type BigWindow, getTopBigWindow, makeBigWindow, toast } from '../../runtime/kit/windows'
import { swiper } from '../../runtime/shell/swiper'
import { shopping } from '../../runtime/shopping'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../../table/game'
import { actionButton, onActions, partOf } from '../clubs/club'
import { type AdScene, type AdTable, OwnAds, objection } from './ad-rules'

/**
 * gameStarted reads mininterval and passes the options on to showBanner, which reads the other
 * two.
 */
export interface BannerOptions {
  /** Whatever the time of the next one. */
  force?: boolean
  /** The countdown, ms. */
  maxperiod?: number
  /** At a game's start: the least time since the last one. */
  mininterval?: number
}

/**
 * Counted from the opening of a banner to the time the next is due, not from its closing.
 */
const SPACING = 20 * 60_000
const MINUTE = 60_000
/**
 * askNetwork names the inner element by its id as the place to draw into, and closing the window
 * empties it.
 */
const NETWORK_PLACE = markup`<div class="place"><div id="ad_render"></div><p class="waiting soft">{Annoyingadsloading}...</p></div>`

/** What the network's script reads and leaves in the page. */
const page = globalThis as {
  /**
   * Functions waiting for the network's script. That the queue exists also marks the loading as
   * begun.
   */
  yaContextCb?: (() => void)[]
  Ya?: { Context: { AdvManager: { render(options: object): void } } }
}

export function start(network: AdNetwork): void {
  const banners = new Banners(network)
  const gameStartCheckBanner = (options: BannerOptions) => banners.gameStarted(options)
  fillSlot('gameStartCheckBanner', gameStartCheckBanner)
  Object.assign(globalThis, { gameStartCheckBanner, testBanner: () => banners.showBanner({ force: true }) })
  Bus.on('onresume', () => banners.resumed())
  Bus.on('checkads', () => banners.checkPayment())
  // The slot and the listeners above are set up for everybody, because showBanner judges each
  // occasion itself. What is skipped here is the early loading of the network and the first timed
  // banner.
  if ((!session.uid && !env.DEBUG) || isFreeOfAds()) return
  loadNetwork(network)
  // A mark in the tab's storage shortens the wait from twelve seconds to two, and is removed so
  // that it counts for one start.
  const delay = tabStored.get('showingAd') ? 2000 : 12_000
  tabStored.remove('showingAd')
  systemClock.after(delay, () => banners.showBanner())
}

/**
 * Null is the one value of core.pays that stands for paying nothing. The test of uid keeps a
 * signed-out user from matching when noAdUin is undefined as well.
 */
const isFreeOfAds = () => core.pays !== null || (session.uid !== undefined && core.noAdUin === session.uid)

function loadNetwork({ script }: AdNetwork): void {
  // One script serves the whole page. The queue is created before the script is added, so requests
  // can be pushed while it loads.
  if (page.yaContextCb) return
  page.yaContextCb = []
  const onerror = () => log('ad: the network did not load')
  document.head.append(Object.assign(document.createElement('script'), { src: script, async: true, onerror }))
}

/**
 * Gathers what objection asks about the game in front. A time left of undefined means no hurry: it
 * stands for no running game, no timer, extra time or a value of zero. With 45,000 ms left the
 * banner would be refused, as that is under the minute required.
 */
function tableInFront(): AdTable | undefined {
  const game = swiper().currentGame as Game | undefined
  if (!game) return undefined
  const { info, seats } = game
  const { noads, rent } = info.gameInfo.raw
  const timer = seats.getPlayer(seats.myPlace)?.timer
  return {
    isAdFree: game.isSolo || info.isteaching || info.isvugraph || flagOf(noads) || (numberOf(rent) ?? 0) > 0,
    // At a table without clocks the timer stands at zero.
    timeLeft: (game.phase.inprogress && timer && !timer.addonSec && timer.getValue()) || undefined,
    chainid: info.gameInfo.chainid,
  }
}

/**
 * Decides when a banner opens and sees it through to its closing. Every occasion ends in
 * showBanner, which asks objection and opens a window if nothing speaks against it. Opening sets
 * the time of the next banner, and closing starts a timer for it, so one banner leads to the next
 * attempt.
 */
export class Banners {
  private readonly own = new OwnAds(allAds)
  /**
   * Users found to be paying at some moment. Nobody is taken out again, so the exemption holds for
   * the life of this object even if the payment data change.
   */
  private readonly payers = new Set<string | undefined>()
  /**
   * Set while a banner is open; it keeps a second one from opening and tells checkPayment what to
   * close.
   */
  private window: BigWindow | undefined
  private nextAt = 0
  private openedAt = 0

  constructor(
    private readonly network: AdNetwork,
    private readonly clock: Clock = systemClock,
  ) {}

  gameStarted(options: BannerOptions = {}): void {
    log('Gamestart checkbanner')
    // Passing this test only lets the question be asked: unless force is set, showBanner still
    // refuses before nextAt. With a mininterval of 300,000, a banner opened four minutes ago stops
    // the attempt here.
    const hasRested = this.clock.now() - this.openedAt >= (options.mininterval ?? MINUTE)
    if (hasRested) this.clock.after(500, () => this.showBanner(options))
  }

  resumed(): void {
    if (this.window) return
    // Brings the next banner forward but never puts it off: one due in fifteen minutes becomes due
    // in one. The call below therefore opens a banner only if it was due already, and a later
    // occasion such as a game's start can use the earlier time.
    this.nextAt = Math.min(this.nextAt, this.clock.now() + MINUTE)
    void this.showBanner()
  }

  checkPayment(): void {
    // Acts when the user has become free of advertisements while a banner is still open.
    if (!isFreeOfAds() || !this.window) return
    toast('{Nomoreads}')
    void hide(this.window)
  }

  async showBanner({ force, maxperiod = 10_000 }: BannerOptions = {}): Promise<void> {
    await cssInject('shop')
    // The scene is read after the wait for the styles, so changes during it count. From here to
    // the setting of the window field nothing waits, so two calls at once cannot both open a
    // banner.
    const scene = this.scene()
    const why = objection(scene, force || this.clock.now() >= this.nextAt)
    if (why) log(`ad: no banner: ${why}`)
    else await this.open(maxperiod, scene.table?.chainid)
  }

  private scene(): AdScene {
    // Reading the scene also records a payer, before the set is consulted for isExempt.
    if (core.pays || env.myself.premium || core.auth.info?.premium) this.payers.add(session.uid)
    return {
      isExempt: env.DEBUG || isFreeOfAds() || this.payers.has(session.uid),
      isSignedIn: Boolean(session.uid),
      paysKnown: paysKnown(),
      isEmbedded: env.STATIC || env.INFRAME,
      isPortrait: media('mediaPortrait').matches,
      hasWindow: Boolean(this.window || getTopBigWindow()),
      pageRefuses: swiper().noad,
      table: tableInFront(),
    }
  }

  private open(countdown: number, game: string | undefined): Promise<void> {
    const { clock } = this
    this.openedAt = clock.now()
    this.nextAt = this.openedAt + SPACING
    // One of our own advertisements takes precedence, and asking for it uses it up. When there is
    // none, the window gets the network's place and the button that offers a purchase.
    const own = this.own.next(this.openedAt, phrases.language, textOf(core.auth.country))
    const offer = markup`{Disableads}<small>{Anysubscriptiondisablesad}</small>`
    const window = (this.window = makeBigWindow(
      { repeatid: 'ad' },
      markup`<div class="banner">${own ? markup`<div id="ad_own">${own}</div>` : NETWORK_PLACE}
        <div class="foot">${!own && actionButton('disable', offer)}
          <span class="countdown soft">{Hideadsafter} <ozu-timer data-countdown="${countdown / 1000}s"></ozu-timer></span>
          <button type="button" data-closeselect="cancel" data-closebyescape hidden>{Close}</button></div></div>`,
    ))
    // Switches the window between its two states: the countdown shows and escape is barred, or the
    // Close button takes the countdown's place. It must run once with false before the window is
    // shown, since the markup does not bar escape by itself.
    const allowClosing = (on: boolean) => {
      window.toggleAttribute('data-noescape', !on)
      window.classList.toggle('transparent', !on)
      partOf(window, '.countdown').hidden = on
      partOf(window, '.foot > [data-closeselect]').hidden = !on
      if (on) tabStored.remove('showingAd')
    }
    allowClosing(false)
    const scope = new Scope()
    // With the default of 10,000 ms closing is allowed after 9,500, half a second before the
    // countdown runs out. Both delays belong to the scope, so a window hidden earlier leaves
    // neither behind.
    scope.after(clock, countdown - 500, () => allowClosing(true))
    if (!own) scope.after(clock, 200, () => this.askNetwork())
    const purchase = { ids: 'disableads;club;premium', reason: 'disableads', title: '{Disableads}', game }
    onActions(window, { disable: () => session.uid && shopping(purchase) })
    // Ends the timers and clears the field first, so that the next showBanner does not take this
    // window for an open one.
    window.onHide = () => {
      scope.end()
      this.window = undefined
      // Requests that the network has not taken yet would draw into nothing.
      if (Array.isArray(page.yaContextCb)) page.yaContextCb.length = 0
      window.querySelector('#ad_render')?.replaceChildren()
      // A banner closed 30 seconds after opening leads to the next attempt 19 minutes and 31
      // seconds later; the added second puts it past nextAt. If nextAt has passed already, the
      // wait is that one second.
      clock.after(Math.max(0, this.nextAt - clock.now()) + 1000, () => this.showBanner())
    }
    log('showBanner show')
    return window.show()
  }

  private askNetwork(): void {
    loadNetwork(this.network)
    const onError = (error: unknown) => log(`yaerror ${JSON.stringify(error)}`)
    // The request goes through the queue because the script may still be loading; the optional
    // call does nothing if its object is absent when the function runs.
    page.yaContextCb?.push(() =>
      page.Ya?.Context.AdvManager.render({ renderTo: 'ad_render', blockId: this.network.blockId, onError }),
    )
  }
}
