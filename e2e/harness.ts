import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
  type Route,
} from 'playwright-core'
import { preview } from 'vite'
import { findChromium } from '../scripts/chromium.mjs'

/** The built client with its local service, and a browser to look at it. */
export interface House {
  /** http://www.ludrano.localhost:<port> */
  address: string
  browser: Browser
  /** A visitor whom the site does not know, on the page that the path names. What fails in the page fails the test. */
  visit(path?: string, options?: BrowserContextOptions): Promise<Page>
  /** The same before it has gone anywhere, for a test that has to prepare the page first. */
  blankPage(options?: BrowserContextOptions): Promise<Page>
  /** Another tab of the same visitor. */
  openTab(context: BrowserContext, path: string): Promise<Page>
  /** Works the switches of the local service, and tells what clients did wrong. */
  service(wishes?: Record<string, unknown>): Promise<{ connected: number; faults: string[] }>
  /** What went wrong in the pages. */
  errors: string[]
  /** Addresses at which our hosts had nothing. */
  missing: string[]
  close(): Promise<void>
}

/** As long as a poll waits. */
const PATIENCE = 60_000

/** People read what has just changed before they press it, and other presses do not count: the browser waits too. */
function readFirst(): void {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`[data-unread] [data-decides] :is(button, label, a):not([data-pressed]) { pointer-events: none }
    [data-unread-page] * { pointer-events: none !important }`)
  document.adoptedStyleSheets.push(sheet)
  // What has been pressed already gets its click, whatever is told before that.
  const release = () => {
    for (const control of document.querySelectorAll('[data-pressed]')) control.removeAttribute('data-pressed')
  }
  // Not at the window: there the browser's driver checks first that it has met what it meant.
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      release()
      for (let each = target as Element | null; each; each = each.parentElement)
        if (each.matches('button, label, a')) each.setAttribute('data-pressed', '')
    },
    true,
  )
  addEventListener('click', release, true)
}

export async function openHouse(browserFlags: string[] = []): Promise<House> {
  process.env.VITE_CONFIG_NATIVE_IGNORE_WARNING = 'true'
  const server = await preview({ logLevel: 'silent', preview: { port: 0, host: '127.0.0.1' } })
  const { port } = server.httpServer.address() as AddressInfo
  const address = `http://www.ludrano.localhost:${port}`
  // The phone app's page stands on "localhost", and all hosts of a page without a port have none.
  const ports = `--host-resolver-rules=MAP localhost:80 127.0.0.1:${port},MAP *.localhost:80 127.0.0.1:${port}`
  const browser = await chromium.launch({ executablePath: findChromium() ?? '', args: [ports, ...browserFlags] })
  const errors: string[] = []
  const missing: string[] = []
  // Heard here, since the browser tells a page nothing of a picture that another host did not find.
  server.httpServer.on('request', ({ headers, url }: IncomingMessage, response: ServerResponse) => {
    response.on('finish', () => response.statusCode === 404 && missing.push(`${headers.host}${url}`))
  })

  const newContext = (options?: BrowserContextOptions) =>
    browser.newContext({ locale: 'en-US', viewport: { width: 1440, height: 900 }, ...options })
  const newPage = async (context: BrowserContext) => {
    const page = await context.newPage()
    page.setDefaultTimeout(PATIENCE)
    await page.addInitScript(readFirst)
    return page.on('pageerror', error => errors.push(error.stack ?? error.message))
  }
  const openTab = async (context: BrowserContext, path: string) => {
    const page = await newPage(context)
    await page.goto(address + path)
    return page
  }
  return {
    address,
    browser,
    errors,
    missing,
    openTab,
    visit: async (path = '/', options) => openTab(await newContext(options), path),
    blankPage: async options => newPage(await newContext(options)),
    async service(wishes) {
      const answer = await fetch(`http://127.0.0.1:${port}/_service`, {
        ...(wishes && { method: 'POST', body: JSON.stringify(wishes) }),
      })
      return (await answer.json()) as { connected: number; faults: string[] }
    },
    async close() {
      await browser.close()
      await server.close()
    },
  }
}

/** Takes the first request for such an address; the others pass. An interception that ended would lose those on their way. */
export async function takeFirst(page: Page, address: string, take: (route: Route) => unknown): Promise<void> {
  let isTaken = false
  await page.route(address, route => {
    if (isTaken) return route.continue()
    isTaken = true
    return take(route)
  })
}
