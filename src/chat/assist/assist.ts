/*
 * Puts questions and requests for hints to the help service, and turns its replies into a text,
 * suggestions and, at times, a pointer at a control. The gate's list of services decides whether
 * the assistant's own topic is followed; its uid and state come from there, and listeners are told
 * of each change. Questions and hints share one request method, which runs one at a time and gives
 * a fixed phrase when the call fails. The page of the last hint is remembered, so it gets no
 * second one until a question or a logout.
 */
import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import type { Markup } from '../../base/markup'
import type { End } from '../../base/scope'
import { fillSlot } from '../../base/slots'
import { stored } from '../../base/storage'
import { User } from '../../core/users/user'
import type { Gate } from '../../gate/gate'
import { listOf, recordOf, textOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { localizePlain } from '../../lang/phrases'
import { setGlobalData } from '../../runtime/badges/bindings'
import { renderLinks } from './links'
import { followLink, pointAt } from './pointer'
import { visibleAnchors, whereNow } from './where'
import { forgetTalk, lang, notAsked, phrase, rememberAsked, rememberLang, starters } from './words'

declare module '../../base/bus' {
  interface BusEvents {
    /** The user has clicked the assistant in a list of people. */
    assist_poke: undefined
  }
}

export interface Answer {
  text: string
  html?: Markup | undefined
  /** The text with its links as they came. */
  linked?: string | undefined
  suggestions: string[]
  /**
   * Missing from the fixed phrases; hint treats such an outcome like an answer and passes it on
   * unchanged.
   */
  verdict?: string | undefined
}

/**
 * Busy means that the question was not answered, because another is running here or the service
 * said so itself.
 */
type Outcome = Answer | { busy: true }

const TIMEOUT_MS = 90_000
const THINKING_MS = 400

const fixed = (key: string): Answer => ({ text: phrase(key), suggestions: [] })

/** The help assistant: a person of the service who answers questions about the site and points at its controls. */
export class Assist {
  /** Empty until the service names it. */
  uid = ''
  state = ''
  busy = false
  readonly pointAt = pointAt
  private readonly listeners = new Set<() => void>()
  private isStarted = false
  private isFollowed = false
  /** The page as it was at the last hint; a question makes it unknown again. */
  private hintedFor = ''

  constructor(private readonly gate: Pick<Gate, 'call' | 'subscribe'>) {}

  /** Finds out whether there is an assistant; does its work once. */
  start(): void {
    if (this.isStarted) return
    this.isStarted = true
    stored.remove('assistlang')
    fillSlot('assistant', () => this)
    // The handler uses `services` itself, so a "done" must not arrive before subscribe has
    // returned.
    const services = this.gate.subscribe('gate.services', (value, _, { type }) => {
      if (type !== 'done') return this.listed(listOf(value).includes('assist'))
      log(`assist: gate.services ${value} — no services list on this gate, no helper`)
      services.release()
    })
    Bus.on('loggedout', () => {
      // The next person is greeted too, in their own language, and may be offered every question.
      this.hintedFor = ''
      forgetTalk()
    })
    Bus.on(['loggedin', 'loggedout'], () => this.notify())
    // Capturing on the document, both listeners see a click before an element under it can stop
    // it.
    document.addEventListener('click', followLink, { capture: true })
    document.addEventListener('click', event => this.poke(event), { capture: true })
  }

  get present(): boolean {
    // A state of "down" still counts as present; only "off" or a missing uid does not.
    return this.uid !== '' && this.state !== 'off'
  }

  is(id: string | number | undefined): boolean {
    // Compared as text, so the number 18 matches "18". The first test keeps an empty id from
    // matching while no uid is known.
    return this.uid !== '' && String(id) === this.uid
  }

  onChange(listener: () => void): End {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  text(key: 'starters'): string[]
  text(key: string): string
  text(key: string): string | string[] {
    return key === 'starters' ? starters() : phrase(key)
  }

  ask(question: string): Promise<Outcome> {
    // Noted before the request, so the suggestions in its own reply already leave this question
    // out.
    rememberAsked(question)
    this.hintedFor = ''
    return this.request('ask', question)
  }

  hintWanted(): boolean {
    return hintKey() !== this.hintedFor
  }

  async hint(): Promise<Outcome | undefined> {
    if (!this.hintWanted()) return undefined
    // Set before the call, so the same page is not asked about again meanwhile, nor after a
    // failure.
    this.hintedFor = hintKey()
    const outcome = await this.request('hint')
    // For any other verdict the greeting replaces the service's text, and only the suggestions are
    // kept.
    if ('busy' in outcome || (outcome.verdict ?? 'answer') === 'answer') return outcome
    return { text: phrase('hello'), suggestions: outcome.suggestions, verdict: outcome.verdict }
  }

  private async request(kind: 'ask' | 'hint', text?: string): Promise<Outcome> {
    if (this.state === 'off') return fixed('off')
    if (this.busy) return { busy: true }
    // Runs before the first wait, so a second request made right after this one already finds the
    // assistant busy. The finally ends it on every way out.
    const endBusy = this.beginBusy()
    try {
      const question = { text, lang: lang(), where: whereNow(), anchors: visibleAnchors() }
      const reply = recordOf(await this.gate.call(`assist.${kind}`, question, { timeoutMs: TIMEOUT_MS }))
      if (reply.error === 'busy') return { busy: true }
      if (kind === 'ask') rememberLang(textOf(reply.lang))
      return answerOf(reply)
    } catch (failure) {
      log(`assist: ${kind} failed: ${messageOf(failure)}`)
      return fixed('failed')
    } finally {
      endBusy()
    }
  }

  /** Wherever the assistant is listed, it is seen to think. */
  private beginBusy(): End {
    // Looked up once, so the subtitle is cleared on the same user even if the uid changes during
    // the request.
    const user = this.uid ? User.set(this.uid) : undefined
    const show = (subtitle: string) => {
      user?.setFieldValue('subtitle', subtitle)
      if (user) setGlobalData(`${user.itemid}.subtitle`, subtitle)
    }
    let step = 0
    // Steps 0, 1, 2 and 3 show one, two, three and again one dot.
    const think = () => show(localizePlain('{assist_thinking}') + '.'.repeat((step++ % 3) + 1))
    const stop = systemClock.every(THINKING_MS, think)
    think()
    this.busy = true
    this.notify()
    return () => {
      stop()
      show('')
      this.busy = false
      this.notify()
    }
  }

  private listed(isListed: boolean): void {
    if (isListed && !this.isFollowed) {
      // The topic is followed once, however often the assistant comes and goes in the list. When
      // it goes, its state becomes "down" and its uid is kept.
      this.isFollowed = true
      this.gate.subscribe('assist', (value, record) => this.onAssist(textOf(value) ?? '', record))
    } else if (!isListed && this.uid) this.onAssist('down', 'state')
  }

  private onAssist(value: string, record: string | null): void {
    // The record's name is used as the field's name below, so no other may pass.
    if (record !== 'uid' && record !== 'state') return
    this[record] = value
    Object.assign(globalThis, { ASSISTANT_UID: this.uid })
    this.notify()
  }

  private poke({ target }: MouseEvent): void {
    const card = target instanceof Element ? target.closest<HTMLElement>('.viewelement') : null
    // Fired from a timeout, after the click has run through its own handlers.
    if (this.is(card?.dataset.vid)) setTimeout(() => Bus.fire('assist_poke'))
  }

  private notify(): void {
    // Goes over a copy, so a listener may remove itself or add others during the round.
    for (const listener of [...this.listeners]) listener()
  }
}

/**
 * Sorted, so the same controls in another order do not count as a changed page.
 */
const hintKey = () => `${whereNow()}|${visibleAnchors().sort().join()}`

function answerOf(reply: Readonly<Record<string, unknown>>): Answer {
  const [error, text, verdict, highlight] = [reply.error, reply.text, reply.verdict, reply.highlight].map(textOf)
  if (error || !text) {
    log(`assist: ${error || 'empty answer'}`)
    // An error such as "toolong" is itself the key of its phrase; an empty reply without one is
    // told as "failed".
    return fixed(error ?? 'failed')
  }
  const suggestions = notAsked(listOf(reply.suggestions).flatMap(each => textOf(each) || []))
  if (verdict !== 'answer') {
    // A language in the reply marks its text as fit to show. Without one, the phrase for the
    // verdict is used, or the one for "unknown" when there is none.
    const words = reply.lang ? text : phrase(verdict ?? '', 'unknown')
    return { text: words, suggestions: suggestions.length > 0 ? suggestions : starters(), verdict }
  }
  if (highlight) pointAt(highlight)
  return { ...renderLinks(text), suggestions, verdict }
}

export const assist = new Assist(wsGate)
