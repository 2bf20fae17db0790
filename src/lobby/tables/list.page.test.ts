/*
 * Drives a real `ozu-list` and its table tiles in a browser page by feeding service lines to the
 * shared gate, then reads what stands on the page. `open` attaches the list, `tables` writes list
 * records and `brief` speaks for one table's own topic. The order matters: a tile has to be listed
 * before it can follow its topic, so the tests let a turn pass between attaching, listing and
 * briefing. A few tests work without a list and set up single tiles by hand.
 */
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { env } from '../../base/env'
import { fillSlot } from '../../base/slots'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { hands } from '../../runtime/input/hands'
import '../../styles/main.css'
import type { OzuList } from './list'
import './list'
import { Table } from './my-table'
import type { OzuTableItem } from './table-item'
import './table-item'

let room = 0
let list: OzuList

beforeAll(() => {
  env.IMGPATH = env.IMGEMBEDPATH = env.MAGICSTORAGE = env.svgIconsPath = '/pics'
})
beforeEach(() => {
  // The gate is one object for the whole file, so a new number for each test keeps records of
  // earlier rooms away from this list.
  room++
  list = document.createElement('ozu-list')
})
afterEach(() => document.body.replaceChildren())

/** Puts the list into a page that scrolls; it follows the tables of a room of its own. */
function open(data: Record<string, string> = {}): void {
  const itemtopic = { itemtopic: 'gbrief_*', itemtopicByvalue: '1' }
  // Set before the list is in the document, so that its start reads them all together. With
  // `itemtopicByvalue` present, the value "1a" of a listed table leads to the topic "gbrief_1a";
  // `data` comes last and overrides.
  Object.assign(list.dataset, {
    topic: `games_${room}.list`,
    item: 'ozu-tableitem',
    tiles: 'tiles',
    ...itemtopic,
    ...data,
  })
  const page = document.createElement('main')
  // The browser's own pointer may rest in the corner, and would hold the list still.
  page.style.cssText = 'height: 100vh; overflow: auto; pointer-events: none'
  // The list goes into the scrolling element before that enters the document, so it starts once,
  // with its scroller already around it.
  page.append(list)
  document.body.append(page)
}
const feed = (...lines: string[]) => wsGate.feed(`${lines.join('\n')}\n`)
const brief = (table: string, text: string) => feed(`SET gbrief_${room}${table}.brief ${text}`)
const tables = (record: string, ...items: string[]) => feed(`MSET games_${room}.${record} ${items.join(' ')}`)
/** The tables on the page, by their numbers in the list; "_" stands for a free cell. */
const shown = () =>
  Array.from(list.children, child => {
    const item = child as OzuTableItem
    // Tiles that still wait and skeletons add nothing to the joined text; a child without a list
    // id counts as a free cell.
    if (item.dataset.pending !== undefined || item.classList.contains('skeletontile')) return ''
    return item.listId ? String(item.number) : '_'
  }).join('')
const tile = (number: number) => list.querySelector<OzuTableItem>(`[data-id="${room}_${number}"]`)!
const turn = (ms = 0) => sleep(ms)

/** A room with tables 1, 2 and 3, each in its place. */
async function openRoom(): Promise<void> {
  open()
  await turn()
  // Listed as 3, 1, 2 without places, the tables first get the keys UNPLACED, UNPLACED + 1 and
  // UNPLACED + 2; the briefs then bring the order 1, 2, 3.
  tables('list', `3=${room}c`, `1=${room}a`, `2=${room}b`)
  await turn()
  brief('a', '4RB1k#1')
  brief('b', '2XC0#2')
  brief('c', '9P2#3')
  await expect.poll(shown).toBe('123')
  // With the next frame somebody may have read it.
  await new Promise(requestAnimationFrame)
}

test('shows the tables that the service lists, once each, in their order', async () => {
  await openRoom()
  // The lone "-" marks all three as gone, but naming each again takes it back out, so no tile is
  // dropped or made twice.
  tables('list', '-', `1=${room}a`, `2=${room}b`, `3=${room}c`)
  expect([shown(), list.count]).toEqual(['123', 3])
  tables('list', '-2', `4=${room}d`)
  await turn()
  brief('d', '4RP0#0')
  expect(shown()).toBe('413')
  // Play with robots puts a table behind the others, whatever its place: 413 becomes 431.
  feed(`SET gbrief_${room}a.playmode robots`)
  expect(shown()).toBe('431')
  // The end of a table's own topic removes its tile, although the list record still names it.
  feed(`TOPIC gbrief_${room}c DONE`)
  expect([shown(), list.count]).toEqual(['41', 2])
})

test('a table that says nothing is shown after a moment, one that is over never', async () => {
  open({ grace: '80', empty: 'No tables' })
  await turn()
  tables('list', `2=${room}b`)
  await turn()
  brief('b', 't=RB,s=0')
  const skeletons = () => list.querySelectorAll('.skeletontile').length
  expect([skeletons(), list.textContent]).toEqual([0, 'No tables'])
  // This table stays silent. It counts at once, but is shown only when the 80 ms of grace have
  // passed.
  tables('list', `1=${room}a`)
  await turn()
  expect([shown(), list.count]).toEqual(['', 1])
  await expect.poll(shown).toBe('1')
})

test('the record that tells places counts from its first coming on', async () => {
  open()
  await turn()
  tables('tiles', `1=${room}a#7`, `2=${room}b#3`)
  // This would empty the list if it still counted. Since "tiles" has come, the plain record is
  // ignored and both tables stay.
  tables('list', '-')
  await turn()
  expect([list.count, tile(2).sortKey, tile(1).dataset.topic]).toEqual([2, 3, `gbrief_${room}a`])
})

test('without a record every record of the topic is an item', async () => {
  open({ topic: `briefs_${room}_tables`, itemtopic: 'gbrief_' })
  // The list does not observe this attribute and reads it with each record, so removing it after
  // the start is early enough. Record values are now briefs, and topics come from the list id.
  delete list.dataset.itemtopicByvalue
  await turn()
  feed(
    `SET briefs_${room}_tables.8 4RB1#9`,
    `SET briefs_${room}_tables.7 t=XC,o=3`,
    `SET briefs_${room}_tables.9 {"x":1}`,
  )
  expect([shown(), tile(8).dataset.topic, tile(7).dataset.brief]).toEqual(['78', `gbrief_${room}_8`, 't=XC,o=3'])
  // The value 0 and the deletion each drop an item. The end of the list's own topic drops none, so
  // table 9, which was never shown, still counts.
  feed(`SET briefs_${room}_tables.8 0`, `DEL briefs_${room}_tables.7`, `TOPIC briefs_${room}_tables DONE`)
  expect([shown(), list.count]).toEqual(['', 1])
})

test('tiles that change their row fade over, the others glide', async () => {
  await openRoom()
  list.style.gridTemplateColumns = '1fr 1fr'
  for (const number of [1, 2, 3]) tile(number).style.gridColumn = 'auto'
  const ways = [2, 3].map(number => vi.spyOn(tile(number), 'animate'))
  // The order turns from 1 2 / 3 into 2 3 / 1. Tile 2 stays in the first row and glides, while
  // tile 3 comes up from the second and fades.
  feed(`SET gbrief_${room}a.playmode robots`)
  const fades = () => ways.map(way => way.mock.calls.map(([frames]) => JSON.stringify(frames).includes('opacity')))
  await expect.poll(fades).toEqual([[false], [true]])
})

test('nothing moves under the pointer, unless it was left there', async () => {
  hands()
  await openRoom()
  list.dispatchEvent(new PointerEvent('pointermove', { bubbles: true }))
  list.dispatchEvent(new PointerEvent('pointerenter'))
  feed(`TOPIC gbrief_${room}a DONE`)
  // With the pointer over the list, the removed tile leaves a free cell, so that 2 and 3 keep
  // their positions.
  expect(shown()).toBe('_23')
  feed(`SET gbrief_${room}b.playmode robots`)
  tables('list', `5=${room}e`)
  await turn()
  brief('e', '4RP0#5')
  // Table 2 has not moved back although robots play there, and the newcomer has taken the free
  // cell. The true order 352 appears when the pointer leaves.
  expect([shown(), list.count]).toEqual(['523', 3])
  list.dispatchEvent(new PointerEvent('pointerleave'))
  expect(shown()).toBe('352')
  list.dispatchEvent(new PointerEvent('pointerenter'))
  const later = Date.now() + 60_000
  // A minute without movement counts as a pointer left behind, so the next removal closes its gap
  // at once, with no "_" remaining.
  vi.spyOn(Date, 'now').mockReturnValue(later)
  feed(`TOPIC gbrief_${room}b DONE`)
  vi.restoreAllMocks()
  expect(shown()).toBe('35')
})

test('in a large hall only the tables near the screen are followed and drawn', async () => {
  open()
  await turn()
  const all = Array.from({ length: 400 }, (_, index) => index + 1)
  tables('tiles', ...all.map(id => `${id}=${room}x${id}#${id}`))
  await turn()
  const followed = () => all.filter(id => tile(id).dataset.subscribed !== undefined)
  // Whatever number is followed, it has to be an unbroken run from the first table on.
  expect(followed()).toEqual(all.slice(0, followed().length))
  feed(...all.map(id => `SET gbrief_${room}x${id}.brief 4RB0#${id}`))
  expect(followed().length).toBeLessThan(60)
  await expect.poll(() => tile(400).dataset.pending).toBeUndefined()
  tile(400).scrollIntoView()
  await expect.poll(() => tile(400).dataset.subscribed).toBeDefined()
  // Following moves with the view: once table 400 is near, table 1 has to give up its
  // subscription, which keeps the total below 60.
  await expect.poll(() => tile(1).dataset.subscribed).toBeUndefined()
  expect(followed().length).toBeLessThan(60)
})

test('a tile draws what its table tells, and texts stay texts', async () => {
  await openRoom()
  // If this were read as markup, the title would have no such text; the test expects the very
  // characters back.
  const name = '<img src=x onerror=alert(1)>'
  feed(
    `SET gbrief_${room}a.title +${name} ∫more`,
    `SET gbrief_${room}a.players 5:${name},*,:bob,?3::::lt:1500`,
    `SET gbrief_${room}a.@watchers {"5":1,"6":1}`,
    `SET gbrief_${room}a.bet 25`,
    `SET gbrief_${room}c.players 5:Ann,6:Bob,*,*,*,*,*,*,*`,
  )
  const part = (selector: string) => tile(1).querySelector(selector)?.textContent?.trim()
  expect([part('.title'), part('.bet'), part('.watchers')]).toEqual([name, '25', '2'])
  // Four places begin with the third.
  expect(Array.from(tile(1).querySelectorAll('.seat'), seat => seat.textContent)).toEqual([
    'Bob',
    '{Player}',
    '<img',
    '○{Freeseat}',
  ])
  expect(tile(1)).toMatchObject({ marked: true, module: 'cards', isbridge: true, freeKibi: true, color: '1' })
  expect(tile(3).querySelector('.seats')?.textContent).toBe('2/9')
  expect(['.dot', '.dot.taken'].map(dots => tile(3).querySelectorAll(dots).length)).toEqual([9, 2])
  expect(part('.gamename')).toBe('{Bridge}')
  expect(tile(2).dataset.module).toBe('board')

  const asked: unknown[] = []
  const end = Bus.on('userasktable', table => asked.push(table.gameItem))
  tile(1).querySelector<HTMLElement>('.seat')?.click()
  tile(2).dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  end()
  expect(asked).toEqual([`game_${room}a`, `game_${room}b`])
})

test('a teaching table shows its teacher', async () => {
  await openRoom()
  // Four watchers with a teacher give three pupils, as the teacher is not counted among them.
  feed(`SET gbrief_${room}a.set {Bridge}`, `SET gbrief_${room}a.@watchers 4`, `SET gbrief_${room}a.teacher 5`)
  const card = tile(1).querySelector<HTMLElement>('.teachercard')!
  expect(card.querySelector('ozu-person')?.dataset.id).toBe('5')
  expect(card.querySelector('.pupils')?.textContent).toBe('3')
  // A new brief must not bring the seats back while the teacher is there.
  brief('a', '4RB2k#1')
  expect(tile(1).querySelector<HTMLElement>('.seats')?.hidden).toBe(true)
  feed(`SET gbrief_${room}a.teacher `)
  expect([card.hidden, tile(1).querySelector<HTMLElement>('.seats')?.hidden]).toEqual([true, false])
})

test('a tile that rested shows what is true when it comes back', async () => {
  await openRoom()
  feed(`SET gbrief_${room}a.gameitem game_77`, `SET gbrief_${room}a.teacher 5`, `SET gbrief_${room}a.bet 25`)
  tile(1).dataset.paused = ''
  await turn()
  // The resting tile holds no subscription and cannot hear this. After its return the teacher is
  // simply not told again, and that has to be enough to remove the card.
  feed(`DEL gbrief_${room}a.teacher`)
  delete tile(1).dataset.paused
  await turn()
  feed(`SET gbrief_${room}a.gameitem game_77`, `SET gbrief_${room}a.bet 25`)
  await turn()
  expect(tile(1)).toMatchObject({ gameItem: 'game_77', bet: 25 })
  expect(tile(1).classList.contains('withteacher')).toBe(false)
})

test('a host may offer the free seats, and counts who has come', () => {
  const team = document.createElement('ozu-tableitem')
  const taken: string[] = []
  Object.assign(team, {
    collecting: true,
    caption: 'Lions',
    onsit: ({ place }: { place: string }) => taken.push(place),
  })
  document.body.append(team)
  team.setPlayers('5:Bob,*')
  expect(team.querySelector('.title')?.textContent).toBe('Lions 1/2')
  team.querySelector('button')?.click()
  // Places count from 0, so the free seat behind Bob is "1".
  expect(taken).toEqual(['1'])
  team.setPlayers('5:Bob,6:Eva')
  expect([team.querySelector('.title')?.textContent?.startsWith('Lions '), team.querySelector('button')]).toEqual([
    true,
    null,
  ])
})

test('the mirror edition names people only where the user belongs', () => {
  env.VIZIDOVOVADI = true
  // `env` is shared, so the flag is taken back even when an expectation fails.
  onTestFinished(() => void (env.VIZIDOVOVADI = false))
  const tiles = [document.createElement('ozu-tableitem'), new Table().holder]
  document.body.append(...tiles)
  const named = tiles.map(tile => {
    tile.collecting = true
    tile.setPlayers('8:Ned,9:Ida')
    return tile.querySelectorAll('[data-kind=person]').length
  })
  // The plain tile names nobody, while the user's own table names both players.
  expect(named).toEqual([0, 2])
  expect(tiles[1]!.querySelector('.title')?.textContent).toMatch(/^Ned /)
})

test('a gathering team is called by its first member, also when the name comes later', async () => {
  fillSlot('API', async () => ({ ok: true, result: [{ id: '705', showname: 'Ina' }] }))
  const { holder } = new Table()
  document.body.append(holder)
  Object.assign(holder, { collecting: true, teamNumber: 2 })
  holder.setPlayers('705,*')
  const title = () => holder.querySelector('.title')?.textContent
  // The name is asked for only by id, so the first title has to do without it; the answer then
  // changes the title with no further call of `setPlayers`.
  expect(title()).not.toMatch(/Ina/)
  await expect.poll(title).toBe('Ina 1/2')
})

test('a large hall whose list tells no places stands in order from the first, and only what is near is followed', async () => {
  open()
  await turn()
  const all = Array.from({ length: 300 }, (_, index) => index + 1)
  // Another hall's tables are gone before they have told anything, and one of this hall.
  tables('list', ...all.map(id => `${500 + id}=${room}y${id}`))
  await turn()
  // The first of its tables ask for their records already when the others are listed.
  const first = all.slice(0, 40)
  tables('list', '-', ...first.map(id => `${id}=${room}x${id}`), `400=${room}z`)
  await turn()
  // Drops table 400 and lists all 300. The first 40 are known already and keep their tiles, so 260
  // are new.
  tables('list', '-400', ...all.map(id => `${id}=${room}x${id}`))
  await turn()
  // Places run against the numbers: table 1 gets 499 and table 299 gets 201. Table 300 would be
  // first with 200, but robots send it to the end.
  const briefs = all.map(id => `SET gbrief_${room}x${id}.brief 4RB0#${500 - id}`)
  feed(...briefs.slice(0, first.length))
  feed(...briefs.slice(first.length), `SET gbrief_${room}x300.playmode robots`)
  const order = () =>
    Array.from(list.querySelectorAll('ozu-tableitem:not([data-pending])'), item => (item as OzuTableItem).number)
  await expect.poll(order).toEqual([...all.slice(0, 299).reverse(), 300])
  await expect.poll(() => list.querySelectorAll('[data-subscribed]').length).toBeLessThan(60)
})

test('the seats turn to whoever signs in, and the later word of the bet shows', async () => {
  await openRoom()
  feed(`SET gbrief_${room}a.players 5:Ann,6:Bob,7:Cy,8:Di`, `SET gbrief_${room}a.fbet 5 €`, `SET gbrief_${room}a.bet 9`)
  // Signed in as 6, the user sees seat 6 first; signed out, the third of four places leads again,
  // which is 7.
  const seen = ['6', undefined].map(uin => {
    session.uid = uin
    Bus.fire('sessionchanged')
    return tile(1).querySelector<HTMLElement>('.seat')?.dataset.player
  })
  expect([seen, tile(1).querySelector('.bet')?.textContent]).toEqual([['6', '7'], '9'])
})
