import { Bus } from '../../base/bus'
import type { Clock } from '../../base/clock'
import type { ObjectStore } from '../../base/indexed'
import { log } from '../../base/log'
import { DAY_MS } from '../../base/time'
import { numberOf } from '../../gate/read'
import { session } from '../../gate/session'
import { HeadBatch, type HeadsAnswer, type UserHead } from './heads'
import type { UserRecord } from './record'
import type { User } from './user'

export type { HeadsAnswer, UserHead }

/** The fields of a record that this device keeps. */
export const CACHED = [
  'members',
  'strid',
  'picture',
  'picture_id',
  'avt_postfix',
  'name',
  'fio',
  'officialfoto',
  'currsymbol',
  'official',
  'admins',
  'entrance_balance',
  'ttl',
  'ttl_hours',
  'country',
] as const
export type CachedField = (typeof CACHED)[number]

export type StoredUser = { [field in CachedField]?: unknown } & {
  id: string
  capid?: string
  /** When the service was last asked, ms. */
  lastfetchtime?: number
  /** Older builds kept the picture under this name. */
  avatarid?: string
}

/** What records need of the world around them. */
export interface UserWorld {
  clock: Clock
  /** This device's copies; without a store every record is asked for. */
  store?: ObjectStore<StoredUser> | undefined
  fetchHeads(ids: readonly string[]): Promise<HeadsAnswer | undefined>
  /** People are accounts of the hosted service, robots among them. */
  isHosted(): boolean
  faceAddress(pictureId: string): string
  page: UserPage
}

/** How the page follows the records. */
export interface UserPage {
  /** Runs before the page is next painted. */
  nextFrame(run: () => void): void
  /** Shows the fields wherever the page is bound to the record. */
  refresh(itemid: string, fields: Readonly<Record<string, unknown>>): void
  redrawPicture(user: UserRecord): void
  announce(event: UserEvent, user: UserRecord): void
}
export type UserEvent = 'avatarupdated' | 'userupdate'

const REFETCH_AFTER = 14 * DAY_MS
const FRESH = 60_000
const REDRAW_DELAY = 250

/** All records of the page: finds them, fills them, keeps copies on this device, and tells the page what changed. */
export class UserBook {
  readonly robots = new Set<string>()
  /** Phrases by which the service's lists call people: "{Teacher}", by id. */
  readonly phraseNames = new Map<string, string>()
  private readonly records = new Map<string, User>()
  private readonly loaded = new Set<string>()
  private readonly waiters = new Map<string, ((user: User | undefined) => void)[]>()
  /** Ids that the service does not know: not asked for again. */
  private readonly unknown = new Set<string>()
  /** Other names that were heard of people, "17:Anna": each is looked into once. */
  private readonly doubts = new Set<string>()
  /** Fields that changed while their record was being loaded: newer than what the device had. */
  private readonly newer = new Map<UserRecord, Set<CachedField>>()
  private readonly toStore = new Set<UserRecord>()
  private readonly toShow = new Map<UserRecord, Record<string, unknown>>()
  private readonly heads: HeadBatch
  private applying = false

  constructor(
    private readonly world: UserWorld,
    take: (id: string, head: UserHead) => User | null,
  ) {
    this.heads = new HeadBatch(world.clock, ids => world.fetchHeads(ids), {
      found: head => {
        const id = String(head.id ?? '')
        if (!id) return
        this.unknown.delete(id)
        const user = take(id, head)
        if (!user) return
        user.lastfetchtime = this.now()
        this.countLoaded(user)
        this.store(user)
      },
      missing: id => this.deleteLocal(id),
      settled: id => {
        const user = this.get(id)
        if (user) this.countLoaded(user)
      },
    })
  }

  now = (): number => this.world.clock.now()
  isHosted = (): boolean => this.world.isHosted()
  faceAddress = (pictureId: string): string => this.world.faceAddress(pictureId)

  /** Clubs are found under "t5" too. */
  get(id: string): User | undefined {
    return this.records.get(id)
  }

  enter(user: User): void {
    this.records.set(user.id, user)
    if (user.objectid === 'team' && user.numericid) this.records.set(`t${user.numericid}`, user)
  }

  // ---- Loading

  isLoaded(id: string): boolean {
    return this.loaded.has(id)
  }

  isUnknown(id: string): boolean {
    return this.unknown.has(id)
  }

  /** Whether something is on its way that will count as loading the record. */
  isComing(user: User): boolean {
    return user.loading === 'LOADING' || this.heads.has(user.id) || this.isLoaded(user.id)
  }

  wait(id: string): Promise<User | undefined> {
    return new Promise(resolve => this.waiters.set(id, [...(this.waiters.get(id) ?? []), resolve]))
  }

  /** Takes what this device has stored, and asks the service for what is missing or old. */
  async load(user: User): Promise<void> {
    if (this.unknown.has(user.id) || user.loading === 'LOADING' || (user.isrobot && !this.isHosted())) return
    user.loading = 'LOADING'
    const newer = new Set<CachedField>(CACHED.filter(field => user[field] !== undefined))
    this.newer.set(user, newer)
    const stored = await this.world.store?.get(user.id)
    this.newer.delete(user)
    if (user.loading !== 'LOADING') {
      log(`User ${user.itemid} loading canceled`)
      return this.release(user)
    }
    if (!stored || isGuest(stored)) {
      user.loading = 'FAILED'
      if (!this.fetch(user)) this.countLoaded(user)
      return
    }
    this.applying = true
    user.lastfetchtime = stored.lastfetchtime
    user.applyStored(stored, newer)
    this.applying = false
    this.countLoaded(user)
    if ([...newer].some(field => user[field] !== stored[field])) this.store(user)
    if (this.isStale(stored)) this.fetch(user)
  }

  private isStale({ id, name, avatarid, avt_postfix, picture, lastfetchtime = 0 }: StoredUser): boolean {
    // A time in the future was written by a clock that has been put right since.
    const age = Math.abs(this.now() - lastfetchtime)
    const isNameless = !name || name === id || String(name).startsWith('?')
    // Who runs a club may change any day, and people are sent to them with their money.
    const isClub = id.startsWith('team_')
    return age > FRESH && (isClub || isNameless || !(avatarid || avt_postfix || picture) || age > REFETCH_AFTER)
  }

  /** Asks the service for the record; false when there is nobody to ask about: guests, unknown ids. */
  fetch(user: User, withinMs?: number): boolean {
    if (this.unknown.has(user.id) || Number(user.id) < 0) return false
    this.heads.add(user.id, withinMs)
    return true
  }

  /** Asks for the record at once, and resolves when it is read or cannot be. */
  async refresh(user: User): Promise<void> {
    if (this.fetch(user, 0)) await this.wait(user.id)
  }

  /** Somebody goes by another name here, which may be newer or, in a chat or protocol, older: the service knows. */
  doubt(user: User, name: string): void {
    const doubt = `${user.id}:${name}`
    if (user.isrobot || this.doubts.has(doubt)) return
    this.doubts.add(doubt)
    // Only guests are known by nothing but what is said of them.
    if (!this.fetch(user) && Number(user.id) < 0) user.setShowName(name)
  }

  private countLoaded(user: User): void {
    user.loading = 'DONE'
    if (!this.loaded.has(user.id)) {
      this.loaded.add(user.id)
      this.showEntranceBalance(user)
      Bus.fire('firstloaded', user.id)
    }
    this.release(user)
  }

  /** Visitors see what the demo club would give them. */
  private showEntranceBalance({ isDemoclub, itemid, entrance_balance }: User): void {
    const balance = numberOf(entrance_balance)
    if (isDemoclub && balance !== undefined && !session.uid) this.world.page.refresh(`${itemid}_user_`, { balance })
  }

  private release(user: User): void {
    const waiting = this.waiters.get(user.id)
    this.waiters.delete(user.id)
    for (const resolve of waiting ?? []) resolve(user)
  }

  private deleteLocal(id: string): void {
    this.unknown.add(id)
    log(`Deleting user ${id}...`)
    void this.world.store?.delete(id)
  }

  // ---- Keeping

  changed(user: UserRecord, field: CachedField): void {
    this.newer.get(user)?.add(field)
    this.store(user)
  }

  /** Writes the record after the current work, once for all its changes: not those of guests, nor names in one language. */
  store(user: UserRecord): void {
    const { store, clock } = this.world
    if (!store || this.applying || this.toStore.has(user)) return
    this.toStore.add(user)
    clock.after(0, () => {
      this.toStore.delete(user)
      if (user.isCalledByPhrase || isGuest(user)) return
      if (user.loading !== 'LOADING' && !this.unknown.has(user.id)) void store.put(storedForm(user), user.id)
    })
  }

  // ---- Telling the page

  /** Whom the service calls by a phrase has another name when the reader's phrases come. */
  phrasesCame(): void {
    for (const user of new Set(this.records.values())) if (user.isCalledByPhrase) user.tellName()
  }

  /** Shows changed fields, once a frame for each record. */
  publish(user: UserRecord, fields: Readonly<Record<string, unknown>>): void {
    if (this.toShow.size === 0) this.world.page.nextFrame(() => this.showChanges())
    this.toShow.set(user, { ...this.toShow.get(user), ...fields })
  }

  private showChanges(): void {
    const changes = [...this.toShow]
    this.toShow.clear()
    for (const [user, fields] of changes) this.world.page.refresh(user.itemid, fields)
  }

  /** A list may still be drawing the person when the picture arrives, so its images follow a moment later. */
  pictureChanged(user: UserRecord): void {
    this.world.clock.after(REDRAW_DELAY, () => this.world.page.redrawPicture(user))
    this.announce('avatarupdated', user)
    this.announce('userupdate', user)
  }

  announce(event: UserEvent, user: UserRecord): void {
    this.world.page.announce(event, user)
  }
}

/** Guests go by the names of animals, until they become somebody under the same id. */
const isGuest = ({ id, name }: { id: string; name?: unknown }): boolean =>
  Number(id) < 0 || String(name ?? '').startsWith('@')

function storedForm(user: UserRecord): StoredUser {
  const form: StoredUser = { id: user.id }
  for (const field of CACHED) if (user[field] !== undefined) form[field] = user[field]
  if (user.capuin) form.capid = user.capuin
  if (user.lastfetchtime) form.lastfetchtime = user.lastfetchtime
  return form
}
