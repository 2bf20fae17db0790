import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { textOf } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import { kobrLang } from '../../lang/start'
import { setMyLocation } from '../../runtime/history'
import { askUntilAnswered } from '../commands/api'
import { core } from '../state'
import { toRoute } from './routes'

declare module '../../base/bus' {
  interface BusEvents {
    /** The client is elsewhere, or the place has another address. */
    placechanged: undefined
  }
}
declare global {
  interface Window {
    /** A page that embeds the client may keep its own address. */
    kbConfig?: { fixedLocation?: unknown }
  }
}

/** Where a place that cannot be found leads: the home of this host, or of the edition. */
const homeItem = (): string => env.domainData?.root || textOf(core.params.tableviewstart) || ''

/** Nobody waits longer in front of a closed door than for a request or two that were lost. */
const PATIENCE = 10_000

/** The item id that a text means, whether typed, linked or sent: "5" is "room_5", "spring" may be "event_77". */
export async function checkLocation(given: unknown): Promise<string> {
  const text = textOf(given) ?? ''
  const known = readLocation(text)
  if (known !== undefined) return known
  const end = Date.now() + PATIENCE
  const reply = await askUntilAnswered('/resolve', { location: text }, () => Date.now() < end)
  const item = textOf(reply?.item)
  if (item) return item
  log(`Not found alias ${text}: ${JSON.stringify(reply)}`)
  return homeItem()
}

/** The same as far as it can be told without the service. */
function readLocation(text: string): string | undefined {
  if (text.includes(':')) return text.split(':')[1]
  if (/^(?:(?:room|team|game|user|event)[._]|[TC])\d+(?!\w)/.test(text)) return text.replace('.', '_')
  if (text.startsWith('game_')) return text
  if (text.startsWith('t-')) return `team_${text.slice(2)}`
  if (!text || text.includes('.html')) return homeItem()
  if (/^\d+$/.test(text) && Number(text) > 0) return Number(text) < 100 ? `room_${text}` : `event_${text}`
  return core.aliases.get(text)
}

/** Where the user is going, until they are there. */
let goal: string | undefined

/** A reload on the way goes on to the place; without one the user stays where they are. */
export function headFor(place: string | undefined): void {
  goal = place
}

export const followReloads = () =>
  Bus.on('startsagain', () => {
    if (goal) setMyLocation(`/${toRoute(goal, goal)}`)
  })

/** Tells where the client is: in the address bar, and with a title in the window's title. */
export function setLocation(code: string, title?: string): void {
  log(`setLocation ${code}`)
  goal = undefined
  if (core.config.nolocation || window.kbConfig?.fixedLocation) return
  if (title) void showTitle(title)
  const place = tidy(core.backAlias.get(code) ?? code)
    .replace('t-.', '')
    .replace('team.', '')
  if (place === core.location) return
  log(`Changing location ${place}`)
  core.location = place
  Bus.fire('placechanged')
  const address = `/${tidy(core.pathPrefix + place).replace(/^\//, '')}`
  try {
    setMyLocation(address)
  } catch {
    log(`Failed to set location ${address}`)
  }
  document.body.dataset.location = address
}

/** Shows the title without the braces of its phrases, and again when the first phrases have come. */
async function showTitle(title: string): Promise<void> {
  const site = env.EXTERNALDOMAIN ? undefined : coreParams().siteName
  const ending = site && site !== title ? ` · ${site}` : ''
  const show = () => (document.title = localizePlain(title).replace(/[{}]/g, '') + ending)
  const shown = show()
  await kobrLang.waitLanguage()
  if (document.title === shown) show()
}

const tidy = (address: string): string => address.replace('??', '?').replace(/\/$/, '')
