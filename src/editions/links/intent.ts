import { deployment } from '../../base/deployment'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { hasHostedSignIn } from '../../base/params'
import { bridge } from '../../base/phone-app'
import type { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { API } from '../../core/commands/api'
import { listOf, recordOf, textOf } from '../../gate/read'
import { isOwnUrl } from '../../runtime/actions/links'
import { openExternalLink } from '../../runtime/client-pages'
import { goLocation } from '../../runtime/history'
import { toast } from '../../runtime/kit/toast'
import { loadModule } from '../../runtime/modules/loader'
import { _bigSpinner, dropWaitingSpinners } from '../../runtime/waiting'
import {
  extractUrl,
  isWebAddress,
  readHandviewerLink,
  readResultsPage,
  ultimateDecode,
  type ViewerParameters,
} from './read'

declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** Gets a page of any site, which a browser would not let us read. */
    getText?(address: string): Promise<string>
  }
}
declare global {
  interface Window {
    /** The bridge edition's page reads the boards of the vugraph site. */
    readVugraph?(page: string, link: string): Promise<ViewerParameters | undefined> | ViewerParameters | undefined
  }
}

const PATIENCE = 20_000

const hideSpinner = () => dropWaitingSpinners('intent')

/** Opens what the phone's share sheet has handed over. */
export async function intentReceived(given: unknown): Promise<void> {
  const share = recordOf(given)
  log(`intent: a share of type ${share.type}`)
  const [item] = listOf(share.items)
  await intent(item ?? ultimateDecode(textOf(share.url) || textOf(share.text) || ''))
}

/**
 * Opens a link that was pasted, shared or sent: a text, or a record with `url` or `data`. Gives the table that it shows.
 * `from` is the `place()` of the press that asks for it: whoever has left that is not taken back.
 */
export async function intent(value: unknown, from?: Scope): Promise<unknown> {
  const { url, data } = recordOf(value)
  const link = extractUrl(textOf(value) ?? (textOf(url) || textOf(data) || ''))
  try {
    return link && (await open(link, from))
  } finally {
    hideSpinner()
  }
}

async function open(link: string, from: Scope | undefined): Promise<unknown> {
  // Words without an address are no path of ours.
  const isAddress = isWebAddress(link) || link.startsWith('/')
  const page = isAddress && isOwnUrl(link)
  if (page) {
    const inner = page.search.slice(1)
    if (isWebAddress(inner) && !isOwnUrl(inner, true)) return open(inner + page.hash, from)
    log(`intent: own page ${page.pathname}`)
    const navigate = slot('navigate') ?? goLocation
    navigate(page.href)
  } else if (isAddress && isOwnUrl(link, true)) openExternalLink(link)
  else return openOutside(link, from)
  return undefined
}

async function openOutside(link: string, from: Scope | undefined): Promise<unknown> {
  _bigSpinner()
  const found = await resolveIntent(link).catch(failure => void log(`intent: not read: ${messageOf(failure)}`))
  hideSpinner()
  if (!found) return refuse(link)
  const solo = await loadModule('mods/solo')
  if (from?.ended) return undefined
  if (found.type === 'event') await (await loadModule('mods/event'))?.goEvent({ ...found }, link, link.split('#')[1])
  else solo?.soloForce({ ...found, mode: 'view', location: `?${link}`, godmode: true, source: { url: link } })
  return solo?.soloFind()?.whenReady
}

function refuse(link: string): void {
  log('intent: nothing to open')
  toast('{Couldnotopenlink}')
  // What stands behind the path may be private.
  const url = isWebAddress(link) && URL.parse(link)
  if (url) slot('bugReport')?.(`intent: could not open ${url.origin}${url.pathname}`)
}

async function resolveIntent(link: string): Promise<ViewerParameters | undefined> {
  const [, strid] = /^([\w.:-]+)(?:#.*)?$/s.exec(link) ?? []
  if (strid) return readEvent(strid)
  const hand = readHandviewerLink(link)
  if (hand || !(bridge() || env.LOCALTEST) || !isWebAddress(link)) return hand
  // A page that no reader knows is not even asked for.
  if (!readerOf(new URL(link))) return undefined
  const getText = bridge()?.getText ?? fetchText
  return parse(await getText(link), link)
}

/** An event that the service itself keeps. Its address shall bring it back, so it goes on by the id that found it. */
async function readEvent(strid: string): Promise<ViewerParameters | undefined> {
  const reply = hasHostedSignIn()
    ? await slot('hostedCall')?.('event_get', { strid })
    : await API('/event_get', { strid }, 'internal')
  const record = recordOf(recordOf(reply).data)
  return listOf(record.boards).some(Boolean) ? { ...record, strid, type: 'event' } : undefined
}

const fetchText = async (link: string) =>
  (await fetch(link, { credentials: 'omit', signal: AbortSignal.timeout(PATIENCE) })).text()

/** Reads a page of an outside site with results. */
export async function parse(page: string, link: string): Promise<ViewerParameters | undefined> {
  return readerOf(new URL(link))?.(page)
}

function readerOf(url: URL) {
  const isOn = (site: string | undefined) => site !== undefined && `.${url.hostname}`.endsWith(`.${site}`)
  if (isOn(deployment.resultsHost)) return (page: string) => readResultsPage(page, url)
  const isBoard = env.OZVENA && isOn(deployment.vugraphHost) && /boarddetails|teams_board/i.test(url.pathname)
  return isBoard ? (page: string) => window.readVugraph?.(page, url.href) : undefined
}
