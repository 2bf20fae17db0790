/*
 * Checks that editing stored settings neither loses nor invents any, for tournaments in both
 * editors and for a club. A test opens the page with known settings, presses OK through pressOk()
 * and compares what is sent with what was stored. catchRequests() takes the place of the service:
 * it answers each fetch and collects the bodies sent to one address in an array that the tests
 * poll. It has to run before a page opens; afterEach() takes the mock away again and closes what
 * is still open.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { env } from '../base/env'
import { core } from '../core/state'
import { User } from '../core/users/user'
import { formsModules } from '../forms/modules'
import { startActions } from '../runtime/actions/start'
import { closeBigWindows } from '../runtime/kit/windows'
import { defineModules } from '../runtime/modules/loader'
import { teamSettings } from './clubs/admin/settings'
import type { EditStartReply } from './editor/draft'
import { gameParams } from './editor/fields'
import { open as openForm } from './editor/form-editor'
import { tourParams } from './editor/params'
import { open as openSchema } from './editor/schema-editor'
import { tournamentsModules } from './modules'

startActions()
defineModules({ ...formsModules, ...tournamentsModules })

type Body = Record<string, unknown>

/** What the page sends to these addresses; all others get `replies`, else a plain yes. */
function catchRequests(address: string, replies: Readonly<Record<string, object>> = {}): Body[] {
  // The mock goes on filling this array after it was returned, so a test can wait for entries, and
  // has to empty it by `length = 0` rather than take a new one.
  const sent: Body[] = []
  Object.assign(env, { APIURL: '/api', AUTH: '17:x' })
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (to, request) => {
    if (to === `/api/${address}`) sent.push(JSON.parse(String(request?.body)))
    // A listed reply is given whole, with no `ok` added. It becomes JSON anew at each call, so a
    // later change to the object shows in the next answer.
    return Response.json(replies[String(to)] ?? { ok: true })
  })
  return sent
}

const pressOk = async () => {
  const button = await vi.waitUntil(() =>
    document.querySelector<HTMLButtonElement>('dialog[open] :is(button[default], [data-action=submit]):enabled'),
  )
  button.click()
}

afterEach(() => {
  // A dialog left open would be found by the `dialog[open]` selectors of the next test.
  closeBigWindows(true)
  vi.restoreAllMocks()
  Object.assign(env, { ZENTOLA: false })
})

/** Settings of a game as no list offers them, with some that no editor knows. */
function strangeSettings(game: string): Record<string, Body> {
  // The start lies 30 seconds past a full minute, so an editor that rounded it to minutes would be
  // noticed.
  const settings: Record<string, Body> = {
    common: { title: 'Cup', startunixtime: 1_999_999_830, buyin: '25+2.5', later: { of: ['another', 1] } },
    conventions: { unheard: 0 },
    options: { latereg: 9, kibi: 'few' },
    access: { gender: 'x', allowedteams: '12 14' },
    teams: { nplayers: 40, minonline: 'most' },
    regular: { on: false, time: '19:30' },
    awards: { first: 'cup' },
  }
  const { main, conventions } = gameParams(game, { fsbr: true })!
  for (const { type, group, key, default: start } of [...main, ...conventions]) {
    // A checkbox gets the opposite of its default, so true becomes false and a missing default
    // becomes true; a page that fell back to defaults would fail. The type is asked before the
    // key: a number field named `time` would get 7777.
    const strange = type === 'checkbox' ? !start : type === 'number' ? 7777 : key === 'time' ? '0+2 sand' : 'strange'
    settings[group]![key] = strange
  }
  if (game === 'bridge') settings.source = { distribution: { 's.distribution': 'bal' } }
  return settings
}

const games = Object.keys(tourParams).map(key => key.replace('_', '-'))
const editors: [string, (reply: EditStartReply) => void][] = [
  ['form', openForm],
  ['declarative', openSchema],
]

test.each(editors)('the %s editor gives back all settings of any game that nobody touched', async (_, open) => {
  Object.assign(env, { ZENTOLA: true })
  const sent = catchRequests('createtournament')
  for (const game of games) {
    const settings = strangeSettings(game)
    open({
      game,
      tourid: 90,
      type: 'teams',
      team_id: 12,
      fsbr: true,
      model: { id: 'max100' },
      founder: '5',
      ...settings,
    })
    await pressOk()
    const request = await vi.waitUntil(() => sent.find(({ checkonly }) => !checkonly))
    expect(request, game).toMatchObject(settings)
    closeBigWindows(true)
    // Without this the next game would find this game's request and compare it with its own
    // settings.
    sent.length = 0
  }
})

test.each(editors)(
  'the %s editor gives a tournament no setting that it has not got and nobody chose',
  async (_, open) => {
    const sent = catchRequests('createtournament')
    const common = { title: 'Cup', startunixtime: 1_999_999_800 }
    for (const game of games) {
      open({ game, tourid: 90, common })
      await pressOk()
      const { common: changed, ...others } = await vi.waitUntil(() => sent.find(({ checkonly }) => !checkonly))
      expect(changed, game).toEqual(common)
      // Single values beside the groups are passed over, and a group may be sent empty: { access:
      // {}, tourid: 90 } leaves [] to compare.
      const groups = Object.entries(others).filter(([, value]) => typeof value === 'object')
      expect(
        groups.filter(([, group]) => Object.keys(group as object).length > 0),
        game,
      ).toEqual([])
      closeBigWindows(true)
      sent.length = 0
    }
  },
)

test.each(editors)('what was entered in the %s editor is begun in the other one too', async (_, open) => {
  catchRequests('createtournament')
  open({ game: 'chess', tourid: 90, common: { title: 'Cup' } })
  const field = () => document.querySelector<HTMLInputElement>('dialog[open] [name$=title]')
  const first = await vi.waitUntil(field)
  first.value = 'Spring Cup'
  document.querySelector<HTMLElement>('dialog[open] [data-action=switch]')!.click()
  // The first dialog's field matches the selector too, so only a different element shows that the
  // other editor has come.
  await vi.waitUntil(() => field() && field() !== first)
  closeBigWindows()
  expect(field()?.value).toBe('Spring Cup')
})

test('the settings of a club come back as they were, but for what its manager may not change', async () => {
  Object.assign(env, { ZENTOLA: true })
  core.myTeamsMap.set('12', 'cCD')
  const club = User.set('team_12', { name: 'Owls', nopicture: true })!
  const result = {
    games: 'pref bg go',
    rake: { bg: { game: 6, match: 8 }, chipoker: 8, newgame: 1 },
    stakes: { bg: '3 .. 4' },
    accounts: { maxlimit: '1.234' },
  }
  const sent = catchRequests('teamadmin_edit', {
    '/api/teamadmin_startedit': { ok: true, result, noteditable: ['newgame'] },
  })
  void teamSettings(club)
  await pressOk()
  const { params } = await vi.waitUntil(() => sent[0])
  expect(params).toMatchObject({
    games: 'pref bg go',
    'rake.bg.game': '6',
    'rake.bg.match': '8',
    'rake.chipoker': '8',
    'stakes.bg': '3 .. 4',
    'accounts.maxlimit': '1.234',
  })
  // As an array this is one key with a dot in it, like the flat names above, not a path into a
  // `rake` object. The result has a value for `newgame`, but noteditable lists it.
  expect(params).not.toHaveProperty(['rake.newgame'])
})

test.each(editors)('the %s editor leaves alone what another director has changed meanwhile', async (_, open) => {
  const before = { title: 'Cup', startunixtime: 1_999_999_800, rounds: '5' }
  const access = { allowedplayers: '5 6', allowedteams: '12' }
  // The editor opens with `before`, while the service now tells 7 rounds instead of 5, a start
  // 3600 seconds later and no allowedplayers.
  const sent = catchRequests('createtournament', {
    '/api/startedittour': {
      common: { ...before, rounds: '7', startunixtime: 2_000_003_400 },
      access: { allowedteams: '12' },
      awards: { first: 'cup' },
    },
  })
  open({ game: 'chess', tourid: 90, editable: ['title', 'time', 'rounds'], common: before, access })
  const title = await vi.waitUntil(() => document.querySelector<HTMLInputElement>('dialog[open] [name$=title]'))
  title.value = 'Spring Cup'
  await pressOk()
  const request = await vi.waitUntil(() => sent.find(({ checkonly }) => !checkonly))
  expect(request).toMatchObject({
    common: { title: 'Spring Cup', startunixtime: 2_000_003_400, rounds: '7' },
    access: { allowedteams: '12' },
    awards: { first: 'cup' },
  })
  // toMatchObject() would let a leftover allowedplayers pass, so its absence needs a check of its
  // own.
  expect(request.access).not.toHaveProperty('allowedplayers')
})

test("a club's settings that another manager has stored meanwhile stay", async () => {
  core.myTeamsMap.set('12', 'cCD')
  const replies = { '/api/teamadmin_startedit': { ok: true, result: { games: 'pref' } } }
  const sent = catchRequests('teamadmin_edit', replies)
  void teamSettings(User.set('team_12', { name: 'Owls', nopicture: true })!)
  const box = await vi.waitUntil(() => document.querySelector<HTMLInputElement>('dialog[open] [name=subscription]'))
  box.click()
  // The mock answers with this same object, so from here on the service tells the new state. Its
  // `subscription: false` contradicts the click, and the click has to win, while games and
  // clubrate follow the service.
  Object.assign(replies['/api/teamadmin_startedit'].result, { games: 'pref bg', clubrate: true, subscription: false })
  await pressOk()
  const { params } = await vi.waitUntil(() => sent[0])
  expect(params).toMatchObject({ games: 'pref bg', clubrate: 1, subscription: 1 })
})
