import { webAddress } from './deployment'
import { env } from './env'

declare const forOthers: unique symbol

/** An address that others can open. `siteLink` alone makes one. */
export type SiteLink = string & { readonly [forOthers]: true }

const FULL = /^[a-z]+:\/\//i

/**
 * What leaves the page to lead others here: siteLink('t/77'), or siteLink() for the place in front. The page's own
 * address may be the inside of a phone. A full address of another host stays as it is.
 */
export function siteLink(place = location.href): SiteLink {
  const url = new URL(FULL.test(place) ? place : `/${place.replace(/^\/+/, '')}`, location.href)
  const site = webAddress(env.EXTERNALDOMAIN ? env.DOMAIN : `www.${env.DOMAIN}`)
  return (url.host === location.host ? site + url.pathname + url.search + url.hash : url.href) as SiteLink
}
