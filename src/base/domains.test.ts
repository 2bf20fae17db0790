/*
 * Checks how a page's host decides the addresses in the shared `env`, and what is then built from
 * them. `setDomain` writes the record; `alterMirrorDomain` and `faceUrl` read it, so their tests
 * call it first.
 */
import { beforeEach, expect, test } from 'vitest'
import { alterMirrorDomain, faceUrl, setDomain } from './domains'
import { env } from './env'

const start = { ...env }
// `setDomain` returns early when `env.DOMAIN` already matches and does not set `EXTERNALDOMAIN`
// back to false for an own domain, so leftovers would change later results.
beforeEach(() => {
  Object.assign(env, start)
})

const page = (hostname: string, bodyDomain = 'ludrano.localhost') => ({
  href: `https://${hostname}/play`,
  hostname,
  pathname: '/play',
  bodyDomain,
})

test.each([
  ['www.ludrano.localhost', 'ludrano.localhost', 'https://api.ludrano.localhost', 'ludr'],
  ['ludrano.localhost', 'ludrano.localhost', 'https://api.ludrano.localhost', 'ludr'],
  ['test.ludrano.localhost', 'ludrano.localhost', 'https://testapi.ludrano.localhost', 'ludr'],
  ['test.kobrina.localhost', 'kobrina.localhost', 'https://testapi.kobrina.localhost', 'ludr'],
  ['www.zentola.localhost', 'zentola.localhost', 'https://www.zentola.localhost/_api', 'zt'],
  ['www.ozvena.localhost', 'ozvena.localhost', 'https://www.ozvena.localhost/_api', 'ozu'],
  ['localhost', 'ludrano.localhost', 'https://api.ludrano.localhost', 'ludr'],
])('%s belongs to %s', (host, domain, api, project) => {
  expect(setDomain(page(host))).toEqual({})
  expect(env).toMatchObject({ DOMAIN: domain, APIURL: api, projectID: project, EXTERNALDOMAIN: false })
})

test('a host of somebody else asks the service for its settings', () => {
  // The lookup cuts the host to "club.example", but the whole host is returned.
  expect(setDomain(page('cards.club.example'))).toEqual({ external: 'cards.club.example' })
  expect(env).toMatchObject({
    EXTERNALDOMAIN: true,
    APIURL: 'https://cards.club.example/_api',
    CLIENTHOST: 'https://cards.club.example/_client',
  })
})

test('texts of the other mirror point to this one', () => {
  setDomain(page('www.ludrano.localhost'))
  expect(alterMirrorDomain('see www.vizidovovadi.localhost/g/1')).toBe('see www.ludrano.localhost/g/1')
  expect(alterMirrorDomain(5)).toBe(5)
})

test('faces come in four sizes', () => {
  setDomain(page('www.ludrano.localhost'))
  expect(faceUrl('a b', 48)).toEqual({
    url: 'https://cdn.ludrano.localhost/faces/48/a%20b.webp',
    url2: 'https://cdn.ludrano.localhost/faces/96/a%20b.webp',
  })
  // 100 is not a stored size, so the largest is taken.
  expect(faceUrl('x', 100).url).toContain('/512/')
})
