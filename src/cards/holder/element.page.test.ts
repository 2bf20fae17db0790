/*
 * Checks in a real page that the custom element makes one holder for its table and that the holder
 * can then show cards.
 */
import { expect, test } from 'vitest'
import { markup } from '../../base/markup'
import { html } from '../../runtime/kit/elements'
import { makeCards } from '../tricks/cards.fixture'
import type { OzuCardholder } from './element'

test('markup in the play area becomes a holder of that table, and stays the same one when it is moved', async () => {
  const { cards, rest } = await makeCards('pref', 3)
  const element = html(markup`<div is="ozu-cardholder" data-id="spare"></div>`) as OzuCardholder
  element.style.cssText = 'position: absolute; left: 20px; top: 20px; width: 200px; height: 90px'
  cards.panel.append(element)
  // Moving the element connects it a second time; a second holder would appear as another entry
  // with the same id.
  cards.panel.prepend(element)
  expect([...cards.table.allCardHolders].filter(({ id }) => id === 'spare')).toEqual([element.cardHolder])
  element.cardHolder!.setStr('sak')
  await rest()
  await expect.poll(() => element.cardHolder!.cards.filter(card => card.isVisible)).toHaveLength(2)
})
