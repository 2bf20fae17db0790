/*
 * Builds one seat of a poker table and keeps it up to date: the player's elements, the bet, the
 * combination and the card holder share one box. placeAt moves that box to its point in the
 * seating plan and lets the cards follow, and checkCards widens it for open cards. The other
 * methods draw the stack, the bet, the last action and the result from record texts. The bubble
 * and the combination hide by themselves, through timers kept by element.
 */
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import type { End } from '../../base/scope'
import { setContent } from '../../lang/phrases'
import { construct, hide, makeVisible, show } from '../../runtime/kit/elements'
import type { Player } from '../../table/seats/player'
import { Cardholder } from '../holder/cardholder'
import type { Poker } from './poker'
import { readBet, readCombine } from './records'
import type { Seating, SeatPlace } from './seating'

const BUBBLE_MS = 2000
const COMBINE_MS = 30_000
/** A bet keeps so far from the table's upper and lower edge. */
const BET_MARGIN = 20
/** In card widths: side by side, the four or five cards of Omaha would leave the screen. */
const FAN_STEP = 0.6
/**
 * Words that borrow the colour of another action; any other word stands for its own colour.
 */
const COLOURS = new Map(Object.entries({ bet: 'raise', check: 'call', f: 'fold' }))
const WORDS = new Map(
  Object.entries({
    f: '{Poker_fold}',
    fold: '{Poker_fold}',
    call: '{Poker_call}',
    check: '{Poker_check}',
    bet: '{Poker_bet}',
    raise: '{Poker_raise}',
  }),
)

/** One seat of a poker table: the person, the stack, the bet and the cards. */
export class SeatBox {
  readonly player: Player
  readonly box = construct('.poker-player.display_none')
  readonly hand: Cardholder
  private readonly elbet = construct('.play_bet.display_none')
  private readonly elbetKind = construct('span.poker-allin', this.elbet)
  private readonly elbetAmount = construct('span', this.elbet)
  private readonly elcombine = construct('.poker-combine.fade')
  private shownBet = ''
  private readonly timers = new Map<Element, End>()

  constructor(
    private readonly poker: Pick<Poker, 'game' | 'table' | 'money'>,
    readonly place: number,
  ) {
    const player = (this.player = poker.game.seats.checkPlayer(place))
    const closedHolder = construct('.play_closed')
    // The hand starts with waituntilready set; placeAt takes it off once the box has stopped
    // moving.
    this.hand = new Cardholder(poker.table, place, {
      plno: place,
      sort: 'always',
      sortType: 'poker',
      mincardstep: 1,
      align: 'c',
      closedHolder,
      stepPercent: 100,
      nooverlap: true,
      noclip: true,
      waituntilready: true,
      scale: 'holder',
    })
    player.timer.setOptions({ stopwatch: false })
    player.elcash.classList.add('clickable')
    for (const element of [this.box, player.elcash]) element.setAttribute('plno', String(place))
    const { elavatar, elsitin, elnick, elbubble, elcash, eltimer } = player
    this.box.append(elavatar, elsitin, elnick, elbubble, elcash, this.elbet, eltimer)
    this.box.append(this.hand.holder, this.elcombine, closedHolder)
  }

  get isTaken(): boolean {
    // A name without a uid takes the seat as well.
    return Boolean(this.player.uid || this.player.showName)
  }

  /** Without a place the seat is not shown. */
  placeAt(spot: SeatPlace | undefined, { table, narrow }: Seating): void {
    const { box, hand, player } = this
    const { seats } = this.poker.game
    // A seat that has a place but no user is hidden where seats belong to real players, except in
    // a local test. The layout below still runs for it, so it stands right when it is shown later.
    void makeVisible(box, spot && (env.LOCALTEST || player.user || !seats.isRealPlayer))
    if (!spot) return
    const { type, x, y } = spot
    const isSide = type === 'left' || type === 'right'
    // Only seats at the sides shift their bet. With the table's top at 112, a seat at y 100 gets
    // its bet at 132, a shift of 32px.
    const betTop = Math.min(Math.max(y, table.top + BET_MARGIN), table.top + table.height - BET_MARGIN)
    box.style.transform = `translate(${Math.round(x)}px, ${Math.round(y)}px)`
    box.style.setProperty('--betshift', `${isSide ? betTop - y : 0}px`)
    box.style.setProperty('--tabletop', `${table.top}px`)
    box.classList.toggle('side', isSide)
    // 0 is the table's upper edge and 1 the lower one. On a narrow screen the sides use the height
    // of the whole area, so the value can lie outside. Seats above and below keep 0 and become
    // neither midside nor lowside.
    const depth = isSide ? (y - table.top) / table.height : 0
    // Beside the common cards, which reach from seat to seat on an upright phone.
    box.classList.toggle('midside', narrow && Math.abs(depth - 0.5) < 0.01)
    box.classList.toggle('lowside', depth > 0.85)
    // The spare pixel keeps a seat in the very middle from counting as right of it.
    box.classList.toggle('rightward', !isSide && x > table.left + table.width / 2 + 1)
    box.classList.toggle('myself', this.place === seats.myPlace)
    box.setAttribute('tablepos', type)
    if (player.uid) box.setAttribute('uin', player.uid)
    else box.removeAttribute('uin')
    hand.options.align = narrow && isSide ? (type === 'left' ? 'l' : 'r') : 'c'
    box.dataset.align = hand.options.align
    // The cards lie in a layer of their own, and follow when the box has arrived.
    void Promise.allSettled(box.getAnimations().map(({ finished }) => finished)).then(() => {
      // Reached also when an animation was cancelled, which rejects its promise: allSettled waits
      // for the end of each, whatever it is. Measured earlier, the cards would be laid out for a
      // place on the way.
      hand.options.waituntilready = false
      hand.voidRect()
      hand.changed('pokerlayout')
    })
  }

  /** Open cards take the place of the name. */
  checkCards(): void {
    const open = this.hand.cards.length
    this.box.classList.toggle('opencards', open > 0)
    const isFanned = open > 2
    this.box.classList.toggle('fanned', isFanned)
    // Four open cards take 1 + 3 × 0.6 = 2.8 card widths; up to two cards always keep the room of
    // 2.
    this.box.style.setProperty('--cards', String(isFanned ? 1 + (open - 1) * FAN_STEP : 2))
    // Nothing changes for a hand that was not fanned before either. A fanned one is laid out at
    // each call, since another card changes its width.
    if (!isFanned && this.hand.options.nooverlap) return
    this.hand.options.nooverlap = !isFanned
    this.hand.voidRect()
    this.hand.changed('pokerlayout')
  }

  showCash(value: string): void {
    this.player.cash = value
    this.poker.money.draw(this.player.elcash, value)
  }

  showBet(entry: string): void {
    if (entry === this.shownBet) return
    // Noted before the empty entry returns, so that the same bet is drawn again after it was taken
    // away.
    this.shownBet = entry
    void makeVisible(this.elbet, entry)
    if (!entry) return
    const { action, amount, isAllIn } = readBet(entry)
    this.elbet.setAttribute('pokeraction', action)
    this.elbetKind.textContent = isAllIn ? 'All-In ' : ''
    this.poker.money.draw(this.elbetAmount, amount)
  }

  showBubble(action: string): void {
    const { elbubble } = this.player
    const word = action.toLowerCase()
    // An action without a phrase is shown as it came.
    setContent(elbubble, WORDS.get(word) ?? action)
    elbubble.setAttribute('pokercolor', COLOURS.get(word) ?? word)
    this.showFor(elbubble, BUBBLE_MS)
  }

  hideBubble(): void {
    void hide(this.player.elbubble)
  }

  showCombine(entry: string): void {
    const { win, lose } = readCombine(entry)
    // The result takes over from the last action, also when it is empty.
    this.hideBubble()
    if (!win && !lose) return void hide(this.elcombine)
    setContent(this.elcombine, markup`${win && markup`<b>${win}</b>`}${lose && markup`<small>${lose}</small>`}`)
    this.showFor(this.elcombine, COMBINE_MS)
  }

  /** In a replay it stays until a frame takes it away. */
  private showFor(element: HTMLElement, ms: number): void {
    const { scope, clock, vgame } = this.poker.game
    void show(element)
    // Without this the timeout of the former text would hide the new one: a bubble shown again
    // after 1500 ms would vanish at 2000 instead of 3500.
    this.timers.get(element)?.()
    if (!vgame.isReplay)
      this.timers.set(
        element,
        scope.after(clock, ms, () => void hide(element)),
      )
  }
}
