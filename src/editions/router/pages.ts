import { Bus } from '../../base/bus'
import { type Markup, markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import { route } from '../../base/registry'
import { askForName } from '../../core/me/sign-in'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { textOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import '../../lobby/hall/hall-buttons'
import { stageOf } from '../../core/entering'
import { toast } from '../../runtime/kit/toast'
import { loadHere } from '../../runtime/modules/loader'
import type { Page } from '../../runtime/shell/page'
import type { Tourhead } from '../../tournaments/head/head'
import type { PageSpec, Sheets } from './sheets'
import type { RouteParams } from './table'

const PLACES = [
  ['play', '{Tables}'],
  ['tournaments', '{Tournaments}'],
  ['teaching', '{Teaching}'],
  ['people', '{Players}'],
  ['clubs', '{Clubs}'],
] as const

/** One of the places that the line of links on top leads to. */
function place(id: (typeof PLACES)[number][0], content: Markup, room?: number): PageSpec {
  const links = PLACES.map(
    ([path, title]) => markup`<a href="/${path}" aria-current="${path === id ? 'page' : 'false'}">${title}</a>`,
  )
  const header = { title: coreParams().siteName ?? '' }
  return {
    id: `place/${id}`,
    header,
    ...(room && { room }),
    body: markup`<div class="routepage"><nav>${links}</nav>${content}</div>`,
  }
}

const topicOf = (room: number | string) => `games_${room}.list`

const tablesOf = (room?: number) =>
  markup`<ozu-list data-topic="${room && topicOf(room)}" data-tiles="tiles" data-item="ozu-tableitem"
    data-itemtopic="gbrief_*" data-itemtopic-byvalue data-numbervisible="${room ? 0 : 1}" data-empty="{Notables}"></ozu-list>`

/** A page of ours, or what opens one. */
type OwnRoute = PageSpec | ((params: RouteParams, sheets: Sheets) => unknown)

/** The pages of the bridge edition. Those that the page around the client has registered come first, and so win. */
export function addBridgePages(sheets: Sheets): void {
  const add = (pattern: string, page: OwnRoute) =>
    route(pattern, typeof page === 'function' ? (params: RouteParams) => page(params, sheets) : page)
  const play = place(
    'play',
    markup`<ozu-hallbuttons data-room="room_3" data-modes="robots friends"></ozu-hallbuttons>${tablesOf(3)}`,
    3,
  )
  const study = markup`<ozu-hallbuttons data-room="room_17" data-newgame="1" data-newgame-kind="teaching"
    data-continue="none"></ozu-hallbuttons>`
  /** For a path that has no page of its own: the one in front remains, under its own path. */
  const stay = () => {
    if (sheets.current) sheets.showPath(sheets.current.dataset.path ?? '')
    else sheets.open(play, 'play')
  }
  add('', play)
  add('play', play)
  add('teaching', place('teaching', markup`${study}${tablesOf(17)}`, 17))
  add(
    'tournaments',
    place(
      'tournaments',
      markup`<ozu-list data-topic="tournaments.list" data-item="ozu-touritem" data-itemtopic="event_*"
        data-empty="{Notournaments}"></ozu-list>`,
    ),
  )
  const search = markup`<ozu-searchselect data-rpc="search_person" data-render="person" data-nolivehash data-nocache
    data-filterplaceholder="{Searchplayer}"></ozu-searchselect>`
  add('people', place('people', search))
  const clubs = markup`<ozu-livecollection data-table="clubs" data-order="name.asc" data-render="club"></ozu-livecollection>`
  add('clubs', place('clubs', clubs))
  add('c/:id', club)
  add('g/:id', async ({ id, hashObject }) => {
    const tables = await loadHere('mods/vgame')
    await tables?.routeGame({ id: String(id), hashObject: hashObject ?? {} }, sheets)
    // There is no such table.
    if (!sheets.current?.classGame) stay()
  })
  add('t/:id', tournament)
  add('p/:id', ({ id }) => {
    stay()
    void showCard(String(id))
  })
  add('me', () => {
    if (!isGuest()) return openMyPage(sheets)
    stay()
    void askForName()
  })
}

async function showCard(id: string): Promise<void> {
  const card = await loadHere('mods/userinfo')
  await card?.show(id)
  if (card && !User.get(id)?.name) toast(User.isUnknown(id) ? '{Notfound}' : '{Couldnotload}')
}

const club: OwnRoute = ({ id }, sheets) => {
  // It goes into a filter, where a comma or a dot would begin another condition.
  const key = String(id).replace(/[^\w-]/g, '')
  const body = markup`<div class="routepage clubpage"><ozu-livecollection data-table="clubs" data-render="club"
    data-filter="or(id.eq.${key},slug.eq.${key})"></ozu-livecollection><p class="soft">{Notfound}</p></div>`
  sheets.open({ id: `c/${key}`, body, header: { title: '{Club}', back: '/clubs' } }, `c/${key}`)
}

/** Some tournaments are addressed by a name: "t/spring". */
const tournament: OwnRoute = async ({ id }, sheets) => {
  const place = `t/${id}`
  // The code of an invitation stays: whoever signs in with a provider leaves the page and comes back to this address.
  const path = sheets.lastPath?.startsWith(`${place}?inv=`) ? sheets.lastPath : place
  const body = markup`<div class="routepage tourpage"><ozu-tourhead></ozu-tourhead><p class="soft">{Tournamentnotfound}</p>
    <ozu-participants></ozu-participants>${tablesOf()}</div>`
  const headOf = (page: Page | undefined) => page?.querySelector<Tourhead>('ozu-tourhead')
  const header = { title: '{Tournament}', back: '/tournaments' }
  sheets.open({ id: place, body, header, shown: page => headOf(page)?.retitle?.() }, path)
  const page = sheets.stack.find(place)
  const head = headOf(page)
  if (!page || !head || head.dataset.tourid) return
  const tables = page.querySelector('ozu-list')!
  page.addEventListener('tourpreview', ({ detail: { show, refresh } }) => {
    const state = head.tour?.state
    if (refresh || !state) return
    // Before the start and after the end nobody looks for tables.
    const hasTables = !show || stageOf(state.phase) === 'running'
    tables.dataset.topic = hasTables ? topicOf(textOf(state.full.given.room) ?? state.id) : ''
  })
  const name = String(id)
  const [, number = ''] = /^event_(\d+)$/.exec(/^\d+$/.test(name) ? `event_${name}` : await itemOf(name)) ?? []
  head.dataset.tourid = page.querySelector<HTMLElement>('ozu-participants')!.dataset.tourid = number
  head.toggleAttribute('data-missing', !number)
}

/** What a name stands for, once the service has told its names. */
async function itemOf(name: string): Promise<string> {
  if (!core.aliases.has(name) && !wsGate.get('aliases.all')) await Bus.next('aliasesreceived')
  return core.aliases.get(name) ?? ''
}

function openMyPage(sheets: Sheets): void {
  const spec = myPage()
  sheets.open(spec, 'me')
  const leave = sheets.stack.find(spec.id ?? '')?.querySelector<HTMLElement>('[data-execute=signout]')
  // Signing out loads the page anew, and this address would at once ask the guest to sign in again.
  if (leave) leave.onclick = () => sheets.showPath('play')
}

const myPage = (): PageSpec => ({
  id: `me/${session.uid}`,
  header: { title: '{Myprofile}', back: '/play' },
  body: markup`<div class="routepage mypage">
    <ozu-person data-id="${session.uid}" data-size="96" data-caption="full"></ozu-person>
    <button type="button" data-action="showsettings">{Settings}</button>
    <button type="button" data-execute="signout">{Signout}</button>
  </div>`,
})
