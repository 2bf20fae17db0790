/*
 * Exercises the images module in a real DOM: setMagic fills images that exist, fillMagicIMG makes
 * new ones as markup, and startPictures reacts to load and error events. The first tests compare
 * the resulting src, srcset, class and dataset. The last one lets the browser load pictures, so it
 * polls instead of asserting at once. All of them share the mutable env object.
 */
import { beforeEach, expect, test } from 'vitest'
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { html } from '../kit/construct'
import { fillMagicIMG, setMagic, startPictures } from './images'

const STORED = 'a'.repeat(32)

// One test switches ZENTOLA on, so the values are put back before each test.
beforeEach(() => {
  Object.assign(env, { IMGPATH: 'https://s', IMGEMBEDPATH: 'https://e', MAGICSTORAGE: 'https://m', ZENTOLA: false })
})

/**
 * Content of a template belongs to an inert document, so the image loads nothing until it is
 * appended to the page.
 */
const image = (attributes = '') => {
  const made = document.createElement('template')
  made.innerHTML = `<img ${attributes}>`
  return made.content.firstElementChild as HTMLImageElement
}
const sources = ({ src, srcset }: HTMLImageElement) => [src, srcset]

// Width 40 picks the steps 48 and 96, while 600 gets 1024 for both densities. Without a width
// setMagic assumes 48.
test.each([
  ['data-magictype="avatar" width="40"', STORED, `https://m/images/avatar/48/${STORED}`, `avatar/96/${STORED} 2x`],
  ['width="600"', STORED, `https://m/images/preview/1024/${STORED}`, `preview/1024/${STORED} 2x`],
  ['width="50"', '17', 'https://s/photo/96/17', 'photo/256/17 2x'],
  ['', 'S', 'https://s/icons/48/kobrl', 'icons/96/kobrl 2x'],
  ['', 'svg/misc/wood.svg', 'https://e/svg/misc/wood.svg', ''],
  ['', 'https://other/x.png', 'https://other/x.png', ''],
  ['data-origin="user_5"', '', 'https://s/svg/icons/ic_person_outline_black_18px.svg', ''],
  ['data-editable="yes"', '', 'https://e/svg/icons/photo_camera-24px.svg', ''],
])('an image %s shows %s', (attributes, id, src, double) => {
  const element = image(attributes)
  setMagic(element, id)
  expect([element.src, element.srcset.endsWith(double)]).toEqual([src, true])
})

// The id "-" yields no src at all, which sets the fade class and data-emptyfade; setMagic removes
// both once there is a picture.
test('an image made without a picture appears when it gets one', () => {
  const element = html(fillMagicIMG('-', { origin: 'team_5' })) as HTMLImageElement
  expect([element.hasAttribute('src'), element.classList.contains('fade')]).toEqual([false, true])
  setMagic(element, STORED)
  expect([element.classList.contains('fade'), element.dataset.magicid]).toEqual([false, STORED])
})

test('a made image names its picture and keeps a title as text', () => {
  const [icon, large, person] = [
    fillMagicIMG('bridge', 24),
    fillMagicIMG(STORED, 2000),
    fillMagicIMG('17', { type: 'avatar', origin: 'user_17', title: '"><script>' }),
  ].map(made => html(markup`${made}`) as HTMLImageElement)
  expect(sources(icon!)).toEqual([
    'https://s/icons/96/bridge',
    'https://s/icons/96/bridge 1x, https://s/icons/256/bridge 2x',
  ])
  expect([large?.src, large?.dataset.magictype]).toEqual([`https://m/images/preview/1024/${STORED}`, 'logo'])
  expect([person?.title, person?.dataset.origin, person?.dataset.magicid]).toEqual(['"><script>', 'user_17', ''])
  env.ZENTOLA = true
  const dropped = html(fillMagicIMG('17', { type: 'avatar' })) as HTMLImageElement
  expect([dropped.src.endsWith('ic_person_outline_black_18px.svg'), dropped.classList.contains('fade')]).toEqual([
    true,
    false,
  ])
})

test('a picture that cannot be had leaves its place empty, and is asked for again with the network', async () => {
  startPictures()
  const picture = image('src="data:image/png,none"')
  document.body.append(picture)
  await expect.poll(() => picture.classList.contains('fade')).toBe(true)
  // The listener must be in place before the bus fires, because the handler sets the same src
  // again and the repeated failure is the only sign of it.
  const isAskedAgain = new Promise(done => picture.addEventListener('error', done, { once: true }))
  Bus.fire('connected')
  await isAskedAgain
  picture.src = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='
  await expect.poll(() => picture.classList.contains('fade')).toBe(false)
  picture.remove()
})
