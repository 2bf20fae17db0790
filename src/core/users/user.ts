import { env } from '../../base/env'
import { log } from '../../base/log'
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { isPhraseKey } from '../../lang/phrases'
import { currency } from '../../runtime/badges/amounts'
import { CACHED, type CachedField, type StoredUser, UserBook, type UserHead, type UserWorld } from './book'
import * as clubs from './clubs'
import { acceptId, getNumericid, OBJECTS, shortid } from './id'
import { userWorld } from './live'
import { UserRecord } from './record'
import { readUserText } from './text'

declare module '../../base/bus' {
  interface BusEvents {
    /** The record of this id is loaded for the first time. */
    firstloaded: string
  }
}

export interface UserOptions {
  /** For a record that is made now. */
  showname?: string | undefined
  name?: string | undefined
  picture?: string | undefined
  /** No picture is needed: nothing is loaded for it. */
  nopicture?: boolean
}

/** Fields of a record that are set through `setFieldValue`; `<itemid>.<field>` on the page follows them. */
export type UserField = CachedField | 'trial' | 'freetrial' | 'currency' | 'games' | 'capuin' | 'owner' | 'subtitle'

const HEAD_FIELDS = [
  'members',
  'admins',
  'currsymbol',
  'strid',
  'trial',
  'entrance_balance',
  'currency',
  'games',
] as const

/**
 * A person or a club. There is one record for each id, for the life of the page; it fills itself from this device's
 * store and from the service, and the page follows its changes.
 */
export class User extends UserRecord {
  static readonly OBJECTS = OBJECTS
  static readonly acceptId = acceptId
  static readonly getNumericid = getNumericid

  private mine: clubs.MyPlace | undefined

  // ---- Finding records

  /** The record of "17", "team_5" or "[17:Anna:…]", made when missing; null for what names nobody. */
  static set(given: unknown, options: UserOptions = {}): User | null {
    if (given instanceof User) return given
    const text = textOf(given)
    if (text === undefined) return User.setByObject(recordOf(given))
    const read = readUserText(text)
    const id = read && acceptId(read.id)
    if (!read || !id) return null
    // Whoever reads this page is no robot, whatever one damaged record says: the mark would stay until a reload.
    if (read.robot && id !== session.uid) book.robots.add(id)
    const isNewPhrase = isPhraseKey(read.name) && book.phraseNames.get(id) !== read.name
    if (isNewPhrase) book.phraseNames.set(id, read.name)
    let user = book.get(id)
    if (!user?.name) {
      const name = read.name || options.showname || options.name
      if (user) user.setShowName(name)
      else user = new User(id, name, options.picture, options.nopicture)
    } else if (read.name && read.name !== user.givenName) book.doubt(user, read.name)
    else if (isNewPhrase) user.tellName()
    if (read.picture) user.setPicture(read.picture)
    if (read.official) user.setOfficial(read.official)
    if (read.region) user.setRegion(read.region)
    return user
  }

  static setByObject({ id, name, picture }: Readonly<Record<string, unknown>>): User | null {
    const key = textOf(id)
    const user = key ? User.set(key) : null
    const [shown, image] = [textOf(name), textOf(picture)]
    if (user && shown) user.setShowName(shown)
    if (user && image) user.setPicture(image)
    return user
  }

  /** The record, when there is one; "myself" is the user's own. Makes none. */
  static get(given: string | number | User | null | undefined): User | undefined {
    if (!given) return undefined
    if (given instanceof User) return given
    const id = String(given)
    return id === 'myself' ? User.myself : (book.get(id) ?? book.get(shortid(id)))
  }

  static get myself(): User | undefined {
    return session.uid ? (book.get(session.uid) ?? User.set(session.uid) ?? undefined) : undefined
  }

  static setTeam(id: string | number | null | undefined): User | null | undefined {
    return id ? User.set(teamId(id)) : undefined
  }

  static getTeam(id: string | number): User | undefined {
    return User.get(teamId(id))
  }

  /** Ids of robots, each alone or with a name, as the service lists them. */
  static addRobots(given: unknown): void {
    const { all, available } = recordOf(given)
    for (const entry of Array.isArray(given) ? given : listOf(all ?? available)) {
      const { uid, id, name } = recordOf(entry)
      const key = textOf(entry) ?? textOf(uid) ?? textOf(id)
      if (!key) continue
      book.robots.add(key)
      const shown = textOf(name)
      const robot = User.set(key, { nopicture: true })
      if (shown) robot?.setShowName(shown)
    }
  }

  static phrasesCame(): void {
    book.phrasesCame()
  }

  static get robots(): ReadonlySet<string> {
    return book.robots
  }

  static getNick(id: string | null | undefined): string {
    const user = id ? User.set(id) : null
    return user?.name || user?.emailid || ''
  }

  static getAvatar(id: string): string | null {
    return User.get(id)?.picture ?? null
  }

  static setAvatars(list: readonly (readonly [id: string, picture: string])[]): void {
    for (const [id, picture] of list) User.set(id)?.setPicture(picture)
  }

  /** Whether the service was asked and knows nobody of this id. */
  static isUnknown(id: string): boolean {
    return acceptId(id) === null || book.isUnknown(id)
  }

  // ---- Waiting for records

  /** Resolves with the record once it is loaded; undefined when it is loaded already. A list waits for all. */
  static whenloaded(id: string): Promise<User | undefined> | undefined
  static whenloaded(ids: readonly string[]): Promise<(User | undefined)[]>
  static whenloaded(given: string | readonly string[]): Promise<unknown> | undefined {
    if (typeof given !== 'string') return Promise.all(given.map(id => User.whenloaded(id) ?? User.get(id)))
    const id = shortid(given)
    if (!id || book.isLoaded(id)) return undefined
    const user = User.set(id)
    if (!user || !book.isComing(user)) return Promise.resolve(user ?? undefined)
    return book.isLoaded(user.id) ? undefined : book.wait(user.id)
  }

  /** The record when it is loaded, else a promise of it. */
  static getLoad(id: string): User | undefined | Promise<User | undefined> {
    return User.whenloaded(id) ?? User.get(id)
  }

  /** Takes what a sign-in tells of a person. */
  static async update(head: UserHead): Promise<void> {
    const id = textOf(head.id) || textOf(head.uid)
    if (!id) return
    await User.whenloaded(id)
    const user = User.get(id)
    if (!user) return
    const name = textOf(head.name) || textOf(head.nick) || textOf(head.showname)
    user.setPicture(textOf(head.picture) || textOf(head.avatarid), textOf(head.avt_postfix), textOf(head.officialfoto))
    if (name) user.setShowName(name)
    user.setOfficial(textOf(head.fio))
  }

  constructor(id: string, name?: string, picture?: string, nopicture = false) {
    super(id, book)
    this.name = name || undefined
    this.picture = picture || undefined
    book.enter(this)
    const wantsPicture = !this.picture && !nopicture
    if (!this.name || wantsPicture || (this.isrobot && book.isHosted())) void book.load(this)
    else if (this.picture) book.store(this)
  }

  // ---- Clubs

  get captain(): User | undefined {
    const id = this.capuin ?? clubs.adminsOf(this)[0]
    return (id && User.set(id)) || undefined
  }
  get isDemoclub(): boolean {
    return clubs.isDemoclub(this)
  }
  get isMember(): string | boolean {
    return clubs.isMember(this)
  }
  get isHelper(): boolean {
    return clubs.isHelper(this)
  }
  get isCaptain(): boolean {
    return clubs.isCaptain(this)
  }
  get canAdmin(): boolean {
    return clubs.canAdmin(this)
  }
  get isOwner(): boolean {
    return session.uid !== undefined && session.uid === this.owner
  }
  get isFreetrial(): boolean {
    return clubs.isFreetrial(this, book.now())
  }
  get gameIcon(): string {
    return clubs.gameIcon(this)
  }
  get currency(): string | undefined {
    return this.currsymbol && currency(this.currsymbol)
  }

  /** The signed-in user's own place in the club; nothing of a former user. */
  get place(): clubs.MyPlace | undefined {
    return this.mine?.uin === session.uid ? this.mine : undefined
  }
  get mystate(): string | undefined {
    return this.place?.state
  }
  get mybalance(): number | undefined {
    return clubs.balanceIn(this)
  }

  setMe<K extends 'state' | 'balance'>(field: K, value: clubs.MyPlace[K]): void {
    if (!session.uid) return
    this.mine = { ...(this.place ?? { uin: session.uid }), [field]: value }
  }

  /** The user is no longer in the club. */
  forgetMe(): void {
    this.mine = undefined
  }

  setBalance(balance: number): void {
    const known = this.place?.balance !== undefined
    this.setMe('balance', balance)
    if (known) book.publish(this, { balance })
  }

  // ---- Other fields

  /** Sets a field and tells the page; true when it changed. */
  setFieldValue(field: UserField, value: unknown): boolean {
    const key = field === 'currency' ? 'currencyCode' : field
    if (value === undefined || value === null || value === '' || value === this[key]) return false
    Object.assign(this, { [key]: value })
    if ((CACHED as readonly string[]).includes(field)) book.changed(this, field as CachedField)
    book.publish(this, { [field]: field === 'freetrial' ? Number(this.isFreetrial) : value })
    return true
  }

  /** The person's rating in a game: "1650", or with a rank "12:1650". */
  setRating(game: string | undefined, value: unknown): void {
    if (!game) return
    const [first, second] = String(value ?? '').split(/[:\s]+/)
    const read = (text: string | undefined) => numberOf(text) ?? text
    const rating = second === undefined ? { rating: read(first) } : { rating: read(second), rank: read(first) }
    if (!(this.games instanceof Map)) this.games = new Map()
    ;(this.games as Map<string, unknown>).set(game.toLowerCase(), rating)
  }

  /** Asks the service for the record anew: somebody has changed it. */
  fetch(): void {
    book.fetch(this)
  }

  /** The same, for whoever is about to show it. */
  refresh(): Promise<void> {
    return book.refresh(this)
  }

  /** Takes what the service says of the record. */
  fetchResult(head: UserHead): void {
    log(`Fetched ${this.objectid} ${this.id}: ${JSON.stringify(head)}`)
    const first = (...fields: string[]) => fields.map(field => textOf(head[field])).find(Boolean)
    this.setShowName(first('display_name', 'showname', 'name', 'full_name'))
    const face = first('picture_id')
    if (face && face !== this.picture_id) {
      this.picture_id = face
      book.pictureChanged(this)
    }
    if (head.is_bot) book.robots.add(this.id)
    this.country = first('country') ?? this.country
    this.setPicture(first('picture', 'avatarid', 'avatar_url'), postfixOf(head), first('officialfoto'))
    this.setOfficial(first('fio'))
    if (head.admins) this.capuin = first('capuin')
    for (const field of HEAD_FIELDS) this.setFieldValue(field, head[field])
  }

  /** Takes what this device had stored, save for fields that have changed since. */
  applyStored(stored: StoredUser, newer: ReadonlySet<CachedField>): void {
    for (const field of CACHED) {
      const value = stored[field]
      if (field === 'picture' || field === 'avt_postfix' || field === 'name' || field === 'fio') continue
      if (value !== undefined && !newer.has(field)) Object.assign(this, { [field]: value })
    }
    if (!newer.has('name')) this.setShowName(textOf(stored.name))
    if (!newer.has('picture')) this.setPicture(storedPicture(stored), postfixOf(stored))
    if (!newer.has('fio')) this.setOfficial(textOf(stored.fio))
    if (stored.picture_id) book.pictureChanged(this)
    this.capuin ??= textOf(stored.capid)
  }

  cancelLoading(): void {
    this.loading = undefined
  }
}

const teamId = (id: string | number): string => (String(id).startsWith('team_') ? String(id) : `team_${id}`)

/** These editions have no pictures by id. */
const postfixOf = (head: UserHead): string | undefined =>
  env.ZENTOLA || env.OZVENA ? undefined : textOf(head.avt_postfix) || undefined

/** Older builds stored addresses with their query, and "undefined". */
function storedPicture({ picture, avatarid }: StoredUser): string | undefined {
  const text = textOf(picture)
  const usable = text && text !== 'undefined' && !/[?_]/.test(text)
  return usable ? text : textOf(avatarid) || undefined
}

const openBook = (world: UserWorld) =>
  new UserBook(world, (id, head) => {
    const user = User.set(id)
    user?.fetchResult(head)
    return user
  })

/** The page's one book of records. */
let book = openBook(userWorld)

/** Opens an empty book over another world: for tests. */
export function openUsers(world: UserWorld): void {
  book = openBook(world)
}
