/*
 * Pins down the pure readers of links and pages, with made-up hosts and no network.
 */
import { expect, test } from 'vitest'
import { extractUrl, readDeepLink, readResultsPage, ultimateDecode } from './read'

test('a shared text gives its address, however often it was encoded', () => {
  expect(extractUrl(' Look: https://a.example/x?y=1 now')).toBe('https://a.example/x?y=1')
  // Decoding repeats until nothing changes: %253A becomes %3A, then a colon.
  expect(ultimateDecode('https%253A%252F%252Fa.example')).toBe('https://a.example')
  // The lone percent sign left after one round has to come back unchanged, or the recursion would
  // not end there.
  expect(ultimateDecode('100%25')).toBe('100%')
})

// Each row holds an address and the link expected from it; undefined means that it leads nowhere.
test.each([
  ['app://g/5', 'https://site.example/g/5'],
  ['app:///?https://a.example/x', 'https://a.example/x'],
  ['https://site.example/t/7', 'https://site.example/t/7'],
  ['app://login?code=1', undefined],
  ['app://share?title=x', undefined],
  ['com.googleusercontent.apps.1://oauth', undefined],
  ['', undefined],
])('the deep link %s', (address, link) => {
  expect(readDeepLink(address, 'https://site.example')).toBe(link)
})

test('a page of a board gives each play once; a page of a table gives nothing', () => {
  // The third link repeats the first, so two plays remain, in order of first appearance.
  const page = ['a=1&amp;b', 'a=2', 'a=1&amp;b'].map(query => `<a href="/tools/handviewer.html?${query}">`).join()
  const read = (path: string) => readResultsPage(page, new URL(path, 'https://results.example'))
  expect(read('/board/3')).toEqual({ handviewer: 'a=1&b', protocols: ['a=1&b', 'a=2'] })
  expect(read('/table/3')).toBeUndefined()
})
