/*
 * Checks which facts `readEnvironment` draws from a page's address, its scripts and what the page
 * declares, and which path `cleanAddress` gives for an address. `facts` holds the other inputs
 * fixed, so a result changes with the address, scripts and declared values alone.
 */
import { expect, test } from 'vitest'
import { cleanAddress, readEnvironment } from './read-env'

const facts = (address: string, scripts: string[] = [], declared = {}) =>
  readEnvironment({
    url: new URL(address),
    inFrame: false,
    standalone: false,
    tauri: false,
    popover: true,
    popoverSelector: true,
    scripts,
    declared,
  })

test.each([
  ['http://localhost:5173/', { LOCALTEST: true, DEBUG: true, TESTER: true, LOCAL: true }],
  ['http://192.168.1.5/', { LOCALTEST: true }],
  ['https://test.ludrano.localhost/', { LOCALTEST: false, DEBUG: true, TESTER: false }],
  ['https://client.ludrano.localhost/?solo=1', { CLIENT: true, SOLO: true, DEBUG: false }],
  // Whoever sends a link must not switch on a visitor's test mode.
  [
    'https://www.ludrano.localhost/play?x=localhost:1&y=/local.&z=192.168',
    { LOCALTEST: false, DEBUG: false, LOCAL: false },
  ],
])('%s', (address, expected) => {
  // Compares only the flags that a row names; the others may have any value.
  expect(facts(address)).toMatchObject(expected)
})

test('the build is known by its entry script', () => {
  // The first script has no version folder and must not be taken for the entry; the path ends
  // after the version, before `js/`.
  expect(facts('https://a.b/', ['https://a.b/x.js', 'https://a.b/halvex/v/2026-12-26.1/js/main.js'])).toMatchObject({
    HALVEXPATH: 'https://a.b/halvex/v/2026-12-26.1/',
    HALVEXVERSION: '2026-12-26.1',
  })
})

test('the page of an edition tells what only it knows', () => {
  // A declared value counts only in part: the text "yes" does not become true, and `LOCALTEST`
  // still follows the address.
  const declared = { ROUTING: true, VIZIDOVOVADI: 'yes', LOCALTEST: true }
  expect(facts('https://a.b/', [], declared)).toMatchObject({ ROUTING: true, VIZIDOVOVADI: false, LOCALTEST: false })
})

// Sign-in data must not stay visible: `authorization` and the access token go, while `a=1` and
// `#x` remain. A slash matters too: `/pref` gives undefined, but `/pref/` gives `/pref`.
test.each([
  ['https://www.ludrano.localhost/some/page?a=1#b', '/play'],
  ['https://www.zentola.localhost/some/page?a=1#b', '/'],
  ['https://www.ludrano.localhost/shop/crells?a=1', undefined],
  ['https://www.ludrano.localhost/pref', undefined],
  ['https://www.ludrano.localhost/pref/', '/pref'],
  ['https://www.ludrano.localhost/g/101/?a=1', '/g/101?a=1'],
  ['https://www.ludrano.localhost/pref?mode=view&game=5', '/viewer?mode=view&game=5'],
  ['https://www.ludrano.localhost/pref?a=1&authorization=17:t#x', '/pref?a=1#x'],
  ['https://www.ludrano.localhost/googleauth#access_token=t&state=s', '/googleauth'],
])('%s is shown as %s', (address, expected) => {
  expect(cleanAddress(new URL(address), true)).toBe(expected)
})
