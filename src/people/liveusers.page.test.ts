/*
 * Runs the list in a real page against records that are fed to `wsGate` by hand. `online` writes
 * the record, `show` puts a fresh list into the page, and `shown` reads the names in the order the
 * user sees. After each test the page is emptied and the `_people` records are dropped, so that no
 * test sees the people of another.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { Bus } from '../base/bus'
import { sleep } from '../base/clock'
import { fillSlot } from '../base/slots'
import { session } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import type { OzuLiveusers } from './liveusers'
import { openPeople } from './people.fixture'
import './liveusers'

let list: OzuLiveusers

beforeAll(() => {
  openPeople('17:Anna', '18:Boris', '19:Cecilia', '20:Dan')
  // Anna is the user, so `hideself` leaves her out.
  session.uid = '17'
})
beforeEach(() => {
  list = document.createElement('ozu-liveusers')
})
afterEach(() => {
  document.body.replaceChildren()
  wsGate.dropLocal('_people')
})

const turn = () => sleep(0)
/**
 * Each call gives the whole record: online('17', '18') feeds "- 17= 18=", and online() makes it
 * empty.
 */
const online = (...ids: string[]) => {
  const entries = ids.map(id => ` ${id}=`).join('')
  wsGate.feed(`MSET _people.online -${entries}\n`)
}
async function show(data: Record<string, string>): Promise<void> {
  // The attributes are set before the list enters the page, so the first binding reads them all. A
  // key in `data` replaces the usual one.
  Object.assign(list.dataset, { key: '_people.online', ...data })
  document.body.append(list)
  await turn()
}
/**
 * The visible order comes from the CSS `order`, not from the document. Entries without one count
 * as 0 and keep their document order among themselves.
 */
const shown = () =>
  [...list.querySelectorAll<HTMLElement>('ozu-person')]
    .sort((a, b) => Number(a.style.order) - Number(b.style.order))
    .map(entry => entry.querySelector('.name')?.textContent)
const cover = () => list.querySelector('.emptylist')

test('lists who is in the record, less those who are left out', async () => {
  const counts: unknown[] = []
  list.addEventListener('countchange', ({ detail }) => counts.push(detail))
  online('17', '18', '19')
  await show({ hideself: '1', exclude: '20 19' })
  expect(shown()).toEqual(['Boris'])
  // The record holds 17, 18 and 19. The user and 19 are left out, which leaves one shown of three.
  expect(counts.at(-1)).toEqual({ count: 1, total: 3 })
  const entry = list.querySelector('ozu-person')
  list.dataset.exclude = ''
  expect(shown()).toEqual(['Boris', 'Cecilia'])
  // A redraw must keep the element of a person who stays.
  expect(list.querySelector('ozu-person')).toBe(entry)
  wsGate.dropLocal('_people')
  expect(shown()).toEqual([])
  list.remove()
  online('20')
  document.body.append(list)
  await turn()
  expect(shown()).toEqual(['Dan'])
})

test('an empty group offers its absent members, who stand behind the others', async () => {
  online()
  list.loadAll = async () => [18, 19]
  // 20 members are too many for the offer to show everyone, so the cover holds its text alone.
  // With 2 the button appears.
  await show({ empty: 'Nobody', allcount: '20' })
  expect(cover()?.textContent).toBe('Nobody')
  list.dataset.allcount = '2'
  cover()?.querySelector('button')?.click()
  await turn()
  expect([shown(), cover()]).toEqual([['Boris', 'Cecilia'], null])
  online('19')
  // Boris is now absent and has the order 9, behind Cecilia.
  expect(shown()).toEqual(['Cecilia', 'Boris'])
  list.loadAll = async () => undefined
  // Setting '1' over '1' would be ignored as no change, so the attribute is emptied first.
  list.dataset.showoffline = ''
  list.dataset.showoffline = '1'
  await turn()
  expect([shown(), list.dataset.showoffline]).toEqual([['Cecilia'], undefined])
})

test('the absent members of a group that is no longer shown do not come into the next one', async () => {
  // Held open, so that the first group's answer arrives after the second group's.
  const late = Promise.withResolvers<number[]>()
  online('17')
  list.loadAll = () => late.promise
  await show({ allcount: '2' })
  list.dataset.showoffline = '1'
  list.loadAll = async () => [19]
  list.dataset.key = '_people.playing'
  list.dataset.showoffline = '1'
  await turn()
  // The change of key has outdated this request, so 18 must not join 19.
  late.resolve([18])
  await turn()
  expect(shown()).toEqual(['Cecilia'])
})

test('a silent record is not taken for an empty one at once', async () => {
  await show({ key: '_people.nothing', empty: 'Nobody' })
  expect(cover()).toBeNull()
  // A little more than the 2000 ms after which a silent record counts as empty.
  await sleep(2100)
  expect(cover()).not.toBeNull()
})

test('a person is a button by name, and where they play is a link beside it', async () => {
  online('18')
  await show({ detailsub: '1' })
  wsGate.setLocal('user_18', { where: { text: 'Bridge', location: 'g/5' } })
  const controls = () =>
    [...page.getByRole('listitem').elements()[0]!.querySelectorAll('[role=button], a[href]')].map(
      ({ textContent, role }) => `${role ?? 'link'} ${textContent}`,
    )
  await expect.poll(controls).toEqual(['button Boris', 'link Bridge'])
  wsGate.dropLocal('user_18')
})

test('who starts to play moves to the top', async () => {
  wsGate.setLocal('user_18', { where: { text: 'Lobby' } })
  wsGate.setLocal('user_19', { where: { text: 'Lobby' } })
  online('18', '19')
  await show({ detailsub: '1' })
  await turn()
  expect(shown()).toEqual(['Boris', 'Cecilia'])
  // Only Cecilia's place changes, and as the first move after the initial order it shows without
  // waiting.
  wsGate.setLocal('user_19', { where: { text: 'Bridge', score: 3 } })
  expect(shown()).toEqual(['Cecilia', 'Boris'])
})

test('the assistant is there before the record speaks', async () => {
  fillSlot('assistant', () => ({ uid: '20', present: true, onChange: () => () => {} }))
  // The assistant is added only when `assist` and `key` name the same record.
  await show({ key: '_people.nothing', assist: '_people.nothing' })
  expect(shown()).toEqual(['Dan'])
})

test('the own entry warns while notifications are refused', async () => {
  let denied = true
  fillSlot('pushDenied', () => denied)
  online('17', '18')
  await show({})
  expect(list.querySelectorAll('[data-vid="17"] .pushoff')).toHaveLength(1)
  denied = false
  // Only the marks are renewed by this event; the record is not fed again.
  Bus.fire('pushstate', 'denied')
  expect(list.querySelector('.pushoff')).toBeNull()
})

test('the group has a chat while somebody is there', async () => {
  let asked = 0
  // The event starts at the button and is heard here because it bubbles.
  document.body.addEventListener('groupchat', () => asked++, { once: true })
  online('18')
  await show({ chat: 'byicon' })
  const button = list.querySelector<HTMLButtonElement>('.groupchat')!
  button.click()
  expect([asked, button.hidden]).toEqual([1, false])
  online()
  expect(button.hidden).toBe(true)
})
