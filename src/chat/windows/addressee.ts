import { Addressee, type Recipient } from '../../core/addressee'
import { construct } from '../../runtime/kit/elements'
import type { InputLine } from '../view/input-line'
import { userOf } from '../view/parts'
import type { TakenMessage } from './line'
import { type ChatTable, isSeated } from './table'

const OPPONENTS = { opps: '↔', lho: '👤←', rho: '→👤' }
/** How many seats on they sit. */
const STEPS = new Map([
  ['lho', 1],
  ['rho', 3],
])
const CHIPS = new Map([
  ['rho', 'rho→'],
  ['lho', '←lho'],
])

/** Whom a line at a table is for, by the service's name and the user's. Without a name it is for everybody. */
export interface Addressed {
  name: string | undefined
  text: string | undefined
}

const ALL: Recipient = { recipient: '' }

/** Chooses an opponent, both, or the director; unless told otherwise a line is for the whole table. */
export class TableAddressee implements Addressed {
  readonly whom = new Addressee()
  readonly selectors = construct('.chat_selectors.hideempty')

  constructor(
    private readonly line: InputLine,
    private readonly table: ChatTable | undefined,
    private readonly changed: () => void,
  ) {
    this.whom.enter(ALL)
    this.whom.onChange(() => this.draw())
    this.selectors.hidden = true
    // The input keeps the focus, or the buttons would be gone before the click.
    this.selectors.onmousedown = event => event.preventDefault()
    line.recipient.onclick = () => this.set()
  }

  get name(): string | undefined {
    return this.whom.current?.recipient || undefined
  }

  get text(): string | undefined {
    return this.whom.current?.title
  }

  set(name?: string, text = name): void {
    this.whom.choose(recipientOf({ name, text }), { withText: true })
  }

  isPast(to: Addressed): boolean {
    return this.whom.isPast(recipientOf(to))
  }

  /** What is put into the input is for them. */
  begin(to: Addressed): void {
    this.whom.begin(recipientOf(to))
  }

  /** What the service calls them now: at bridge an opponent is a side, whoever of the two has moved since. */
  calledNow(name: string): string {
    return this.sideOf(name) ?? name
  }

  private draw(): void {
    const { name, text } = this
    this.line.recipient.hidden = !name
    this.line.recipient.textContent = name ? (CHIPS.get(this.calledNow(name)) ?? text ?? '') : ''
    this.checkVisible()
    this.changed()
  }

  /** Makes the buttons that the user's seat has. */
  checkSelectors(): void {
    const { table, selectors } = this
    this.draw()
    selectors.replaceChildren()
    if (!isSeated(table) || !table.isBridge) return
    for (const [name, text] of Object.entries({ ...(!table.nochatopps && OPPONENTS), td: 'TD' })) {
      const button = construct('button[type=button]', selectors, () => this.chooseSide(name, text))
      button.dataset.recipient = name
      button.textContent = text
    }
  }

  checkVisible(): void {
    const { input, text } = this.line
    this.selectors.hidden = Boolean(this.name || text) || document.activeElement !== input
  }

  /** A click on a line that was not for everybody answers it the same way. */
  replyTo({ mine, recipient, author }: TakenMessage, type = ''): void {
    if (!['priv', 'opp', 'lho', 'rho'].includes(type)) return
    const person = mine ? recipient : author
    if (!person) {
      this.choose(type, type)
      return
    }
    this.choose(person.id, person.nick ?? userOf(person)?.getShowName)
  }

  private sideOf(person: string): string | undefined {
    const seat = this.table?.getPlace(person) ?? -1
    return seat < 0 ? undefined : [...STEPS.keys()].find(side => this.seatOn(side) === seat)
  }

  private seatOn(side: string): number | undefined {
    const { table } = this
    const steps = STEPS.get(side)
    return isSeated(table) && table.isBridge && steps ? (table.myPlace + steps) % table.maxPlayers : undefined
  }

  /** Whoever sits there now is meant, wherever the two of them sit when the line is sent. */
  private chooseSide(side: string, text: string): void {
    const seat = this.seatOn(side)
    const person = seat === undefined ? undefined : this.table?.personAt(seat)
    this.choose(person ?? side, (person && userOf({ id: person })?.getShowName) ?? text)
  }

  private choose(name: string | undefined, text: string | undefined): void {
    this.whom.choose(recipientOf({ name, text }))
    this.line.input.focus()
  }
}

const recipientOf = ({ name, text }: Addressed): Recipient =>
  name ? { recipient: name, title: text, kind: 'private' } : ALL
