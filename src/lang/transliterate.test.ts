/*
 * Checks the letter mapping by itself, then the conditions under which a text is mapped at all, by
 * switching edition flags on the shared env object.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { env } from '../base/env'
import { toLatin, transliterated } from './transliterate'

afterEach(() => {
  vi.unstubAllGlobals()
  Object.assign(env, { OZVENA: false, VIZIDOVOVADI: false })
})

test('Cyrillic in Latin letters', () => {
  expect(toLatin('щи чай подъезд Мёд ПОДЪЕЗД Йод йод Щука <b>Яна</b> ї')).toBe(
    'shchi chai podezd Med PODЪEZD Jod iod Shchuka <b>Yana</b> ї',
  )
})

test('who reads Latin letters depends on the edition, the language and the session', () => {
  vi.stubGlobal('navigator', { languages: ['en', 'de'] })
  expect(transliterated('чай', 'en')).toBe('чай')
  env.OZVENA = true
  expect(['en', 'uk', 'ru'].map(language => transliterated('чай', language))).toEqual(['chai', 'чай', 'чай'])
  // With this flag the session decides instead of the browser's languages, and the test runs as a
  // guest.
  env.VIZIDOVOVADI = true
  expect(['en', 'uk', 'ru'].map(language => transliterated('чай', language))).toEqual(['chai', 'чай', 'чай'])
})
