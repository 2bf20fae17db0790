import { DOMAINS } from '../../base/domains'
import { env } from '../../base/env'

/** What a link may open; any other scheme could act inside the page. */
const SCHEMES = new Set(['http:', 'https:', 'market:', 'mailto:', 'tel:', 'blob:'])
const FILE = /\.\w{1,5}$/

/** The address of a link as the page sees it, when it is one that may be opened. */
export function safeAddress(address: string | null | undefined): URL | undefined {
  const url = address ? URL.parse(address, location.href) : null
  return url && SCHEMES.has(url.protocol) ? url : undefined
}

/** The address when it belongs to this site. A path that names a file counts only with `files`. */
export function isOwnUrl(address: string, files = false): URL | undefined {
  const url = URL.parse(address, location.href)
  if (!url || (!files && FILE.test(url.pathname))) return undefined
  if (url.origin === location.origin) return url
  const own = [...DOMAINS.base, ...DOMAINS.magic, env.DOMAIN].filter(Boolean)
  const isOwn = own.some(domain => url.hostname === domain || url.hostname.endsWith(`.${domain}`))
  return isOwn && /^https?:$/.test(url.protocol) ? url : undefined
}

/** Whether a click on the link stays in the client instead of being left to the browser. */
export function isFollowable(link: HTMLAnchorElement, event: MouseEvent): boolean {
  const { protocol, origin, target, rel } = link
  const leadsOn = /^(https?|market):$/.test(protocol) || origin === location.origin
  const opensElsewhere = target === '_blank' || link.hasAttribute('download') || rel.split(' ').includes('external')
  return leadsOn && !opensElsewhere && !event.ctrlKey && !event.metaKey && !event.shiftKey && event.button === 0
}
