import { test } from 'vitest'
import { DESKTOP, EVENING_MS, spendEvening } from './evening'
import { houseOfTests } from './house'

const house = houseOfTests()

test(
  'a whole evening in one page: every screen is sound, and nothing is left for the next person',
  () => spendEvening(house, DESKTOP),
  EVENING_MS,
)
