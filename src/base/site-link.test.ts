/*
 * Checks that links meant for others carry the site's public host, even when the page itself runs
 * at localhost. Cases swap the global location and two flags of `env`; both are put back after
 * each case.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { env } from './env'
import { siteLink } from './site-link'

const start = { ...env }
afterEach(() => {
  vi.unstubAllGlobals()
  Object.assign(env, start)
})

test.each([
  ['in a browser', 'https://www.site.example/t/77?inv=A1', false, 'https://www.site.example'],
  ['in the phone app', 'https://localhost/t/77?inv=A1', false, 'https://www.site.example'],
  ["on a club's own host", 'https://club.example/t/77?inv=A1', true, 'https://club.example'],
])('%s what leaves the page leads to the site', (_, href, EXTERNALDOMAIN, site) => {
  const page = new URL(href)
  vi.stubGlobal('location', page)
  Object.assign(env, { DOMAIN: EXTERNALDOMAIN ? page.host : 'site.example', EXTERNALDOMAIN })
  // The last address names another host, so it comes back unchanged.
  const links = [siteLink(), siteLink('c/12'), siteLink('/?deal=1'), siteLink('https://short.example/x')]
  expect(links).toEqual([`${site}/t/77?inv=A1`, `${site}/c/12`, `${site}/?deal=1`, 'https://short.example/x'])
})
