import { env } from '../../base/env'
import { type Markup, markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import { route } from '../../base/registry'
import { askForName, ensureSession } from '../../core/me/sign-in'
import { isGuest } from '../../gate/session'
import { callFeature } from '../../runtime/actions/features'
import { loadModule } from '../../runtime/modules/loader'
import type { Route } from './router'
import type { PageSpec } from './sheets'

const PLACES = [
  ['play', '{Tables}'],
  ['tournaments', '{Tournaments}'],
  ['teaching', '{Teaching}'],
  ['people', '{Players}'],
  ['clubs', '{Clubs}'],
] as const

/** One of the places that the line of links on top leads to. */
function place(id: (typeof PLACES)[number][0], content: Markup): PageSpec {
  const links = PLACES.map(
    ([path, title]) => markup`<a href="/${path}" aria-current="${path === id ? 'page' : 'false'}">${title}</a>`,
  )
  const header = { title: coreParams().siteName ?? '' }
  return { id: `place/${id}`, header, body: markup`<div class="routepage"><nav>${links}</nav>${content}</div>` }
}

const tablesOf = (room: number) =>
  markup`<ozu-list data-topic="games_${room}.list" data-prefix="${room}" data-tiles="tiles" data-item="ozu-tableitem"
    data-itemtopic="gbrief_*" data-itemtopic-byvalue data-empty="{Notables}"></ozu-list>`

const add = (pattern: string, page: Route) => route(pattern, page)

/** The pages of the bridge edition. Those that the page around the client has registered come first, and so win. */
export function addBridgePages(): void {
  const playButton = markup`<button type="button" class="primary" name="play">{Play}</button>`
  const play = place('play', markup`${playButton}${tablesOf(3)}`)
  document.addEventListener('click', ({ target }) => {
    if ((target as Element).matches?.('.routepage > [name=play]')) void openPlay()
  })
  add('', play)
  add('play', play)
  add('teaching', place('teaching', tablesOf(17)))
  add(
    'tournaments',
    place(
      'tournaments',
      markup`<ozu-list data-topic="tournaments.list" data-item="ozu-touritem" data-itemtopic="event_*"
        data-empty="{Notournaments}"></ozu-list>`,
    ),
  )
  const search = markup`<ozu-searchselect data-rpc="search_person" data-render="person" data-nolivehash
    data-filterplaceholder="{Searchplayer}"></ozu-searchselect>`
  add('people', place('people', search))
  const clubs = markup`<ozu-livecollection data-table="clubs" data-order="name.asc" data-render="club"></ozu-livecollection>`
  add('clubs', place('clubs', clubs))
  add('g/:id', async (params, sheets) => {
    await callFeature('mods/vgame', 'routeGame', params, sheets)
    // There is no such table.
    if (!sheets.current) sheets.open(play, 'play')
  })
  for (const pattern of ['t/:id', 'event_:id']) add(pattern, tournament)
  add('p/:id', ({ id }, sheets) => {
    sheets.open(
      sheets.current?.dataset.path && sheets.last ? sheets.last : play,
      sheets.current?.dataset.path || 'play',
    )
    void loadModule('mods/userinfo').then(card => card?.show(String(id)))
  })
  add('me', (_, sheets) => {
    if (!isGuest()) return sheets.open(myPage(), 'me')
    sheets.open(play, 'play')
    void askForName()
  })
}

/** The service tells its queues only to somebody, be it an anonymous account. */
async function openPlay(): Promise<void> {
  if (await ensureSession()) await callFeature('mods/play', 'playHall', 'bridge')
  else await askForName()
}

const tournament: Route = ({ id }, sheets) => {
  const number = Number(id) || 0
  const body = markup`<div class="routepage"><ozu-tourhead data-tourid="${number}"></ozu-tourhead></div>`
  sheets.open({ id: `t/${number}`, body, header: { title: '{Tournament}', back: '/tournaments' } }, `t/${number}`)
}

const myPage = (): PageSpec => ({
  id: `me/${env.UIN}`,
  header: { title: '{Myprofile}', back: '/play' },
  body: markup`<div class="routepage mypage">
    <ozu-person data-id="${env.UIN}" data-size="96" data-caption="full"></ozu-person>
    <button type="button" data-execute="signout">{Signout}</button>
  </div>`,
})
