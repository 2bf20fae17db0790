/*
 * Holds the chat threads in memory, one for each key, and moves their lines between writers and
 * readers. Requests come in as commands, form answers or JSON calls; those that name a chat pass
 * `open`, which checks the key and the person's right to the thread. New lines are stored in the
 * thread first, then `publish` sends them to topics and members, so history and live traffic share
 * the same line objects. How far each person has read is kept in the thread's standings. `start`
 * announces the chat parts, loads the earlier lines and sets a timer for remarks.
 */
import deployment from '../../deployments/local.json'
import { recordOf } from '../../src/gate/read'
import type { Answers, Area, Calls, Commands, Controls, Fields } from '../area'
import { DENIED, NOT_FOUND } from '../area'
import { ANSWERS, EARLIER, REMARKS } from '../chat/small-talk'
import { dmKey, type Said, Thread } from '../chat/threads'
import type { Service } from '../service'
import { People } from './people'
import { Tables } from './tables'

/**
 * Caps what a joining client gets and what a table topic keeps as "allchat"; it is also the
 * default page of "chat.history".
 */
const PAGE = 50
const ANSWER_MS = 1500
const REMARK_MS = 90_000

/** A line that a test puts into somebody's mouth; further fields go out with it. */
interface Wish {
  /**
   * Goes to `thread` as it is, without the pattern check in `open`, so it must already have the
   * stored form, such as "room:9".
   */
  key: string
  from: string
  text: string
  /** Only the chat's history has it, as if the line was lost on its way. */
  lost?: boolean
}

type Args = Readonly<Record<string, unknown>>

/** Chats of rooms, tables, clubs and of two people. The same lines travel both ways: by command and by the chat service. */
export class Chats implements Area {
  /**
   * Filled by `thread` on first use, even when `open` then turns the person away, so empty threads
   * are normal here and `headsOf` skips them.
   */
  private readonly threads = new Map<string, Thread>()
  /** The next line is taken, and then refused with this. */
  private refusal: object | undefined
  /** Private lines are only announced, and the client fetches them. */
  private onlyNotices = false

  /** Whether a club does not let the member write. */
  isSilenced: (club: string, uid: string) => boolean = () => false

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    chat: (fields, uid) => {
      // With `item` set and another recipient, the line is meant for some seats at that table
      // only. When both are equal it is an ordinary table line and goes on below.
      const { recipient = '', data = '', seed, item } = fields
      if (item && recipient !== item) return this.whisper(fields, uid)
      const friends = this.service.accounts.get(uid)?.friends ?? []
      // "friends" fans out to one private thread for each friend. Names that lead to no open chat
      // drop out here, and the command fails with NOT_FOUND only if none is left.
      const threads = (recipient === 'friends' ? friends : [recipient]).flatMap(
        name => this.named(name, uid, !!item) ?? [],
      )
      // All threads are checked before the first line is written, so a refusal leaves nothing half
      // sent.
      if (threads.some(thread => this.mayNotWrite(thread, uid))) return DENIED
      for (const thread of threads) this.say(thread, uid, data, { seed })
      return threads.length > 0 ? undefined : NOT_FOUND
    },
    sendme: ({ data = '' }, uid) => {
      // From "chat x chatid: '17', messages: 5" this takes "17" and 5. Text of another shape, or
      // an empty chatid, leaves `chatid` falsy and throws below.
      const [, chatid, messages] = /^chat .*chatid: '([^']*)', messages: (\d+)/.exec(data) ?? []
      if (!chatid) throw new Error('only read reports are handed on')
      this.service.topics.send(`user#${uid}`, 'chat', { type: 'read', chatid, messages: Number(messages) })
    },
  }

  readonly answers: Answers = {
    '/chat_getall': ({ fields, uid }) => ({
      ok: true,
      chats: this.headsOf(uid).filter(({ lastmessagetime }) => lastmessagetime >= Number(fields.fromtime)),
    }),
    '/chat_loadmessages': this.about((thread, uid, { fromno }) => {
      // Without `fromno` the comparison is with NaN, which no line passes, so the list comes back
      // empty.
      const lines = thread.linesFor(uid).filter(({ no }) => no >= Number(fromno))
      return { messages: lines.map(line => ({ ...line, chatid: thread.chatid })) }
    }),
    '/chat_read': this.about((thread, uid, { lastreadno }) => read(thread, uid, lastreadno)),
    '/chat_setmute': this.about((thread, uid, { mute }) => void (thread.standing(uid).mute = Boolean(mute))),
    '/chat_clear': this.about(clear),
    '/chat_block': this.about(clear),
    '/chat_setmessagestate': this.about((thread, _, { messageno, newstate }) => {
      // The stored line itself gets the new state, so later history has it too. An unknown number
      // changes nothing and tells nobody.
      const line = thread.lines.find(({ no }) => no === Number(messageno))
      if (line) this.tellMembers(thread, Object.assign(line, { state: newstate }))
    }),
  }

  readonly calls: Calls = {
    'chat.join': this.keyed(thread => ({ messages: thread.lines.slice(-PAGE) })),
    'chat.leave': this.keyed(() => {}),
    'chat.send': this.keyed((thread, uid, { text, seed }) =>
      this.mayNotWrite(thread, uid) ? DENIED : this.say(thread, uid, String(text), { seed }),
    ),
    'chat.history': this.keyed((thread, uid, { before_seq = Number.POSITIVE_INFINITY, limit = PAGE }) => {
      // Pages run backwards from the newest. If seq runs from 1 to 120, the first call gives 71 to
      // 120, and a call with before_seq 71 gives 21 to 70.
      const older = thread.linesFor(uid).filter(({ seq }) => seq < Number(before_seq))
      return { messages: older.slice(-Number(limit)), last_seq: thread.count }
    }),
    'chat.read': this.keyed((thread, uid, { seq = thread.count }) => read(thread, uid, seq)),
    'chat.mute': this.keyed((thread, uid, { on, until }) => void (thread.standing(uid).mute = Boolean(on || until))),
    'chat.pin': this.keyed((thread, uid, { on }) => void (thread.standing(uid).pinned = Boolean(on))),
    'chat.block': (argument, uid) => {
      // Blocking concerns a person and not a thread, so this call does without `keyed` and needs
      // no chat key.
      const { person, on }: Args = JSON.parse(argument)
      this.service.area(People).mute(uid, String(person), Boolean(on))
      return { ok: true }
    },
    'chat.delete': this.keyed((thread, uid, { msg }) => this.change(thread, uid, msg, { text: '', type: 'deleted' })),
    'chat.edit': this.keyed((thread, uid, { msg, text }) => this.change(thread, uid, msg, { text })),
    'chat.list': (_, uid) => {
      const items = this.headsOf(uid)
      return { total: items.length, items, blocked: this.service.area(People).mutesOf(uid) }
    },
  }

  readonly controls: Controls = {
    chatService: (isUp: boolean) => {
      for (const part of ['chat#bridge', 'chat#others']) this.service.topics.set(part, 'state', isUp ? 'up' : 'down')
    },
    chatNotices: (on: boolean) => (this.onlyNotices = on),
    rejectChat: (refusal: { text: string; suggest?: string[] }) => (this.refusal = refusal),
    say: (wishes: Wish | Wish[]) => {
      for (const { key, from, text, lost, ...more } of [wishes].flat()) {
        // Adds the line directly instead of through `say`: nothing is marked as read for the
        // writer, no answer is scheduled and a waiting refusal stays in place.
        const line = this.thread(key).add(this.lineOf(from, text, more))
        if (!lost) this.publish(this.thread(key), line)
      }
    },
  }

  start(): void {
    const { topics, clock, scope } = this.service
    // Without the HTTP API the bridge edition has no other archive of what was said.
    const { ozvena, ...others } = deployment.domains
    // One domain is split off into a part of its own that begins "up", while the part of all the
    // others begins "down". The `chatService` control later sets both to the same state.
    topics.share('chat#bridge', [ozvena])
    topics.share('chat#others', Object.values(others))
    topics.set('chat#bridge', 'state', 'up')
    topics.set('chat#others', 'state', 'down')
    topics.set('chat', 'version', '1')
    for (const [key, writer, minutes, text] of EARLIER) {
      const thread = this.thread(key)
      // The clock gives milliseconds and lines carry seconds. With the clock at 1,000,000,000 and
      // minutes at 5, the time is 1,000,000 - 300 = 999,700.
      const line = thread.add(this.lineOf(writer, text, { time: Math.floor(clock.now() / 1000) - minutes * 60 }))
      // Earlier lines count as read for every member, so private and club chats start with nothing
      // unread. Rooms and tables have no members and skip this.
      for (const member of this.membersOf(thread)) read(thread, member, line.no)
      this.publish(thread, line)
    }
    // Raised inside the first argument that uses it, so writer and remark come from the same turn.
    // Writers cycle through the ids 7 to 15: turn 1 gives 8, turn 8 gives 15 and turn 9 gives 7.
    let turn = 0
    scope.add(
      clock.every(REMARK_MS, () =>
        this.say(this.thread('room:9'), String(7 + (++turn % 9)), REMARKS[turn % REMARKS.length]!),
      ),
    )
  }

  /**
   * Rules only on chat topics of tables and clubs: a table's is open to anybody, a club's to its
   * members. Undefined means that this area has no say about the topic.
   */
  admits(topic: string, uid: string): boolean | undefined {
    const [, kind, id] = /^(game|team)_(\d+)#chat$/.exec(topic) ?? []
    return kind ? kind === 'game' || this.membersOf(this.thread(`team:${id}`)).includes(uid) : undefined
  }

  /** A private message that another area writes in somebody's name. */
  write(from: string, to: string, text: string, more: object = {}): void {
    const thread = this.thread(dmKey(from, to))
    const line = thread.add(this.lineOf(from, text, more))
    // The sender has read the own line, so it counts as unread for the recipient only.
    read(thread, from, line.no)
    this.publish(thread, line)
  }

  /**
   * Gives the same object for a key each time, creating it if needed. It checks neither the key
   * nor the person; that is the task of `open`.
   */
  private thread(key: string): Thread {
    let thread = this.threads.get(key)
    if (!thread) this.threads.set(key, (thread = new Thread(key)))
    return thread
  }

  /** The chat of a key, unless it is closed to the person. */
  private open(key: string, uid: string): Thread | undefined {
    // Nobody without an id gets a chat, and the pattern keeps arbitrary keys from creating
    // threads.
    if (!uid || !/^(?:dm:[\da-f-]+:[\da-f-]+|(?:room|team|table|event):\d+)$/.test(key)) return undefined
    // A private key is rebuilt with `dmKey`, as in `write`, so that both ways lead to the same
    // form of key.
    const thread = this.thread(key.startsWith('dm:') ? dmKey(...key.split(':').slice(1)) : key)
    // Private and club chats need membership; rooms, tables and events are open to whoever has an
    // id. An unknown club has no members and so stays closed.
    return !/^(?:dm|team)$/.test(thread.kind) || this.membersOf(thread).includes(uid) ? thread : undefined
  }

  /** A bare number is a table or a tournament when the writer is there, else a person. */
  private named(name: string, uid: string, isAtTable = false): Thread | undefined {
    // A name with a prefix says its own kind: "game_55" becomes "table:55" and "team_12" becomes
    // "team:12".
    if (name.includes('_')) return this.open(name.replace('game_', 'table_').replace('_', ':'), uid)
    const follows = (topic: string) => this.service.topics.readersOf(topic).includes(uid)
    // The order decides when a number could be several things: table first, then event, then
    // person. If writer 5 follows neither topic of 17, the key is "dm:5:17".
    const kind = isAtTable || follows(`game_${name}`) ? 'table' : follows(`chat_event_${name}`) ? 'event' : `dm:${uid}`
    return this.open(`${kind}:${name}`, uid)
  }

  /**
   * Wraps an action for the form requests: "team_12" means the club's chat, any other name the
   * person at the other end. The record made of the result is spread after `ok: true`, so an `ok`
   * of its own wins.
   */
  private about(act: (thread: Thread, uid: string, fields: Args) => unknown): Answers[string] {
    return ({ fields, uid }) => {
      const name = String(fields.chatid ?? fields.chat_id)
      const thread = this.open(name.startsWith('team_') ? name.replace('_', ':') : `dm:${uid}:${name}`, uid)
      return thread ? { ok: true, ...recordOf(act(thread, uid, fields)) } : NOT_FOUND
    }
  }

  /**
   * The counterpart of `about` for JSON calls, where the argument carries the full key. Malformed
   * JSON throws before any thread is touched.
   */
  private keyed(act: (thread: Thread, uid: string, args: Args) => unknown): Calls[string] {
    return (argument, uid) => {
      const args: Args = JSON.parse(argument)
      const thread = this.open(String(args.key), uid)
      return thread ? { ok: true, ...recordOf(act(thread, uid, args)) } : NOT_FOUND
    }
  }

  private mayNotWrite({ kind, id }: Thread, uid: string): boolean {
    return kind === 'team' && this.isSilenced(id, uid)
  }

  /**
   * Ids come back as strings, since callers compare them with `uid`. The Set makes a chat with
   * oneself count one member, who is then told once. Other kinds have no members and are reached
   * through their topics alone.
   */
  private membersOf({ kind, id }: Thread): string[] {
    if (kind === 'dm') return [...new Set(id.split(':'))]
    return kind === 'team'
      ? (this.service.world.clubs.find(club => String(club.id) === id)?.members.map(String) ?? [])
      : []
  }

  private headsOf(uid: string) {
    const mine = [...this.threads.values()].filter(thread => thread.count > 0 && this.membersOf(thread).includes(uid))
    return mine.map(thread => {
      const { lastreadno, mute, pinned } = thread.standing(uid)
      // A private chat is named after the other person, so its two sides see different ids. In a
      // chat with oneself the own id stands.
      const chatid = thread.kind === 'dm' ? (this.membersOf(thread).find(id => id !== uid) ?? uid) : thread.chatid
      return {
        chatid,
        messages: thread.count,
        unread: thread.count - lastreadno,
        mute,
        pinned,
        lastmessagetime: thread.lines.at(-1)!.time,
      }
    })
  }

  /**
   * `more` is spread last and may replace fields, which `start` uses to set an earlier time.
   * `change` recognises the writer by the start of `f`, so the uid and colon must stay in front.
   */
  private lineOf(uid: string, text: string, more: object) {
    const { world, accounts, clock } = this.service
    const name = world.people.get(uid)?.name ?? accounts.get(uid)?.name ?? ''
    return { time: Math.floor(clock.now() / 1000), f: `${uid}::${name}`, text, ...more }
  }

  private say(thread: Thread, uid: string, text: string, { seed }: { seed?: unknown } = {}): void {
    const { topics, world, scope, clock } = this.service
    // A refusal hits one line that carries a seed and is then used up. The line is not stored; the
    // sender is told by its seed. Remarks and automatic answers have no seed and leave the refusal
    // waiting.
    if (seed && this.refusal) {
      topics.send(`user#${uid}`, 'messagestatus', { seed, status: 'rejected', ...this.refusal })
      this.refusal = undefined
      return
    }
    const host = thread.kind === 'table' ? this.service.area(Tables).hostOf(thread.chatid) : undefined
    const line = thread.add(this.lineOf(uid, text, { seed, ...(host?.knowsTooMuch(uid) && { type: 'kibi' }) }))
    read(thread, uid, line.no)
    this.publish(thread, line)
    // Only a seeded private line to a person of the world without an account, who is no robot,
    // gets an answer. The answer itself has no seed, so two such people can't answer each other
    // forever.
    const other =
      thread.kind === 'dm' &&
      seed !== undefined &&
      world.people.get(this.membersOf(thread).find(id => id !== uid) ?? '')
    if (!other || other.account || other.isRobot) return
    // Halving the number steps through the answers one by one: with questions numbered 1, 3 and 5
    // and answers between them, the index is 0, 1, 2.
    scope.after(clock, ANSWER_MS, () => this.say(thread, other.id, ANSWERS[(line.no >> 1) % ANSWERS.length]!))
  }

  private publish(thread: Thread, line: Said): void {
    const { topics } = this.service
    const { kind, chatid, lines } = thread
    if (kind === 'table') {
      topics.send(chatid, 'chat', line)
      // The thread can outlive its table's topic, so the recent lines are kept only while that
      // topic exists.
      if (topics.has(chatid)) topics.keep(chatid, 'allchat', lines.slice(-PAGE))
    }
    if (kind === 'team') topics.push(chatid, 'message', line)
    for (const topic of this.topicsOf(thread)) topics.push(topic, 'message', line)
    this.tellMembers(thread, line)
  }

  /**
   * The "#chat" suffix is the form that `admits` checks. Private chats have no topic;
   * `tellMembers` reaches both people through their own.
   */
  private topicsOf({ kind, chatid }: Thread): string[] {
    return kind === 'dm' ? [] : [kind === 'room' || kind === 'event' ? `chat_${chatid}` : `${chatid}#chat`]
  }

  private tellMembers(thread: Thread, line: Said): void {
    const { chatid } = thread
    for (const member of this.membersOf(thread)) {
      if (this.onlyNotices) this.service.topics.send(`user#${member}`, 'newmessage', { chatid, no: line.no })
      else this.service.topics.send(`user#${member}`, 'message', { ...line, chatid })
    }
  }

  private change(thread: Thread, uid: string, id: unknown, fields: Args): object | undefined {
    // People can change only their own lines. The colon matters: without it person 1 would also
    // match lines of person 17.
    const line = thread.lines.find(each => each.id === id && each.f.startsWith(`${uid}:`))
    if (!line) return NOT_FOUND
    // The stored line changes in place. A deleted one stays as an empty line, so counts and read
    // positions still fit.
    Object.assign(line, fields)
    const topics = thread.kind === 'dm' ? this.membersOf(thread).map(member => `user#${member}`) : this.topicsOf(thread)
    const record = fields.type ? 'chatdel' : 'chatedit'
    for (const topic of topics) this.service.topics.send(topic, record, { id, chatid: thread.key, text: line.text })
    return undefined
  }

  /** A line at a table for some seats only; it is in no history. */
  private whisper({ recipient = '', data = '', seed, item = '' }: Fields, uid: string): object | undefined {
    const host = this.service.area(Tables).hostOf(item)
    const pos = host?.table.seatOf(uid) ?? -1
    if (!host || pos < 0) return NOT_FOUND
    const { length } = host.table.seats
    // Neighbours wrap around: at four seats, position 0 has 1 and 3. Adding `length` keeps the
    // second from going negative.
    const [lho, rho] = [(pos + 1) % length, (pos + length - 1) % length]
    const audience = new Map([
      ['lho', [lho]],
      ['rho', [rho]],
      ['opps', [lho, rho]],
      ['td', []],
    ]).get(recipient)
    // The empty list for "td" is still an audience, so it does not fall through to the seat
    // lookup. A recipient who has no seat leaves no places, and only the writer gets the line.
    const toplaces = audience ?? [host.table.seatOf(recipient)].filter(seat => seat >= 0)
    const line = this.lineOf(uid, data, {
      seed,
      pos,
      toplaces,
      ...(audience ? { type: recipient } : { type: 'priv', t: recipient }),
    })
    // The writer's seat is included as an echo. The Set avoids telling a seat twice, as with two
    // seats, where both neighbours are the same.
    for (const seat of new Set([pos, ...toplaces])) host.stage.tell(['chat', line, seat])
    return undefined
  }
}

/**
 * The mark moves forward only and stops at the line count. With 10 lines and a mark of 7, 4 leaves
 * 7, 99 gives 10, and something that is no number counts as 0 and leaves 7.
 */
function read(thread: Thread, uid: string, no: unknown): void {
  const standing = thread.standing(uid)
  standing.lastreadno = Math.min(thread.count, Math.max(standing.lastreadno, Number(no) || 0))
}

/**
 * Touches just this person's standing; the lines remain for the others. Moving the read mark along
 * brings unread to 0.
 */
function clear(thread: Thread, uid: string): void {
  Object.assign(thread.standing(uid), { cleared: thread.count, lastreadno: thread.count })
}
