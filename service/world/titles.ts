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

/** A title that none of the taken ones repeats, as long as there are enough. */
export function tableTitle(random: Random, taken: readonly string[] = []): string {
  const free = USUAL.filter(title => !taken.includes(title))
  return pick(random, free.length > 0 ? free : USUAL)
}
