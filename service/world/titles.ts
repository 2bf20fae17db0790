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
  'Beginners first',
  'Тихий вечер',
  'Dobry wieczór',
  'Ще одну партію',
  'Best of three',
  'Кофе и карты',
  'No hurry',
  'Vakaro žaidimas',
]

/** Titles as their owners may write them: none of it is anything but text. */
const AWKWARD = [
  '<img src=x onerror=alert(1)>',
  'Стол для тех, кто никуда не торопится, любит долгие партии и длинные разговоры о них до самого утра',
  'שולחן ערב פתוח לכולם',
  '{clubnoplayersyet,%3Cimg%20src%3Dx%20onerror%3Dalert(1)%3E}',
  '"Quotes" & <b>bold</b> {brace',
]

/** A title that none of the taken ones repeats, as long as there are enough. */
export function tableTitle(random: Random, taken: readonly string[] = []): string {
  const free = USUAL.filter(title => !taken.includes(title))
  return pick(random, free.length > 0 ? free : USUAL)
}

/** Tables that stay all evening take the awkward titles in turn. */
export const awkwardTitle = (turn: number): string => AWKWARD[turn % AWKWARD.length]!
