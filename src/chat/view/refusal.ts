import { asWritten, markup } from '../../base/markup'
import { listOf, recordOf, textOf } from '../../gate/read'
import type { Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { setLabel } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { type ChatResult, whyNotSent } from '../api/send'
import type { InputLine } from './input-line'
import { openMenu } from './parts'

/** Why a line was not delivered, and what to send instead. */
export interface Refusal {
  reason: string
  suggestions: string[]
  /** What stands above the suggestions. */
  advice: string
}

/** The service may refuse a line after it has taken it. */
export function watchRefusals(take: (seed: string, refusal: Refusal) => void): Subscription {
  return wsGate.subscribe('_me.messagestatus', value => {
    const { seed, status, text, suggest } = recordOf(value)
    if (!seed || status !== 'rejected') return
    const suggestions = listOf(suggest).filter((each): each is string => typeof each === 'string' && !!each.trim())
    take(String(seed), { reason: textOf(text) || '{Error}', suggestions, advice: '{Tryrephrase}' })
  })
}

/** Gives the line a warning mark that tells the reason and offers the suggestions. */
export function markRefused(body: HTMLElement, { reason, suggestions, advice }: Refusal, line: InputLine): void {
  body.classList.add('rejected')
  const mark = body.querySelector<HTMLElement>('.msg_status') ?? construct('button.msg_status[type=button] !', body)
  setLabel(mark, reason, 'aria-label')
  const entries = [
    { content: markup`<b>${reason}</b>` },
    ...(suggestions.length > 0 ? [{ content: advice }] : []),
    ...suggestions.map(text => ({ content: asWritten(text), act: () => line.offer(text) })),
  ]
  mark.onclick = event => openMenu(mark, entries, event)
  mark.onpointerenter = () => matchMedia('(pointer: fine) and (hover: hover)').matches && openMenu(mark, entries)
}

/**
 * Nothing typed is lost: a line that did not arrive goes back into the input, and its bubble should go (true). When
 * the user has typed on, the bubble stays, marked, and offers the text.
 */
export function takeBack(text: string, result: ChatResult, line: InputLine, body: HTMLElement | undefined): boolean {
  const reason = whyNotSent(result)
  toast(reason, 'long')
  if (line.text && body) {
    markRefused(body, { reason, suggestions: [text], advice: '{Sendagain}' }, line)
    return false
  }
  line.text = line.text ? `${text} ${line.text}` : text
  return true
}
