import { webAddress } from '../../base/deployment'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { bridge } from '../../base/phone-app'
import { readDeployed } from '../version-check'

const SHEET_LIMIT = 4000

/** The page as one file that shows itself anywhere and runs nothing. */
export async function pageCopy(): Promise<string> {
  // A parsed copy is dead: no script runs in it, no element of ours comes to life.
  const copy = new DOMParser().parseFromString(document.documentElement.outerHTML, 'text/html')
  for (const script of copy.querySelectorAll('script')) script.type = 'text/x-petition-dump'
  if (copy.body.dataset.theme === 'auto') {
    copy.body.dataset.theme = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'
  }
  const links = [...copy.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet][href]')]
  if (bridge()) await pointAtDeployed(links)
  const addresses = new Set(links.map(link => new URL(link.getAttribute('href') ?? '', document.baseURI).href))
  const style = copy.createElement('style')
  style.dataset.inlinedPetitionCss = '1'
  style.textContent = await inlineStylesheets(addresses)
  copy.head.append(style)
  return `<!doctype html>\n${copy.documentElement.outerHTML}`
}

/** In the phone app the sheets lie in the app; whoever reads the report finds the same ones on the static host. */
async function pointAtDeployed(links: readonly HTMLLinkElement[]): Promise<void> {
  const folder = await readDeployed()
  if (!folder) return
  for (const link of links) {
    const name = /(?:localhost\/|^\/?)css\/(.+)$/.exec(link.getAttribute('href') ?? '')?.[1]
    if (name) link.setAttribute('href', `${webAddress(`s.${env.DOMAIN}`)}/halvex/v/${folder}/css/${name}`)
  }
}

async function inlineStylesheets(addresses: ReadonlySet<string>): Promise<string> {
  const texts = await Promise.all(
    [...addresses].map(async address => {
      try {
        const answer = await fetch(address, { signal: AbortSignal.timeout(SHEET_LIMIT) })
        if (!answer.ok) throw new Error(`status ${answer.status}`)
        return `/* ${address} */\n${withFullAddresses(await answer.text(), address)}`
      } catch {
        log(`bugreport: css inline failed ${address}`)
        return ''
      }
    }),
  )
  // The text stands in an element that this would end.
  return texts.join('\n').replaceAll('</', '<\\/')
}

/** url(felt.png) of https://s.site/css/game.css is url("https://s.site/css/felt.png") anywhere. */
const withFullAddresses = (css: string, home: string) =>
  css.replace(/url\(\s*(["']?)(?!data:|#)([^"')]+)\1\s*\)/g, (whole, _quote, address: string) => {
    try {
      return `url("${new URL(address, home).href}")`
    } catch {
      return whole
    }
  })
