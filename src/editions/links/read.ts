import { decoded } from '../../base/text'

/** What a viewer opens with. */
export interface ViewerParameters {
  /** "event" goes to the event viewer, all else to the deal viewer. */
  type?: string
  /** By which the service finds the event. */
  strid?: string
  /** The query of a hand-viewer link. */
  handviewer?: string
  protocols?: string[]
}

export const isWebAddress = (text: string): boolean => /^https?:\/\//i.test(text)

/** The address in a shared text: "Look: https://… !" */
export function extractUrl(given: string): string {
  const text = given.trim()
  return isWebAddress(text) ? text : (/https?:\/\/\S+/i.exec(text)?.[0] ?? text)
}

/** Apps hand a link on encoded once, twice or not at all. */
export function ultimateDecode(text: string): string {
  const once = decoded(text)
  return once === text ? text : ultimateDecode(once)
}

export function readHandviewerLink(link: string): ViewerParameters | undefined {
  const handviewer = /\/handviewer\.html\?(.*)/s.exec(link)?.[1]
  return handviewer === undefined ? undefined : { handviewer }
}

/** A board's page of the results site links each table's play to the hand viewer. */
export function readResultsPage(page: string, link: URL): ViewerParameters | undefined {
  if (!/board\/\d+$/.test(link.pathname)) return undefined
  const links = page.replaceAll('&amp;', '&').matchAll(/tools\/handviewer\.html\?([^"]+)/g)
  const protocols = [...new Set(Array.from(links, ([, query]) => query!))]
  return protocols[0] ? { handviewer: protocols[0], protocols } : undefined
}

/** Where a link in the app's own scheme leads; nowhere when it is the return of a sign-in, or a share. */
export function readDeepLink(address: string, origin: string): string | undefined {
  const place = /^[^:]+:\/\/\/?\??(.*)/s.exec(address)?.[1]
  if (place === undefined || address.startsWith('com.googleusercontent.apps.') || /^login\b/.test(place))
    return undefined
  if (/[?&](?:url|title)=/.test(address)) return undefined
  if (isWebAddress(address)) return address
  return isWebAddress(place) ? place : `${origin}/${place}`
}
