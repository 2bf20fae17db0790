import { Bus } from '../../base/bus'
import type { Scope } from '../../base/scope'
import { cutBytes } from '../../base/text'
import { checkAuth } from '../../core/me/sign-in'
import { User } from '../../core/users/user'
import { recordOf } from '../../gate/read'
import { isMe, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { construct } from '../../runtime/kit/elements'
import { isShortcut } from '../../runtime/kit/shortcuts'
import { callBugReport } from '../../runtime/reports/start'
import { chatapi } from '../api/chatapi'
import { CHAT_MAX_BYTES, type ChatResult, sendChatCommand } from '../api/send'
import { assist } from '../assist/assist'
import { AssistantTalk } from '../assist/talk'
import { chatTabStore } from '../tab-cache'
import { InputLine } from '../view/input-line'
import { Outbox, type SentLine, watchRefusals } from '../view/outbox'
import { shake } from '../view/parts'
import type { OzuChat } from './element'
import type { ChatEntry } from './entry'
import type { Feed } from './feed'
import type { EntryLine } from './lines'
import { type Recipient, readRecipient, recents, serviceKeyOf } from './recipient'
import { RecipientBadge } from './recipient-badge'

/** Whoever writes just this word wants to tell of a fault. */
const COMPLAINT = /^(?:error|ошибка)[!.?]*$/i

/** The writing side of a chat element: the draft, its recipient, and the way of a typed line. */
export class Composer {
  readonly line: InputLine = new InputLine({
    send: () => this.send(),
    dropRecipient: () => this.dropRecipient(),
    changed: () => this.changed(),
  })
  readonly bugOffer = construct('button.chat_bugoffer[type=button] {Bugreport}')
  readonly badge: RecipientBadge
  readonly outbox: Outbox<Recipient>
  private readonly talk: AssistantTalk
  private lastHint: EntryLine | undefined

  constructor(
    private readonly chat: OzuChat,
    private readonly feed: Feed,
  ) {
    const { line, bugOffer } = this
    this.badge = new RecipientBadge(chat.dataset, line)
    this.outbox = new Outbox(line, {
      deliver: sent => this.deliver(sent),
      bodyOf: seed => feed.find('seed', seed)?.body,
      withdraw: (seed, stays) => feed.withdraw(feed.find('seed', seed), stays),
      address: to => this.address(to),
    })
    this.talk = new AssistantTalk(
      feed.list,
      question => feed.show(this.ownEntry(question)),
      answer => feed.show({ ...answer, author: { id: assist.uid } }),
    )
    line.recipient.dataset.help = 'chat.recipient'
    line.input.dataset.help = 'chat.input'
    line.button.dataset.help = 'chat.send'
    line.recipient.onclick = event =>
      this.badge.openMenu(chat.recipientOptions?.() ?? [], recipient => this.turnTo(recipient), event)
    bugOffer.hidden = true
    bugOffer.onclick = () => {
      bugOffer.hidden = true
      callBugReport()
    }
    feed.list.element.addEventListener('click', event => this.clickedNick(event))
  }

  /** Listens to the page for as long as the element stands in it. */
  connect(scope: Scope): void {
    scope.add(assist.onChange(() => this.badge.draw()))
    scope.listen(document, 'languageload', () => this.badge.draw())
    scope.add(Bus.on('assist_poke', () => void this.hint()))
    scope.listen<KeyboardEvent>(window, 'keydown', event => this.typeToChat(event))
    scope.add(watchRefusals((seed, refusal) => this.outbox.refused(seed, refusal)).release)
  }

  restoreDraft(): void {
    const draft = chatTabStore.json(this.draftKey)
    this.badge.chosen = readRecipient(draft)
    this.badge.begun = readRecipient(recordOf(draft).to)
    this.outbox.restore(draft, readRecipient, ({ text, seed, to }) =>
      this.feed.echo({ ...this.ownEntry(text, to), seed }),
    )
    this.badge.draw()
    this.saveDraft()
  }

  /** The user turns to somebody, with what stands in the input; to nobody: to the place in view. */
  select(recipient: Recipient | undefined): void {
    const isNew = recipient?.recipient !== this.badge.chosen?.recipient
    this.badge.chosen = recipient
    this.badge.offered = undefined
    this.badge.begun = undefined
    if (recipient?.kind === 'private') recents.add(recipient)
    this.badge.draw()
    if (this.outbox.waiting?.to.recipient !== this.badge.current?.recipient) this.outbox.letGo()
    this.saveDraft()
    if (!isNew) return
    this.talk.suggest([])
    void this.hint()
  }

  /** Whoever has turned to nobody writes to them, until the place in view is chosen. */
  offer(recipient: Recipient | undefined): void {
    this.badge.offered = recipient
    this.badge.draw()
  }

  /** From now on the place in view is written to; a text that was begun still goes to whom it was begun for. */
  dropChoice(isMeant: (chosen: Recipient) => boolean = () => true): void {
    const { badge } = this
    const { chosen, offered } = badge
    if (offered && isMeant(offered)) badge.offered = undefined
    if (chosen && isMeant(chosen)) badge.chosen = undefined
    if (chosen === badge.chosen && offered === badge.offered) return
    badge.draw()
    this.saveDraft()
    this.talk.suggest([])
  }

  /** The service's copy of an own line has come. */
  arrived(seed: string): void {
    if (this.outbox.arrived(seed)) this.saveDraft()
  }

  /** Nothing of the user who has left stays. A guest leaves by signing in, and writes on. */
  reset(wasGuest: boolean): void {
    this.outbox.forget()
    recents.clear()
    if (wasGuest) return
    this.line.text = ''
    this.select(undefined)
  }

  private get draftKey(): string {
    return `ozuchat_${this.chat.dataset.id ?? 'default'}_draft`
  }

  private saveDraft(): void {
    const { chosen, begun: to } = this.badge
    const { draft } = this.outbox
    if (draft || chosen) chatTabStore.setJson(this.draftKey, { ...chosen, to, ...draft })
    else chatTabStore.remove(this.draftKey)
  }

  private address(to: Recipient): void {
    this.badge.begun = to
    this.badge.draw()
    this.saveDraft()
  }

  private changed(): void {
    this.bugOffer.hidden = !COMPLAINT.test(this.line.text.trim())
    if (Boolean(this.line.text) !== Boolean(this.badge.begun)) this.badge.draw()
    this.saveDraft()
  }

  private turnTo(recipient: Recipient | undefined): void {
    this.select(recipient)
    this.line.input.focus()
  }

  private dropRecipient(): boolean {
    if (!this.badge.chosen && !this.badge.offered) return false
    this.select(undefined)
    return true
  }

  private clickedNick({ target }: MouseEvent): void {
    const nick = (target as Element).closest('.message_nick')
    const id = nick?.closest<HTMLElement>('.message_holder')?.dataset.author
    if (!id || isMe(id) || this.chat.dataset.key) return
    this.turnTo({ recipient: id, title: User.get(id)?.getShowName || nick?.textContent || id, kind: 'private' })
  }

  private typeToChat(event: KeyboardEvent): void {
    const { key, ctrlKey, altKey, metaKey } = event
    if (this.chat.dataset.catchkey !== '1' || key?.length !== 1 || ctrlKey || altKey || metaKey) return
    if (!isShortcut(event, this.chat)) return
    // A blank begins no message: it presses what has the focus, or plays a replay.
    if (key === ' ' || !this.line.input.checkVisibility({ visibilityProperty: true })) return
    event.preventDefault()
    event.stopPropagation()
    this.line.offer(this.line.text + key)
  }

  private ownEntry(text: string, to = this.badge.current): ChatEntry {
    const peer = to?.kind === 'private' ? to.recipient : undefined
    return { text, mine: true, source: to?.title, peer, author: { id: session.uid ?? '' } }
  }

  private send(): void {
    const { chat, line } = this
    const text = cutBytes(line.text.trim(), CHAT_MAX_BYTES)
    const to = this.badge.current
    if (!text) return
    if (!session.uid && !chat.onsend) return void checkAuth()
    const isQuestion = !chat.onsend && !chat.dataset.key && assist.is(to?.recipient)
    // Where nobody is in view, somebody has to be chosen first.
    if ((!to && !chat.onsend) || (isQuestion && this.talk.isBusy)) {
      shake(line.input, [0, -4, 4, 0], 250)
      return
    }
    line.text = ''
    if (isQuestion) void this.talk.ask(text)
    else this.say(text, to)
    chat.dispatchEvent(new CustomEvent('send', { detail: { text } }))
  }

  private say(text: string, to: Recipient | undefined): void {
    const { chat, feed, outbox } = this
    const seed = outbox.seedFor(text, former => former.recipient === to?.recipient)
    if (chat.dataset.noecho === undefined) feed.echo({ ...this.ownEntry(text, to), seed })
    if (chat.onsend || !to) chat.onsend?.(text)
    else {
      void outbox.send({ text, to, seed }).then(() => this.saveDraft())
      // Whoever loads the page again before the answer must not lose the line.
      this.saveDraft()
    }
  }

  private deliver({ text, to, seed }: SentLine<Recipient>): Promise<ChatResult> {
    const key = to.key ?? (chatapi.isService() && serviceKeyOf(to))
    return key ? chatapi.send(key, text, seed) : sendChatCommand(wsGate, { recipient: to.recipient, text, seed })
  }

  /** The assistant speaks first to whoever turns to it; a hint that nobody answered gives way to the next. */
  private async hint(): Promise<void> {
    if (!assist.is(this.badge.chosen?.recipient)) return
    const { feed } = this
    await this.talk.hint(answer => {
      if (this.lastHint && feed.list.lines.at(-1) === this.lastHint) feed.remove(this.lastHint)
      this.lastHint = feed.show({ ...answer, author: { id: assist.uid } })
    })
  }
}
