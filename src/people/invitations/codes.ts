import type { Storage } from '../../base/storage'
import { DAY_MS } from '../../base/time'
import { flagOf, listOf, numberOf, recordOf, textOf } from '../../gate/read'

export interface CodeKeys {
  invitations_known: string
  /** The codes whose invitation is still to be answered. */
  invitations_ask: string
  /** When each code came with a link, ms. */
  invitations_received: string
}

/** What a code stands for. */
export interface LinkInvitation {
  code: string
  /** "team_12", "tour_57" */
  origin: string
  sender: string
}

const CODE_LIFE = DAY_MS
const SHORTEST_QUERY = 11

/** The invitation code of an address: "?inv=A1", "?<long code>", "/t/57-inv-A1" or "?+A1". */
export function codeOf({ search, pathname }: Pick<URL, 'search' | 'pathname'>): string | undefined {
  if (search.startsWith('?+')) return search.slice(2) || undefined
  const isBare = search.length >= SHORTEST_QUERY && search[1] !== 'd' && !search.includes('=')
  return new URLSearchParams(search).get('inv') || (isBare ? search.slice(1) : pathname.split('-inv-')[1]) || undefined
}

/** An address with a code in its query: behind a "#" nobody would read it, and a bare one is not always known as such. */
export function withCode<Link extends string>(link: Link, code: string): Link {
  const url = new URL(link)
  url.searchParams.set('inv', code)
  return url.href as Link
}

/** The codes that this device has got with links. */
export class LinkCodes {
  readonly invitations = new Map<string, LinkInvitation>()
  private readonly ask: Set<string>
  private readonly received: Record<string, unknown>

  constructor(
    readonly known: Set<string>,
    private readonly store: Pick<Storage<CodeKeys>, 'json' | 'setJson'>,
    private readonly arrived: string | undefined,
    now: number,
  ) {
    this.ask = new Set(listOf(store.json('invitations_ask')).map(String))
    this.received = { ...recordOf(store.json('invitations_received')), ...(arrived && { [arrived]: now }) }
    if (arrived) for (const codes of [known, this.ask]) codes.add(arrived)
    for (const code of known) if (now - (numberOf(this.received[code]) ?? -CODE_LIFE) > CODE_LIFE) known.delete(code)
  }

  /** Takes what the service says the codes stand for; those it does not name are forgotten. */
  take(checked: unknown, me: string | undefined): void {
    this.known.clear()
    for (const entry of listOf(checked).map(recordOf)) {
      const [code, origin, sender = ''] = [entry.code, entry.origin, entry.sender].map(textOf)
      if (!code || !origin || sender === me || flagOf(entry.accepted)) continue
      this.invitations.set(origin, { code, origin, sender })
      this.known.add(code)
    }
    if (!this.arrived || !this.known.has(this.arrived)) return
    this.store.setJson('invitations_known', [...this.known])
    this.store.setJson(
      'invitations_ask',
      [...this.ask].filter(code => this.known.has(code)),
    )
    this.store.setJson(
      'invitations_received',
      Object.fromEntries([...this.known].map(code => [code, this.received[code]])),
    )
  }

  /** The invitation to show now, the address's own first. Each is given once. */
  next(): LinkInvitation | undefined {
    const open = [...this.invitations.values()].filter(({ code }) => this.ask.has(code))
    const invitation = open.find(({ code }) => code === this.arrived) ?? open[0]
    if (invitation) this.ask.delete(invitation.code)
    return invitation
  }

  /** It is not asked again after a reload either. */
  answered({ code }: LinkInvitation): void {
    this.store.setJson(
      'invitations_ask',
      listOf(this.store.json('invitations_ask')).filter(each => each !== code),
    )
  }

  /** Whoever looks around first is asked once more, on their next visit: by then they may have come in another way. */
  closed(invitation: LinkInvitation): void {
    if (invitation.code !== this.arrived) this.answered(invitation)
  }
}
