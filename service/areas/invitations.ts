import { readPhraseTables } from '../../scripts/phrase-tables'
import { capitalize } from '../../src/base/text'
import { type Answers, type Area, type Commands, type Fields, NOT_FOUND, NOT_MINE } from '../area'
import type { Service } from '../service'
import { People, ratingsOf } from './people'

const english = readPhraseTables().phrases.en
const nameOfPhrase = (key: string) => capitalize(english[key.toLowerCase()] ?? key)

export interface Invited {
  /** "tourpair" or "tourteam" */
  type: string
  /** The tournament's number. */
  origin: string
  sender: string
  recipient: string
}

/** A seat that is kept for somebody. `answer` takes or frees it, and gives the command's reply. */
interface SeatOffer {
  table: number
  title: string
  sender: string
  recipient: string
  answer(isAccepted: boolean): object | undefined
}

type Kept = Invited & { record: Record<string, unknown>; answer?: SeatOffer['answer'] }

/** People of the world think so long before they accept. */
const THINKING_MS = 4000
/** Every seventh person is an expert, who plays for a fee. */
const feeOf = (uid: string) => (Number(uid) % 7 === 0 ? 15 : 0)

/** Invitations from person to person, and the codes of invitation links. */
export class Invitations implements Area {
  /** Whoever keeps tournaments registers the pair here; a text refuses it. */
  onAccept: ((invited: Invited) => string | undefined) | undefined
  /** Whoever keeps the tournament lists who looks for a partner in it; false when nobody does. */
  onLook: ((tourid: string, uid: string, entry: string | undefined) => boolean) | undefined
  /** Whoever keeps clubs takes the person in here. */
  onJoin: ((origin: string, uid: string) => void) | undefined
  /** The name of a tournament, where somebody knows it. */
  titleOf: ((tourid: string) => string | undefined) | undefined
  private readonly open = new Map<string, Kept>()
  private readonly lookers = new Map<string, Map<string, string>>()
  private readonly codes = new Map([['cVilniusClub', { origin: 'team_12', sender: '17' }]])
  private madeCodes = 0

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    'invitations/get': (_fields, uid) => {
      for (const kept of this.open.values())
        if (concerns(kept, uid)) this.service.topics.send(`user#${uid}`, 'invitation', kept.record)
      return undefined
    },
    invite: (fields, uid) => {
      if (fields.id) return this.answer(fields, uid)
      return fields.invtype ? this.make(fields, uid) : NOT_MINE
    },
    event: ({ event = '', action, on, pay }, uid) => {
      if (action !== 'lookforpartner') return NOT_MINE
      this.look(event, uid, on === '1' ? `${ratingsOf(uid)[0]?.rating ?? ''}${pay === '1' ? '/pays' : ''}` : undefined)
      return { ok: true, looking: Number(on) }
    },
  }

  readonly answers: Answers = {
    '/inviteprepare': ({ fields, uid }) => {
      const tourid = String(fields.origin).split('.')[1]
      const friends = this.service.accounts.get(uid)?.friends ?? []
      return {
        ok: true,
        share: `/t/${tourid}?inv=${this.codeFor(`tour_${tourid}`, uid)}`,
        fast: { ...friends.map(id => this.peer(id)) },
      }
    },
    '/invitationcode_check': ({ fields }) => {
      const asked = [...this.codes].filter(([code]) => Array.isArray(fields.codes) && fields.codes.includes(code))
      return { ok: true, invitations: asked.map(([code, invitation]) => ({ code, ...invitation })) }
    },
    '/invitationcode_accept': ({ fields, uid }) => {
      const origin = this.originOf(String(fields.code))
      if (!origin || origin !== fields.origin) return NOT_FOUND
      this.onJoin?.(origin, uid)
      return { ok: true }
    },
    '/invitationcode_reset': ({ fields, uid }) => {
      const origin = String(fields.origin)
      this.codes.delete(this.codeFor(origin, uid))
      return { ok: true, code: this.codeFor(origin, uid) }
    },
  }

  /** The code with which a person invites to "team_12" or "tour_57". */
  codeFor(origin: string, sender: string): string {
    const [known] = [...this.codes].find(([, each]) => each.origin === origin && each.sender === sender) ?? []
    const code = known ?? `cInvitation${++this.madeCodes}`
    this.codes.set(code, { origin, sender })
    return code
  }

  originOf(code: string): string | undefined {
    return this.codes.get(code)?.origin
  }

  /** Tells somebody, wherever they are, that a table waits for them. */
  offerSeat({ table, title, sender, recipient, answer }: SeatOffer): void {
    const id = ['game', table, sender, recipient].join('.')
    const record = {
      id,
      sender: this.peer(sender),
      recipient: this.peer(recipient),
      game: /^\{(\w+)\}/.exec(title)?.[1]?.toLowerCase(),
      // A table that nobody has named is called by its game's phrase; the client takes a name as it is written.
      data: { name: title.replace(/\{(\w+)\}/g, (_, key) => nameOfPhrase(key)), id: `game_${table}` },
      isfriend: Number(this.service.accounts.get(recipient)?.friends?.includes(sender) ?? false),
    }
    this.open.set(id, { type: 'game', origin: String(table), sender, recipient, record, answer })
    this.tell(recipient, record)
  }

  /** The seat is no longer kept for the person: they have answered at the table, or it was taken back. */
  endSeatOffer(table: number, uid: string): void {
    for (const [id, { type, origin, recipient, record }] of this.open) {
      if (type !== 'game' || origin !== String(table) || recipient !== uid) continue
      this.open.delete(id)
      this.tell(uid, { ...record, removed: true })
    }
  }

  private make(
    { invtype: type = '', tourid: origin = '', user = '', action, ipayforpartner, iplay, ipaycrells }: Fields,
    sender: string,
  ): object {
    const { accounts, clock, scope } = this.service
    const person = this.service.area(People).find(user)
    if (!person || person.id === sender) return NOT_FOUND
    const recipient = person.id
    const fee = feeOf(recipient)
    const expert = fee ? { level: 'national' } : undefined
    if (action === 'check')
      return { ok: true, fio: person.fio, rating: ratingsOf(recipient)[0]?.rating, needpay: 1, fee, expert }
    const id = [type, origin, sender, recipient].join('.')
    const name = this.titleOf?.(origin) ?? `№ ${origin}`
    const record = {
      id,
      sender: this.peer(sender),
      recipient: this.peer(recipient),
      time: Math.floor(clock.now() / 1000),
      name,
      ...(type === 'tourpair' && { game: 'bridge' }),
      data: { name, id: `tour_${origin}`, tourid: origin },
      isfriend: Number(accounts.get(recipient)?.friends?.includes(sender) ?? false),
      payforpartner: Number(ipayforpartner ?? 0),
      iplay: Number(iplay ?? 0),
      ...(Number(ipaycrells) > 0 && { paycrells: fee, basefee: fee, expert }),
    }
    this.open.set(id, { type, origin, sender, recipient, record })
    for (const uid of [sender, recipient]) this.tell(uid, record)
    if (!accounts.get(recipient))
      scope.after(clock, THINKING_MS, () => this.answer({ id, action: 'accept' }, recipient))
    return { ok: true }
  }

  private answer({ id = '', action, viewed }: Fields, uid: string): object | undefined {
    const kept = this.open.get(id)
    if (!kept || !concerns(kept, uid)) return action ? NOT_FOUND : undefined
    if (!action) {
      if (viewed && uid === kept.recipient) this.tell(uid, Object.assign(kept.record, { viewed: 1 }))
      return undefined
    }
    if (action === 'accept' && !kept.answer) {
      const error = uid === kept.recipient ? this.onAccept?.(kept) : '{Accessdenied}'
      if (error) return { ok: false, error }
      for (const each of [kept.sender, uid]) this.look(kept.origin, each, undefined)
    }
    this.open.delete(id)
    const end = action === 'accept' ? { state: 'accepted' } : { removed: true }
    for (const each of [kept.sender, kept.recipient]) this.tell(each, { ...kept.record, ...end })
    return kept.answer?.(action === 'accept' && uid === kept.recipient)
  }

  private look(tourid: string, uid: string, entry: string | undefined): void {
    if (this.onLook?.(tourid, uid, entry)) return
    const lookers = this.lookers.get(tourid) ?? new Map()
    this.lookers.set(tourid, lookers)
    if (entry !== undefined) lookers.set(uid, entry)
    else if (!lookers.delete(uid)) return
    this.service.topics.setMap(`event_${tourid}`, 'lookpartner', Object.fromEntries(lookers))
  }

  private peer(uin: string): object {
    const name = this.service.world.people.get(uin)?.name ?? this.service.accounts.get(uin)?.name
    return { uin, name, nick: name?.split(' ')[0]?.toLowerCase() }
  }

  private tell(uid: string, record: object): void {
    this.service.topics.set(`user#${uid}`, 'invitation', record)
  }
}

const concerns = ({ sender, recipient }: Invited, uid: string) => uid === sender || uid === recipient
