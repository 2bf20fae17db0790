import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import type { Reply } from '../../gate/types'
import { crellsNeeded, needTitle } from '../me/read'
import type { Effect } from './effects'

export interface ReplyReader {
  /** The signed-in user's id. */
  me: string | undefined
  /** Errors are not shown. */
  quiet: boolean
}

/**
 * What a reply of the game service asks of the page, in order. What the user lacks (crells, things, a name) comes
 * instead of whatever else the reply says.
 */
export function planReply(reply: Reply, { me, quiet }: ReplyReader): Effect[] {
  const effects: Effect[] = []
  const error = textOf(reply.error)
  if (error && !quiet) effects.push({ do: 'toast', text: error, long: true })
  if (reply.errcode === 'noname' || reply.errcode === 'guest') return [...effects, { do: 'signin' }]
  const to = textOf(reply.jump)
  if (to) effects.push({ do: 'jump', to })
  const lack = lackOf(reply, me)
  if (lack) return [...effects, lack]
  return [...effects, ...questionOf(reply), ...closingOf(reply)]
}

function lackOf(reply: Reply, me: string | undefined): Effect | undefined {
  const payreason = textOf(reply.payreason)
  const reason = payreason ? { reason: payreason } : {}
  const need = crellsNeeded(reply)
  if (need?.club) return { do: 'deposit', club: need.club, options: { value: need.missing } }
  if (need) {
    const title = needTitle(need.need, payreason)
    return { do: 'shop', request: { ids: 'crells', ...reason, needcrells: need.need, title } }
  }
  const loots = textOf(reply.needloots)
  if (loots) return { do: 'shop', request: { ids: loots, ...reason } }
  if (reply.paygame) {
    const code = textOf(reply.paycode)
    return { do: 'shop', request: { ids: 'premium', ...reason, ...(code && { code }) } }
  }
  if (reply.badloots) {
    const title = textOf(reply.error)
    return { do: 'things', things: listOf(reply.badloots), alternatives: reply.alternatives, ...(title && { title }) }
  }
  if (reply.needfixfio && me && textOf(recordOf(reply.needfixfio).id) === me) return { do: 'fullname' }
  return undefined
}

/** What a club lacks, or else a question; neither while another person's name is asked for. */
function questionOf(reply: Reply): Effect[] {
  if (reply.needfixfio) return []
  if (reply.money || reply.minmoney) {
    const money = reply.money ? recordOf(reply.money) : { need: numberOf(reply.minmoney), club: reply.clubmoney }
    const club = textOf(money.club)
    return club ? [{ do: 'charge', club, money }] : []
  }
  if (!reply.confirm) return []
  const { title, action, toast } = recordOf(reply.confirm)
  return [{ do: 'confirm', ...texts({ title, action, toast }) }]
}

function closingOf(reply: Reply): Effect[] {
  const toast = textOf(reply.toast)
  return [
    ...(toast ? [{ do: 'toast', text: toast } as const] : []),
    ...(reply.petition ? [{ do: 'report', text: 'Badmove' } as const] : []),
  ]
}

/** The members that are non-empty texts. */
function texts<K extends string>(record: Record<K, unknown>): { [key in K]?: string } {
  const found = Object.entries(record).flatMap(([key, value]) => {
    const text = textOf(value)
    return text ? [[key, text]] : []
  })
  return Object.fromEntries(found)
}
