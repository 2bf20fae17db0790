import { deployment, webAddress } from './deployment'
import { type Env, env } from './env'
import { log } from './log'
import { coreParams } from './params'
import { stored } from './storage'

declare module './storage' {
  interface StoredKeys {
    /** Another base for the API, for a developer's own service; read in debug mode. */
    apiurl: string
  }
}

const { main, mirror, zentola, kobrina, ozvena } = deployment.domains

/** The own domains, and what differs between them. */
export const DOMAINS = {
  base: [main, mirror, zentola, kobrina, ozvena, 'localhost'] as readonly string[],
  guess: (address: string): string | undefined =>
    address.includes('zentola') ? zentola : address.includes('ludrano') ? main : undefined,
  /** The pair of domains that show the same site. */
  mirrors: [main, mirror] as readonly string[],
  /** Russian-speaking browsers see Russian here, whatever their first language. */
  ruDefault: main,
  /** Where pictures of persons and clubs are stored. */
  magic: [kobrina, main] as readonly string[],
  homeAlias: (domain: string): boolean => domain === main || domain === mirror,
  /** Hosts on which the root path is the play page. */
  rootPlay: new RegExp(`^(www1?\\.)?${escapePattern(main)}$`),
  imgHost: deployment.imgHost,
}

/** The bridge edition also runs on test hosts that only bear its name. */
export const isOzvenaHost = (hostname: string): boolean => hostname.includes('ozvena') || hostname.endsWith(ozvena)

/** The page's address as far as the hosts depend on it. */
export interface PageAddress {
  href: string
  hostname: string
  pathname: string
  /** The main domain as the start page names it. */
  bodyDomain?: string | undefined
}

/**
 * Sets everything that follows from the site's domain; without an argument the page's host tells it.
 * Gives the host when it is none of our domains: its settings then come from the service.
 */
export function setDomain(page: PageAddress, domain?: string): { external?: string } {
  log(`Setdomain: ${domain}`)
  const found = domain ?? domainOf(page)
  if (!found) return {}
  if (!DOMAINS.base.includes(found)) {
    Object.assign(env, externalValues(page.hostname, coreParams().id))
    return { external: page.hostname }
  }
  if (env.DOMAIN === found) return {}
  Object.assign(env, ownValues(found, page, coreParams().id))
  log(`Domain=${found}, ZT=${env.ZENTOLA}`)
  return {}
}

function domainOf(page: PageAddress): string | undefined {
  // The bare domain is the site too, not a host under a shorter one.
  const own = DOMAINS.base.includes(page.hostname)
  const found = own ? page.hostname : page.hostname.replace(/^\w+\./, '')
  if (found && found !== 'localhost') return found
  const guess = DOMAINS.guess(page.href)
  if (!guess && !found) return undefined
  return page.bodyDomain || guess || 'localhost'
}

function editionFlags(domain: string, id: string) {
  const ZENTOLA = domain.includes(zentola) || id === 'zt'
  const OZVENA = domain.includes(ozvena) || id === 'ozu'
  return { ZENTOLA, OZVENA, projectID: ZENTOLA ? 'zt' : OZVENA ? 'ozu' : 'ludr' }
}

function imagePaths(IMGPATH: string) {
  const embedded = env.LOCAL ? '.' : IMGPATH
  return { IMGPATH, IMGEMBEDPATH: embedded, CSSEMBEDPATH: embedded, svgIconsPath: embedded }
}

function ownValues(domain: string, page: PageAddress, id: string): Partial<Env> {
  const { VIZIDOVOVADI } = env
  const www = webAddress(`www.${domain}`)
  const flags = editionFlags(domain, id)
  const L_LEGACY = DOMAINS.mirrors.includes(domain) && !VIZIDOVOVADI
  const statics = `${page.hostname.startsWith('www1.') ? 's1' : 's'}.${domain}`
  const other = DOMAINS.mirrors.includes(domain) ? DOMAINS.mirrors.find(each => each !== domain) : undefined
  return {
    ...flags,
    ...imagePaths(webAddress(DOMAINS.imgHost ?? statics)),
    DOMAIN: domain,
    PLAYURL: `${www}/`,
    WWWHOST: www,
    CLIENTHOST: webAddress(`client.${domain}`),
    KOBRINA: domain.includes(kobrina),
    L_LEGACY,
    APIURL: apiBase(domain, page, L_LEGACY || VIZIDOVOVADI),
    API2URL: webAddress(`api.${domain}`),
    ALTERDOMAINREGEXP: other ? new RegExp(escapePattern(other), 'g') : undefined,
    _rootPath: env.LOCALTEST && page.hostname === 'localhost' ? page.pathname : '',
  }
}

function apiBase(domain: string, page: PageAddress, apiHost: boolean): string {
  const replacement = env.DEBUG ? stored.get('apiurl') : undefined
  if (replacement) return replacement
  const isTest = env.LOCALTEST || page.hostname.startsWith('test.')
  if (isTest && domain !== ozvena && !isOzvenaHost(page.hostname)) return webAddress(`testapi.${domain}`)
  if (apiHost) return webAddress(`api.${domain}`)
  return `${webAddress(page.hostname === 'localhost' ? `www.${domain}` : page.hostname)}/_api`
}

function externalValues(host: string, id: string): Partial<Env> {
  return {
    ...editionFlags('', id),
    ...imagePaths(webAddress(`s.${coreParams().domain ?? zentola}`)),
    DOMAIN: host,
    PLAYURL: host,
    WWWHOST: host,
    CLIENTHOST: `${webAddress(host)}/_client`,
    APIURL: `${webAddress(host)}/_api`,
    EXTERNALDOMAIN: true,
    L_LEGACY: id === 'ludr',
  }
}

/** The text with the other mirror's domain replaced by this one, so that links in it stay here. */
export function alterMirrorDomain<T>(text: T): T {
  if (typeof text !== 'string' || !env.ALTERDOMAINREGEXP) return text
  return text.replace(env.ALTERDOMAINREGEXP, env.DOMAIN) as T & string
}

/** The storage domain of pictures of persons and clubs. */
export function setMagicDomain(domain: string): void {
  env.MAGICDOMAIN = domain
  env.MAGICSTORAGE = webAddress(`storage.${domain}`)
}

const FACE_SIZES = [512, 256, 96, 48]

/** The addresses of a face picture at a size, and at twice the size for fine screens. */
export function faceUrl(id: string, size: number): { url: string; url2: string } {
  const address = (wanted: number) =>
    `${webAddress(`cdn.${env.DOMAIN}`)}/faces/${FACE_SIZES.includes(wanted) ? wanted : 512}/${encodeURIComponent(id)}.webp`
  return { url: address(size), url2: address(size * 2) }
}

function escapePattern(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
}
