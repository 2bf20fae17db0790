import type { Scope } from '../../../base/scope'
import { isRefusal } from '../../../gate/reply'
import { setContent, setLabel } from '../../../lang/phrases'
import { construct, makeVisible } from '../../../runtime/kit/elements'
import { DOUBLE_MS } from '../../../runtime/kit/press'
import { toast } from '../../../runtime/kit/windows'
import { fastBets, getShow } from '../amounts'
import type { Poker } from '../poker'
import type { PokerMove, PokerRoutes } from '../records'
import { AmountPicker } from './amount-picker'

const WIDE_NAMES = new Map(Object.entries({ 'All-In': '{Poker_allin}', min: '{poker_min}', Pot: '{Pot}' }))
const NARROW_NAMES = new Map(Object.entries({ 'All-In': '↟', min: '↡' }))

/** The user's turn: fold, call, or raise by an amount of their choice. */
export class Betting implements PokerRoutes {
  readonly panel = construct('.poker-bet.display_none')
  private readonly selection = construct('.poker-sizes.display_none', this.panel)
  private readonly fastRow = construct('.poker-fast', this.selection)
  private readonly decisions = construct('.poker-go', this.panel)
  private readonly fold = construct(
    'button.display_none[name=fold][aria-label={Poker_fold}]',
    this.decisions,
    () => void this.send('fold'),
  )
  private readonly call = construct('button[name=call][pokercolor=call]', this.decisions, () => void this.send('call'))
  private readonly raise = construct('button[name=bet_go][pokercolor=raise]', this.decisions, () => this.bet())
  private readonly picker: AmountPicker
  private move: PokerMove | undefined
  /** The offer as it was told, until the user has decided. */
  private undecided = ''
  /** The decision that has no answer yet: the turn and the offer that it was for. */
  private sent: { turn: Scope; move: PokerMove | undefined } | undefined
  private sentAt = 0

  constructor(private readonly poker: Pick<Poker, 'game' | 'panel' | 'money' | 'layout'>) {
    this.picker = new AmountPicker('bet', poker.money, { onchange: () => this.drawAmount(), onenter: () => this.bet() })
    this.selection.append(this.picker.slider, this.picker.field)
  }

  start(): void {
    this.poker.panel.addEventListener('wheel', event => this.wheel(event), { passive: false })
  }

  route_move(move: PokerMove | undefined): void {
    const told = move ? JSON.stringify(move) : ''
    // A line that was lost tells the offer again, and must not take away the amount that the user has chosen.
    if (told && told === this.undecided) return
    this.undecided = told
    this.poker.game.moments.offer('move').add(() => (this.undecided = ''))
    this.move = move
    if (move) this.poker.game.turn.offered()
    if (move?.dochoice) return
    void makeVisible(this.panel, move && (move.fold || move.callcheck || move.raise))
    if (!move) return
    const { fold, callcheck, raise, slider, buttons } = move
    this.fastRow.replaceChildren()
    for (const [amount, name] of fastBets(move)) {
      const button = construct('button[name=bet_fast][chip=1]', this.fastRow, () => this.picker.set(amount))
      button.value = String(amount)
      button.setAttribute('betname', name)
      setLabel(button, WIDE_NAMES.get(name) ?? name, 'aria-label')
    }
    void makeVisible(this.selection, slider || buttons)
    void makeVisible(this.fold, fold)
    this.panel.classList.toggle('withslider', slider !== undefined)
    this.call.disabled = !callcheck
    this.raise.disabled = !raise && !slider
    this.propose()
    this.drawLabels()
    this.poker.layout.requestIfNewPass('controls')
  }

  /** An amount that was picked for one street is none for the next, though the same is offered there. */
  watch_otherquestion(): void {
    if (this.move) this.propose()
  }

  watch_seatsplaced(): void {
    this.drawLabels()
  }

  watch_moneyscale(): void {
    this.picker.set(this.picker.amount)
    this.drawLabels()
  }

  private propose(): void {
    const { slider, raise } = this.move ?? {}
    this.picker.offer(slider, slider?.value ?? raise ?? 0)
  }

  private drawLabels(): void {
    if (!this.move) return
    const { callcheck, slider } = this.move
    const isNarrow = this.poker.layout.seating?.narrow
    const shown = getShow(callcheck, this.poker.money, false, true)
    setContent(this.fold, isNarrow && slider ? '{Poker_foldshort}' : '{Poker_fold}')
    setContent(
      this.call,
      callcheck === '0' ? '{Poker_check}' : !callcheck || Number(callcheck) ? `{Poker_call} ${shown}` : shown,
    )
    for (const button of this.fastRow.children) {
      const name = button.getAttribute('betname') ?? ''
      setContent(button, (isNarrow && NARROW_NAMES.get(name)) || (WIDE_NAMES.get(name) ?? name))
    }
  }

  private drawAmount(): void {
    const { amount, text } = this.picker
    setContent(this.raise, amount ? `{Poker_raise} ${text}` : '{Poker_raise}')
    for (const button of this.fastRow.querySelectorAll('button'))
      button.ariaPressed = String(Number(button.value) === amount)
  }

  private wheel(event: WheelEvent): void {
    const isOverLog = (event.target as Element).closest('.poker-log')
    if (!this.move?.slider || !this.poker.game.isActive || isOverLog || event.ctrlKey) return
    event.preventDefault()
    this.picker.nudge(event.deltaY)
  }

  private bet(): void {
    if (!this.raise.disabled) void this.send(`bet ${this.picker.amount}`)
  }

  /**
   * Until it is answered, a decision is the only one of its turn. The second click of a double click is none for the next
   * turn, which may have begun already.
   */
  private async send(decision: string): Promise<void> {
    const { commands, moments, clock } = this.poker.game
    const turn = moments.offer('move')
    const { sent, move } = this
    if (sent && (sent.turn === turn || sent.move === move || clock.now() - this.sentAt < DOUBLE_MS)) return
    const mine = (this.sent = { turn, move })
    this.sentAt = clock.now()
    this.undecided = ''
    const reply = await commands.send('move', decision)
    if (this.sent === mine) this.sent = undefined
    if (turn.ended && isRefusal(reply)) toast('{Poker_toolate}')
  }
}
