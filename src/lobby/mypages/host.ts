import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { bridge } from '../../base/phone-app'
import { isTestAudience } from '../../base/test-audience'
import { setBack } from '../../core/places/back'
import { setLocation } from '../../core/places/location'
import { session } from '../../gate/session'
import { construct } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import { swiper } from '../../runtime/shell/swiper'
import { cssInject } from '../../runtime/styles'
import { renderGames, renderTeams, type StillShown } from './lists'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/messages': typeof import('./messages')
    /** The shop as a page, with the products of these ids ("12,13"), or all. */
    'mods/shoppage': { render(element: HTMLElement, ids: string): unknown; leave(): void }
  }
}

interface MyPage {
  title: string
  icon?: string
  route: string
  isOffered(): boolean | Promise<boolean>
  /** `part` is what follows the page's name in the place: the shop's ids, the chat's id. */
  render(element: HTMLElement, stillShown: StillShown, part: string): unknown
  leave?(): void
}

let messages: typeof import('./messages') | undefined

const PAGES: Readonly<Record<string, MyPage>> = {
  'my-teams': { title: '{Myteams}', icon: 'team', route: 'my/teams', isOffered: () => true, render: renderTeams },
  'my-games': {
    title: '{Mygames}',
    icon: 'chart',
    route: 'my/games',
    isOffered: () => isTestAudience(60),
    render: renderGames,
  },
  shop: {
    title: '{Shop}',
    route: 'shop',
    isOffered: () => (env.VIZIDOVOVADI || env.LOCALTEST) && !bridge(),
    async render(element, stillShown, ids) {
      const shop = await loadModule('mods/shoppage')
      if (stillShown()) await shop?.render(element, ids)
    },
    leave: () => void loadModule('mods/shoppage').then(shop => shop?.leave()),
  },
  messages: {
    title: '{Chats}',
    icon: 'chat',
    route: 'messages',
    isOffered: () => !env.OZVENA,
    async render(element, stillShown, chatid) {
      messages = await loadModule('mods/messages')
      if (stillShown()) await messages?.render(element, chatid, stillShown)
    },
    leave: () => messages?.leave(),
  },
}

const container = construct('.mypage')
let current: { place: string; page: MyPage; part: string; element: HTMLElement; holder: HTMLElement } | undefined
let isInFront = true

/** Shows the page of a place ("my-teams", "shop-12,13", "messages-17") instead of the room's holder; false for none. */
export async function show(place: string, holder: HTMLElement, isWanted: () => boolean): Promise<boolean> {
  const [, name = '', part = ''] = /^(my-\w+|shop|messages)(?:-(.*))?$/.exec(place) ?? []
  const page = PAGES[name]
  if (!page || !(await page.isOffered())) return false
  await cssInject('mypages')
  if (!isWanted()) return true
  const isSame = current?.page === page
  if (!isSame) current?.page.leave?.()
  const element = current && isSame ? current.element : construct('.mypage_content')
  if (!isSame) container.replaceChildren(element)
  current = { place, page, part, element, holder }
  holder.hidden = true
  if (!container.isConnected) holder.after(container)
  Bus.on(['loggedin', 'loggedout'], presentAgain)
  Bus.on('checkmyteams', drawTeams)
  present(isInFront)
  return true
}

/** Gives the room its place back; false when it had it. */
export function hide(): boolean {
  if (!current) return false
  current.page.leave?.()
  current.holder.hidden = false
  current = env.pendingHeaderTitle = undefined
  container.remove()
  syncMessagesPanel()
  return true
}

/** The place of the page shown now; empty when it is the room. */
export const shown = (): string => current?.place ?? ''

/** The lobby has come to the front, or left it. */
export function present(on: boolean): void {
  isInFront = on
  syncMessagesPanel()
  if (!current || !on) return
  const { page, part } = current
  setBack('roomback')
  env.pendingHeaderTitle = { title: page.title, type: 'my', ...(page.icon && { picture: page.icon }) }
  Bus.fire('settitle', env.pendingHeaderTitle)
  setLocation(part ? `${page.route}/${part}` : page.route, page.title)
  draw()
}

/** The messages page has people and chats of its own, and needs the panel's room. */
function syncMessagesPanel(): void {
  swiper().shell.setPanelOff('messages', isInFront && current?.page === PAGES.messages)
}

function draw(): void {
  const mine = current
  const { uid } = session
  // What comes late may be a former user's.
  if (mine) void mine.page.render(mine.element, () => current === mine && session.uid === uid, mine.part)
}

/** The title too may be the former user's. */
const presentAgain = () => present(isInFront)

const drawTeams = () => current?.place === 'my-teams' && draw()
