/*
 * Finds or makes the account behind a request and answers with its sign-in data. `/signin` leaves
 * the choice of method to `accountOf`, while `/signup` takes two steps: an address gets a code,
 * then the code confirms the address. `/setmydata` also copies the account into the world's
 * people, where other areas look people up.
 */
import { type Account, signInReply } from '../accounts'
import type { Answers, Area, Commands } from '../area'
import type { Question } from '../question'
import type { Service } from '../service'

/** Signing in, up and out. */
export class SignIn implements Area {
  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    login: (_fields, uid) => ({ ok: true, data: { uin: uid } }),
    logout: () => undefined,
    getme: (_fields, uid) => {
      const account = this.service.accounts.get(uid)
      // The reply itself is empty: what the client needs comes from the welcome.
      if (account) this.service.welcome(account)
      return undefined
    },
  }

  readonly answers: Answers = {
    '/signin': question => {
      const account = accountOf(this.service, question)
      return account ? signInReply(account) : { error: '{Wrongpassword}' }
    },
    '/signout': () => ({ ok: true }),
    '/signup': ({ fields }) => {
      const { accounts } = this.service
      // Trimmed and in lower case in both steps, so that the code is looked up under the same
      // address it was made for.
      const address = String(fields.id).trim().toLowerCase()
      if (fields.phase === 'selectid') {
        if (accounts.bySignInId(address)) return { errors: { id: '{Addressistaken}' } }
        this.service.say(`a letter to ${address}: your code is ${accounts.invite(address)}`)
        return { ok: true }
      }
      // Must stand before the confirmation, or a periodic check would be taken for a wrong code.
      if (fields.periodiccheck) return { ok: true }
      const account = accounts.confirm(address, String(fields.code))
      return account ? { ...signInReply(account), newphase: 'registered' } : { error: '{Wrongcode}' }
    },
    '/remind': ({ fields }) =>
      this.service.accounts.bySignInId(String(fields.id)) ? { ok: true } : { errors: { id: '{Notfound}' } },
    '/setmydata': ({ fields, uid }) => {
      const { accounts, world } = this.service
      const account = accounts.get(uid)
      if (!account) return { error: 'notauthorized' }
      accounts.choose(account, fields.data as Record<string, unknown>)
      // Read after `choose`, so that a newly chosen name is the one copied below.
      const { name } = account
      // The order of the spread decides: a known person keeps country, face and `fio`, a new one
      // gets the defaults, and id, name and account are overwritten in both cases.
      world.people.set(uid, { country: '', face: '', fio: name, ...world.people.get(uid), id: uid, name, account })
      return { ok: true, uid, info: { showname: account.name }, needselect: account.needselect }
    },
  }
}

/** Who signs in: a device, a stored sign-in, or a name with its password. */
function accountOf({ accounts }: Service, { fields, device }: Question): Account | undefined {
  const { type, id, password, long_token: longToken, cookauthorization } = fields
  // A device signs in as its guest, whose name changes only if one was sent. This goes first, so
  // other fields do not matter for this type.
  if (type === 'uuid')
    return Object.assign(accounts.guestOf(device), fields.showname ? { name: String(fields.showname) } : {})
  if (typeof cookauthorization === 'string') {
    // `17%3Aabc` decodes to person `17` and token `abc`; a missing part becomes an empty string.
    const [uid = '', token = ''] = decodeURIComponent(cookauthorization).split(':')
    return accounts.byLongToken(uid, token, device)
  }
  if (typeof longToken === 'string') return accounts.byLongToken(String(id), longToken, device)
  // The last resort: missing fields become empty strings, and the lookup decides.
  return accounts.byPassword(String(id ?? ''), String(password ?? ''))
}
