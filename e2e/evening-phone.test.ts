import { test } from 'vitest'
import { EVENING_MS, spendEvening } from './evening'
import { houseOfTests } from './house'

const house = houseOfTests()

const PHONE = {
  locale: 'ru-RU',
  colorScheme: 'dark',
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
  reducedMotion: 'reduce',
} as const

test('the same evening by taps on a phone, in the dark and in Russian', () => spendEvening(house, PHONE), EVENING_MS)
