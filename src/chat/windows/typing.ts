/*
 * Runs what the user writes in one chat window. A change in the input goes through `changed`,
 * which updates the addressee and keeps a draft in the tab. A sent text goes from `send` to `say`,
 * which shows it at once under a seed and hands it to the outbox; `arrived` later reports the
 * service's copy by that seed. Questions to the assistant take another way, through `talk`, and
 * are shown locally. A draft is written only while the window is the registered one for its chat
 * id.
 */
import { env } from '../../base/env'
import { fastUUID } from '../../base/identity'
import type { Markup } from '../../base/markup'
import { cutBytes } from '../../base/text'
import { checkAuth } from '../../core/me/sign-in'
import { recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { setLabel } from '../../lang/phrases'
import { showBugButton } from '../../runtime/reports/bug-icon'
import { CHAT_MAX_BYTES, sendChatCommand } from '../api/send'
import { assist } from '../assist/assist'
import { AssistantTalk } from '../assist/talk'
import { InputLine } from '../view/input-line'
import { Outbox, type SentLine } from '../view/outbox'
import { type Addressed, TableAddressee } from './addressee'
import type { Chat } from './chat'
import { windows } from './registry'
import { tabChats } from './store'
import { isSeated } from './table'

/** The table keeps its layout while the focus only passes through one of the chat's buttons. */
const BLUR_MS = 200

/** The writing side of a window. */
export class Typing {
  /**
   * Made before the addressee and the outbox exist, so these callbacks must look them up when they
   * are called, not when they are handed over.
   */
  readonly line: InputLine = new InputLine({
    send: () => this.send(),
    dropRecipient: () => this.addressee.whom.endTalk(),
    changed: byHand => this.changed(byHand),
  })
  readonly addressee: TableAddressee
  readonly outbox: Outbox<Addressed>
  readonly talk: AssistantTalk
  /**
   * Also holds commands such as "cls", since `send` sets it before it decides what the text is.
   */
  private lastEntered = ''
  private isGreeted = false
  private blurring: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly chat: Chat) {
    const { input } = this.line
    this.addressee = new TableAddressee(this.line, chat.game, () => this.saveDraft())
    const { intake } = chat
    this.outbox = new Outbox(this.line, {
      // The recipient is worked out at delivery: a line that waited, or goes again, follows its
      // addressee to the name that fits by then.
      deliver: ({ text, seed, to }) =>
        sendChatCommand(wsGate, { recipient: this.calledNow(to), text, seed, item: chat.game?.item }),
      bodyOf: seed => intake.lineOf(seed)?.body,
      withdraw: (seed, stays) => intake.withdraw(intake.lineOf(seed), stays),
      show: line => this.showOwn(line),
      staysOut: to => this.addressee.isPast(to),
      address: to => this.addressee.begin(to),
    })
    this.addressee.whom.putBack = () => this.outbox.putBack()
    this.talk = new AssistantTalk(
      chat.intake.list,
      question => this.showLocal(session.uid, question),
      ({ text, html }) => this.showLocal(assist.uid, text, html),
    )
    input.addEventListener('focus', () => void this.focused())
    input.addEventListener('blur', () => this.blurred())
    input.addEventListener('keydown', ({ key, metaKey }) => {
      if (key === 'ArrowUp' && metaKey && !input.value) this.line.offer(this.lastEntered)
    })
  }

  /** Brings back what stood here before the page was loaded again. */
  restoreDraft(): void {
    // Without an id there is no key of its own to read, and `saveDraft` writes none either.
    if (!this.chat.id) return
    const draft = tabChats.store.json(this.draftKey)
    const { name, text } = readAddressed(recordOf(draft).to)
    if (name) this.addressee.set(name, text)
    this.outbox.restore(draft, readAddressed)
  }

  /** The service's copy of an own line has come. */
  arrived(seed: string): void {
    if (this.outbox.arrived(seed)) this.saveDraft()
  }

  checkPlaceholder(): void {
    setLabel(this.line.input, session.uid || isSeated(this.chat.game) ? '{Message}' : '{Signintowrite}', 'placeholder')
  }

  /** The assistant speaks first in a window that is empty. */
  greet(): void {
    // The flag is set only when the greeting is really given, so a call that found messages leaves
    // a later one free to greet.
    if (this.isGreeted || this.chat.hasMessages) return
    this.isGreeted = true
    this.showLocal(assist.uid, assist.text('hello'))
    this.talk.suggest(assist.text('starters'))
  }

  /**
   * The prefix must fit the pattern of `tabChats`, which takes "218" out of "chatdraft_218" to
   * know the chat.
   */
  private get draftKey(): string {
    return `chatdraft_${this.chat.id}`
  }

  private changed(byHand: boolean): void {
    if (byHand) this.outbox.letGo()
    this.addressee.whom.write(Boolean(this.line.text), byHand)
    this.addressee.checkVisible()
    this.saveDraft()
  }

  /**
   * Also called after a send has settled, when the window may be gone or another may have its id;
   * hence the check against the registry.
   */
  private saveDraft(): void {
    const { chat, outbox, addressee } = this
    // Whoever comes next must not find it.
    if (!chat.id || windows.get(chat.id) !== chat) return
    const { draft } = outbox
    // A chosen addressee is worth keeping without any text; the entry goes only when both are
    // missing.
    if (draft || addressee.name)
      tabChats.write(this.draftKey, { ...draft, to: { name: addressee.name, text: addressee.text } })
    else tabChats.store.remove(this.draftKey)
  }

  private showLocal(sender: string | undefined, text: string, html?: Markup): void {
    this.chat.intake.take({ sender, text, seed: fastUUID() }, false, html)
  }

  /**
   * Clearing the timer first keeps the layout when the focus returns within `BLUR_MS`.
   */
  private async focused(): Promise<void> {
    const { game, params } = this.chat
    clearTimeout(this.blurring)
    if (game?.chatBottom) document.body.classList.add('inputfocused')
    showBugButton(false)
    this.addressee.checkVisible()
    if (isSeated(game) || params.noauth || asking) return
    // A sign-in window that closes gives the focus back, which must not open it again.
    asking = true
    await checkAuth()
    asking = false
  }

  private blurred(): void {
    showBugButton(true)
    this.addressee.checkVisible()
    this.blurring = setTimeout(() => document.body.classList.remove('inputfocused'), BLUR_MS)
  }

  /**
   * Signed out, or with the assistant still busy, it returns before the input is emptied, so the
   * text stays to be sent later.
   */
  private send(): void {
    const { chat, line } = this
    const text = cutBytes(line.text.trim(), CHAT_MAX_BYTES)
    if (!text) return
    this.lastEntered = text
    if (text === 'cls') chat.clear()
    else if (env.LOCALTEST && text.startsWith('$$')) wsGate.feed(testLine(text, chat.game?.item))
    else if (!session.uid) return void checkAuth()
    else if (!assist.is(chat.id)) this.say(text)
    else if (this.talk.isBusy) return
    else void this.talk.ask(text)
    this.addressee.whom.sent()
    line.text = ''
    if (chat.game) line.input.blur()
  }

  private say(text: string): void {
    const { id, game } = this.chat
    const { addressee, outbox } = this
    const { name, text: title } = addressee
    if (!name && !id) return void game?.send('chat', text)
    // The same words to another addressee must not share a seed, so a former line counts only if
    // its addressee has the same name.
    const line = { text, to: { name, text: title }, seed: outbox.seedFor(text, former => former.name === name) }
    this.showOwn(line)
    void outbox.send(line).then(() => this.saveDraft())
  }

  private showOwn({ text, to, seed }: SentLine<Addressed>): void {
    const { game, intake } = this.chat
    // A watcher's place is negative and is left out.
    const pos = isSeated(game) ? game.myPlace : undefined
    intake.take({ type: this.calledNow(to), pos, seed, sender: session.uid, text }, false)
  }

  private calledNow({ name }: Addressed): string {
    return name ? this.addressee.calledNow(name) : this.chat.id
  }
}

const readAddressed = (value: unknown): Addressed => {
  const { name, text } = recordOf(value)
  return { name: textOf(name), text: textOf(text) }
}

/**
 * Outside the class because the windows share it: one sign-in question at a time for the page.
 */
let asking = false

/** On a developer's page "$$<line>" is taken as a line of the gate, and "$$$<record> <value>" as one of this table. */
const testLine = (text: string, item = '') => (text.startsWith('$$$') ? `SEND ${item}.${text.slice(3)}` : text.slice(2))
