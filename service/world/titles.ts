import type { Random } from '../../src/base/clock'
import { pick } from './random'

const USUAL = [
  'Evening table',
  'Вечерний стол',
  'Без спешки',
  'Только свои',
  'Friends welcome',
  'Добрый вечір',
  'Fast game',
  'Until midnight',
  'За чаем',
  'Учимся вместе',
  'Kava ir kortos',
  'До победы',
  'One more game',
  'Спокойная партия',
  'Sunday club',
  'На вылет',
]

/** Titles as their owners may write them: none of it is anything but text. */
const AWKWARD = [
  '<img src=x onerror=alert(1)>',
  'Стол для тех, кто никуда не торопится, любит долгие партии и длинные разговоры о них до самого утра',
  'שולחן ערב פתוח לכולם',
  '{clubnoplayersyet,%3Cimg%20src%3Dx%20onerror%3Dalert(1)%3E}',
  '"Quotes" & <b>bold</b> {brace',
]

/** The title of a table; those that stay all evening take the awkward ones in turn. */
export const tableTitle = (random: Random, lasting?: number) =>
  lasting === undefined ? pick(random, USUAL) : AWKWARD[lasting % AWKWARD.length]!
