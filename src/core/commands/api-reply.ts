import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { crellsNeeded, needTitle } from '../me/read'
import type { Effect } from './effects'

/** What an HTTP reply asks of the page. */
export interface ReplyPlan {
  effects: Effect[]
  /** The user was sent elsewhere instead of getting a result: the caller gets nothing. */
  diverted: boolean
}

export interface CallKind {
  /** The client called by itself: its errors are not shown. */
  internal: boolean
  /** Title of a club's deposit window when the reply gives no reason to pay. */
  title?: string | undefined
  /** Codes ("#nodeal") are shown too. */
  showCodes?: boolean
}

/** Reads the site-wide fields of a reply: notices, windows, and what the user lacks. */
export function planApiReply(reply: Readonly<Record<string, unknown>>, kind: CallKind): ReplyPlan {
  const effects: Effect[] = [...notice(reply, kind), ...infoWindow(reply.bigwindow)]
  const lack = lackOf(reply, kind)
  if (lack) effects.push(lack)
  return { effects, diverted: lack !== undefined }
}

function notice({ error, toast }: Readonly<Record<string, unknown>>, { internal, showCodes }: CallKind): Effect[] {
  if (error === 'notauthorized') return []
  const text = textOf(toast)
  if (text) return [{ do: 'toast', text }]
  const message = textOf(error)
  if (!message || internal) return []
  if (!message.startsWith('#')) return [{ do: 'toast', text: message }]
  return showCodes ? [{ do: 'toast', text: `[${message}]` }] : []
}

function infoWindow(value: unknown): Effect[] {
  if (!value) return []
  if (typeof value === 'string') return [{ do: 'window', title: '{Information}', html: value }]
  const { title, picture, html } = recordOf(value)
  const shown = textOf(picture)
  return [
    {
      do: 'window',
      title: textOf(title) || '{Information}',
      html: textOf(html) ?? '',
      ...(shown && { picture: shown }),
    },
  ]
}

function lackOf(reply: Readonly<Record<string, unknown>>, { title }: CallKind): Effect | undefined {
  const payreason = textOf(reply.payreason)
  const reason = payreason ? { reason: payreason } : {}
  const need = crellsNeeded(reply)
  if (need) {
    if (need.club) {
      const heading = payreason || title
      const { club, missing, available } = need
      const options = {
        value: missing,
        ...(available !== undefined && { crell_available: available }),
        ...(heading && { title: heading }),
      }
      return { do: 'deposit', club, options }
    }
    const needcrells = numberOf(reply.needcrells)
    const request = {
      ids: 'crells',
      title: needTitle(need.need, payreason),
      min2buy: need.missing,
      ...(payreason && { payreason }),
      ...(needcrells !== undefined && { needcrells }),
    }
    return { do: 'shop', request }
  }
  const loots = textOf(reply.needloots)
  if (loots) return { do: 'shop', request: { ids: loots, ...reason } }
  const bad = textOf(reply.badloots)
  if (bad) return { do: 'shop', request: { ids: `bad-${bad}`, ...reason } }
  return undefined
}

/** One change that a reply makes to the page. */
export type PageAction =
  /** Go to an address; without one, load the page anew. */
  | { do: 'relocate'; address: string }
  | { do: 'change'; selector: string; action?: string; html?: string; content?: string; data: [string, string][] }

export function readPageActions(value: unknown): PageAction[] {
  return listOf(value).flatMap((entry): PageAction[] => {
    const { location, selector, action, sethtml, content, setdata } = recordOf(entry)
    if (location !== undefined) return [{ do: 'relocate', address: textOf(location) ?? '' }]
    const where = textOf(selector)
    if (!where) return []
    const data = Object.entries(recordOf(setdata)).map(([name, each]): [string, string] => [name, textOf(each) ?? ''])
    const parts = { action: textOf(action), html: textOf(sethtml), content: textOf(content) }
    const given = Object.fromEntries(Object.entries(parts).filter(([, text]) => text)) as Partial<
      Record<string, string>
    >
    return [{ do: 'change', selector: where, data, ...given }]
  })
}
