/*
 * Mounts ozu-person elements in the document and checks what they draw, whom they follow and what
 * a click opens, then checks the card and the full-name window. Live records go in through
 * wsGate.setLocal and replies through a mocked fetch. The body is emptied after each test, but the
 * users opened at the start are shared by all: the new name that one test gives to 18 stays, so
 * the table that expects "Boris" has to run before it.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { Bus } from '../base/bus'
import { sleep } from '../base/clock'
import { env } from '../base/env'
import { User } from '../core/users/user'
import { session } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { defineModules } from '../runtime/modules/loader'
import { show as showCard } from './card/userinfo'
import { provideFullname } from './full-name'
import { openPeople } from './people.fixture'
import type { LiveChange, OzuPerson } from './person'
import './person'

const FACE = 'a'.repeat(32)

// Only 17 has a picture id, so 17 draws a face and 18 falls back to initials.
beforeAll(() => openPeople(`17:Anna Ivanova:${FACE}:Ivanova Anna:lt`, '18:Boris'))
afterEach(() => document.body.replaceChildren())

function show(data: Record<string, string>): OzuPerson {
  const person = document.createElement('ozu-person')
  Object.assign(person.dataset, data)
  document.body.append(person)
  return person
}
const part = <T extends HTMLElement>(person: Element, name: string) => person.querySelector<T>(name)!
const kind = (person: Element) => part(person, '.pic').dataset.kind
/**
 * Lets queued work run first: record updates are drawn in a microtask, and a click loads its
 * module asynchronously.
 */
const turn = () => sleep(0)

// A size that is no positive number falls back to 48: Number('x') is NaN. An id that gives no user
// ends at the placeholder, as a missing one does.
test.each([
  [{ id: '17' }, 'face', 'Anna Ivanova', 48],
  [{ id: '17', size: 'x', caption: 'first' }, 'face', 'Anna', 48],
  [{ id: '17', size: '96', caption: 'official' }, 'face', 'I. Anna', 96],
  [{ id: '18', size: '32', caption: 'official' }, 'initials', 'Boris', 32],
  [{ id: '18', caption: 'none' }, 'initials', '', 48],
  [{ id: '<b>' }, 'placeholder', '', 48],
  [{}, 'placeholder', '', 48],
])('%o shows a %s and "%s"', (data, picture, caption, size) => {
  const person = show(data)
  expect(kind(person)).toBe(picture)
  expect(part(person, '.name').textContent).toBe(caption)
  expect(part<HTMLImageElement>(person, 'img').width).toBe(size)
  // No row has a line below the name, so the caption alone decides whether the text block shows.
  expect(part(person, '.text').hidden).toBe(!caption)
})

test('a name is text, and follows its record', async () => {
  const person = show({ id: '18' })
  // The update is drawn later, hence the poll. A new data-id is drawn within the assignment, so
  // the checks after it need no wait.
  User.get('18')!.setShowName('<img src=x onerror=alert(1)>')
  await expect.poll(() => part(person, '.name').textContent).toBe('<img src=x onerror=alert(1)>')
  person.dataset.id = '17'
  expect(part(person, '.name').textContent).toBe('Anna Ivanova')
  expect(part<HTMLImageElement>(person, 'img').src).toContain(FACE)
})

test('a picture that cannot be loaded gives way to the initials, until the network is back', async () => {
  const person = show({ id: '17' })
  // The made-up error event runs the image's own handler, which notes the address as missing and
  // draws again at once.
  part(person, 'img').dispatchEvent(new Event('error'))
  expect(kind(person)).toBe('initials')
  Bus.fire('connected')
  expect(kind(person)).toBe('face')
})

test('tells where the person is while it is asked to', async () => {
  const person = show({ id: '17', live: '1' })
  const heard: LiveChange[] = []
  // The listener sits on the body, so this also proves that the event bubbles.
  document.body.addEventListener('livechange', event => heard.push(event.detail), { once: true })
  wsGate.setLocal('user_17', { where: { text: 'Cup', location: 'g/5', score: '3:1' } })
  await turn()
  const line = part<HTMLAnchorElement>(person, '.sub')
  expect([line.textContent, line.getAttribute('href')]).toEqual(['Cup · 3:1', '/g/5'])
  expect(heard.map(({ minor }) => minor)).toEqual(['where'])
  person.dataset.live = ''
  expect(line.hidden).toBe(true)
  // A fixed line wins over any place and is no link, so the old href must go.
  person.dataset.sub = 'Partner'
  expect([line.textContent, line.hasAttribute('href')]).toEqual(['Partner', false])
})

test('people in a closed pane are not followed, those scrolled away are', async () => {
  const [far, closed] = [show({ id: '17', live: '1' }), show({ id: '18', live: '1' })]
  let round = 0
  const followed = async () => {
    // Each round sends a fresh object, so the identity check below tells this round's record from
    // one left over from an earlier round.
    const where = { text: `Round ${++round}` }
    for (const id of ['17', '18']) wsGate.setLocal(`user_${id}`, { where })
    await turn()
    return [far, closed].map(person => person.where === where)
  }
  for (const person of [far, closed]) person.toggleVisibility(true)
  expect(await followed()).toEqual([true, true])
  // An element far down the page still has client rects and stays followed; one with display none
  // has none and is dropped.
  far.style.cssText = 'position: absolute; top: 9999px'
  closed.style.display = 'none'
  await expect.poll(followed).toEqual([true, false])
})

// The mark is 22% of the size and its offset 3%: 100 gives 22px and 3px. For 32 the result is 7px,
// raised to the minimum of 8px, and a square has no offset.
test.each([
  [{ size: '100', presence: 'here' }, ['22px', '3px']],
  [{ size: '32', presence: 'away', shape: 'square' }, ['8px', '0px']],
  [{ size: 'fill', presence: 'here' }, ['22%', '3%']],
])('%o has its mark of %o', (data, [width, right]) => {
  const { style, hidden } = part(show({ id: '17', ...data }), '.presence')
  expect([hidden, style.width, style.right]).toEqual([false, width, right])
})

test('a click opens the card of the person, save where it is not wanted', async () => {
  const opened: unknown[][] = []
  const open = async (...given: unknown[]) => void opened.push(given)
  defineModules({ 'mods/userinfo': async () => ({ show: open, default: open, openChat: async () => {} }) })
  const person = show({ id: '17' })
  // The card gets the game id from the nearest ancestor that has one, here the body. Nothing sets
  // userclickparams, so the third argument is undefined.
  document.body.dataset.gameid = 'game_5'
  part(person, 'img').click()
  await turn()
  expect(opened).toEqual([['user_17', 'game_5', undefined]])
  document.body.dataset.noinfo = '1'
  person.click()
  await turn()
  // Emptying the body leaves its own attributes, so this one would keep cards shut in later tests.
  delete document.body.dataset.noinfo
  expect(opened).toHaveLength(1)
})

test('the card shows no ratings that were asked for somebody else', async () => {
  const answers = new Map<string, (reply: object) => void>()
  env.APIURL = '/api'
  const fetching = vi.spyOn(globalThis, 'fetch').mockImplementation((address, request) => {
    const { user_id } = JSON.parse(String(request?.body))
    // Each request hangs until the test answers it by address and user id, which lets the replies
    // come in any order.
    return new Promise(resolve => answers.set(`${address} ${user_id}`, reply => resolve(Response.json(reply))))
  })
  const rated = (id: string, rating: number) =>
    answers.get(`/api/user_getratings ${id}`)!({ ok: true, gamestat: [{ id: 'chess', rating }] })
  for (const id of ['17', '18']) {
    void showCard(id)
    await expect.poll(() => answers.has(`/api/user_getratings ${id}`)).toBe(true)
  }
  const ratings = () => document.querySelector('.userratings')?.textContent
  // 18 was asked for last but is answered first; the late reply for 17 must then change nothing.
  rated('18', 1800)
  await expect.poll(ratings).toContain('1800')
  rated('17', 1700)
  await turn()
  expect(ratings()).toContain('1800')
  fetching.mockRestore()
  env.APIURL = ''
})

test('whoever is asked for their full name does not read that of the person before them', async () => {
  const asked = async (uid: string) => {
    session.uid = uid
    await provideFullname()
    const window = document.querySelector<HTMLDialogElement>('#fixfio')!
    window.close()
    return [...window.querySelectorAll('input')].map(({ value }) => value)
  }
  // The array awaits its items in turn, so the window has held 17's names before 18 is asked.
  expect([await asked('17'), await asked('18')]).toEqual([
    ['Ivanova', 'Anna'],
    ['', ''],
  ])
})
