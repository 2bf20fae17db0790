/*
 * Checks the settings store together with the page: what a change does to the elements that follow
 * it, to the record under `attributes`, and how another tab or a reload is taken in. The tests
 * share one `kobrSettings`, whose values live on from test to test, so their order matters; only
 * the element `table` is made anew each time.
 */
import { beforeEach, expect, test } from 'vitest'
import { stored } from '../base/storage'
import {
  kobrSettings,
  noSounds,
  SettingsStore,
  sideMode,
  startSettings,
  type TrackingElement,
  toggleSideMode,
} from './settings'

/**
 * These are arrow functions held in fields, so they still work when taken off the object.
 */
const { getAttr, setAttr, track } = kobrSettings
const storedRecord = () => stored.json('attributes') as Record<string, unknown> | undefined

let table: TrackingElement
beforeEach(() => {
  document.body.innerHTML = '<div data-track="bg sounds"></div>'
  table = document.body.firstElementChild as TrackingElement
})

test('a change reaches its followers and the store, the same value again does neither', () => {
  const heard: unknown[] = []
  table.ontrack = (name, value) => heard.push([name, value])
  expect(setAttr('bg', 'wood')).toBe(true)
  expect(setAttr('bg', 'wood')).toBe(false)
  expect(table.dataset.bg).toBe('wood')
  expect(heard).toEqual([['bg', 'wood']])
  expect(storedRecord()).toMatchObject({ bg: 'wood', premove: true })
})

test('a change keeps what another tab has stored meanwhile', () => {
  setAttr('figset', 'default')
  // Stands for the other tab: the store now says `simple`, while this page still has `default` in
  // memory. Saving `trumpleft` must not write the old value back.
  stored.setJson('attributes', { ...storedRecord(), figset: 'simple' })
  setAttr('trumpleft', true)
  expect(storedRecord()).toMatchObject({ figset: 'simple', trumpleft: true })
})

test('sounds that were turned off in one tab are off in all', () => {
  startSettings()
  setAttr('sounds', true)
  stored.setJson('attributes', { ...storedRecord(), sounds: false })
  // A browser sends this event only to the other tabs, so the test has to send it itself.
  window.dispatchEvent(new StorageEvent('storage', { key: 'attributes' }))
  expect(noSounds()).toBe(true)
})

test('"onstart" is for this page only, true only fills what is not set', () => {
  setAttr('bg', 'wood')
  setAttr('bg', 'canva', 'onstart')
  expect([table.dataset.bg, storedRecord()?.bg]).toEqual(['canva', 'wood'])
  expect(setAttr('bg', 'blue', true)).toBe(false)
  // For mode `true`, a value of false counts as not set, so `sounds` is filled while `bg` above is
  // refused.
  setAttr('sounds', false)
  expect(noSounds()).toBe(true)
  expect(setAttr('sounds', true, true)).toBe(true)
  expect(noSounds()).toBe(false)
})

test('an element starts to follow with the present value; a pinned value stays', () => {
  setAttr('premove', false)
  track(table, 'premove')
  // A false value is not written when following begins, hence no `data-premove`.
  expect([table.dataset.track, table.dataset.premove]).toEqual(['bg sounds premove', undefined])
  track(table, 'bg', 'stone')
  setAttr('bg', 'red')
  expect([table.dataset.track, table.dataset.bg]).toEqual(['sounds premove', 'stone'])
})

test('the side mode is told to the page', () => {
  const told: unknown[] = []
  window.addEventListener('sidemode', event => told.push((event as CustomEvent).detail))
  toggleSideMode()
  expect([sideMode(), document.documentElement.dataset.sidemode]).toEqual(['letters', 'letters'])
  toggleSideMode()
  expect(told).toEqual(['letters', 'arrows'])
})

test('what was stored is there after a reload; what cannot be read leaves the defaults', () => {
  stored.set('attributes', '{"bg":"sky","card_deck":"big"}')
  startSettings()
  expect([getAttr('card_deck'), table.dataset.bg]).toEqual(['big', 'sky'])

  stored.set('attributes', '{broken')
  // A new store, because the shared one already carries values from earlier tests.
  const fresh = new SettingsStore(stored)
  fresh.load()
  expect(fresh.attrs).toEqual({ bg: 'felt', sounds: true, premove: true })
  expect(fresh.readFailure).toContain('JSON')
})
