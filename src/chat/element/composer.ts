import { Bus } from '../../base/bus'
import type { Scope } from '../../base/scope'
import { cutBytes } from '../../base/text'
import { Addressee, type Recipient } from '../../core/addressee'
import { isMute } from '../../core/core'
import { checkAuth } from '../../core/me/sign-in'
import { User } from '../../core/users/user'
import { recordOf, textOf } from '../../gate/read'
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
import { placeOf, readRecipient, recents, serviceKeyOf } from './recipient'
import { RecipientBadge } from './recipient-badge'

/** Whoever writes just this word wants to tell of a fault. */
const COMPLAINT = /^(?:error|ошибка)[!.?]*$/i

/** The writing side of a chat element: the draft, its recipient, and the way of a typed line. */
export class Composer {
  readonly line: InputLine = new InputLine({
    send: () => this.send(),
    dropRecipient: () => this.addressee.endTalk(),
    changed: byHand => this.changed(byHand),
  })
  readonly addressee: Addressee
  readonly bugOffer = construct('button.chat_bugoffer[type=button] {Bugreport}')
  readonly badge: RecipientBadge
  readonly outbox: Outbox<Recipient>
  private readonly talk: AssistantTalk
  private lastHint: EntryLine | undefined
  /** To whom the user has turned last. */
  private turnedTo: string | undefined
  /** What somebody was writing when they were signed out. */
  private left: { by: string; text: string; to: Addressee['kept'] } | undefined

  constructor(
    private readonly chat: OzuChat,
    private readonly feed: Feed,
  ) {
    const { line, bugOffer } = this
    this.addressee = chat.addressee ?? new Addressee()
    this.badge = new RecipientBadge(chat.dataset, line, this.addressee)
    this.outbox = new Outbox(line, {
      deliver: sent => this.deliver(sent),
      bodyOf: seed => feed.find('seed', seed)?.body,
      withdraw: (seed, stays) => feed.withdraw(feed.find('seed', seed), stays),
      show: ({ text, seed, to }) => feed.echo({ ...this.ownEntry(text, to), seed }),
      staysOut: to => this.addressee.isPast(to),
      address: to => this.addressee.begin(to),
    })
    this.addressee.putBack = () => this.outbox.putBack()
    this.talk = new AssistantTalk(
      feed.list,
      question => feed.show(this.ownEntry(question)),
      answer => feed.show({ ...answer, author: { id: assist.uid } }),
    )
    line.recipient.dataset.help = 'chat.recipient'
    line.input.dataset.help = 'chat.input'
    line.button.dataset.help = 'chat.send'
    line.recipient.onclick = event =>
      this.badge.openMenu(chat.recipientOptions?.() ?? [], recipient => this.turnTo(recipient, true), event)
    bugOffer.hidden = true
    bugOffer.onclick = () => {
      bugOffer.hidden = true
      callBugReport()
    }
    feed.list.element.addEventListener('click', event => this.clickedNick(event))
  }

  /** Listens to the page for as long as the element stands in it. */
  connect(scope: Scope): void {
    scope.add(this.addressee.onChange(() => this.addressed()))
    scope.add(Bus.on('mutes', () => this.addressee.leave(isMute)))
    scope.add(assist.onChange(() => this.badge.draw()))
    scope.add(Bus.on('phrasescame', () => this.badge.draw()))
    scope.add(Bus.on('assist_poke', () => void this.hint()))
    scope.listen<KeyboardEvent>(window, 'keydown', event => this.typeToChat(event))
    scope.add(watchRefusals((seed, refusal) => this.outbox.refused(seed, refusal)).release)
  }

  restoreDraft(): void {
    const draft = chatTabStore.json(this.draftKey)
    const { at, to } = recordOf(draft)
    this.addressee.restore({ choice: readRecipient(draft), at: textOf(at), begun: readRecipient(to) })
    this.outbox.restore(draft, readRecipient)
    this.turnedTo = this.addressee.choice?.recipient
    this.addressed()
  }

  /** The attributes name another place, or it is called otherwise. */
  placeChanged(): void {
    // Where somebody else knows the place, the attributes come one by one.
    if (!this.chat.addressee) this.addressee.enter(placeOf(this.chat.dataset))
    this.badge.draw()
  }

  /** The service's copy of an own line has come. */
  arrived(seed: string): void {
    if (this.outbox.arrived(seed)) this.saveDraft()
  }

  /** Nobody sees what the person who has left was writing: it waits for them. A guest leaves by signing in, and writes on. */
  leave(person: string | undefined): void {
    const { line, addressee } = this
    this.outbox.forget()
    recents.clear()
    if (!person) return
    if (line.text) this.left = { by: person, text: line.text, to: addressee.kept }
    line.text = ''
    addressee.reset()
  }

  /** Whoever was only signed out goes on with their line, unless they have turned to somebody in private since. */
  enter(person: string | undefined): void {
    const { left, line, addressee } = this
    if (!left || left.by !== person) return
    this.left = undefined
    if (addressee.isAwayFrom(left.to.begun)) return
    addressee.restore(left.to)
    line.text = left.text + line.text
  }

  private get draftKey(): string {
    return `ozuchat_${this.chat.dataset.id ?? 'default'}_draft`
  }

  private saveDraft(): void {
    const { choice, at, begun: to } = this.addressee.kept
    const { draft } = this.outbox
    if (draft || choice) chatTabStore.setJson(this.draftKey, { ...choice, at, to, ...draft })
    else chatTabStore.remove(this.draftKey)
  }

  /** The line may be for somebody else now. */
  private addressed(): void {
    const { badge, addressee, talk } = this
    badge.draw()
    this.saveDraft()
    const { choice } = addressee
    if (choice?.recipient === this.turnedTo) return
    this.turnedTo = choice?.recipient
    if (choice?.kind === 'private') recents.add(choice)
    talk.suggest([])
    void this.hint()
  }

  private changed(byHand: boolean): void {
    if (byHand) this.outbox.letGo()
    this.bugOffer.hidden = !COMPLAINT.test(this.line.text.trim())
    this.addressee.write(Boolean(this.line.text), byHand)
    this.saveDraft()
  }

  private turnTo(recipient: Recipient | undefined, withText = false): void {
    // Beside the line itself, a refused text for many is given to others, too.
    if (withText && this.badge.current?.kind !== 'private') this.outbox.letGo()
    this.addressee.choose(recipient, { withText })
    this.line.input.focus()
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
    this.addressee.sent()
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
    if (!assist.is(this.addressee.choice?.recipient)) return
    const { feed } = this
    await this.talk.hint(answer => {
      if (this.lastHint && feed.list.lines.at(-1) === this.lastHint) feed.remove(this.lastHint)
      this.lastHint = feed.show({ ...answer, author: { id: assist.uid } })
    })
  }
}
