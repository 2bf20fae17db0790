import { env } from '../../base/env'
import { openExternalLink } from '../client-pages'
import { safeAddress } from './links'

/** Opens the address that an element carries in `data-href`. */
export function openHref(element: HTMLElement, event: MouseEvent): void {
  const { href = '', windowname, stopdebug } = element.dataset
  if (stopdebug !== undefined) {
    console.log(event)
    // biome-ignore lint/suspicious/noDebugger: whoever wrote the attribute asks for it
    debugger
  }
  const url = safeAddress(href)
  if (!url) return
  if (windowname) window.open(url, windowname, 'resizable,width=500,height=500')
  else if (event.ctrlKey || event.metaKey) window.open(url, '_blank', 'noopener')
  else if (env.STATIC) location.assign(url)
  else openExternalLink(href)
}
