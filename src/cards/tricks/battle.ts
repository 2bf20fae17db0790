import { log } from '../../base/log'
import { construct } from '../../runtime/kit/construct'
import type { Card } from '../deck/card'
import { Cardholder } from '../holder/cardholder'
import type { Cards } from './cards'
import { nextMoveSerial } from './holders'
import type { BattleMove, BattleState, CardRoutes } from './records'

const MOST_LINES = 4

/** The middle of a table of attack and defence: the attacking cards in one line, and those that beat them in the next. */
export class Battle implements CardRoutes {
  private readonly lines: Cardholder[] = []
  private field: HTMLElement | undefined
  /** The defender. */
  private except: number | undefined

  constructor(private readonly view: Pick<Cards, 'game' | 'table' | 'panel' | 'account' | 'holders'>) {}

  /** Made on first use: most games have no battle. */
  get holder(): HTMLElement {
    this.field ??= construct('.battlefield', this.view.panel)
    return this.field
  }

  route_battle(state: BattleState | undefined): void {
    this.setExcept(state?.except)
    if (state?.lines) this.view.account.tellLines(state.lines)
    else {
      this.view.account.tellBattleLeft()
      this.clear()
    }
    for (const [index, text] of state?.lines?.entries() ?? []) if (text !== undefined) this.setLine(index, text)
    // Durak has an attack and a defence: a further line, once named by mistake, would push them aside for good.
    const isDurak = this.view.game.info.gameInfo.type === 'durak'
    for (const { holder, count } of this.lines.slice(2)) holder.classList.toggle('nodisplay', isDurak && count === 0)
    this.sync()
  }

  route_bbattle(state: BattleState | undefined): void {
    this.route_battle(state)
  }

  route_battleexcept(seat: number | undefined): void {
    this.setExcept(seat)
  }

  route_bmove(record: BattleMove | undefined): void {
    const line = record && this.line(record.line)
    if (!record || !line) return
    const { account, holders } = this.view
    const cards = holders.getCards(record.cards)
    if (record.from !== undefined) {
      const codes = cards.map(card => card.str)
      account.tellPlayed(record.from, codes, record.line)
    }
    if (line.has(cards)) return
    const hand = holders.hand(record.from)
    if (hand && !hand.isOpened()) {
      hand.placeToCenter(cards, { mode: 'virtual', resizeTo: line })
      for (const card of cards) hand.remove(card)
    }
    log(`animate: battle bmove ${record.cards} from ${record.from} to line ${record.line}`)
    const move = nextMoveSerial()
    const own = account.putAt({ line: record.line }).map(({ code }) => code)
    for (const [index, card] of cards.entries()) {
      const pos = record.on[index]
      // What the user has thrown in at the same moment makes way.
      if (pos !== undefined && own.includes(line.getCards()[pos]?.str ?? '')) line.list.makeWay(pos)
      line.add(card, { pos, move })
    }
    this.sync()
  }

  route_bflop(record: BattleMove | undefined): void {
    if (!record) return
    const { account, holders } = this.view
    const named = record.cards ? holders.getCards(record.cards) : undefined
    account.tellBattleLeft(named?.map(card => card.str))
    const lying = this.getCards()
    const cards = named?.filter(card => lying.includes(card)) ?? lying
    if (cards.length === 0) return
    log(
      `animate: battle bflop ${cards.map(card => card.str).join('')} to ${record.to}${record.trick ? ' (trick)' : ''}`,
    )
    const hand = holders.hand(record.to)
    if (record.to !== undefined && !record.trick) {
      const codes = cards.map(card => card.str)
      account.tellReturned(record.to, codes)
    }
    if (hand && !record.trick) holders.returnToHand(hand, cards)
    else (hand ?? holders.pack).placeToCenter(cards, { remove: true, move: true })
  }

  /** On a busy page "Take" would stand there before the card that is to be taken. */
  route_move(): void {
    for (const line of this.lines) line.changes.applyNow()
  }

  route_bdraw(record: BattleMove | undefined): void {
    if (record) log(`battle bdraw ${record.cards} to ${record.to} — appear by snapshot`)
  }

  line(index: number): Cardholder | undefined {
    if (!(index < MOST_LINES)) return undefined
    // The lines before it are made too, so that each has its own height in the field.
    while (this.lines.length <= index) this.addLine()
    return this.lines[index]
  }

  setExcept(seat: number | undefined): void {
    this.except = seat ?? this.except
    this.checkLayout()
  }

  onafterlayout(): void {
    this.checkLayout()
  }

  /** The defender's cards lie on the defender's side. */
  checkLayout(): void {
    const isReversed = this.except !== this.view.game.view.getpov
    if (!this.field || this.field.classList.contains('reversed') === isReversed) return
    this.field.classList.toggle('reversed', isReversed)
    for (const line of this.lines) line.sizeControl('setExcept')
  }

  clear(): void {
    for (const line of this.lines) line.clear()
  }

  getCards(): Card[] {
    return this.lines.flatMap(line => line.cards)
  }

  private addLine(): void {
    const index = this.lines.length
    const options = {
      scale: 1,
      align: 'c',
      keepSpot: true,
      stepPercent: 106,
      zAdd: index * 100,
      onchange: () => this.sync(),
    } as const
    const line = new Cardholder(this.view.table, `battle${index}`, options)
    line.holder.surroundings = this.holder
    this.lines.push(line)
    this.holder.append(line.holder)
    this.checkLayout()
  }

  private setLine(index: number, text: string): void {
    const line = this.line(index)
    const before = line?.str
    const { account, holders } = this.view
    const codes = holders.codesOf(text)
    for (const { code, place = codes.length } of account.putAt({ line: index })) {
      while (codes.length < place) codes.push(null)
      codes[codes[place] ? codes.length : place] = code
    }
    // A lone "0" is an empty place here, and no number is a count of closed cards.
    const added = line?.setStr(codes.some(Boolean) ? codes.map(code => code ?? '0').join('') : '')
    if (added) log(`Battle line ${index} changed ${before}=>${line?.str}. Added ${added}`)
  }

  /** Empty places keep each beating card under the card that it beats. */
  private sync(): void {
    const [attack, ...others] = this.lines
    for (const line of others) {
      const missing = (attack?.count ?? 0) - line.count
      if (missing > 0 && line.cards.length > 0) line.add(Array<null>(missing).fill(null))
    }
  }
}
