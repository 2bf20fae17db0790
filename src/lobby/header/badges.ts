import type { Loot } from '../../core/state'
import { flagOf, numberOf, textOf } from '../../gate/read'

/** What a badge on the user's picture shows. */
export interface Badge {
  id: string
  picture: string
  title: string
}

const PENALTIES = ['pinkcard', 'yellowcard']

const kindOf = ({ strid, picture }: Loot) => (textOf(strid) || textOf(picture) || '').toLowerCase()

const badgeOf = (loot: Loot): Badge => ({
  id: String(loot.id),
  picture: textOf(loot.picture) ?? '',
  title: textOf(loot.title) || textOf(loot.name) || '',
})

/** The user's penalty card and the sign of the premium, among what the user has at this moment. */
export function badgesOf(
  loots: readonly Loot[],
  isPremium: boolean,
  now = Date.now(),
): { penalty: Badge | undefined; premium: Badge | undefined } {
  const held = loots.filter(
    ({ active, validtill }) => flagOf(active) && (numberOf(validtill) ?? Number.POSITIVE_INFINITY) * 1000 > now,
  )
  const bad = held.filter(({ positive }) => !flagOf(positive))
  const [penalty] = PENALTIES.flatMap(kind => bad.find(loot => kindOf(loot).includes(kind)) ?? [])
  const premium = held.find(loot => flagOf(loot.positive) && loot.strid === 'premium')
  return {
    penalty: penalty && badgeOf(penalty),
    premium: premium ? badgeOf(premium) : isPremium ? { id: '', picture: '', title: '{Premium}' } : undefined,
  }
}
