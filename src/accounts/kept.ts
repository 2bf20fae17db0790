import type { Clock } from '../base/clock'
import { env } from '../base/env'
import type { Storage, StoredKeys, TabKeys } from '../base/storage'
import type { SignInReply } from '../core/state'
import { rememberAccount } from './remembered'
import { authorizationOf, isDeviceGuest, readReply } from './reply'

declare module '../base/storage' {
  interface StoredKeys {
    /** The last sign-in reply with a token. */
    lastsuccessauth: string
    /** "true" once anybody has signed in on this device, guests included. */
    loggedsometime: string
    /** Ids of the accounts that signed in on this device, separated by blanks. */
    authsuccesslist: string
  }
}

export interface KeptWorld {
  clock: Clock
  stored: Storage<StoredKeys>
  tab: Storage<TabKeys>
  /** Writes the cookie `authorization`; without a value it ends. */
  writeCookie(value?: string): void
}

/** What the browser keeps of a sign-in: for the next page, for this tab, and as a cookie for the whole host. */
export class KeptSignIn {
  /** The stored sign-in as this tab last saw or wrote it. */
  private seen: string | undefined

  constructor(private readonly world: KeptWorld) {
    this.seen = this.text
  }

  private get text(): string | undefined {
    return this.world.stored.get('lastsuccessauth')
  }

  /** Another tab has changed the stored sign-in since this one last looked. */
  get isNews(): boolean {
    return this.text !== this.seen
  }

  /** What the last sign-in on this device left; a guest's too. */
  read(): SignInReply | undefined {
    this.seen = this.text
    const reply = readReply(this.world.stored.json('lastsuccessauth'))
    return reply.uid && reply.long_token && !reply.error ? { id: reply.uid, ...reply, server: false } : undefined
  }

  keep(reply: SignInReply): void {
    const { stored, clock, writeCookie } = this.world
    stored.set('loggedsometime', 'true')
    this.update(reply)
    rememberAccount(stored, reply, clock.now())
    if (reply.uid && !isDeviceGuest(reply)) this.addToList(reply.uid)
    const authorization = reply.authorization ?? authorizationOf(reply)
    this.authorize(authorization)
    if (authorization && reply.cookie !== false) writeCookie(authorization)
  }

  /** Keeps what has changed of the account since. */
  update(reply: SignInReply): void {
    this.world.stored.setJson('lastsuccessauth', reply)
    this.seen = this.text
  }

  /** Requests of this tab go out in the account's name: "17:<long token>". */
  authorize(authorization: string | undefined): void {
    env.AUTH = authorization
    if (authorization) this.world.tab.set('authorization', authorization)
    else this.world.tab.remove('authorization')
  }

  /** Forgets the account of this tab. One that another tab has signed in since is not this tab's to forget. */
  forget({ cookieToo }: { cookieToo: boolean }): void {
    this.authorize(undefined)
    if (this.isNews) return
    this.world.stored.remove('lastsuccessauth')
    this.seen = undefined
    if (cookieToo) this.world.writeCookie()
  }

  private addToList(uid: string): void {
    const { stored } = this.world
    const known = new Set((stored.get('authsuccesslist') ?? '').split(' ').filter(Boolean))
    stored.set('authsuccesslist', [...known.add(uid)].join(' '))
  }
}
