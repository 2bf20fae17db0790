/*
 * Puts real hall elements into the document, feeds them records through `wsGate.setLocal`, and
 * reads the tables, doors and buttons that come out. The play module is replaced by recorders, so
 * a click is checked by the call it ends in. Records and modules may arrive later, hence a `turn`
 * between a step and its check. The cleanup does not touch the records in the gate, so separate
 * tests use separate rooms.
 */
import { afterEach, expect, test } from 'vitest'
import { sleep } from '../../base/clock'
import { stored } from '../../base/storage'
import { wsGate } from '../../gate/ws-gate'
import { defineModules } from '../../runtime/modules/loader'
import type { OzuHall } from './hall'
import './hall'

/**
 * The recorders add their name followed by what they were given. Nothing empties the list between
 * tests, so a check takes the last entry with `pop`.
 */
const calls: unknown[][] = []
const note =
  (name: string) =>
  (...given: unknown[]) =>
    calls.push([name, ...given])
defineModules({
  'mods/play': async () => ({
    followQueues: () => undefined,
    playHall: note('hall'),
    selectGame: note('select'),
    playRobots: note('robots'),
    playTeaching: note('teaching'),
    continueCompany: note('company'),
  }),
})

afterEach(() => {
  document.body.replaceChildren()
  stored.remove('halldoors')
})

function show(data: Record<string, string>): OzuHall {
  const hall = document.createElement('ozu-hall')
  Object.assign(hall.dataset, data)
  document.body.append(hall)
  return hall
}
const turn = () => sleep(0)
const buttons = (hall: OzuHall) =>
  [...hall.querySelectorAll<HTMLElement>('ozu-hallbuttons button:not([hidden])')].map(({ dataset }) => dataset.help)

// The test reads the first `ozu-list`, which is the one of the tables because the hall appends it
// before the events. A room in `data-tables` wins over the hall's own id.
test.each([
  [{ id: 'room_9' }, 'games_9.list', '9'],
  [{ id: 'room_9', tables: 'room_12' }, 'games_12.list', '12'],
  [{ id: 'room_9', tables: 'none' }, '', ''],
])('%o lists the tables of "%s"', (data, topic, prefix) => {
  const list = show(data).querySelector('ozu-list')!
  expect([list.dataset.topic, list.dataset.prefix, list.hidden]).toEqual([topic, prefix, topic === ''])
})

test('doors are there at once on the next visit, and what users write in them is text', async () => {
  const hall = show({ id: 'room_71' })
  await turn()
  const title = '<img src=x onerror=alert(1)>'
  wsGate.setLocal('room_71', { doors: [{ href: '//evil.example', title }, { title: 'nowhere' }] })
  await turn()
  const doors = () => hall.querySelector<HTMLElement>('.halldoors')!
  // The entry without an address is dropped, and the title comes back as the very text that was
  // sent, tags included.
  expect([doors().textContent, doors().querySelector('a')?.getAttribute('href')]).toEqual([title, '/evil.example'])
  // No turn is awaited from here on: the attribute change is handled at once, and the doors of
  // room_71 are drawn from the cache before the hall subscribes again.
  hall.dataset.id = 'room_72'
  expect([doors().hidden, doors().textContent]).toEqual([true, ''])
  hall.dataset.id = 'room_71'
  expect([doors().hidden, doors().textContent]).toEqual([false, title])
})

test('a hall that becomes another one hears of that one alone', async () => {
  const hall = show({ id: 'room_75' })
  await turn()
  hall.dataset.id = 'room_76'
  await turn()
  wsGate.setLocal('room_76', { doors: [{ href: '/chess', title: 'Chess' }] })
  // The room left behind speaks last, so "Go" would replace "Chess" if its subscription were still
  // heard.
  wsGate.setLocal('room_75', { doors: [{ href: '/go', title: 'Go' }] })
  await turn()
  expect(hall.querySelector('.halldoors')?.textContent).toBe('Chess')
})

// A kind that is named decides alone, so a tournament offers nothing despite `mayplay`. The text
// "0" counts as no, and an unknown mode adds no button.
test.each([
  [{ kind: 'tournament', mayplay: 1 }, {}, []],
  [{ mayplay: 1 }, {}, ['hall.newgame']],
  [{ mayplay: '0' }, {}, []],
  [{ kind: 'play' }, { modes: 'robots friends' }, ['hall.robots', 'hall.friends']],
  [{ kind: 'play' }, { modes: 'dancing' }, []],
])('a hall %j with %j offers %j', async (full, data, offered) => {
  const hall = show({ id: 'room_73', ...data })
  await turn()
  wsGate.setLocal('room_73', { full })
  await turn()
  expect(buttons(hall)).toEqual(offered)
})

test('a new game is chosen among the games of the hall', async () => {
  const hall = show({ id: 'room_74', newgameKind: 'teaching' })
  await turn()
  const click = async () => {
    hall.querySelector<HTMLElement>('[data-action=newgame]')!.click()
    await turn()
    return calls.pop()
  }
  wsGate.setLocal('room_74', { full: { kind: 'play', game: 'pref', hall: 'cards' } })
  await turn()
  expect(await click()).toEqual(['select', 'pref', { room_id: 'room_74' }])
  // This record has no kind, so the element's own `data-newgame-kind` decides and the same button
  // now leads to teaching.
  wsGate.setLocal('room_74', { full: { autotables: 1 } })
  await turn()
  expect(await click()).toEqual(['teaching', { room_id: 'room_74' }])
})
