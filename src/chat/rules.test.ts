/*
 * Pins down rules of the chat code by small cases: when two entries are one message, which history
 * numbers are wanted, what the tab cache drops, and how links, phrases and odd message fields come
 * out. memoryStorage stands in for the tab's store.
 */
import { expect, test } from 'vitest'
import { memoryStorage } from '../base/storage'
import { renderLinks } from './assist/links'
import { assistPhrases, PHRASE_KEYS } from './assist/phrases'
import { namedFor } from './assist/words'
import { SeenKeys } from './element/duplicates'
import type { ChatEntry } from './element/entry'
import { readMessage } from './message'
import { TabCache } from './tab-cache'
import { Numbers } from './windows/numbers'

test.each<[string, Partial<ChatEntry>, Partial<ChatEntry>, boolean]>([
  ['copies without ids, seconds apart', {}, { time: 108 }, true],
  ['copies without ids, a minute apart', {}, { time: 160 }, false],
  ['one copy without ids', { id: '1' }, {}, true],
  ['the same seed', { seed: 'a' }, { seed: 'a', id: '2', time: 300 }, true],
  ['a second "ok"', { id: '1' }, { id: '2' }, false],
  ['two lines that were given one id here', { id: 'room:9/1/18' }, { id: 'room:9/1/18', text: 'bye' }, false],
])('%s are one message or two', (_, first, second, isSame) => {
  // Each row overrides fields of the same line, said at 100: a copy at 108 is the same message,
  // one at 160 is another.
  const seen = new SeenKeys()
  const said = { text: 'ok', time: 100, author: { id: '18' } }
  seen.add({ ...said, ...first })
  expect(seen.has({ ...said, ...second })).toBe(isSame)
})

test('history is asked for from the first gap, and a gap that the service cannot fill only once', () => {
  const numbers = new Numbers()
  expect([numbers.firstWanted(5), numbers.firstWanted(100)]).toEqual([1, 80])
  for (const no of [1, 2, 3, 7]) numbers.admit(no)
  // The order counts: 3 is refused as a duplicate, and 4 must be in before the first gap below 7
  // is 5. Settling 5 to 7 then closes that gap, so 8 comes next.
  expect([numbers.admit(3), numbers.admit(4), numbers.firstWanted(7)]).toEqual([false, true, 5])
  numbers.settle(5, 7)
  expect(numbers.firstWanted(9)).toBe(8)
})

test('the tab keeps thirty chats, and fewer when it is full', () => {
  const store = memoryStorage<Record<string, string>>()
  const cache = new TabCache(key => /^chat_(.+)/.exec(key)?.[1], store)
  store.set('other', '1')
  // The value is a list because pruning reads the time of its last element; the 31st write drops
  // chat_1, the oldest.
  for (let time = 1; time <= 31; time++) cache.write(`chat_${time}`, [{ time }])
  expect([cache.keys().length, store.get('chat_1')]).toEqual([30, undefined])
  const set = store.set.bind(store)
  // From here a write fails while five or more keys are held. Pruning tries 30, 15, 7 and 3 chats;
  // with 3, the two latest stay beside the new one, and the key of no chat is untouched.
  store.set = (key, text) => store.keys().length < 5 && set(key, text)
  cache.write('chat_new', [])
  expect(store.keys()).toEqual(['other', 'chat_30', 'chat_31', 'chat_new'])
})

test('only well-formed links of an answer point at controls', () => {
  const { text, html } = renderLinks('<i>[[Play|tabbar.game]]\n[[No|Table.x]]')
  expect(text).toBe('<i>Play\n[[No|Table.x]]')
  expect(html?.html).toBe('&lt;i&gt;<a href="#" data-point="tabbar.game">Play</a><br>[[No|Table.x]]')
})

test('the assistant has each of its texts in each of its languages', () => {
  // Empty cells are filtered out, so a blank text makes its row's count fall short.
  const counts = Object.values(assistPhrases).map(row => row.split('|').filter(Boolean).length)
  expect(counts).toEqual(Array(27).fill(PHRASE_KEYS.length))
})

test("the assistant goes by the site's name", () => {
  const spoken = (code: string) => namedFor('Ludrano', assistPhrases[code] ?? '')
  expect([spoken('en'), spoken('sv')]).toEqual([
    expect.stringContaining("I'm the Ludrano helper."),
    expect.stringContaining('Ludranos hjälpreda'),
  ])
  // Collects the codes instead of a yes or no, so a failure shows which languages still hold the
  // other name.
  expect(Object.keys(assistPhrases).filter(code => /Ozven/.test(spoken(code)))).toEqual([])
})

test('a line keeps its text when its number or its moment cannot be', () => {
  // 1e21 and 2 ** 53 lie beyond the safe integers, 0.5 is not whole and -1 is negative. toEqual
  // also accepts fields that are present but undefined.
  expect(readMessage({ text: 'Hi', no: 1e21, seq: 0.5, time: 2 ** 53, at: -1 })).toEqual({ text: 'Hi' })
})
