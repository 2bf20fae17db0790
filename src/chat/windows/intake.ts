import { alterMirrorDomain } from '../../base/domains'
import type { Markup } from '../../base/markup'
import { isMute } from '../../core/core'
import { outcomeOf, requestTold } from '../../core/transfer-requests'
import { numberOf, textOf } from '../../gate/read'
import { isMe } from '../../gate/session'
import { loadModule } from '../../runtime/modules/loader'
import { hasIds, isAmong } from '../element/duplicates'
import { type ChatMessage, nowSeconds, type Writer, writerOf } from '../message'
import { safeRich } from '../rich-text'
import { MessageList } from '../view/list'
import { setBodyText, setData } from '../view/parts'
import type { Chat } from './chat'
import { ownChatId } from './heads'
import { makeLine, type TakenMessage, takenOf, type WindowLine } from './line'
import { Numbers } from './numbers'
import { windows } from './registry'
import { isTransfer, pathOf, transferFields, transferText } from './transfer'
import { wording } from './wording'

/** The line's element; "skipped" for a repeat, "muted" for a muted writer's; nothing when it was dropped. */
export type Taken = HTMLElement | 'skipped' | 'muted' | undefined

const SYSTEM: Writer = { id: '0', avatarid: 'S' }
const ROBOT = 'R'
const NOTICE_LIFE = 3 * 86_400
/** The copy of an own line seems older than the line by no more than this, in seconds. */
const ECHO_LIFE = 60

/** Decides what becomes of every message that reaches a window, and holds the lines that it shows. */
export class Intake {
  readonly list = new MessageList<WindowLine>()
  numbers = new Numbers()
  last: WindowLine | undefined
  private readonly seeds = new Map<string, WindowLine>()
  private readonly serverSeeds = new Map<string, WindowLine>()
  /** A table counts its lines anew, and tells them all again on every connection. */
  private readonly ids = new Map<string, WindowLine>()

  constructor(private readonly chat: Chat) {}

  /** `made` is markup of the client's own for the message. */
  take(given: ChatMessage, loading: boolean, made?: Markup): Taken {
    const { chat } = this
    const chatid = given.chatid ? ownChatId(given.chatid) : chat.id
    if (chatid === undefined || (chat.isPrivate && chatid !== chat.id)) return undefined
    const message = { ...given, chatid, time: given.time ?? this.timeOf(given) }
    const author = writerOf(message) ?? SYSTEM
    // It comes again when it is settled.
    if (isTransfer(message) && message.no) requestTold(pathOf(message), message.state)
    const twin = this.twinOf(message, author)
    const isEmpty = !message.text && !message.data
    if (twin) this.complete(twin, message, loading)
    else if (isEmpty && !loading) chat.history.announced(message.no)
    if (twin || (isEmpty && !loading)) return undefined
    if (!this.count(message, author.id, loading)) return undefined
    chat.history.store(message)
    const taken = this.judge(message, author, loading, made)
    if (!loading) chat.checkUnread(message.readed)
    return taken
  }

  lineOf(seed: string): WindowLine | undefined {
    return this.seeds.get(seed)
  }

  knows(serverseed = ''): boolean {
    return this.serverSeeds.has(serverseed)
  }

  /** What became of a transfer request stands in its line. */
  requestSettled(path: string): void {
    const line = this.list.lines.findLast(({ message }) => isTransfer(message) && pathOf(message) === path)
    if (!line) return
    setBodyText(line.body, transferText(line.message, line.message.author.id))
    this.chat.history.store({ ...line.received, state: outcomeOf(path) })
  }

  /** An own line was not delivered: the same words may be said again. */
  withdraw(line: WindowLine | undefined, stays: boolean): void {
    if (!line) return
    if (this.last === line) this.last = undefined
    this.chat.history.forget(line.received)
    if (stays) return
    this.list.remove(line)
    this.seeds.delete(line.message.seed ?? '')
  }

  /** Takes away what is not for the seat that the user has now. */
  checkLines(): void {
    const { game } = this.chat
    for (const line of game ? [...this.list.lines] : []) {
      if (game?.chatVisible(line.message)) continue
      this.list.remove(line)
      if (this.last === line) this.last = this.list.lines.at(-1)
    }
  }

  clear(): void {
    this.list.clear()
    this.last = undefined
  }

  /** What comes next does not follow on what is here. */
  dropNumbered(): void {
    for (const line of [...this.list.lines]) {
      if (!line.message.no) continue
      this.list.remove(line)
      this.seeds.delete(line.message.seed ?? '')
    }
    this.last = this.list.lines.at(-1)
    this.forgetNumbers()
  }

  forgetNumbers(): void {
    this.numbers = new Numbers()
    this.serverSeeds.clear()
    this.ids.clear()
  }

  /** What has neither a time nor a name may be the last line, told again on a new connection. */
  private timeOf(message: ChatMessage): number {
    const isLast = !hasIds(message) && message.text === this.last?.received.text
    return (isLast && this.last?.time) || nowSeconds()
  }

  /** The line that shows this message already. */
  private twinOf(message: ChatMessage, author: Writer): WindowLine | undefined {
    const { serverseed = '', seed, text, time = 0 } = message
    // The copy of an own line may come without the seed that it was sent with; the same words of another day are no copy.
    const isSent = ({ message: { seed: given, no }, received, time: at }: WindowLine) =>
      given && !no && received.text === text && at - time < ECHO_LIFE
    const sent = seed ? this.seeds.get(seed) : this.list.lines.find(isSent)
    const own = isMe(author.id) || author === SYSTEM ? sent : undefined
    return this.serverSeeds.get(serverseed) ?? (own?.message.mine ? own : this.ids.get(nameOf(message) ?? ''))
  }

  /** A line learns from the service's copy what the service calls it. */
  private complete(line: WindowLine, { serverseed, no }: ChatMessage, loading: boolean): void {
    if (serverseed) this.serverSeeds.set(serverseed, line)
    if (!no || line.message.no) return
    line.message.no = line.received.no = no
    // Others may have been heard before, whose lines came here after it was typed.
    if (this.list.move(line, () => this.placeOf(line.message))) this.atEnd(this.list.lines.at(-1)!)
    for (const element of [line.body, line.body.querySelector<HTMLElement>('.message_text')!]) setData(element, { no })
    this.count(line.received, line.message.author.id, loading)
    this.chat.history.store(line.received)
    if (!loading) this.chat.checkUnread()
  }

  /** Books the message's number; false for one that was here before. */
  private count({ no }: ChatMessage, author: string, loading: boolean): boolean {
    if (!no) return true
    const { head, history } = this.chat
    const before = this.numbers.last
    if (!this.numbers.admit(no)) return false
    head.messages = Math.max(head.messages, no)
    head.lastreceivedno = Math.max(head.lastreceivedno ?? 0, no)
    // Others may have written before somebody whom the user does not hear.
    if (isMe(author) || (isMute(author) && no === head.lastreadno + 1)) head.lastreadno = Math.max(head.lastreadno, no)
    if (!loading && before > 0 && no > before + 1) history.announced(before + 1)
    return true
  }

  private judge(received: ChatMessage, author: Writer, loading: boolean, made: Markup | undefined): Taken {
    const { game, isPrivateOrTeam } = this.chat
    if (received.data?.type === 'notifychat') return this.followNotice(received)
    const given = isTransfer(received) ? '{Transferrequest}' : received.text
    if (!given) return undefined
    const { text, isGreeting } = wording(given, author.id, game !== undefined)
    const message = takenOf(received, author, text, game)
    const at = this.placeOf(message)
    const previous = at === this.list.lines.length ? this.last : undefined
    // The same words are the same line only as far as nothing tells the two apart.
    if (previous && !isTransfer(message) && isAmong(message, [previous.message])) {
      this.complete(previous, message, loading)
      return 'skipped'
    }
    if (isMute(author.id)) return 'muted'
    if (game && !isPrivateOrTeam && !game.chatVisible(message)) return undefined
    const seat = game?.getPlace(author.id) ?? -1
    if (isGreeting && !loading && seat >= 0) game?.playerChat(seat, text)
    if (isGreeting && author.nick === ROBOT) return undefined
    const line = makeLine(message, received, made ?? contentOf(message), { table: game, isPrivateOrTeam })
    this.show(line, at, loading)
    return line.body
  }

  /** A message that comes late stands where it belongs: by its number, else by its id. */
  private placeOf(message: TakenMessage): number {
    const { lines } = this.list
    const rankOf = ({ no, id }: ChatMessage) => (message.no ? no : numberOf(id))
    const rank = rankOf(message)
    let place = lines.length
    for (let at = place - 1; rank !== undefined && at >= 0; at--) {
      const other = rankOf(lines[at]!.message)
      if (other !== undefined && other <= rank) break
      if (other !== undefined || lines[at]!.time > (message.time ?? 0)) place = at
    }
    return place
  }

  private show(line: WindowLine, at: number, loading: boolean): void {
    const { chat, list } = this
    const { message } = line
    const isLast = at === list.lines.length
    list.add(line, at)
    if (isLast) this.atEnd(line)
    if (message.seed) this.seeds.set(message.seed, line)
    if (message.serverseed) this.serverSeeds.set(message.serverseed, line)
    const name = nameOf(line.received)
    if (name) this.ids.set(name, line)
    if (isTransfer(message) && !message.mine && !message.state && !outcomeOf(pathOf(message)))
      void this.queueTransfer(message)
    if (loading) return
    if (message.mine) list.follow()
    chat.history.remember(line.received)
  }

  private atEnd(line: WindowLine): void {
    this.last = line
    Object.assign(this.chat.head, { lastmessage: line.message.text, lastmessagetime: line.message.time })
  }

  /** The clubs put the question to the user. Then it is read, but not what waits before it; one that nobody saw is not. */
  private async queueTransfer(message: TakenMessage): Promise<void> {
    const { chat } = this
    const { no } = message
    if (!no || chat.isMessageReaded(no)) return
    const request = transferFields(message, message.author.id)
    const isShown = await (await loadModule('mods/team'))?.transferRequestReceived(request, 'delay')
    if (isShown && chat.isMessageReaded(no - 1)) chat.readed(no)
  }

  /** The system's chat tells that another chat has news. */
  private followNotice({ data, messagetime, time = 0 }: ChatMessage): undefined {
    if (!this.chat.isSystem || nowSeconds() - (messagetime ?? time) > NOTICE_LIFE) return
    const other = windows.get(ownChatId(textOf(data?.chat_id)) ?? '')
    void other?.history.fetch('notifychat', { messageno: numberOf(data?.messageno) })
  }
}

/** The id alone would not do: the lines of a table's room stand in the same window. */
const nameOf = ({ id, f, text }: ChatMessage) => id && `${id}|${f}|${text}`

function contentOf(message: TakenMessage): string | Markup {
  const { html, parse_mode, text, author } = message
  if (isTransfer(message)) return transferText(message, author.id)
  return html || parse_mode === 'html' ? safeRich(alterMirrorDomain(html ?? text)) : text
}
