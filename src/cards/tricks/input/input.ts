import { messageOf } from '../../../base/failure'
import { log, logWarn } from '../../../base/log'
import type { Scope } from '../../../base/scope'
import { slot } from '../../../base/slots'
import { isRefusal } from '../../../gate/reply'
import { wsGate } from '../../../gate/ws-gate'
import { setContent } from '../../../lang/phrases'
import { construct } from '../../../runtime/kit/construct'
import { hide, makeVisible, prefersStillness } from '../../../runtime/kit/visibility'
import { getAttr } from '../../../runtime/settings'
import { aimedAt } from '../../../table/drag/aim'
import type { DragGroup, Draginfo } from '../../../table/drag/draginfo'
import { markHandled } from '../../../table/handled'
import type { Card } from '../../deck/card'
import type { OwnMove } from '../account'
import type { Cards } from '../cards'
import type { MoveRecord, Offer } from '../records'
import { isFullSelection } from './rules'

/** So long after its answer the service has told of a card that it has taken. */
const PATIENCE = 2000

type View = Pick<
  Cards,
  | 'game'
  | 'clock'
  | 'account'
  | 'holders'
  | 'trick'
  | 'premove'
  | 'instant'
  | 'special'
  | 'dd'
  | 'findHolder'
  | 'findMoveHolders'
  | 'battlePos'
  | 'dragInitMove'
  | 'onDrop'
>

const seatOf = (offer: Offer) => offer.plno ?? offer.entries.at(-1)?.seat

/** Turns the service's offer of a move into cards that can be pressed and dragged, and sends what the user chose. */
export class Input {
  readonly doDropButton = construct('button.fade.mybuttonplace.dodropbutton {Todropout}', () => this.sendSelection())
  /** The open offer. */
  onParams: Offer | undefined
  private move: MoveRecord | undefined
  /** The record that it came by: an operator is told each seat's move by another one, which everybody hears. */
  private source: 'move' | 'onemove' = 'move'
  private readonly offered = new Set<Card>()
  private selected: readonly Card[] = []
  /** The offer that the user has answered, until the service has taken or refused it. */
  private answered: Scope | undefined
  /** The hand that the card being dropped comes from: by the time it is sent, its target holds it. */
  private leaving: number | undefined

  constructor(
    private readonly view: View,
    private readonly scope: Scope,
  ) {}

  get isMoveOn(): boolean {
    return this.move !== undefined
  }

  /** `undefined` withdraws the offer that came by the same record. */
  offer(move: MoveRecord | undefined, source = this.source): void {
    if (!move && source !== this.source) return
    // After a reconnection all is told again: the card in the user's hand, and those already chosen, stay so.
    if (move && this.isOpenFor(move)) return
    this.source = source
    if (move && this.answered === this.view.game.moments.offer(source)) {
      this.move = move
      return
    }
    this.setupMove(move).catch(failure => {
      slot('bugReport')?.(`cards route_move: ${messageOf(failure)}; move: ${JSON.stringify(move?.raw)}`)
    })
  }

  stopCardMove(): void {
    this.view.game.input.initMove()
    this.onParams = undefined
    this.selected = []
    for (const card of this.offered) if (card.dataset.premove === 'one') delete card.dataset.premove
    this.forgetOffered()
    this.view.special.show(undefined)
    hide(this.doDropButton)
    this.doDropButton.disabled = true
  }

  /** A hand that waited for a card in flight changes after the offer has opened. */
  watch_handchanged(seat: number): void {
    if (!this.onParams || seatOf(this.onParams) !== seat) return
    if (this.isComplete(this.onParams)) this.dimOthers(seat)
    else this.offer(this.move)
  }

  /** A card that comes back to the hand is dimmed like the others. */
  watch_cardsmoved(): void {
    if (this.onParams) this.dimOthers(seatOf(this.onParams))
  }

  /** The user made the offered move on another device. */
  playedElsewhere(cards: readonly Card[]): void {
    if (!this.onParams || this.onParams.multi || !cards.every(card => this.offered.has(card))) return
    log('Canceling move because done from other device')
    this.stopCardMove()
  }

  /** Sends a card that the user has put on the table. */
  sendCard(card: Card): void {
    const { account, trick, premove } = this.view
    const seat = this.leaving
    const isPremove = premove.isPlaying
    delete card.dataset.premove
    trick.countCard()
    const [, digit] = /^battle(\d)$/.exec(card.owner?.id ?? '') ?? []
    const line = digit ? Number(digit) : undefined
    const place = line === undefined ? undefined : this.placeOf(card)
    if (place !== undefined) card.owner?.add([card], { pos: place })
    this.stopCardMove()
    const put = seat === undefined ? undefined : account.put({ seat, code: card.str, line, place })
    void this.send(isPremove ? `premoved ${card.str}` : card.str, put)
    this.cardLeft(card, seat, !isPremove)
  }

  /** What follows every card of the user, dropped or led during the pause. */
  cardLeft(card: Card, seat: number | undefined, isManual: boolean): void {
    const { game, dd, premove } = this.view
    if (seat !== undefined) game.seats.players[seat]?.hideArrow()
    if (!game.isSolo) dd.setPrognosisAll(card.dataset.ddstricks ?? '')
    game.banner.myMoveDone()
    premove.checkPremoveLead()
    if (isManual) premove.noteManualMove()
  }

  /** Ends the input and sends a move that is no card. */
  dropMove(text: string): void {
    this.stopCardMove()
    void this.send(text)
  }

  /** A press on a card that the drag input has not taken. */
  handCardClick(event: MouseEvent): void {
    const { trick, premove, instant } = this.view
    const pressed = aimedAt(event.target as Element, { x: event.clientX, y: event.clientY })
    const card = pressed.closest<Card>('.solid_card')
    if (card && instant.instantMoveAllowed(card)) {
      markHandled(event)
      if (getAttr('confirmcardmove') && !card.dataset.premove) premove.choose(card)
      else instant.playInstantMove(card)
    } else if (trick.sweepShownTrick() || !card) return
    else if (this.offered.size > 0) bounce([...this.offered])
    else premove.toggle(card)
  }

  /** Where in its line the offer wants a card: a beating card lies under the one that it beats. */
  private placeOf(card: Card): number | undefined {
    const { view } = this
    const entries = this.onParams?.entries.filter(({ cards }) => view.holders.codesOf(cards).includes(card.str)) ?? []
    const key = entries.flatMap(({ targets }) => targets.split('+')).find(each => view.findHolder(each) === card.owner)
    return key ? view.battlePos : undefined
  }

  private isOpenFor({ raw }: MoveRecord): boolean {
    const { onParams, view, move } = this
    if (!onParams || !view.game.input.dragInfo?.active || !this.isComplete(onParams)) return false
    return JSON.stringify(raw) === JSON.stringify(move?.raw)
  }

  /** An offer of the whole hand may come before the hand. */
  private isComplete(offer: Offer): boolean {
    if (offer.groups !== '' && !offer.entries.some(({ cards }) => cards === '*')) return true
    const hand = this.view.holders.hand(seatOf(offer))?.cards ?? []
    return hand.length === this.offered.size && hand.every(card => this.offered.has(card))
  }

  private async setupMove(move: MoveRecord | undefined): Promise<void> {
    const { game, account, trick, special } = this.view
    log(`Cards route_move ${JSON.stringify(move?.raw ?? '')}`)
    this.move = move
    this.forgetOffered()
    if (!move) return this.stopCardMove()
    special.show(move.special)
    const lasts = game.moments.offer(this.source)
    trick.pause = undefined
    // Now the service asks for the card that was led before.
    account.strikeOutAll(({ isAhead }) => isAhead === true)
    const drag = await game.input.getDragInfo()
    // An offer that was withdrawn meanwhile must not open.
    if (this.move !== move || this.scope.ended || !drag) return
    this.onParams = move.on
    // The same cards may be offered another time, and lie elsewhere by then.
    lasts.add(() => this.move === move && this.stopCardMove())
    this.prepare(drag)
    if (move.on && (move.on.entries.length > 0 || move.on.groups !== undefined)) this.openOffer(drag, move.on)
  }

  private prepare(drag: Draginfo): void {
    const { game, trick } = this.view
    game.input.initMove()
    drag.noGoalClick = true
    drag.type = 'card'
    drag.canDrop = () => this.onParams !== undefined
    drag.cb = {
      canDrop: card => this.canDrop(card as Card),
      beforeDrop: () => {
        trick.sweepShownTrick(true)
        return { z: trick.cardMoveIndex }
      },
      onDrop: (card, target) => this.view.onDrop(card as Card, target),
      onSelect: (selected, group) => this.onSelect([...selected] as Card[], group),
    }
    this.view.dragInitMove?.(drag)
    setContent(this.doDropButton, this.onParams?.text || '{Todropout}')
  }

  private openOffer(drag: Draginfo, offer: Offer): void {
    const { game, holders, trick, premove } = this.view
    const targets = this.offerCards(drag, offer)
    const groups = this.offerGroups(drag, offer)
    const seat = seatOf(offer)
    const chosen = [...targets.keys()].find(card => card.dataset.premove === '1')
    for (const card of holders.hand(seat)?.cards ?? []) delete card.dataset.premove
    this.selected = []
    makeVisible(this.doDropButton, offer.multi)
    this.doDropButton.disabled = true
    drag.startMove({
      type: 'card',
      moveZ: trick.cardMoveIndex,
      selectonly: offer.multi > 0,
      fastmove: !offer.multi,
      max: offer.max,
      bounceInterval: offer.multi ? 0 : 30,
      dropTolerance: game.info.isdomino ? 40 : 0,
      groups,
    })
    const goal = chosen && targets.get(chosen)?.[0]
    if (!chosen) this.raiseOnlyCard()
    else if (goal && !offer.multi && !drag.raises(chosen))
      premove.playPremove(chosen, () => this.onParams === offer && drag.doMove(chosen, goal))
    this.dimOthers(seat)
    game.turn.offered(seat)
  }

  /** Makes the offered cards movable; gives the targets of each. */
  private offerCards(drag: Draginfo, offer: Offer): Map<Card, HTMLElement[]> {
    const { holders } = this.view
    const targetsOf = new Map<Card, HTMLElement[]>()
    for (const entry of [...offer.entries].reverse()) {
      const place = holders.cardMove[entry.seat ?? -1]?.holder
      const targets = this.view.findMoveHolders(entry.targets) ?? (place ? [place] : [])
      const cards = holders.getCards(entry.cards, holders.hand(entry.seat))
      if (cards.length === 0) log(`Not found cards ${entry.cards}`)
      drag.makeDraggable(cards, targets)
      for (const card of cards) {
        this.offered.add(card)
        targetsOf.set(card, targets)
      }
    }
    return targetsOf
  }

  private offerGroups(drag: Draginfo, offer: Offer): { cards: Card[] }[] | undefined {
    if (offer.groups === undefined) return undefined
    const { holders } = this.view
    const lists = offer.groups.split(';').filter(Boolean)
    if (lists.length === 0) {
      const problem = `bur groups: empty groups '${offer.groups}' in move, using whole hand`
      if (offer.groups) slot('bugReport')?.(`${problem}; on: ${JSON.stringify(offer)}`)
      return [{ cards: holders.getCards('*', holders.hand(offer.plno)) }]
    }
    return lists.map(list => {
      const cards = holders.getCards(list)
      drag.makeDraggable(cards)
      for (const card of cards) this.offered.add(card)
      return { cards }
    })
  }

  /** The only legal card stands up, but it is the user who plays it. */
  private raiseOnlyCard(): void {
    const { game } = this.view
    const { isdomino, isbridge, ispref } = game.info
    const [card, another] = this.offered
    if (!card || another || game.isSolo || game.info.isvugraph || !(isdomino || isbridge || ispref)) return
    log(`Premove ${card.str} 1 only`)
    // Not by the card's place on the screen: a table that has just been opened is not laid out yet.
    if (card.owner?.plno === game.view.getpov) card.dataset.premove = 'one'
  }

  /** The style sheet dims the rest of the hand that is to play. */
  private dimOthers(seat: number | undefined): void {
    if (this.offered.size === 0 || this.onParams?.groups !== undefined) return
    for (const card of this.view.holders.hand(seat)?.cards ?? [])
      card.classList.toggle('unplayable', !this.offered.has(card))
  }

  private forgetOffered(): void {
    this.offered.clear()
    for (const card of this.view.holders.cards.allSet) card.classList.remove('unplayable')
  }

  private canDrop(card: Card): boolean {
    const { holders, game } = this.view
    if (this.move?.wrong && holders.getCards(this.move.wrong).includes(card)) {
      void game.commands.send('move', `wrongset ${card.str}`)
      return false
    }
    const isLegal = this.offered.size === 0 || this.offered.has(card)
    if (!isLegal) this.reportIllegal(card)
    else this.leaving = card.owner?.plno
    return isLegal
  }

  private reportIllegal({ str, owner }: Card): void {
    const legal = `legal now: ${[...this.offered].map(card => card.str).join(' ')}`
    logWarn(`dragdrop check: refuse ${str} (owner ${owner?.id}), ${legal}`)
    slot('bugReport')?.(
      `dragdrop check: refused ${str} from ${owner?.id}, ${legal}, on: ${JSON.stringify(this.onParams)}`,
    )
  }

  private onSelect(selected: readonly Card[], group: DragGroup | undefined): void {
    const offer = this.onParams
    if (!offer) return
    this.selected = selected
    if (offer.groups !== undefined) makeVisible(this.doDropButton, selected.length)
    this.doDropButton.disabled = !isFullSelection(selected.length, offer)
    if (group?.cards.length === 1) this.sendSelection()
  }

  private sendSelection(): void {
    if (!this.onParams || !isFullSelection(this.selected.length, this.onParams)) return
    this.dropMove(this.selected.map(card => `${card.str},`).join(''))
  }

  /** The service does not repeat an offer that it has not changed: after a refusal the same one opens again. */
  private async send(text: string, put?: OwnMove): Promise<void> {
    const { game, account } = this.view
    const { source } = this
    const within = game.moments.offer(source)
    this.answered = within
    const reply = await game.commands.send('move', text, { within })
    if (this.answered === within) this.answered = undefined
    if (this.scope.ended) return
    // Without an answer the records tell what became of it. A solo table has told already.
    const isTaken = reply === undefined ? game.isSolo : !isRefusal(reply)
    if (put && isTaken) this.awaitRecords(put)
    const isOpen = !isTaken && (!put || account.strikeOut(put))
    if (isOpen && !within.ended && this.source === source) this.offer(this.move)
  }

  /** The service has the card, and tells so in a moment. An older hand, told again before, does not hold it. */
  private awaitRecords(put: OwnMove): void {
    const { game, account, clock } = this.view
    const wait = this.scope.child()
    wait.add(() => account.answered(put))
    // On a new line all that is told knows of the card.
    wait.add(wsGate.on('open', () => wait.end()))
    wait.after(clock, PATIENCE, () => wait.end())
    if (game.isSolo) wait.end()
  }
}

/** Shows which cards can be played. */
function bounce(cards: readonly Card[]): void {
  if (prefersStillness()) return
  for (const [index, card] of cards.entries()) {
    card.animate({ translate: ['0 0', '0 -10px', '0 0'] }, { duration: 200, delay: (index * 200) / cards.length })
  }
}
