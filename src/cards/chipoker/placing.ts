/*
 * Carries one offer from its arrival to the user's confirmation. `take` opens a move, has the
 * table fill the box and hooks itself into dragging; a drop, Cancel, Auto and Done are each sent
 * as a command, and a refusal restores what was shown before. Until an answer comes, `put` holds
 * where the cards were laid, and the table reads it through `over` so that older records do not
 * pull them away. `end` closes the move, and work that resumes after a wait compares `move` or
 * `offer` to learn whether it is still wanted.
 */
import type { End } from '../../base/scope'
import { isRefusal } from '../../gate/reply'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, hide, makeVisible, show } from '../../runtime/kit/elements'
import type { Draggable, DragHooks } from '../../table/drag/draginfo'
import { type Card, OzuCard } from '../deck/card'
import type { Cardholder } from '../holder/cardholder'
import type { Chipoker } from './chipoker'
import type { HandArea } from './hand-area'
import type { Offer } from './records'

/**
 * Milliseconds: the wait before the first hint, how long it stays, and the pause before it
 * returns.
 */
const HINT = { first: 1000, shown: 3000, again: 20_000 }
/** More cards than this are worth sorting. */
const FEW = 6

/**
 * A new object is made for each offer taken up, so comparing it by identity after a wait tells
 * whether the same move is still on.
 */
interface Move {
  readonly offer: Offer
  readonly area: HandArea
  readonly cards: readonly Card[]
}

/** The user's move: cards go from the box into the lines, and back, until it is confirmed. */
export class Placing implements DragHooks {
  readonly hint = construct('.chio_hint.fade[role=status] {Yourmove}')
  private readonly column = construct('.chio_buttons.fade')
  private readonly doauto = construct('button.chip[name=doauto] {Auto}', this.column, () => void this.auto())
  private readonly docancel = construct('button.chip[name=docancel] {Cancel}', this.column, () => void this.takeBack())
  private readonly domove = construct('button.chip.default[name=domove] {Done}', this.column, () => void this.done())
  private readonly dosort = construct('button.chip.display_none[name=dosort][aria-label={Sort}][title={Sort}]', () =>
    this.move?.area.moveBox.resort('range!poker!sort'),
  )
  private move: Move | undefined
  /** The offer as the service last told it. */
  private offer: Offer | undefined
  /**
   * The holder that a card lay in before the drag, for putting it back on cancel or refusal.
   */
  private cameFrom: Cardholder | null | undefined
  /** Where the user has put cards, until the service has answered; a dragged one lies nowhere. */
  private readonly put = new Map<Card, { holder?: Cardholder | null }>()
  private stopHint: End | undefined

  constructor(
    private readonly table: Pick<Chipoker, 'game' | 'pack' | 'areas' | 'setMove' | 'setFreeCards' | 'layOwn'>,
  ) {
    setContent(this.dosort, icon('sort'))
  }

  /**
   * The table asks this before it hides boxes, to spare the one being placed from.
   */
  get isOn(): boolean {
    return this.move !== undefined
  }

  /** The cards of a line, with the user's own moves that have no answer yet. */
  over(told: readonly (Card | null)[], line: Cardholder): Card[] {
    // An unanswered move outweighs the record. If the service tells "hk;c5sa;" while the ace is on
    // its way to the first line, that line gets hk and sa, and the second only c5. A card being
    // dragged has no holder and so is left out of all lines.
    const others = told.filter(card => card !== null).filter(card => !this.put.has(card))
    return [...others, ...[...this.put].filter(([, { holder }]) => holder === line).map(([card]) => card)]
  }

  take(offer: Offer | undefined): void {
    const { game, pack, areas } = this.table
    // No offer, or one without a seat, looks up -1 and finds no area.
    const area = areas[offer?.hand ?? -1]
    // Compared as text, because a repeated record may be read into a new object with the same
    // content.
    const isSame = JSON.stringify(offer) === JSON.stringify(this.offer)
    // A line that was lost tells the offer again: a card stays in the hand, and what is on its way still counts.
    if (isSame && this.move?.cards.every(card => card.owner || this.put.has(card))) return
    // Another offer makes the unanswered placements void; the lines are laid again from what was
    // told alone.
    if (!isSame && this.put.size > 0) {
      this.put.clear()
      this.table.layOwn()
    }
    this.offer = offer
    // The record that hides the boxes may have come first, and has spared this one.
    if (this.move?.area !== area) this.move?.area.hideBox()
    this.end()
    // Without an offer no card may move, so all that lie in lines become pinned.
    if (!offer) this.table.setFreeCards('')
    if (!offer || !area) return
    // Set before `setMove` is called, which asks `isOn` when it hides the other boxes.
    const move = (this.move = { offer, area, cards: pack.getCards(offer.cards).filter(card => card !== null) })
    area.holder.append(this.column, this.dosort)
    this.table.setFreeCards(offer.cards)
    this.table.setMove({ seat: area.seat, count: 0, cards: offer.cards })
    this.planHint(HINT.first)
    game.turn.offered()
    this.checkMoveControls()
    // Drag support arrives later; by then this move may have ended or been replaced, and its cards
    // must not be made movable.
    void game.input.getDragInfo().then(drag => {
      if (!drag || this.move !== move) return
      Object.assign(drag, { cb: this, noGoalClick: false })
      pack.startMove(move.cards, [area.moveBox, ...area.lines])
    })
  }

  /**
   * Worked out from the cards still in the box. With three cards and `keep` 1, three left allow
   * Auto but neither Cancel nor Done; one left allows Cancel and Done but no longer Auto.
   */
  checkMoveControls(): void {
    if (!this.move) return
    const { offer, area, cards } = this.move
    const left = cards.filter(card => card.owner === area.moveBox).length
    void show(this.column)
    void makeVisible(this.dosort, cards.length > FEW)
    this.domove.disabled = left !== offer.keep
    this.docancel.disabled = left === cards.length
    this.doauto.disabled = left <= offer.keep
    this.dosort.disabled = left <= 1
  }

  onDrag(card: Draggable): void {
    if (card instanceof OzuCard) this.cameFrom = card.owner
    this.endHint()
  }

  /**
   * The card is taken out of its holder and entered in `put` without one, so that lines laid again
   * during the drag do not show it. The buttons rest until the controls are next checked.
   */
  onStartDragging(card: Draggable): void {
    if (card instanceof OzuCard) {
      card.owner?.remove(card)
      this.put.set(card, {})
    }
    for (const button of [this.doauto, this.docancel, this.domove, this.dosort]) button.disabled = true
  }

  /**
   * The card goes back only if nothing else has given it a holder meanwhile.
   */
  onCancelDrag(card: Draggable): void {
    if (card instanceof OzuCard) {
      this.put.delete(card)
      if (!card.owner) this.cameFrom?.add(card)
    }
    this.checkMoveControls()
  }

  onDrop(card: Draggable): void {
    if (card instanceof OzuCard) void this.sendCard(card)
  }

  private async sendCard(card: Card): Promise<void> {
    // Both are copied before the wait, since another drag may change them before the answer comes.
    const { move, cameFrom } = this
    this.cardsMoved()
    if (!(await this.isRefused(`${card.str}:${card.owner?.id}`, [card]))) return
    // The move is over, so its box is no place to return to; the lines are rebuilt from what was
    // told.
    if (this.move !== move) {
      this.table.layOwn()
      return
    }
    // The earlier holder may have been filled during the wait; then the card goes to the box.
    const hasRoom = cameFrom?.holder.canDrop()
    ;(hasRoom ? cameFrom : move?.area.moveBox)?.add(card)
    this.cardsMoved()
  }

  private async takeBack(): Promise<void> {
    const { move } = this
    if (!move) return
    // Noted before the cards are gathered in the box, in the order of `move.cards`, so that a
    // refusal can return each to its own holder.
    const owners = move.cards.map(({ owner }) => owner)
    move.area.moveBox.add(move.cards)
    this.cardsMoved()
    this.endHint()
    if (!(await this.isRefused('drop *', move.cards)) || this.move !== move) return
    move.cards.forEach((card, index) => owners[index]?.add(card))
    this.cardsMoved()
  }

  private cardsMoved(): void {
    this.move?.area.checkBonuses()
    this.checkMoveControls()
  }

  /**
   * After a success the button stays disabled until something else checks the controls, so a
   * second click sends nothing.
   */
  private async auto(): Promise<void> {
    this.doauto.disabled = true
    this.endHint()
    if (await this.isRefused('auto')) this.checkMoveControls()
  }

  /**
   * Closes the move before the answer. A refusal takes the same offer again, which `take` does not
   * skip because `end` has cleared `move`; if another offer has come meanwhile, that one stands.
   */
  private async done(): Promise<void> {
    if (!this.move) return
    const { offer, area } = this.move
    area.hideBox()
    this.end()
    this.table.game.seats.getPlayer(area.seat)?.stopTimer()
    if ((await this.isRefused('done')) && this.offer === offer) this.take(offer)
  }

  /** Sends a move that has put these cards where they lie now. */
  private async isRefused(move: string, cards: readonly Card[] = []): Promise<boolean> {
    // Each sending makes new place objects, so the comparison after the wait tells this move from
    // a later one of the same card, even into the same holder.
    const laid = cards.map(card => [card, { holder: card.owner }] as const)
    for (const [card, place] of laid) this.put.set(card, place)
    const reply = await this.table.game.commands.send('move', move)
    // One that has been moved again since has another answer to wait for.
    for (const [card, place] of laid) if (this.put.get(card) === place) this.put.delete(card)
    return isRefusal(reply)
  }

  private end(): void {
    // This is how answers and callbacks still under way learn that their move is over.
    this.move = undefined
    this.table.game.input.initMove()
    for (const element of [this.column, this.dosort]) void hide(element)
    this.endHint()
  }

  /**
   * Plans its own successor: shown after 1 s, hidden 3 s later, shown again after 20 s, and so on.
   * `stopHint` belongs to the latest step, so stopping it breaks the chain.
   */
  private planHint(ms: number, isShown = true): void {
    const { scope, clock } = this.table.game
    this.stopHint = scope.after(clock, ms, () => {
      void makeVisible(this.hint, isShown)
      this.planHint(isShown ? HINT.shown : HINT.again, !isShown)
    })
  }

  private endHint(): void {
    this.stopHint?.()
    void hide(this.hint)
  }
}
