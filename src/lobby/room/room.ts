import { env } from '../../base/env'
import { log } from '../../base/log'
import { setAlias } from '../../core/places/aliases'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { listOf, textOf } from '../../gate/read'
import type { RecordHandler, Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { updateOrigin } from '../../runtime/badges/bindings'
import { postfixOf, prefixMe, type RoomType, typeOf } from './ids'
import { fullTitle, type RoomRecord, readRoom } from './record'

/** Hears what the rooms' topics tell. */
export interface RoomListener {
  /** The main record has changed. */
  described(room: Room): void
  /** How many people are there. */
  counted(room: Room): void
  /** The list of doors has come. */
  doorsCame(room: Room): void
  easyReg(room: Room, value: unknown): void
  lost(room: Room): void
}

/**
 * A place of the lobby with a topic of its own: a hall, a club, a tournament's or a person's room. There is one record
 * for each id, for the life of the page; only the subscriptions come and go.
 */
export class Room {
  readonly chatItem: string
  readonly tourid: string | undefined
  /** The club's number. */
  readonly tid: string | undefined
  subId = ''
  postfix = ''
  type: RoomType | undefined
  /** The club whose room this is. */
  team: User | undefined
  full: RoomRecord = {}
  /** The main record has come. */
  isKnown = false
  players = 0
  /** Ids of the rooms to which this one has doors; undefined until they came. */
  doors: readonly string[] | undefined
  notfoundReason: string | undefined
  /** What a tournament preview, or the service, says the number stands for. */
  foundTour: string | undefined
  foundClub: string | undefined
  private base: Room | undefined
  private sub: Subscription | undefined
  private subd: Subscription | undefined

  constructor(
    readonly id: string,
    private readonly rooms: Rooms,
  ) {
    this.chatItem = `chat_${id}`
    this.tourid = /^event_(\d+)$/.exec(id)?.[1]
    this.tid = /^team_(\d+)$/.exec(id)?.[1]
    this.setSubId(id)
  }

  /** The room whose doors are shown with this one. */
  get hall(): Room {
    return this.base ?? this
  }

  /** The name in addresses: "pref", "T77", "C5". */
  get location(): string {
    const alias = core.backAlias.get(this.id)
    if (alias) return alias
    if (this.tourid) return `T${this.tourid}`
    return this.tid ? `C${this.tid}` : this.id.replace(/^room_/, '').replace('_', '.')
  }

  get title(): string {
    return fullTitle(this.full)
  }

  get tournament(): string | undefined {
    return this.tourid ?? this.full.tourid ?? this.foundTour
  }

  get club(): string | undefined {
    return this.full.tid ?? this.foundClub ?? (this.full.type === 'team' ? this.postfix : undefined)
  }

  /** The home of a host of its own. */
  get isRoot(): boolean {
    const root = env.EXTERNALDOMAIN && env.domainData?.root
    if (!root || !this.isKnown) return false
    const { location, id, lback, back } = this.full
    return location === root || id?.replace(/^team_/, 'C') === root || (lback?.split(':')[0] ?? back) === root
  }

  get isTourDoor(): boolean {
    return Boolean(this.tourid || this.full.tourid || this.full.plantime !== undefined)
  }

  get isFollowed(): boolean {
    return this.sub !== undefined
  }

  // ---- Topics

  /** Gives the room another topic; `followNow` follows it at once. */
  setSubId(topic: string, followNow = false): void {
    if (topic === this.subId) return
    this.unsubscribe()
    this.subId = prefixMe(topic)
    this.postfix = postfixOf(this.subId)
    this.type = typeOf(this.subId)
    this.team = (this.type === 'team' && User.setTeam(this.postfix)) || undefined
    if (followNow) this.subscribe()
  }

  subscribe(): void {
    this.notfoundReason = undefined
    this.sub ??= wsGate.subscribe(this.subId, this.parse)
  }

  unsubscribe(): void {
    this.sub?.release()
    this.sub = undefined
  }

  /** Other rooms can be reached from this one. */
  get hasDoors(): boolean {
    return this.type === 'room' || this.type === 'team'
  }

  subscribedoors(): void {
    if (!this.hasDoors) return
    this.subd ??= wsGate.subscribe(`roomdoors_${this.postfix}`, (value, record, { type }) => {
      if (record !== 'doors' && type !== 'done') return
      this.doors = listOf(value).flatMap(entry => {
        const id = textOf(entry)
        return id ? [/^\d+$/.test(id) ? `room_${id}` : id] : []
      })
      this.rooms.listener?.doorsCame(this)
    })
  }

  unsubscribedoors(): void {
    this.subd?.release()
    this.subd = undefined
  }

  // ---- Records

  readonly parse: RecordHandler = (value, record, { type }) => {
    const { listener } = this.rooms
    if (type === 'done' || value === 'NOTFOUND') this.lose('DONE')
    else if (record === 'full') this.describe(value)
    else if (record === 'plrs') {
      this.players = Number(textOf(value)) || 0
      updateOrigin(this.id, { plrs: this.players || '' })
      listener?.counted(this)
    } else if (record === 'members') this.team?.setFieldValue('members', value)
    else if (record === 'easyreg') listener?.easyReg(this, value)
  }

  private describe(value: unknown): void {
    const full = readRoom(value)
    if (!full) return
    const isObsolete = !full.hall && !full.baseroom && !full.tourid && !full.tid
    // Every visit is to hear that the room is no more.
    if (!isObsolete && JSON.stringify(full) === JSON.stringify(this.full)) return
    log(`${this.id}: received .full room info`)
    this.full = full
    this.isKnown = true
    if (full.redirectto && full.redirectto !== this.subId) {
      log(`Redirecting to ${full.redirectto}`)
      this.setSubId(full.redirectto, this.isFollowed)
      return
    }
    if (isObsolete) {
      this.lose('obsolete')
      return
    }
    if (full.baseroom) this.base ??= this.rooms.set(full.baseroom)
    if (full.currsymbol) this.team?.setFieldValue('currsymbol', full.currsymbol)
    if (full.title) this.team?.setShowName(full.title)
    if (full.location) setAlias(full.location, this.subId)
    this.rooms.listener?.described(this)
  }

  private lose(reason: string): void {
    this.notfoundReason = reason
    log(`Room not found ${reason}: ${this.id}`)
    this.rooms.listener?.lost(this)
  }
}

/** All rooms that were ever mentioned, by id and by location. */
export class Rooms {
  listener: RoomListener | undefined
  private readonly known = new Map<string, Room>()

  get(name: string): Room | undefined {
    return this.known.get(name)
  }

  /** The room of an id in any of its forms: "9", "room.9" and "room_9" are one. */
  set(given: string): Room {
    const id = prefixMe(given.replace('.', '_'))
    let room = this.known.get(id)
    if (!room) {
      room = new Room(id, this)
      this.known.set(id, room)
      this.known.set(room.location, room)
    }
    return room
  }

  all(): Room[] {
    return [...new Set(this.known.values())]
  }
}
