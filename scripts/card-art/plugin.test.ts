/*
 * Runs through PACK for each deck that has pictures and checks that the addresses it gives lead to
 * drawings in CARD_PICTURES.
 */
import { expect, it } from 'vitest'
import { PACK } from '../../src/cards/deal/cards'
import { decks } from '../../src/cards/deck/decks'
import { CARD_PICTURES } from './plugin'

it.each([...decks].filter(([, deck]) => deck.image))('draws every picture that the deck %s asks for', (_, deck) => {
  const drawn = new Map<string, string | undefined>()
  for (const code of PACK) {
    // The map's keys have no leading slash; the fragment, if there is one, names a single group
    // inside a sprite.
    const [file = '', fragment] = deck.image!(code).slice(1).split('#')
    if (!drawn.has(file)) drawn.set(file, CARD_PICTURES.get(file)?.())
    expect(drawn.get(file)?.includes(fragment ? `<g id="${fragment}">` : '<path'), code).toBe(true)
  }
  expect([...drawn.values()].filter(picture => /undefined|NaN/.test(picture ?? ''))).toEqual([])
})
