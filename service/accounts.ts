import type { Person } from './world/people'

/** Who can sign in: a person of the world, or the guest of a device. */
export interface Account {
  uid: string
  name: string
  crells: number
  isGuest: boolean
  /** What the person types to sign in. */
  signInId?: string
  password?: string
  /** Clubs of the person: number to role, currency and balance. */
  teams?: Record<string, string>
  friends?: string[]
  hasPremium?: boolean
}

const ANIMALS = ['owl', 'fox', 'bear', 'cat', 'frog', 'hare', 'panda', 'tiger']

/**
 * Accounts in memory. Tokens are readable (`t17`, and `l17` for the long one) and a guest's id follows from the device,
 * so that a browser stays signed in when the service starts anew; there is nothing to guard but a made-up world.
 */
export class Accounts {
  private readonly accounts = new Map<string, Account>()

  constructor(people: Iterable<Person>) {
    for (const person of people) {
      if (!person.account) continue
      this.accounts.set(person.id, { uid: person.id, name: person.name, isGuest: false, ...person.account })
    }
  }

  get(uid: string): Account | undefined {
    return this.accounts.get(uid)
  }

  /** The account of a sign-in id (an e-mail address, a name or the account's number) and its password. */
  byPassword(id: string, password: string): Account | undefined {
    const typed = id.trim().toLowerCase()
    return [...this.accounts.values()].find(
      account =>
        account.signInId &&
        [account.signInId, account.name.toLowerCase(), account.uid].includes(typed) &&
        account.password === password,
    )
  }

  byLongToken(uid: string, token: string, device: string): Account | undefined {
    return token === `l${uid}` ? this.byToken(`t${uid}`, device) : undefined
  }

  byToken(token: string, device: string): Account | undefined {
    const uid = token.slice(1)
    if (!token.startsWith('t')) return undefined
    if (device && uid === guestId(device)) return this.guestOf(device)
    return this.accounts.get(uid)
  }

  /** The guest of a device, made on its first visit. */
  guestOf(device: string): Account {
    const uid = guestId(device)
    const known = this.accounts.get(uid)
    if (known) return known
    const animal = ANIMALS[Math.abs(Number(uid)) % ANIMALS.length]
    const guest: Account = { uid, name: `@${animal}`, crells: 0, isGuest: true }
    this.accounts.set(uid, guest)
    return guest
  }
}

/** `1f3a…` gives "-128914": below zero, and the same for the same device. */
const guestId = (device: string) => String(-1000 - (Number.parseInt(device.slice(0, 6), 16) % 900_000))

/** The reply to a sign-in, as the client keeps it. */
export function signInReply(account: Account): Record<string, unknown> {
  const { uid, name, crells, isGuest, signInId } = account
  return {
    ok: true,
    uid,
    ...(isGuest ? { type: 'uuid', guest: true } : { id: signInId }),
    token: `t${uid}`,
    long_token: `l${uid}`,
    info: { showname: name, crells },
  }
}
