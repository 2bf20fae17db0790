/*
 * Keeps the hosted accounts and makes and reads their tokens. People of the world get an id
 * derived from their number, so their account can be rebuilt from a token alone, while newcomers
 * get a random one. `identities` and `users` hold the same objects, so linking a provider shows in
 * both. Newcomers are also added to the service's accounts, where `accountOf` finds them.
 */
import { randomUUID } from 'node:crypto'
import { recordOf } from '../../../src/gate/read'
import type { Account } from '../../accounts'
import type { Service } from '../../service'

/** An account of the hosted service; with `person` it is somebody of the world. */
export interface HostedUser {
  id: string
  person?: string
  provider: string
  metadata: Record<string, unknown>
}

const HOUR = 3600
const PERSON_ID = '00000000-0000-4000-8000-'

/** The hosted accounts and their tokens, which are readable and unsigned, like all tokens of this made-up world. */
export class HostedUsers {
  private readonly users = new Map<string, HostedUser>()
  /** Whom a provider's page signs in: Google knows Anna, Apple nobody until somebody comes. */
  private readonly identities = new Map<string, HostedUser>()

  constructor(private readonly service: Service) {
    // This already reads the service's accounts, so they must exist before a `HostedUsers` is
    // made.
    this.identities.set('google', this.ofPerson('17'))
  }

  ofPerson(person: string): HostedUser {
    // Person "17" gets an id ending in "000000000017"; `byId` cuts the prefix and turns the rest
    // into a number to get "17" back.
    const id = PERSON_ID + person.padStart(12, '0')
    const full_name = this.service.accounts.get(person)?.name
    return this.users.get(id) ?? this.keep({ id, person, provider: 'google', metadata: { full_name } })
  }

  /** Whoever was here before the service started anew is still somebody. */
  byId(id: string): HostedUser {
    if (id.startsWith(PERSON_ID)) return this.ofPerson(String(Number(id.slice(PERSON_ID.length))))
    return this.users.get(id) ?? this.anonymous(id)
  }

  anonymous(id: string = randomUUID()): HostedUser {
    this.service.accounts.add({ uid: id, name: '@fox', crells: 0, isGuest: true })
    return this.keep({ id, provider: 'anonymous', metadata: {} })
  }

  ofProvider(provider: string): HostedUser {
    // The `!` holds because `link` gives undefined only for a provider that `identities` already
    // has, and this branch runs when it has none.
    return this.identities.get(provider) ?? this.link(this.anonymous(), provider)!
  }

  /** Undefined when the provider's identity is another account's. */
  link(user: HostedUser, provider: string): HostedUser | undefined {
    // This holds for the account's own provider too: linking it a second time gives undefined.
    if (this.identities.has(provider)) return undefined
    const name = 'Nora Newcomer'
    // The user object is changed in place and keeps its id, so tokens issued before the link still
    // lead to it.
    this.identities.set(provider, Object.assign(user, { provider, metadata: { full_name: name } }))
    this.service.accounts.add({ uid: user.id, name, crells: 0, isGuest: false })
    return user
  }

  byToken(token: string): HostedUser | undefined {
    const [, payload] = token.split('.')
    if (!payload) return undefined
    try {
      const { sub, exp } = recordOf(JSON.parse(Buffer.from(payload, 'base64url').toString()))
      // `exp` is in seconds and the clock in milliseconds. A missing `exp` becomes NaN, which
      // compares as false, so the token is turned down.
      return typeof sub === 'string' && Number(exp) * 1000 > this.service.clock.now() ? this.byId(sub) : undefined
    } catch {
      return undefined
    }
  }

  accountOf(user: HostedUser | undefined): Account | undefined {
    // People of the world have their account under their number, newcomers under the hosted id.
    return user && this.service.accounts.get(user.person ?? user.id)
  }

  describe(user: HostedUser): object {
    const { id, person, provider, metadata } = user
    return {
      id,
      aud: 'authenticated',
      email: this.accountOf(user)?.signInId ?? '',
      is_anonymous: provider === 'anonymous',
      app_metadata: { provider, person_id: person },
      user_metadata: metadata,
    }
  }

  session(user: HostedUser) {
    // At 1,000,500 ms this is 1000 + 3600 = 4600 seconds.
    const exp = Math.floor(this.service.clock.now() / 1000) + HOUR
    // The random `jti` makes two tokens differ even when they are issued to one user within the
    // same second.
    const parts = [{ alg: 'none' }, { sub: user.id, exp, jti: randomUUID() }, 'unsigned']
    const access_token = parts.map(part => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.')
    return {
      access_token,
      refresh_token: `r${user.id}`,
      token_type: 'bearer',
      expires_in: HOUR,
      user: this.describe(user),
    }
  }

  private keep(user: HostedUser): HostedUser {
    this.users.set(user.id, user)
    return user
  }
}
