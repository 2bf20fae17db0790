/*
 * Runs the two layout switches against a stubbed browser store and address, varying the stored
 * choices and the draw. The setup turns on what `handPlaces` needs beyond its draw, so each case
 * differs only in query and lot.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { env } from '../../base/env'
import { fillSlot } from '../../base/slots'
import { keepSwitches } from '../../base/test-audience'
import { handPlaces, newLayout } from './switches'

const kept = new Map<string, string>()

beforeEach(() => {
  kept.clear()
  env.VIZIDOVOVADI = true
  fillSlot('paysNothing', () => true)
  vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) })
  // A host that begins with "test." would count as a test build and bypass the draws.
  vi.stubGlobal('location', { hostname: 'www.ludrano.localhost' })
})
afterEach(() => {
  env.VIZIDOVOVADI = false
  vi.unstubAllGlobals()
})

// A lot must lie below the share: 20 passes 100 for the layout but not 20 for the places.
test.each([
  ['', 'lot:5', true, true],
  ['', 'lot:20', true, false],
  ['', 'lot:100', false, false],
  ['', '0', false, false],
  ['newlayout=0&handplaces=1', 'lot:5', false, false],
  ['handplaces=1', 'lot:99', true, true],
  ['handplaces=yes', 'lot:99', true, false],
])('with "%s" and the draw %s: layout %s, places %s', (query, lot, layout, places) => {
  kept.set('testaudience', lot)
  keepSwitches(new URLSearchParams(query), ['newlayout', 'handplaces'])
  expect([newLayout(), handPlaces()]).toEqual([layout, places])
})

test('whoever pays keeps the places that he is used to', () => {
  kept.set('testaudience', 'lot:5')
  fillSlot('paysNothing', () => false)
  expect(handPlaces()).toBe(false)
})
