import { afterEach, expect, test, vi } from 'vitest'
import { supabaseLoaded } from '../../gate/hosted'
import type { Supabase } from '../hosted/client'
import './live-collection'
import './live-record'
import type { Row } from './rows'
import './search-select'

/**
 * Calls in the order they were made, each open until a test answers it, so answers can be given
 * late or out of turn.
 */
const asked: { args: object; answer(rows: Row[]): void }[] = []
type Listener = (change: object) => void
/** As the real one: whoever gives the same name gets the same channel, which takes no listener once subscribed. */
class Channel {
  private readonly listeners: Listener[] = []
  private isSubscribed = false
  /** Tells of the line's states, again after each outage. */
  state: ((state: string) => void) | undefined
  on(_event: string, _filter: object, listener: Listener): this {
    // Makes a list fail here if it were to share a channel name with another list that has already
    // subscribed.
    if (this.isSubscribed) throw new Error('cannot add callbacks after subscribe()')
    this.listeners.push(listener)
    return this
  }
  subscribe(state: (state: string) => void): this {
    this.isSubscribed = true
    this.state = state
    return this
  }
  tell(change: object): void {
    for (const listener of this.listeners) listener(change)
  }
}
/** What the table holds; without rows the service does not answer. */
let rows: Row[] | undefined = []
/**
 * Holds the open channels only, so its size tells how many lists are listening.
 */
const channels = new Map<string, Channel>()
const channel = (name: string) => channels.get(name) ?? channels.set(name, new Channel()).get(name)
// The select here returns a bare promise without or() or order(), so lists in these tests can
// carry neither data-filter nor data-order.
supabaseLoaded({
  schema: () => ({ from: () => ({ select: async () => ({ data: rows, error: rows ? null : { message: 'none' } }) }) }),
  loadRealtime: async () => {},
  channel,
  removeChannel: async (gone: Channel) => {
    for (const [name, each] of channels) if (each === gone) channels.delete(name)
  },
  call: (_name: string, args = {}) =>
    new Promise(done => asked.push({ args, answer: data => done({ data, error: null }) })),
} as unknown as Supabase)

const root = document.body.appendChild(document.createElement('div'))
// Taking the elements out runs their disconnectedCallback, which gives the channels back, so the
// next test counts from none.
afterEach(() => root.replaceChildren())

test('a search waits for a pause, drops an overtaken answer, and asks for no text twice', async () => {
  root.innerHTML = `<ozu-searchselect data-rpc="search" data-render="person" data-minlength="2" data-nolivehash
    data-rpc_max-count="10"><p>fixed</p></ozu-searchselect>`
  const input = root.querySelector('input')!
  const type = (text: string) => Object.assign(input, { value: text }).dispatchEvent(new Event('input'))
  const names = () => [...root.querySelectorAll('.name')].map(name => name.textContent)
  const updated = vi.fn()
  root.addEventListener('updated', updated)
  for (const text of ['a', 'an', 'Ann']) type(text)
  // Three quick inputs make one call, for the last text in lower case.
  await expect.poll(() => asked.map(({ args }) => args)).toEqual([{ search_text: 'ann', max_count: 10 }])
  type('anna')
  await expect.poll(() => asked.length).toBe(2)
  // The answer for "ann" comes after "anna" was asked, so "Late" must not show up, nor count as an
  // update.
  asked[0]!.answer([{ id: 1, display_name: 'Late' }])
  asked[1]!.answer([{ id: 2, display_name: '<b>Anna</b> {Yes}', search_content: 'anna' }])
  await expect.poll(names).toEqual(['<b>Anna</b> {Yes}'])
  expect(updated).toHaveBeenCalledOnce()
  type('')
  expect([names(), root.querySelector<HTMLElement>('.predefined')?.hidden]).toEqual([[], false])
  // Asked before, so the name is there at once, without polling and without a busy state.
  type('anna')
  expect([names().length, root.firstElementChild?.ariaBusy]).toEqual([1, null])
  // A name is stored with either apostrophe.
  type("O'Neil")
  await expect.poll(() => asked.length).toBe(4)
  // One typed name made two calls, one for each apostrophe; an empty answer to the first must not
  // hide the second's row.
  asked[2]!.answer([])
  asked[3]!.answer([{ id: 3, display_name: "O'Neil" }])
  await expect.poll(names).toEqual(["O'Neil"])
})

test('a record fills its markup as text, and no link of it runs code', async () => {
  const end = vi.fn()
  const subscribe = vi.fn((_key: string, _take: (record: Row) => void) => end)
  window.ozuStore = { subscribe }
  root.innerHTML = '<ozu-liverecord data-bind="club"><a href="{{site}}">{{name}}{{city}}</a></ozu-liverecord>'
  // The record subscribes only once the observer has told it that it is in view.
  await expect.poll(() => subscribe.mock.calls.length).toBe(1)
  const [take, link] = [subscribe.mock.calls[0]![1], root.querySelector('a')!]
  // The row has no city, so that placeholder becomes empty text; the script address leaves an
  // empty href.
  take({ name: '<i>Slam', site: 'javascript:alert(1)' })
  expect([link.textContent, link.getAttribute('href')]).toEqual(['<i>Slam', ''])
  take({ name: 'Slam', site: '/c/5' })
  expect([link.textContent, link.getAttribute('href')]).toEqual(['Slam', '/c/5'])
  root.replaceChildren()
  expect(end).toHaveBeenCalledOnce()
})

test('every list of the same rows hears their changes, also one that was away', async () => {
  // Empty lists have no area, and a busy browser does not always tell that such an element is in view.
  rows = [{ id: 9, name: 'Grand' }]
  const list = '<ozu-livecollection data-table="clubs" data-render="club"></ozu-livecollection>'
  root.innerHTML = list + list
  const [first, second] = root.querySelectorAll('ozu-livecollection')
  const tell = (id: number) => {
    for (const each of channels.values()) each.tell({ eventType: 'INSERT', new: { id, name: 'Slam' } })
  }
  // Two channels for the same table prove that each list made a name of its own.
  await expect.poll(() => channels.size).toBe(2)
  tell(1)
  first!.remove()
  await expect.poll(() => channels.size).toBe(1)
  tell(2)
  // Coming back loads the table again, which holds row 9 only. The channel opens after those rows
  // are shown, so waiting for two channels also waits for the load.
  root.append(first!)
  await expect.poll(() => channels.size).toBe(2)
  tell(3)
  // The first list forgot row 1 when it left and was away for row 2; the second heard all three.
  expect([first, second].map(each => [...each!.items.keys()])).toEqual([
    ['9', '3'],
    ['9', '1', '2', '3'],
  ])
})

test('a list that could not be loaded says so, and a returning line brings what was missed', async () => {
  const names = () => [...root.querySelectorAll('.name')].map(name => name.textContent)
  // Makes the read answer with an error, so the list has nothing to show but its notice.
  rows = undefined
  root.innerHTML = '<ozu-livecollection data-table="clubs" data-render="club"></ozu-livecollection>'
  await expect.poll(() => root.querySelector('.notice button')).not.toBeNull()
  rows = [
    { id: 1, name: 'Ace' },
    { id: 3, name: 'Club' },
  ]
  root.querySelector<HTMLElement>('.notice button')!.click()
  await expect.poll(names).toEqual(['Ace', 'Club'])
  expect(root.querySelector('.notice')).toBeNull()
  // Row 3 has gone and rows 2 and 4 are new, with no change told for any of them.
  rows = [
    { id: 1, name: 'Ace' },
    { id: 2, name: 'Bid' },
    { id: 4, name: 'Deal' },
  ]
  await expect.poll(() => channels.size).toBe(1)
  // Stands for a line that is up again: the list must fetch anew by itself.
  for (const each of channels.values()) each.state?.('SUBSCRIBED')
  await expect.poll(names).toEqual(['Ace', 'Bid', 'Deal'])
  // A reload that fails must leave the rows on display alone.
  rows = undefined
  for (const each of channels.values()) each.state?.('SUBSCRIBED')
  await expect.poll(names).toEqual(['Ace', 'Bid', 'Deal'])
})
