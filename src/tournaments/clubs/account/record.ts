import { API, type ApiReply } from '../../../core/commands/api'
import type { User } from '../../../core/users/user'
import { flagOf, listOf, numberOf, recordOf, textOf } from '../../../gate/read'

type Fields = Readonly<Record<string, unknown>>

/** One person's account, in a club or with the site, and what the viewer may do with it. */
export interface ClubMemberRecord {
  account: { balance: number; maxlimit: number; comment: string } | undefined
  may(action: string): boolean
  /** The balance that stands in the way of removing the person. */
  blockingBalance: number | undefined
  /** "cap", "helper", or a plain member. */
  state: string | undefined
  /** The end of the chat ban, in seconds. */
  mute: number
  hasActions: boolean
  transactions: readonly unknown[] | undefined
  managerTransactions: readonly unknown[] | undefined
  results: Fields | undefined
  rake: Fields
  canViewOthers: boolean
}

export function readMember(given: unknown): ClubMemberRecord {
  const record = recordOf(given)
  const [kept, allowed] = [record.account ?? record.crell, recordOf(record.allowed_actions)]
  const account = recordOf(kept)
  const rows = (list: unknown) => (list ? listOf(recordOf(list).__data) : undefined)
  const results = record.gamestat_month ?? account.gamestat_month
  const blocking = /^balance (\S+)/.exec(textOf(allowed.fire) ?? '')
  return {
    account: kept
      ? {
          balance: numberOf(account.balance) ?? 0,
          maxlimit: numberOf(account.maxlimit) ?? 0,
          comment: textOf(account.comment) ?? '',
        }
      : undefined,
    may: action => !(action === 'fire' && blocking) && flagOf(allowed[action]),
    blockingBalance: numberOf(blocking?.[1]),
    state: textOf(record.state),
    mute: numberOf(record.mute) ?? 0,
    hasActions: Boolean(record.actions),
    transactions: rows(record.lasttransactions),
    managerTransactions: rows(record.lastcaptransfers),
    results: results ? recordOf(results) : undefined,
    rake: recordOf(record.rakestat_month ?? account.rakestat_month),
    canViewOthers: flagOf(record.canviewotheraccounts),
  }
}

/** Whose account is shown, and to whom. */
export interface Viewing {
  club: User | undefined
  person: User
  /** The viewer runs the club. */
  admin: boolean
}

/** Without a record, `refused` gets what was answered instead: undefined when nothing was. */
export async function fetchMember(
  { club, person, admin }: Viewing,
  refused: (reply: ApiReply | undefined) => void,
): Promise<ClubMemberRecord | undefined> {
  const user_id = person.numericid
  const reply = await (club
    ? API('/team_getuser', { ...(admin && { admin }), team_id: club.numericid, user_id }, 'internal')
    : API('/user_getdetails', { user_id }, 'internal'))
  if (reply && !reply.error && reply.ok !== false) return readMember(reply.result ?? reply)
  refused(reply)
  return undefined
}
