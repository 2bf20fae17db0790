import { capitalize } from '../src/base/text'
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
  /** What the person still has to choose. */
  needselect?: Record<string, boolean>
  /** Clubs of the person: number to role, currency and balance. */
  teams?: Record<string, string>
  friends?: string[]
  hasPremium?: boolean
  picture?: string
}

/** People of the world and robots have smaller numbers. */
export const FIRST_NEW_ID = 1000
const ANIMALS = ['owl', 'fox', 'bear', 'cat', 'frog', 'hare', 'panda', 'tiger']

/**
 * Accounts in memory. Tokens are readable (`t17`, and `l17` for the long one) and a guest's id follows from the device,
 * so that a browser stays signed in when the service starts anew; there is nothing to guard but a made-up world.
 */
export class Accounts {
  private readonly accounts = new Map<string, Account>()
  /** The codes of letters to new people, by address. */
  private readonly codes = new Map<string, string>()

  constructor(people: Iterable<Person>) {
    for (const person of people) {
      if (!person.account) continue
      this.accounts.set(person.id, {
        uid: person.id,
        name: person.name,
        picture: person.face,
        isGuest: false,
        ...person.account,
      })
    }
  }

  /** Whose token of the hosted sign-in it is; the area that gives them out says. */
  byHostedToken: (token: string) => Account | undefined = () => undefined

  add(account: Account): void {
    this.accounts.set(account.uid, account)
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

  bySignInId(id: string): Account | undefined {
    return [...this.accounts.values()].find(({ signInId }) => signInId === id.trim().toLowerCase())
  }

  /** The code for a letter to somebody new: always the same for an address, as everything here. */
  invite(address: string): string {
    const code = String(1000 + ([...address].reduce((sum, letter) => sum * 31 + letter.charCodeAt(0), 7) % 9000))
    this.codes.set(address, code)
    return code
  }

  /** The account of whoever knows the code of the letter. */
  confirm(address: string, code: string): Account | undefined {
    if (this.codes.get(address) !== code) return undefined
    this.codes.delete(address)
    const uid = String(FIRST_NEW_ID + this.accounts.size)
    const needselect = { password: true, showname: true }
    const account = { uid, name: address.split('@')[0]!, crells: 100, isGuest: false, signInId: address, needselect }
    this.accounts.set(uid, account)
    return account
  }

  /** Takes what a person has chosen: a password, a name. */
  choose(account: Account, { password, showname }: Record<string, unknown>): void {
    if (typeof password === 'string') account.password = password
    if (typeof showname === 'string') account.name = showname
    account.needselect = { password: !account.password, showname: account.needselect?.showname === true && !showname }
  }

  byLongToken(uid: string, token: string, device: string): Account | undefined {
    return token === `l${uid}` ? this.byToken(`t${uid}`, device) : undefined
  }

  byToken(token: string, device: string): Account | undefined {
    const uid = token.slice(1)
    if (!token.startsWith('t')) return this.byHostedToken(token)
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

/** A name as it stands in a text: the client knows no guest by it there, so "@fox" is "Fox". */
export const writtenName = (name = ''): string => (name.startsWith('@') ? capitalize(name.slice(1)) : name)

/** `1f3a…` gives "-128914": below zero, and the same for the same device. */
const guestId = (device: string) => String(-1000 - (Number.parseInt(device.slice(0, 6), 16) % 900_000))

/** The reply to a sign-in, as the client keeps it. */
export function signInReply(account: Account): Record<string, unknown> {
  const { uid, name, crells, isGuest, signInId, needselect, picture } = account
  return {
    ok: true,
    uid,
    ...(isGuest ? { type: 'uuid', guest: true } : { id: signInId }),
    token: `t${uid}`,
    long_token: `l${uid}`,
    info: { showname: name, crells, ...(picture && { picture }) },
    ...(needselect && { needselect }),
  }
}
