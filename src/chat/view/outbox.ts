import { fastUUID } from '../../base/identity'
import { asWritten, markup } from '../../base/markup'
import { listOf, readText, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import type { Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { setLabel } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { type ChatResult, whyNotSent } from '../api/send'
import type { InputLine } from './input-line'
import { type MenuEntry, openMenu } from './parts'

/** Why a line was not delivered, and what to send instead. */
interface Refusal {
  reason: string
  suggestions: string[]
}

/** The service may refuse a line after it has taken it. */
export function watchRefusals(take: (seed: string, refusal: Refusal) => void): Subscription {
  return wsGate.subscribe('_me.messagestatus', value => {
    const { seed, status, text, suggest } = recordOf(value)
    if (!seed || status !== 'rejected') return
    const suggestions = listOf(suggest).filter((each): each is string => typeof each === 'string' && !!each.trim())
    take(String(seed), { reason: textOf(text) || '{Error}', suggestions })
  })
}

/** A typed line. Whom it is for stays with it, whomever the user turns to meanwhile. */
export interface SentLine<To> {
  readonly text: string
  readonly to: To
  /** The id by which its copy is known again. */
  readonly seed: string
}

interface OutboxOwner<To> {
  deliver(line: SentLine<To>): Promise<ChatResult>
  /** The line's bubble, if it has one. */
  bodyOf(seed: string): HTMLElement | undefined
  /** The line was not delivered; unless its bubble stays, it is as if it had never been there. */
  withdraw(seed: string, stays: boolean): void
  /** Gives the line its bubble. */
  show(line: SentLine<To>): void
  /** The user writes to somebody else by now. */
  staysOut(to: To): boolean
  /** What stands in the input is for them. */
  address(to: To): void
}

interface Sending<To> {
  readonly line: SentLine<To>
  state: 'underway' | 'failed' | 'delivered'
}

/** So many of the latest lines are remembered. */
const KEPT = 100

/** The lines that one input has sent, and what becomes of them. */
export class Outbox<To> {
  private readonly sent = new Map<string, Sending<To>>()
  /** The line that went back into the input. */
  private returned: SentLine<To> | undefined

  constructor(
    private readonly input: InputLine,
    private readonly owner: OutboxOwner<To>,
  ) {}

  /** The line that stands in the input again, as it was. */
  get waiting(): SentLine<To> | undefined {
    return this.returned?.text === this.input.text ? this.returned : undefined
  }

  /** What a reload must not lose: the text that was begun, and the lines that nobody has confirmed. */
  get draft(): { text: string; open: SentLine<To>[] } | undefined {
    const { waiting, returned, input } = this
    const isOpen = ({ line, state }: Sending<To>) => state !== 'delivered' && line !== returned
    // The one that waits in the input comes first.
    const open = [...(waiting ? [waiting] : []), ...[...this.sent.values()].filter(isOpen).map(({ line }) => line)]
    const text = waiting ? '' : input.text
    return text || open.length > 0 ? { text, open } : undefined
  }

  /** Nobody knows whether the lines arrived that were open when the page was left. */
  restore(draft: unknown, readTo: (value: unknown) => To | undefined): void {
    const { text, open } = recordOf(draft)
    this.input.text = textOf(text) ?? ''
    for (const each of listOf(open).map(recordOf)) {
      const to = readTo(each.to)
      if (!to) continue
      const sending: Sending<To> = {
        line: { text: readText(each.text), seed: readText(each.seed), to },
        state: 'underway',
      }
      const { line } = sending
      // While something else stands in the input, its bubble is where it can be sent again.
      if (!this.owner.bodyOf(line.seed)) this.owner.show(line)
      this.sent.set(line.seed, sending)
      this.giveUp(sending, '{Messagenotsent}')
    }
  }

  /** Whatever stands in the input is a new line. */
  letGo(): void {
    if (this.returned) this.sent.delete(this.returned.seed)
    this.returned = undefined
  }

  /** The user turns to others, for whom a line that only came back was not written: it waits in its bubble. */
  putBack(): void {
    const sending = this.sent.get(this.waiting?.seed ?? '')
    if (!sending) return
    this.owner.show(sending.line)
    this.giveUp(sending, '{Messagenotsent}')
    this.returned = undefined
    this.input.text = ''
  }

  /** The writer leaves. The line that came back to the input waits for them with it. */
  forget(): void {
    for (const seed of this.sent.keys()) if (seed !== this.returned?.seed) this.sent.delete(seed)
  }

  /** The id for a new line; one that came back and is sent again as it was is still the same line. */
  seedFor(text: string, isSame: (to: To) => boolean): string {
    const { returned } = this
    this.letGo()
    return returned?.text === text && isSame(returned.to) ? returned.seed : fastUUID()
  }

  async send(line: SentLine<To>): Promise<void> {
    const { seed } = line
    const { owner, sent } = this
    const writer = session.uid
    const sending: Sending<To> = { line, state: 'underway' }
    sent.delete(seed)
    sent.set(seed, sending)
    if (sent.size > KEPT) sent.delete(sent.keys().next().value!)
    const result = await owner.deliver(line)
    if (result.ok) sending.state = 'delivered'
    // Its copy may have come, whatever the sending says.
    if (session.uid !== writer || sending.state === 'delivered' || sent.get(seed) !== sending) return
    const reason = whyNotSent(result)
    toast(reason, 'long')
    this.giveUp(sending, reason)
  }

  /** Nothing typed is lost: the line waits in the input, or in its bubble once the user has gone on. */
  private giveUp(sending: Sending<To>, reason: string): void {
    const { owner, input } = this
    const { line } = sending
    const { seed, text, to } = line
    sending.state = 'failed'
    const body = owner.bodyOf(seed)
    if (body && (input.text || owner.staysOut(to))) {
      mark(body, reason, '{Sendagain}', [{ content: asWritten(text), act: () => this.sendAgain(line) }])
      owner.withdraw(seed, true)
      return
    }
    owner.withdraw(seed, false)
    if (input.text) return
    // The user has taken the one before out of the input.
    this.letGo()
    this.returned = line
    owner.address(to)
    input.text = text
  }

  /** The service's copy of the line has come. Tells whether it was awaited. */
  arrived(seed: string): boolean {
    const sending = this.sent.get(seed)
    if (!sending || sending.state === 'delivered') return false
    const { line, state } = sending
    sending.state = 'delivered'
    if (state === 'failed') unmark(this.owner.bodyOf(seed))
    if (this.returned !== line) return true
    this.returned = undefined
    if (this.input.text === line.text) this.input.text = ''
    return true
  }

  /** What is to be said instead goes to whom the line was for; a line that another page has sent is mended there. */
  refused(seed: string, { reason, suggestions }: Refusal): void {
    const { owner, input } = this
    const body = owner.bodyOf(seed)
    if (!body) return
    const line = this.sent.get(seed)?.line
    const offer = (text: string) => {
      input.offer(text)
      if (line) owner.address(line.to)
    }
    const entries = suggestions.map(text => ({ content: asWritten(text), ...(line && { act: () => offer(text) }) }))
    mark(body, reason, '{Tryrephrase}', entries)
    owner.withdraw(seed, true)
  }

  private sendAgain(line: SentLine<To>): void {
    unmark(this.owner.bodyOf(line.seed))
    void this.send(line)
  }
}

/** Gives the line a warning mark that tells the reason and what can be done. */
function mark(body: HTMLElement, reason: string, advice: string, choices: readonly MenuEntry[]): void {
  body.classList.add('rejected')
  const button = body.querySelector<HTMLElement>('.msg_status') ?? construct('button.msg_status[type=button] !', body)
  setLabel(button, reason, 'aria-label')
  const notes = [markup`<b>${reason}</b>`, ...(choices.length > 0 ? [advice] : [])]
  const open = (event: MouseEvent) => openMenu(button, [...notes.map(content => ({ content })), ...choices], event)
  button.onclick = open
  button.onpointerenter = event => event.pointerType === 'mouse' && open(event)
}

function unmark(body: HTMLElement | undefined): void {
  body?.classList.remove('rejected')
  body?.querySelector('.msg_status')?.remove()
}
