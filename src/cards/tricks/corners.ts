/*
 * Moves the contract, the score and the table's tools into two corner boxes at the top of the
 * table and draws the compass beside them. The routes and the compact check all end in one placing
 * step, which decides every place anew from the current state, so it can be called at any time and
 * in any number. Elements that are lent to a corner leave a comment node at their old place, and
 * that mark is how they find the way back. The boxes join the panel only in `start`.
 */
import { media } from '../../base/read-env'
import type { Scope } from '../../base/scope'
import { construct } from '../../runtime/kit/construct'
import { makeVisible } from '../../runtime/kit/visibility'
import { LEAST_CORNER } from '../layout/corners'
import { setData, setStyles } from '../layout/write'
import { dealNumber } from './bridge/captions'
import type { Cards } from './cards'
import type { CardRoutes } from './records'

/**
 * Side of the square compass in pixels, for the two places whose size does not depend on the
 * layout's plan.
 */
const COMPASS = { inSidePanel: 96, inBar: 48 }
const INTRODUCTION = 3000

type View = Pick<Cards, 'game' | 'table' | 'clock' | 'panel' | 'holders' | 'sidePanel' | 'counters' | 'layout'>

/** What stands in the upper corners of the table when it has no better place: score, contract, trump, compass. */
export class Corners implements CardRoutes {
  readonly cornerBox = construct('.corner_box')
  readonly rightBox = construct('.corner_box.corner_right')
  /**
   * Made at the first deal that is known, then kept and hidden or shown again.
   */
  private compass: HTMLElement | undefined
  /** Where an element stood before it came to a corner. */
  private readonly homes = new Map<Element, Comment>()
  /**
   * Never goes back to false, so the names are introduced once per instance.
   */
  private isIntroduced = false

  constructor(
    private readonly view: View,
    private readonly scope: Scope,
  ) {}

  start(): void {
    this.view.panel.append(this.cornerBox, this.rightBox)
  }

  route_contract(): void {
    this.checkCompact()
  }

  route_dealinitial(): void {
    this.placeCompass()
  }

  route_deal(): void {
    this.placeCompass()
  }

  watch_panelserve(): void {
    this.placeCompass()
    this.view.layout.request('panelserve')
  }

  /** A low bridge table has no room for names: they show once, for a moment. */
  checkCompact(): void {
    const { game, table, clock, counters } = this.view
    counters.checkSeatCounters()
    this.placeCompass()
    // While no seat has a nick the flag stays unset, so a later call can still introduce the
    // names.
    if (!this.isCompact || this.isIntroduced || !game.seats.all.some(player => player.nick)) return
    this.isIntroduced = true
    table.playArea.classList.add('introducing')
    this.scope.after(clock, INTRODUCTION, () => table.playArea.classList.remove('introducing'))
  }

  placeCompass(): void {
    const { game, table, sidePanel } = this.view
    const { contractBlock, scoreBadge, activityIcons } = game.areas
    // An open side panel goes before the served panel: the score then stands on its board, not in
    // the corner.
    const isServed = game.areas.panelServed && !sidePanel.isShown
    const top = this.view.holders.at('top')
    this.cornerBox.classList.toggle('cornerwide', !top?.isOpened() && !top?.showsBacks)
    this.lend(contractBlock, this.isCompact && this.cornerBox)
    // A negative `myPlace` counts as seat 0.
    scoreBadge.classList.toggle('minefirst', table.positionOf(Math.max(0, game.seats.myPlace)) === 'top')
    game.scores.scoreWood(game.scores.pairScoreOn && !game.areas.panelServed)
    if (!table.isbridge) this.placeScoreBadge()
    else this.lend(scoreBadge, sidePanel.isShown ? sidePanel.board : isServed && this.cornerBox)
    if (table.isbridge) this.drawCompass()
    // The table's tools stand under the compass, not on it.
    this.lend(activityIcons, this.rightBox)
  }

  private get isCompact(): boolean {
    return this.view.table.playArea.classList.contains('compacttable')
  }

  private placeScoreBadge(): void {
    const { game } = this.view
    const { scoreBadge, panelServed } = game.areas
    const { scores, seats } = game
    this.lend(scoreBadge, panelServed && this.cornerBox)
    // In the corner each score of a duel stands on the side of its player.
    scores.setScoreColumn(scores.pairScoreOn && panelServed && seats.maxPlayers === 2)
    // These two are appended without a mark, so `lend` has no home to return them to.
    for (const badge of [game.contracts.contractCorner, game.contracts.trumpBadge]) {
      if (badge && badge.parentElement !== this.cornerBox) this.cornerBox.append(badge)
    }
  }

  private drawCompass(): void {
    const { game, sidePanel, layout } = this.view
    const deal = game.info.dealInfo
    const isKnown = dealNumber(deal) > 0 && deal.vuln !== undefined
    if (isKnown) this.compass ??= document.createElement('ozu-compass')
    if (!this.compass) return
    this.compass.classList.add('display_none', 'tablecompass')
    makeVisible(this.compass, isKnown)
    // Without measures both are 0, which counts as lying; `room` then decides.
    const { width = 0, height = 0 } = layout.measures?.panel ?? {}
    const room = layout.plan?.cornerRoom ?? 0
    const isLying = !media('mediaPortrait').matches && height <= width
    // The first case that fits wins: side panel, compact table, served panel or a lying one with
    // corner room, and last the small icons.
    const [home, size] = sidePanel.isShown
      ? [sidePanel.element, COMPASS.inSidePanel]
      : this.isCompact
        ? [this.rightBox, LEAST_CORNER]
        : game.areas.panelServed || (isLying && room > 0)
          ? [this.rightBox, Math.max(room, LEAST_CORNER)]
          : [game.areas.littleIcons, COMPASS.inBar]
    // Put first, so that it stays above the tools that `lend` appends to the same box.
    if (this.compass.parentElement !== home) home.prepend(this.compass)
    setStyles(this.compass, { width: `${size}px`, height: `${size}px` })
    // A "0" adds 1 and a "1" adds 2: with only "1" the index is 2, "ew"; with both it is 3, "all";
    // with neither the value is empty.
    const value =
      ['', 'ns', 'ew', 'all'][Number(game.info.getVuln.includes('0')) + 2 * Number(game.info.getVuln.includes('1'))] ??
      ''
    // Dealer 2 gives "s"; an unknown one asks for position -1, which gives an empty string.
    const dealer = 'nesw'.charAt(deal.dealer ?? -1)
    const pov = String(game.view.getpov)
    setData(this.compass, { nobg: '1', variants: value, value, dealer, pov, dealno: String(dealNumber(deal)) })
  }

  /** Moves the element to `place`; without one, back to where it came from. */
  private lend(element: Element, place: Element | false): void {
    const home = this.homes.get(element)
    // An element that was never lent has no mark and stays put, so repeated returns do no harm.
    if (!place) {
      home?.replaceWith(element)
      this.homes.delete(element)
    } else if (element.parentElement !== place) {
      // Going from one place to another keeps the first mark, so the way back leads to the
      // original home.
      const mark = home ?? document.createComment('')
      if (!home) element.before(mark)
      this.homes.set(element, mark)
      place.append(element)
    }
  }
}
