/*
 * Pins how sizes are chosen for pictures of people, which initials and colour stand in for a
 * picture, and how the line about a person's whereabouts is built from data of uncertain shape.
 */
import { expect, test } from 'vitest'
import { env } from '../base/env'
import { initialsAvatar } from '../runtime/pictures/initials'
import { avatarStep, faceFor } from './avatar'
import { whereSubtitle } from './where'

// Rounds down, so 50 gives 48, but never below the smallest step: 10 still gives 24.
test.each([
  [10, 24],
  [50, 48],
  [64, 64],
  [500, 96],
])('%i px hold an avatar of %i px', (px, step) => {
  expect(avatarStep(px)).toBe(step)
})

// An even division wins over the nearest size: for 32, 96 is three times as large, while 48 would
// leave a remainder. Neither 256 nor 512 divides by 100, so the next larger one, 256, is taken.
test.each([
  [32, 96],
  [48, 48],
  [64, 256],
  [100, 256],
  [600, 512],
])('%i px are drawn from a face of %i px', (px, size) => {
  expect(faceFor(px)).toBe(size)
})

const initials = (name: string, id = '17') => {
  const address = initialsAvatar({ id, getShowName: name })
  // The picture is a data address; the SVG text follows its first comma.
  return address && decodeURIComponent(address.slice(address.indexOf(',') + 1))
}

test.each([
  ['Anna Maria Ivanova', '>AM</text>'],
  ['élodie', '>É</text>'],
  ['<img src=x> & co', '>&#60;S</text>'],
  ['👩‍🚀🇫🇷', '>👩</text>'],
])('%s has initials', (name, text) => {
  expect(initials(name)).toContain(text)
})

test.each(['', '  ', '@owl', '{Robot}'])('"%s" is no name to take initials of', name => {
  expect(initials(name)).toBeUndefined()
})

test('the colour belongs to the id, not to the name', () => {
  const color = (name: string, id: string) => /fill="(#\w+)"/.exec(initials(name, id) ?? '')?.[1]
  expect(color('Anna', '17')).toBe(color('Boris', '17'))
  expect(color('Anna', '17')).not.toBe(color('Anna', '18'))
  expect(color('Anna', 'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11')).toMatch(/^#/)
})

test('tells where a person is, with whatever users wrote as text', () => {
  env.IMGEMBEDPATH = '/pics'
  const shown = (where: unknown) => {
    const place = whereSubtitle(where)
    return place && [place.html.html, place.href, place.playing]
  }
  const icon = '<img src="/pics/icons/64/bridge.png" width="16" height="16" alt="">'
  expect(shown({ text: '{Bridge}', icon: 'bridge', score: { a: 3, b: 1 }, mood: -1, location: 'g/101' })).toEqual([
    `${icon} · {Bridge} · <span class="losing">3:1</span>`,
    '/g/101',
    true,
  ])
  // Markup in the text is escaped, and the doubled slash is reduced to one, so the link stays a
  // path on this host.
  expect(shown({ text: '<b>1</b>', icon: 'bridge', location: '//host.example/x' })).toEqual([
    '&lt;b&gt;1&lt;/b&gt;',
    '/host.example/x',
    false,
  ])
  expect(shown({ text: 'Cup', icon: 'x" onerror="1', score: 5 })).toEqual(['Cup · 5', '', true])
  // A score of 0:0 is still a score, so the person counts as playing.
  expect(shown({ text: 'Belote', score: { a: 0, b: 0 } })).toEqual(['Belote · 0:0', '', true])
  expect(shown('In the lobby')).toEqual(['In the lobby', '', false])
  for (const nothing of ['', null, {}, { icon: 'bridge', score: '' }]) expect(whereSubtitle(nothing)).toBeUndefined()
})
