/*
 * Runs the core in a page from end to end: HTTP replies come from a mocked fetch, records through
 * wsGate.setLocal or raw lines given to wsGate.feed, and results are read from the DOM, env and
 * core. The describe bodies run while tests are collected, so the followers of the user's records
 * and topics already listen before the first test starts. Much state outlives a test, such as
 * session.uid, core, the installed params and the last toast. Tests therefore set what they depend
 * on, or build on what an earlier one left, and their order matters.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ManualClock, sleep, systemClock } from '../base/clock'
import { env } from '../base/env'
import { installCoreParams } from '../base/params'
import { leavePlace } from '../base/place'
import { fillSlot } from '../base/slots'
import { session } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { phrases } from '../lang/active'
import { fill } from '../lang/dictionary'
import { kobrLang } from '../lang/start'
import { closeBigWindows, toast } from '../runtime/kit/windows'
import { defineModules } from '../runtime/modules/loader'
import { front } from '../runtime/shell/front'
import { API } from './commands/api'
import { refusalOf } from './commands/refusal'
import { showResponse } from './commands/show-response'
import { kobrCore } from './core'
import { forgetEndedRegistrations } from './me/ended-registrations'
import { followMyRecords } from './me/records'
import { followMyTopics } from './me/topics'
import { checkOverlap } from './overlap'
import { setLocation } from './places/location'
import { readStartAddress } from './start/address'
import { core } from './state'
import { User } from './users/user'

/**
 * Has to be attached to the document, since replies find elements by selector and the overlap
 * check needs a layout.
 */
const place = document.body.appendChild(document.createElement('div'))
/**
 * A toast from earlier may still be in the page, so tests first show a marker such as '-' and then
 * check whether it was replaced.
 */
const toasted = () => document.querySelector('.toast')?.textContent
/**
 * A real pause of 20 ms for work that hands out no promise; it also gives an unwanted late effect
 * time to show up.
 */
const settled = () => sleep(20)

describe('the HTTP API', () => {
  // What reached fetch, in order. It is emptied through its length, because the tests and the mock
  // share this one array.
  const asked: { url: string; body: Record<string, unknown>; form?: FormData }[] = []
  let answer: () => Response

  // answer is a function because the body of a Response can be read only once, so each request
  // needs a fresh one. Every test starts authorized; one that needs a guest clears env.AUTH
  // itself.
  beforeEach(() => {
    asked.length = 0
    env.APIURL = 'https://api.site.example'
    env.AUTH = '17:t'
    answer = () => Response.json({ ok: true })
    vi.spyOn(window, 'fetch').mockImplementation(async (url, options) => {
      const form = options?.body instanceof FormData ? options.body : undefined
      const body = JSON.parse(String(form ? form.get('json') : options?.body))
      asked.push({ url: String(url), body, ...(form && { form }) })
      return answer()
    })
  })
  afterEach(() => vi.restoreAllMocks())

  test('every request tells who asks; the own fields cannot be overwritten', async () => {
    // The reply has both members, and the expected data of 5 shows that result takes the place of
    // a data of 0.
    answer = () => Response.json({ ok: true, result: 5, data: 0 })
    const reply = await API('get_head', { ids: ['17'], authorization: 'other' }, 'internal')
    expect(reply).toMatchObject({ ok: true, data: 5 })
    // The caller's authorization 'other' gives way to env.AUTH, while its ids pass through
    // unchanged.
    expect(asked[0]).toMatchObject({
      url: 'https://api.site.example/get_head',
      body: { ids: ['17'], authorization: '17:t', referer: location.href },
    })
  })

  test('without an authorization only open endpoints and internal calls go out', async () => {
    env.AUTH = undefined
    await Promise.all([API('/team'), API('/signin'), API('/remind'), API('/team', {}, 'internal')])
    // The base address is 24 characters long, so the slice leaves the path. '/team' appears once:
    // the internal call went out, the pressed one did not.
    expect(asked.map(({ url }) => url.slice(24))).toEqual(['/signin', '/remind', '/team'])
  })

  test('an upload carries the request in the form', async () => {
    // The form becomes the request body, and the request itself travels in it as JSON under the
    // key 'json', where the mock reads it back.
    const form = new FormData()
    form.set('image', 'x')
    await API('/upload', { type: 'logo' }, form)
    expect([asked[0]?.body.type, asked[0]?.form?.get('image')]).toEqual(['logo', 'x'])
  })

  // In all three cases fetch itself resolves: an error response has status 0, the second has valid
  // JSON under status 500, and the third has a good status but a body that does not parse.
  test.each([
    ['a lost network', () => Response.error()],
    ['a failing status', () => new Response('{}', { status: 500 })],
    ['no JSON', () => new Response('<html>')],
  ])('%s gives nothing, which is told to whoever pressed something', async (_name, broken) => {
    answer = broken
    toast('before')
    // The internal call goes first, as the marker 'before' has to survive it; the second call then
    // replaces the marker.
    expect([await API('/team', {}, 'internal'), toasted()]).toEqual([undefined, 'before'])
    expect([await API('/team'), toasted()]).toEqual([undefined, '{Noanswertryagain}'])
  })

  test('a reply changes the page, but brings no script into it', async () => {
    place.innerHTML = '<p class="a"></p><p class="a"></p><b id="mine"></b>'
    const mine = document.getElementById('mine')!
    // '.a' changes both paragraphs. As CSS, 'mine' would look for a tag of that name, so it needs
    // a meaning of its own. '[' is no valid selector and would make a query throw, yet the reply
    // must still come back. The key chatId becomes data-chat-id.
    const actions = [
      { selector: '.a', sethtml: '<i onclick="x()">1</i>', setdata: { chatId: '5' } },
      { selector: 'mine', content: '<u onclick="x()">2</u>' },
      { selector: '[' },
    ]
    answer = () => Response.json({ ok: true, actions })
    expect(await API('/edit', {}, mine)).toBeDefined()
    expect(place.innerHTML).toContain('<p class="a" data-chat-id="5"><i>1</i></p>')
    expect(mine.innerHTML).toBe('<u>2</u>')
    // Once the reply has removed the element the call was made for, the caller gets undefined
    // instead of the reply.
    answer = () => Response.json({ ok: true, actions: [{ selector: 'mine', action: 'remove' }] })
    expect([await API('/edit', {}, mine), mine.isConnected]).toEqual([undefined, false])
  })

  test('the shop opens for nobody but whoever has asked for what it is needed for', async () => {
    const shop = vi.fn()
    defineModules({ 'mods/shopping': async () => ({ shopping: shop }) })
    // needcrells carries the uid of the round, so the recorded calls tell which round opened the
    // shop. In the first, user 17 asks but 18 is signed in when the reply arrives; in the second
    // it is 17 throughout.
    for (const uid of ['18', '17']) {
      answer = () => Response.json({ needcrells: uid })
      // Must be set before the call, which notes who asks; the uid changes again before the reply
      // is awaited.
      session.uid = '17'
      const asking = API('/addtour', {}, 'internal')
      session.uid = uid
      await asking
    }
    // The shop's module is loaded on demand, hence the poll. The text '17' arrives as the number
    // 17.
    await expect.poll(() => shop.mock.calls.map(([{ needcrells }]) => needcrells)).toEqual([17])
    session.uid = undefined
  })

  test('a lost authorization is renewed once, and forgotten when that fails', async () => {
    const renewals: string[] = []
    // Returning false makes the renewal fail, which must lead on to clearAuthorization.
    fillSlot('restoreAuthorization', async () => {
      renewals.push('renew')
      return false
    })
    fillSlot('clearAuthorization', reason => void renewals.push(reason))
    // '/old' leaves with '17:t', but env.AUTH is newer by the time the refusal arrives. The
    // refusal concerns an authorization no longer in use, so nothing is renewed.
    answer = () => Response.json({ error: 'notauthorized' })
    const old = API('/old')
    env.AUTH = '17:newer'
    await old
    expect(renewals).toEqual([])
    // Two refusals at the same time share one renewal: the list ends as 'renew' and then 'api',
    // the reason given for forgetting.
    await Promise.all([API('/a'), API('/b')])
    await settled()
    expect(renewals).toEqual(['renew', 'api'])
  })

  test('whoever is refused for a lost authorization reads that it is worth another try, while it can be renewed', async () => {
    answer = () => Response.json({ error: 'notauthorized' })
    // The marker proves that the refused internal call stays silent, while the same refusal after
    // a press is told.
    toast('-')
    await API('/get_head', {}, 'internal')
    expect(toasted()).toBe('-')
    await API('/join')
    expect(toasted()).toBe('{Error}: {tryagain}')
    expect(['notauthorized', '#nodeal'].map(error => refusalOf({ error }))).toEqual(['{Error}: {tryagain}', '{Error}'])
    // The authorization disappears while the request is under way. notAuthorized reads env.AUTH
    // when the refusal is told, so the text now says that the sign-in has ended.
    const late = API('/join')
    env.AUTH = undefined
    await late
    expect(toasted()).toBe('{Signinended}')
  })
})

describe("the user's records", () => {
  // The spy has to be in place before followMyRecords subscribes, and the listeners have to be
  // picked out before mockRestore clears the recorded calls. signIns then lets a test play a new
  // sign-in without a line.
  const on = vi.spyOn(wsGate, 'on')
  followMyRecords()
  const signIns = on.mock.calls.filter(([name]) => name === 'auth').map(([, hear]) => hear as (event: object) => void)
  on.mockRestore()
  const tell = (records: Record<string, unknown>) => wsGate.setLocal('_me', records)

  test('texts of other people stay texts', () => {
    tell({ crellschange: { change: 5, comment: '<img src=x>' } })
    expect(toasted()).toBe('+5 💰 <img src=x>')
    tell({ usermessage: { caption: 'Hi', text: '<b>x</b>', actions: 'showsettings#Settings;hideparent' } })
    const window = document.querySelector('#usermessage')
    expect(window?.textContent).toContain('<b>x</b>')
    // In actions, ';' separates the buttons and '#' sets off a label. 'hideparent' has none and
    // gets 'OK'.
    const buttons = [...(window?.querySelectorAll<HTMLElement>('[data-action]') ?? [])]
    expect(buttons.map(button => [button.dataset.action, button.textContent])).toEqual([
      ['showsettings', 'Settings'],
      ['hideparent', 'OK'],
    ])
  })

  test('a message of the service reaches whoever plays, and is shown until it was not a table that closed it', async () => {
    // Runs what is to be shown at once, so the count of calls equals the number of times the
    // window was opened.
    const opened = vi.spyOn(front(), 'open').mockImplementation(show => show())
    const isPlaying = vi.spyOn(front(), 'isInGame', 'get').mockReturnValue(true)
    tell({ usermessage: { caption: 'Service', text: 'We restart at nine' } })
    expect(toasted()).toBe('Service: We restart at nine')
    const isOpen = () => document.querySelector('#usermessage[open]') !== null
    // Leaving the place before closing stands for a table that took the window away: the message
    // has to open again, so the count goes from 1 to 2 and then 3.
    for (const times of [1, 2]) {
      await expect.poll(() => [opened.mock.calls.length, isOpen()]).toEqual([times, true])
      leavePlace()
      closeBigWindows()
    }
    await expect.poll(() => [opened.mock.calls.length, isOpen()]).toEqual([3, true])
    // This time no place was left, so the closing is the reader's own and the count stays at 3.
    closeBigWindows()
    await settled()
    expect([opened.mock.calls.length, isOpen()]).toEqual([3, false])
    opened.mockRestore()
    isPlaying.mockRestore()
  })

  test('a message without a word opens no window', async () => {
    const opened = vi.spyOn(front(), 'open')
    tell({ usermessage: { caption: '', text: '' } })
    await settled()
    expect(opened).not.toHaveBeenCalled()
    opened.mockRestore()
  })

  test('what was told is not told again by a new line, however slow, but when it is said again', async () => {
    const clock = new ManualClock()
    // Timers of the system clock go to the manual one, so the 5000 ms pass without waiting.
    const after = vi.spyOn(systemClock, 'after').mockImplementation((ms, task) => clock.after(ms, task))
    tell({ toast: 'Welcome' })
    for (const hear of signIns) hear({ ok: true })
    await clock.advance(5000)
    toast('-')
    // The same toast arrives 5000 ms after the sign-in, but with the first records of the new
    // line, so it is a repetition and the marker stays.
    tell({ pays: { premium: 0 }, toast: 'Welcome' })
    expect(toasted()).toBe('-')
    // After this further time the same text counts as said anew and is shown.
    await clock.advance(5000)
    tell({ toast: 'Welcome' })
    expect(toasted()).toBe('Welcome')
    after.mockRestore()
  })

  test('flags come as texts, and "0" is off', () => {
    // The text '0' is truthy in JavaScript, so a plain truth test would read it as on.
    tell({ admin: '1', iamavailable: '0' })
    expect([kobrCore.ADMIN, env.ADMIN, kobrCore.expert]).toEqual([true, true, { available: false }])
    tell({ admin: '0' })
    expect(env.ADMIN).toBe(false)
  })

  test('what is offered to those who do not pay goes when they do', async () => {
    place.innerHTML = '<a data-hideifpayer="bridge"></a><a data-hideifpayer="poker"></a>'
    // Only the bridge hall is paid for, so the bridge link stays hidden and the poker link becomes
    // visible.
    tell({ pays: { premium: 0, halls: ['bridge'] } })
    await settled()
    expect([...document.querySelectorAll('a')].map(link => link.classList.contains('visible'))).toEqual([false, true])
  })

  test("the user's clubs know their place and money; a club that was waited for is opened", () => {
    const places: string[] = []
    fillSlot('goLocation', place => void places.push(place))
    session.uid = '17'
    // Waiting for club 14 makes its arrival call goLocation with 'C14', after which the wait is
    // cleared.
    core.waitJumpMyClub = '14'
    tell({
      myteams: new Map([
        ['12', 'D$USD-12.5'],
        ['14', 'C'],
      ]),
    })
    // 'D$USD-12.5' splits into the state D, the currency USD and the balance -12.5.
    expect(User.getTeam(12)).toMatchObject({ mystate: 'D', currsymbol: 'USD', mybalance: -12.5 })
    expect([kobrCore.getMyTeam(14), places, core.waitJumpMyClub]).toEqual(['C', ['C14'], undefined])
    const club = User.getTeam(14)!
    // A function, because the rights have to be read anew from the same club object after the
    // record changes.
    const rights = () => [club.isHelper, club.canAdmin, club.isMember]
    expect(rights()).toEqual([true, true, true])
    // A key with a leading minus is taken out of the map, so club 14 loses all three rights.
    wsGate.feed('MSET _me.myteams -14\n')
    expect(rights()).toEqual([false, false, false])
  })

  test('whoever was put out of the last club while there was no line is in none', async () => {
    const on = vi.spyOn(wsGate, 'on')
    followMyRecords()
    // The lone '-' empties the map before 12 is set, so it is the only club left.
    wsGate.feed('MSET _me.myteams - 12=c$USD20\n')
    await settled()
    // The close has to come before the sign-in: what was known at the close and is not told again
    // by the new line is to be forgotten.
    for (const [event, value] of Object.entries({ close: { code: 1006 }, auth: { ok: true } }))
      for (const [name, listener] of on.mock.calls) if (name === event) (listener as (value: object) => void)(value)
    // Right after the sign-in the club is still there, as the service may yet tell it again; it
    // goes a little later.
    expect(kobrCore.getMyTeam(12)).toBe('c$USD20')
    await expect.poll(() => kobrCore.getMyTeam(12)).toBeUndefined()
  })
})

describe("records on the user's topics", () => {
  followMyTopics()
  // Stands in for the line to the service. Its calls are not cleared between tests, and the first
  // test relies on there being none yet.
  const call = vi.fn(async (_line: string) => ({ ok: true }))
  beforeEach(() => {
    session.uid = '17'
    vi.spyOn(wsGate, 'call').mockImplementation(call)
  })

  test("other people's records change nothing of mine", () => {
    core.auth = { uid: '17', info: { showname: 'Anna' } }
    wsGate.setLocal('user#18', { showname: 'Ben', logout: '1' })
    expect([core.auth.info?.showname, call.mock.calls]).toEqual(['Anna', []])
    // The same kind of record under the user's own id does change core.auth. The logout command is
    // answered with 'iamhere' instead of being obeyed at once.
    wsGate.setLocal('user#17', { showname: 'Anna B' })
    wsGate.setLocal('_command', { logout: '1' })
    expect([core.auth.info?.showname, call.mock.lastCall?.[0]]).toEqual(['Anna B', 'ludrano.DO type=iamhere'])
  })

  test('a registration or a table left while there was no line is forgotten, what is told again stays', async () => {
    const [on, clock] = [vi.spyOn(wsGate, 'on'), new ManualClock()]
    // Subscribes while the spy is on, so that happens can play the close and the sign-in to its
    // listeners.
    forgetEndedRegistrations(clock)
    const happens = (event: string, value: object) => {
      for (const [name, listener] of on.mock.calls) if (name === event) (listener as (value: object) => void)(value)
    }
    const entry = { event_86: { state: 'reg' } }
    wsGate.feed('MSET user_17.regers - 5=1')
    wsGate.setLocal('user_17', entry)
    wsGate.setLocal('user_18', { where: { text: '{Bridge}' } })
    happens('close', { code: 1006 })
    // Telling the entry again between the close and the sign-in is what saves event_86. The
    // registration under 5 and the table of user 18 are not repeated, so after 5000 ms the map is
    // empty and where is ''.
    wsGate.setLocal('user_17', entry)
    happens('auth', { ok: true })
    await clock.advance(5000)
    expect([wsGate.getMap('user_17.regers')?.size, wsGate.get('user_17.event_86')]).toEqual([0, entry.event_86])
    expect(wsGate.get('user_18.where')).toBe('')
  })

  test('what a reply asks for belongs to the place of the press, also when its sender shows it', async () => {
    const open = vi.spyOn(front(), 'open').mockResolvedValue(undefined)
    // The place is left while the command is still under way, so the scope it was sent from has
    // ended before the reply exists.
    call.mockImplementationOnce(async () => {
      leavePlace()
      return { ok: false, needcrells: 9000 }
    })
    // With shows set to 'nothing' the caller shows the reply. showResponse gets no scope here and
    // finds the one remembered in askedFrom; a scope taken at this moment would not have ended.
    showResponse(await wsGate.sendCommand('type=register', { shows: 'nothing' }))
    expect(open.mock.lastCall?.[1]?.from?.ended).toBe(true)
  })

  test('each of my games opens once', async () => {
    const opened: object[] = []
    class Item {
      whenReady = Promise.resolve(undefined)
      constructor(options: object) {
        opened.push(options)
      }
    }
    // Finding no open game makes each one go through the constructor, which records its options.
    const none = () => undefined
    const Vgame = Object.assign(Item, { find: none, findGame: none, set: none, all: () => [] })
    defineModules({ 'mods/vgame': async () => ({ Vgame, openGame: vi.fn(), routeGame: vi.fn() }) })
    wsGate.feed('MSET user_17.games 31:cards')
    // By now the map holds both 31 and 32, and 31 must not open a second time. Game 40 belongs to
    // another user and opens nothing.
    wsGate.feed('MSET user_17.games 32:board')
    wsGate.feed('MSET user_18.games 40:cards')
    await settled()
    expect(opened).toEqual([
      { id: '31', type: 'cards', autoshow: true },
      { id: '32', type: 'board', autoshow: true },
    ])
    wsGate.feed('MSET user_17.games -')
    expect(core.myGames.size).toBe(0)
  })
})

describe('where the client is', () => {
  const open = (path: string) => {
    const url = new URL(path, 'https://www.site.example')
    readStartAddress(url as unknown as Location, document.body)
    return core.itemCode
  }

  test('the start address names a place', () => {
    // These params stay installed for the tests below: the alias turns 'bridge' into room_3 and
    // back, and 'index.html' leads to room_9.
    installCoreParams({ id: 'ludr', tableviewstart: 'room_9', roomAlias: { room_3: 'bridge' } })
    document.body.dataset.kobrinaLandPage = 'x'
    const places = [
      '/',
      '/bridge',
      '/g/31',
      '/t/77/board/3',
      '/tour/123',
      '/5-title',
      '/shop/crells',
      '/abc-viewer',
    ].map(open)
    expect(places).toEqual(['', 'bridge', 'game_31', 'T77/board/3', '123', '5', 'shop-crells', 'home'])
    // A hash of the form name=value does not become part of the place, while '#common' stays
    // attached to 'pref'.
    expect(['/g/31#kibi=free', '/bridge#a=b', '/pref#common', '/#frame_3'].map(open)).toEqual([
      'game_31',
      'bridge',
      'pref#common',
      '',
    ])
    expect([core.params.landpage, core.params.tableviewstart]).toEqual(['x', 'room_9'])
    // 'messages' joins its second part with a dash; the unknown first part 'folder' is kept as the
    // path prefix instead.
    expect(['/messages/anna', '/folder/page'].map(path => [open(path), core.pathPrefix])).toEqual([
      ['messages-anna', ''],
      ['page', '/folder/'],
    ])
  })

  // Bare numbers differ by size: 5 is a room and 150 an event. Whatever stands before a colon is
  // dropped, and 'T77' passes unchanged.
  test.each([
    ['5', 'room_5'],
    ['150', 'event_150'],
    ['room.5', 'room_5'],
    ['x:team_3', 'team_3'],
    ['t-4', 'team_4'],
    ['index.html', 'room_9'],
    ['bridge', 'room_3'],
    ['T77', 'T77'],
  ])('%s means %s', async (text, item) => {
    expect(await kobrCore.checkLocation(text)).toBe(item)
  })

  test('a place is written once, by its name', () => {
    // The start address test left '/folder/' here.
    core.pathPrefix = ''
    setLocation('room_3', '{Bridge} <5>')
    expect([core.location, document.body.dataset.location]).toEqual(['bridge', '/bridge'])
  })

  test('the window bears the name of the place, in words as soon as there are any', async () => {
    // The language counts as loaded after 20 ms, so the first title is made without a dictionary
    // and falls back to the key's own word.
    vi.spyOn(kobrLang, 'waitLanguage').mockReturnValue(settled())
    setLocation('room_3', '{Bridge} <5>')
    expect(document.title).toBe('Bridge <5>')
    // The dictionary is keyed in lower case; the capital in {Bridge} carries over, so 'бридж'
    // becomes 'Бридж'.
    phrases.dictionary = fill(new Map(), { bridge: 'бридж' })
    await settled()
    expect(document.title).toBe('Бридж <5>')
    phrases.dictionary = undefined
    vi.restoreAllMocks()
  })
})

test('covered buttons are found', () => {
  // A window left open by an earlier test could cover the button and change the report.
  closeBigWindows(true)
  // The button spans 0 to 80 px across and the red element 40 to 120, so the right half of the
  // button is covered. Both are fixed, and the later one lies on top.
  place.innerHTML = `<button style="position:fixed;left:0;top:0;width:80px;height:40px" data-name="a"></button>
    <i style="position:fixed;left:40px;top:0;width:80px;height:80px;background:red"></i>`
  const report = checkOverlap()
  expect(report.split('\n')).toHaveLength(3)
  expect(report).toContain('Element {"name":"a"}() overlapped by I')
})
