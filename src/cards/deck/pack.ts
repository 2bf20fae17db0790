import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { isTestAudience } from '../../base/test-audience'
import { showSettings } from '../../runtime/actions/info'
import { toast } from '../../runtime/kit/toast'
import { layoutPass, layoutStats } from '../../runtime/layout/layout'
import { tellReports } from '../../runtime/reports/facts'
import type { Cardholder } from '../holder/cardholder'
import type { Size } from '../layout/rects'
import { type Card, makeCard, needCheck } from './card'
import { type CardSize, type SizeInputs, solveCardSize } from './card-size'
import { deckChoice } from './choice'
import { type CardType, handCodes } from './code'
import { getRatio } from './decks'
import type { CardHost } from './host'
import { SizeReader } from './size-inputs'
import { SizeWatch, type Solve } from './size-watch'

type SizeListener = (width: number, height: number) => void

const PREDICTION_SHARE = 60
const UNKNOWN = 'unknown'

/** The table's pack, made when it is first needed. */
export const packOf = (table: CardHost): Pack => table.pack ?? new Pack(table)

/** The cards of one table: one element for each code, and one size for them all. */
export class Pack {
  readonly allcards = new Map<string, Card>()
  /** Further families of elements by prefix, for cards that are shown twice: "last_", "talon_", "side_". */
  readonly allTiles = new Map<string, Map<string, Card>>()
  readonly allSet = new Set<Card>()

  /** 0 until the table has been measured. */
  unifiedWidth = 0
  unifiedHeight = 0
  sideRoom = 0
  cornerZone: CardSize['cornerZone'] = null
  pinnedAssumed = 0
  sideColumn = false
  /** A lying tile. */
  rotatedSize: Size | undefined
  lastPanelWidth = 0
  lastPanelHeight = 0

  private readonly resizeHolders = new Set<SizeListener>()
  private readonly reader: SizeReader
  private readonly watch: SizeWatch
  private zone: Size | undefined
  private appliedSideRoom = 0
  private endSettling: End | undefined

  constructor(readonly table: CardHost) {
    table.pack = this
    this.reader = new SizeReader(table, () => this.onresize(undefined, true))
    this.watch = new SizeWatch(table)
    void isTestAudience(PREDICTION_SHARE).then(isIn => {
      this.reader.predicts = isIn
    })
    table.scope.add(Bus.on('newdeck', () => this.changeDeck()))
    this.onresize()
  }

  get myType(): CardType {
    return this.table.isdomino ? 'domino' : 'card'
  }

  get myDeck(): string {
    return this.fixedDeck ?? deckChoice().deck[this.myType]
  }

  get myRatio(): number {
    return getRatio(this.myDeck)
  }

  get getBaseCardCount(): number {
    return this.table.handCount || 10
  }

  get keyboardSkip(): boolean {
    return this.reader.keyboardSkip
  }

  /** The element in which the cards lie. */
  get layer(): HTMLElement {
    return this.table.topPanel ?? this.table.playZone
  }

  private get fixedDeck(): string | undefined {
    return this.table.type === 'chio' || this.table.type === 'chipoker' ? 'backcolor' : undefined
  }

  getCard(given: string, prefix?: string): Card | null {
    const lower = given.toLowerCase()
    // Both spellings of the ten are one card.
    const code = this.myType === 'card' ? lower.replace(/^(.)1$/, '$1t') : lower
    if (prefix && !this.allTiles.has(prefix)) this.allTiles.set(prefix, new Map())
    const family = (prefix && this.allTiles.get(prefix)) || this.allcards
    const known = family.get(code)
    if (known) return known
    const card = makeCard(code, { type: this.myType, deck: this.fixedDeck })
    if (!card) {
      log(`Cant create card ${code}`)
      if (env.LOCALTEST) toast(`Wrong card ${code}`)
      return null
    }
    card.pack = this
    card.updateSize()
    card.onclick = event => this.click(card, event)
    family.set(code, card)
    this.allSet.add(card)
    this.layer.append(card)
    return card
  }

  /** The cards of a hand text or of a list of codes; null is an empty place. */
  getCards(spec: string | readonly string[] | undefined, prefix?: string): (Card | null)[] {
    const codes = typeof spec === 'string' ? handCodes(spec, this.myType, this.table.suits) : (spec ?? [])
    return codes.flatMap(code => (code === null ? [null] : (this.getCard(code, prefix) ?? [])))
  }

  /** The card leaves its holder, and vanishes unless another takes it. */
  unlink(card: Card): void {
    if (card.owner) card.dataset.lastowner = card.owner.id
    delete card.dataset.owner
    card.noteOwner('!')
    card.owner = card.lastTransform = null
    card.onScreen = undefined
    needCheck(card)
  }

  /** Begins a move in which any of the cards may be dragged to any of the holders. */
  startMove(cards: readonly Card[], holders: readonly Cardholder[]): void {
    const { dragInfo } = this.table
    const targets = holders.map(({ holder }) => holder)
    dragInfo?.clear()
    dragInfo?.makeDraggable(cards, targets)
    dragInfo?.startMove()
  }

  addResizeUnified(listener: SizeListener): void {
    this.resizeHolders.add(listener)
    if (this.unifiedHeight) listener(this.unifiedWidth, this.unifiedHeight)
  }

  readonly checkBaseSize = (): void => {
    if (!this.unifiedHeight) this.onresize(undefined, true)
  }

  delayCheckBaseSize(): void {
    Bus.delay(this.checkBaseSize)
  }

  /** Measures the play zone, and solves the card size when the zone has changed. */
  onresize(entry?: { contentRect: Size }, forced = false): void {
    const { playZone, scope } = this.table
    if (scope.ended) return
    const { width, height } = entry?.contentRect ?? { width: playZone.clientWidth, height: playZone.clientHeight }
    if (!forced && width === this.zone?.width && height === this.zone.height) return
    if ((navigator as { virtualKeyboard?: { boundingRect: DOMRect } }).virtualKeyboard?.boundingRect.height) {
      log('card: virtual keyboard height>0')
      return
    }
    this.zone = { width, height }
    this.setDefaultSizes()
  }

  /** Solves the card size for the last measured zone; true when it is a new one. */
  setDefaultSizes(): boolean {
    const { zone } = this
    if (!zone?.height || !this.reader.accepts(zone, this.unifiedHeight > 0)) return false
    const inputs = this.reader.read(zone, this.myDeck, this.getBaseCardCount)
    const size = solveCardSize(inputs)
    const sidesChanged = Math.abs(size.sideRoom - this.appliedSideRoom) > 1 || size.sideColumn !== this.sideColumn
    this.takeRoom(size, zone)
    if (Math.abs(size.width - this.unifiedWidth) < 1 && Math.abs(size.height - this.unifiedHeight) < 1) {
      log(`Same size ${this.unifiedWidth}:${this.unifiedHeight}`)
      if (sidesChanged) this.repaint()
      return false
    }
    const height = size.height >= 0 ? size.height : Math.max(0, size.freeHeight / 8)
    if (height !== size.height) log(`card: fixed to size ${height * inputs.ratio}:${height}`)
    this.takeSize(height * inputs.ratio, height)
    const cardSizeDebugInfo = { inputs, size, pass: layoutPass.passOf(this.table.game) }
    tellReports('vt_cardsize', () => cardSizeDebugInfo)
    log(`Set pack size: ${JSON.stringify(cardSizeDebugInfo)}`)
    this.watch.note(this.describe(inputs, size))
    this.table.hooks.checkTrickBox?.()
    this.repaint()
    this.settle()
    for (const listener of this.resizeHolders) listener(this.unifiedWidth, this.unifiedHeight)
    return true
  }

  private takeRoom({ sideRoom, cornerZone, pinnedAssumed, sideColumn, compact, smallAvatar }: CardSize, zone: Size) {
    Object.assign(this, { sideRoom, cornerZone, pinnedAssumed, sideColumn })
    this.lastPanelWidth = zone.width
    this.lastPanelHeight = zone.height
    const { classList, style } = this.table.playArea
    classList.toggle('compacttable', compact)
    // The table sets an avatar size of its own, which is taken back only when it was ours.
    if (smallAvatar || classList.contains('noavatars')) {
      for (const name of ['--avatar-size-cards', '--avatar-size']) {
        style.setProperty(name, smallAvatar ? `${smallAvatar}px` : null)
      }
    }
    classList.toggle('noavatars', smallAvatar !== undefined)
    this.table.hooks.checkCompact?.()
  }

  private takeSize(width: number, height: number): void {
    const { playArea, playZone, isdomino, game } = this.table
    this.unifiedWidth = width
    this.unifiedHeight = height
    if (isdomino) this.rotatedSize = { width: 2 * width, height: height / 2 }
    layoutStats.note('size', undefined, game)
    playArea.style.setProperty('--cardheight', `${height}px`)
    playArea.style.setProperty('--cardwidth', `${width}px`)
    for (const card of this.allSet) card.updateSize()
    for (const { dataset, style } of playZone.querySelectorAll<HTMLElement>('[data-sizebycard]')) {
      const [across, down] = (dataset.sizebycard ?? '').split('x').map(Number)
      if (across) style.width = `${across * width}px`
      if (down) style.height = `${down * height}px`
    }
  }

  private repaint(measureAgain = false): void {
    this.appliedSideRoom = this.sideRoom
    for (const holder of this.table.allCardHolders) {
      if (measureAgain) holder.voidRect()
      holder.repaint()
    }
  }

  /** What stands around the hands may still be on its way to its new place. */
  private settle(): void {
    const { scope, clock } = this.table
    this.endSettling?.()
    this.endSettling = scope.after(clock, 250, () => {
      this.repaint(true)
      this.endSettling = scope.after(clock, 600, () => {
        this.repaint(true)
        this.table.hooks.scheduleAudit?.()
      })
    })
  }

  private describe(q: SizeInputs, size: CardSize): Solve {
    const { avatars } = size
    const isFirstFrame = this.table.playArea.querySelector('.firstframe') !== null
    return {
      height: this.unifiedHeight,
      avatars: avatars?.total ?? 0,
      pregame: !q.maxPlayers || !q.openHands || q.noNames || !(avatars?.side || avatars?.center) || isFirstFrame,
      signature: {
        panel: `${Math.round(q.width)}x${Math.round(q.height)}/${Math.round(size.freeHeight)}`,
        opened: q.openHands ? JSON.stringify(q.openHands) : UNKNOWN,
        compact: size.compact ? 'c' : '',
        cards: String(size.cards),
        players: String(q.maxPlayers || UNKNOWN),
        deck: q.deck,
        names: q.noNames ? 'nn' : '',
        seats: avatars ? JSON.stringify(avatars) : '-',
        pinned: `p${Math.round(size.pinnedAssumed)}`,
        predict: this.reader.predicts ? 'pf' : '',
      },
    }
  }

  /** The cards of a table that is off the page are not found by a search of the page. */
  private changeDeck(): void {
    for (const card of this.allSet) card.setAttribute(`data-${card.type}_deck`, this.myDeck)
    this.onresize(undefined, true)
  }

  /** Cards lie in a layer of their own, so a click on one is handed to its holder. */
  private click(card: Card, event: MouseEvent): void {
    const { owner } = card
    if (!this.table.isPlayer && !env.SOLO && !owner?.onclick && !hasClickHandler(owner?.holder))
      void showSettings(event)
    else if (card.mydraggable) return
    else if (owner?.onclick) owner.onclick(event)
    else if (owner) {
      // The holder's click goes the same way up: those above must hear of only one.
      event.stopPropagation()
      owner.holder.click()
    }
  }
}

const hasClickHandler = (element: HTMLElement | null | undefined): boolean =>
  !!element && (element.onclick !== null || hasClickHandler(element.parentElement))
