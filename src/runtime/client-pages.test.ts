/*
 * Checks which addresses receive the authorization and which go to another program or a new tab,
 * stubbing browser globals and releasing them before the expectations so that a failing one leaves
 * no stub behind.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { env } from '../base/env'
import { localBrowser, makeClientUrl, openExternalLink } from './client-pages'

/**
 * Copied once at import; the shared object is then refilled in place, since the code under test
 * reads that same object.
 */
const start = { ...env }
beforeEach(() => {
  Object.assign(env, start, { CLIENTHOST: 'https://client.site.example', AUTH: '17:t' })
})

// A path without an http scheme is joined to the client host: `//other.example/x` first loses its
// leading slashes, and the colon of `17:t` is encoded as `%3A`.
test.each([
  ['/rules', 'https://client.site.example/rules?authorization=17%3At&app=1'],
  ['rules?game=5', 'https://client.site.example/rules?game=5&authorization=17%3At&app=1'],
  // Only our own host gets the token, however the address is written.
  ['https://other.example/x', 'https://other.example/x'],
  ['.other.example/x', 'https://client.site.example/.other.example/x?authorization=17%3At&app=1'],
  ['//other.example/x', 'https://client.site.example/other.example/x?authorization=17%3At&app=1'],
  ['@other.example/x', 'https://client.site.example/@other.example/x?authorization=17%3At&app=1'],
  ['javascript:x("http://")', 'https://client.site.example/javascript:x(%22http://%22)?authorization=17%3At&app=1'],
])('%s leads to %s', (path, address) => {
  expect(makeClientUrl(path, { app: '1' })).toBe(address)
})

test('a mail address opens the mail program, not a page', () => {
  const assign = vi.fn()
  vi.stubGlobal('location', { assign })
  openExternalLink('mailto:anna@site.example')
  vi.unstubAllGlobals()
  expect(assign).toHaveBeenCalledWith('mailto:anna@site.example')
})

test("another site's page opens in a tab of its own, without a hold on this one", () => {
  const open = vi.fn()
  vi.stubGlobal('open', open)
  vi.stubGlobal('location', new URL('https://site.example/'))
  // Both functions end in the same call, hence two equal entries below; the upper-case scheme
  // still counts as a full address.
  for (const show of [openExternalLink, localBrowser]) show('HTTPS://other.example/login')
  vi.unstubAllGlobals()
  expect(open.mock.calls).toEqual(Array(2).fill(['HTTPS://other.example/login', '_blank', 'noopener']))
})
