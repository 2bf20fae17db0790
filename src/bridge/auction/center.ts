import { media } from '../../base/read-env'
import type { End } from '../../base/scope'
import { shownRect } from '../../cards/layout/measure'
import type { Rect } from '../../cards/layout/rects'
import { cardsKind } from '../../cards/tricks/cards-kind'
import { slideUp } from '../../table/effects/motion'
import type { Game } from '../../table/game'
import { freeSide, isAlmostSame, type Room, type Side, type Transform, targetOf } from './placement'
import { Tray } from './tray'
import type AuctionView from './view'
import { isCenterShown } from './visibility'

/** What it stands beside may still be on its way. */
const SETTLE_MS = 500
const CONTRACTS = [
  '.sp_contract.visible .sp_line',
  '.contractblock.visible .bid',
  '.contract.visible',
  '.contract .bid.visible',
]

/** The auction in the middle of the table, as a grid or on the tray: when it shows, and where. */
export class Center {
  isShown = false
  isTray: boolean
  tray: Tray | undefined
  /** The user's own choice; without one the state of the game decides. */
  manualVisible: boolean | undefined
  private readonly game: Game
  private kept: { deal: unknown; side: Side | undefined } | undefined
  private lastTarget: Transform | undefined
  /** Where the bidding box last stood. */
  private boxRect: Rect | undefined
  private stopSettling: End | undefined
  private stopPreview: End | undefined

  constructor(private readonly view: AuctionView) {
    this.game = view.game
    this.isTray = !media('mediaNarrow').matches && !this.game.isSolo
  }

  start(): void {
    const { game, view } = this
    view.holder.classList.add('centered', 'floatingauction')
    game.areas.topPanel.append(view.holder)
    game.scope.listen(media('mediaPortrait'), 'change', () => this.checkShow())
  }

  watchResize(): void {
    this.boxRect = undefined
    this.checkPosition()
  }

  watch_bidbox(): void {
    this.place()
  }

  /** The game, the tricks and the contract may be told after the auction. */
  route_game(): void {
    this.game.idle(this.checkShow)
  }

  route_contract(): void {
    this.game.idle(this.checkShow)
  }

  /** A card that is played meanwhile does not cut a preview short. */
  watch_cardsmoved(): void {
    this.game.idle(this.stopPreview ? this.place : this.checkShow)
  }

  private get hasTray(): boolean {
    return this.isTray && this.tray !== undefined
  }

  private get hasPlayBegun(): boolean {
    const spots = cardsKind(this.game)?.holders.cardMove ?? []
    return spots.some(spot => spot.count > 0) || (this.game.turn.tricks?.some(Number) ?? false)
  }

  readonly checkShow = (): void => {
    const { game, view } = this
    const { info, seats, phase, hands, dialogs } = game
    const { calls } = view
    if (info.isbridge) this.tray ??= Tray.make(view)
    if (!game.contracts.contract) this.manualVisible = undefined
    const isShown = isCenterShown({
      state: phase.gameState,
      isBridge: info.isbridge,
      isBelot: info.isbelot,
      isVugraph: info.isvugraph,
      isLongAuction: info.islongauction,
      isTight: seats.tightly,
      hasTray: this.hasTray,
      bids: view.cells.length,
      rounds: calls.rounds,
      isSecondCallDue: calls.waitBid && calls.lastBids[calls.bidPlr] !== undefined,
      hasPlayBegun: this.hasPlayBegun,
      isAuctionDone: phase.lastEvent === 'auctiondone',
      openHands: hands.visibleHands?.total ?? 0,
      mostCards: Math.max(0, ...hands.all.map(({ count }) => count)),
      manual: this.manualVisible,
      isWhistAsked: dialogs.currentDialog?.code === 'selectwhisthand' || dialogs.currentDialog?.data === 'dummywhist',
    })
    view.holder.classList.toggle('micro', media('mediaPortrait').matches && seats.tightly)
    this.setShown(isShown)
  }

  checkPosition(): void {
    this.game.idle(this.place)
  }

  toggleShow(on = !this.isShown): void {
    if (on === this.manualVisible) return
    this.manualVisible = on
    this.checkShow()
  }

  toggleTray(on = !this.isTray): void {
    this.isTray = on
    this.checkShow()
    this.place()
    slideUp(this.hasTray ? this.tray! : this.view.holder)
    this.tray?.check()
  }

  /** Shows the auction whatever the state, for so long or until the next check. */
  show(ms?: number): void {
    const { game } = this
    game.areas.playZone.dataset.centerauctionvisible = '1'
    this.setShown(true)
    this.stopPreview?.()
    this.stopPreview = ms ? game.scope.after(game.clock, ms, () => this.endPreview()) : undefined
  }

  /** An auction that the state of the game shows anyway stays. */
  private endPreview(): void {
    this.hide()
    this.checkShow()
  }

  hide(): void {
    this.stopPreview?.()
    this.stopPreview = undefined
    this.game.areas.playZone.dataset.centerauctionvisible = ''
    if (!this.isShown) return
    this.setShown(false)
    this.view.explanations.closeWindow()
  }

  private setShown(isShown: boolean): void {
    const { game } = this
    if (isShown !== this.isShown) game.say.needCheckObjects()
    this.isShown = isShown
    // The tray tells whose turn it is and what each has said: the seats need not.
    game.areas.playZone.toggleAttribute('data-trayvisible', isShown && this.hasTray)
    this.checkPosition()
  }

  private readonly place = (): void => {
    const { view, tray, hasTray, isShown } = this
    const elements = tray ? [view.holder, tray] : [view.holder]
    // Measuring forces a layout, which a hidden auction is not worth.
    if (!isShown && !elements.some(element => element.classList.contains('shown'))) return
    const room = this.measure()
    if (!room) return
    const sizes = elements.map(({ offsetWidth: width, offsetHeight: height }) => ({ width, height }))
    for (const [at, element] of elements.entries()) {
      if (sizes[at]!.height === 0) continue
      const target = targetOf(sizes[at]!, room)
      const isInFront = (element === tray) === hasTray
      move(element, target, room.panel, isShown && isInFront)
      if (isInFront) this.settle(target)
    }
  }

  private settle(target: Transform): void {
    if (this.lastTarget && isAlmostSame(this.lastTarget, target)) return
    this.lastTarget = target
    this.stopSettling?.()
    this.stopSettling = this.game.scope.after(this.game.clock, SETTLE_MS, this.place)
  }

  private measure(): Room | undefined {
    const { game } = this
    const { info, view, extensions, dialogs, areas, phase, seats } = game
    const cards = cardsKind(game)
    if (!cards || !(info.isbridge || info.ispref || info.isbazar)) return undefined
    const asking = extensions.isBidboxVisible ? extensions.bidbox?.container : dialogs.getVisibleDialog
    const hand = cards.holders.cardHolder[view.getpov]?.holder
    // The box comes back at the user's next turn: until then its place stays free, and the auction rests.
    if (extensions.isBidboxVisible) this.boxRect = shownRect(asking)
    const isBoxDue = seats.isPlayer && phase.gameState === 'bidding' && !asking
    const open = game.hands.visibleHands
    const isAside = !asking && this.hasPlayBegun && open && open.total < 4
    if (isAside) {
      const deal = info.dealInfo.number || info.dealInfo.raw.tourno
      this.kept = { deal, side: freeSide(open, this.kept?.deal === deal ? this.kept?.side : undefined) }
    }
    const contracts = this.isShown ? [] : CONTRACTS.flatMap(selector => [...areas.playArea.querySelectorAll(selector)])
    const side = isAside ? this.kept?.side : undefined
    const neighbour = side && side !== 'topright' ? game.seats.getPlayer(view.bypos[side] ?? -1) : undefined
    return {
      panel: cards.panel.getBoundingClientRect(),
      inner: cards.layout.plan?.inner,
      topHandBottom: view.bypos.top === undefined ? undefined : cards.handCardsRect(view.bypos.top)?.bottom,
      contract: contracts.map(shownRect).find(Boolean),
      side,
      plate: shownRect(neighbour?.elbox),
      anchor: (isBoxDue && this.boxRect) || shownRect(asking ?? hand),
    }
  }
}

/** The sheet makes a flight of every move but the first. */
function move(element: HTMLElement, { x, y, scale }: Transform, panel: Rect, isVisible: boolean): void {
  const { style, classList } = element
  classList.toggle('placed', style.translate !== '')
  style.translate = `${Math.round(x - panel.left)}px ${Math.round(y - panel.top)}px`
  style.scale = scale.toFixed(3)
  classList.toggle('shown', isVisible)
}
