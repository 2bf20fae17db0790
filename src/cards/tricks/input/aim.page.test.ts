/*
 * Drives a durak table in a browser and presses shortly after the hand has changed, to pin down
 * which card such a press plays. Each helper sets up a hand, fixes the clock and the event times,
 * feeds a change and an offer, and dispatches synthetic events at a point on the screen. The
 * answer is read from the type=move line among those sent; undefined means that no card was
 * played. The cards must be at rest before the press, since its target is looked up by position.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { Card } from '../../deck/card'
import { makeCards } from '../cards.fixture'

beforeAll(() => page.viewport(1000, 700))

/** Three cards come in before the ten of diamonds, on which the user has their eye. What a press then plays. */
async function pressAfterNewCards(ms: number, offered: string, hand: 'mouse at rest' | 'mouse on its way' | 'finger') {
  const table = await makeCards('durak', 2, { records: { hands: 'h6dtc6,6' } })
  await table.rest()
  // Measured before the new cards arrive: the press later goes to this fixed point, whatever card
  // lies there by then.
  const { left, top } = table.cards.holders.hand(0)!.find('dt')!.getBoundingClientRect()
  const at = { clientX: left + 8, clientY: top + 40, bubbles: true, cancelable: true }
  // Long after the hand was dealt.
  const changedAt = performance.now() + 10_000
  // Two times are kept apart: performance.now() stays at changedAt, while events are stamped with
  // now. A press with ms = 400 thus comes exactly 400 ms after the change, however long the cards
  // really take to settle.
  let now = changedAt
  vi.spyOn(performance, 'now').mockReturnValue(changedAt)
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => now)
  onTestFinished(() => void vi.restoreAllMocks())

  await table.feed({ hands: 's6s7s8h6dtc6,6' })
  await table.feed({ move: { on: { plno: 0, cards: offered } } }, 0)
  await expect.poll(() => table.game.input.dragInfo?.active).toBe(true)
  await table.rest()
  const target = document.elementFromPoint(at.clientX, at.clientY)!
  const pointerType = hand === 'finger' ? 'touch' : 'mouse'
  // A mouse that has come from elsewhere.
  target.dispatchEvent(new PointerEvent('pointermove', { ...at, clientX: 0, pointerType }))
  // The last movement makes the difference between the two mice: at rest it is stamped 100 ms
  // before the change, on its way 50 ms before the press, which is 350 ms after the change for ms
  // = 400.
  now = changedAt + (hand === 'mouse at rest' ? -100 : ms - 50)
  target.dispatchEvent(new PointerEvent('pointermove', { ...at, pointerType }))
  now = changedAt + ms
  target.dispatchEvent(new PointerEvent('pointerdown', { ...at, pointerType }))
  for (const type of ['mousedown', 'mouseup', 'click']) target.dispatchEvent(new MouseEvent(type, at))
  const [sent] = table.sent.filter(line => line.includes('type=move'))
  return { played: /data="(\w+)"/.exec(sent ?? '')?.[1], there: target.closest<Card>('.solid_card')!.str }
}

const ALL = 's6s7s8h6dtc6'
test.each<[...Parameters<typeof pressAfterNewCards>, played: string]>([
  [250, ALL, 'finger', 'the card that stood there'],
  [250, 's6s7s8h6c6', 'finger', 'none'],
  [450, ALL, 'mouse at rest', 'the card that stood there'],
  // They may have aimed at either, or while it was gliding.
  [400, ALL, 'mouse on its way', 'none'],
  [400, ALL, 'finger', 'none'],
  [550, ALL, 'mouse at rest', 'the card that lies there now'],
])('%i ms after new cards have come (%s), a press by a %s plays %s', async (ms, offered, hand, expected) => {
  const { played, there } = await pressAfterNewCards(ms, offered, hand)
  expect(there).not.toBe('dt')
  // 'none' has no key in this table, so it gives undefined, just as an unsent move does.
  expect(played).toBe({ 'the card that stood there': 'dt', 'the card that lies there now': there }[expected])
})

/** The seven of spades goes, and the others close up. What a finger plays 400 ms later where the six of clubs lies now. */
async function pressAfterLostCard(isOwn: boolean, newCards: string) {
  const table = await makeCards('durak', 2, { records: { hands: 's7h6dtc6,6' } })
  const offer = async (cards: string) => {
    await table.feed({ move: { on: { plno: 0, cards } } }, 0)
    await expect.poll(() => table.game.input.dragInfo?.active).toBe(true)
    await table.rest()
  }
  await offer('s7h6dtc6')
  const playedAt = performance.now() + 10_000
  let now = playedAt
  vi.spyOn(performance, 'now').mockReturnValue(playedAt)
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => now)
  onTestFinished(() => void vi.restoreAllMocks())
  const press = (code: string, dx: number) => {
    const { left, top } = table.cards.holders.hand(0)!.find(code)!.getBoundingClientRect()
    const at = { clientX: left + dx, clientY: top + 40, bubbles: true, cancelable: true, pointerType: 'touch' }
    const target = document.elementFromPoint(at.clientX, at.clientY)!
    target.dispatchEvent(new PointerEvent('pointerdown', at))
    target.dispatchEvent(new MouseEvent('mousedown', at))
    target.dispatchEvent(new PointerEvent('pointerup', at))
    for (const type of ['mouseup', 'click']) target.dispatchEvent(new MouseEvent(type, at))
  }
  if (isOwn) press('s7', 8)
  // With 's8s9' the hand becomes s8s9h6dtc6: two cards come as the seven goes, while the next
  // offer still names just the three old ones.
  await table.feed({ hands: `${newCards}h6dtc6,6` })
  await offer('h6dtc6')
  // Drops the line that the seven has sent, which would otherwise be found first and pass for the
  // answer to the second press.
  table.sent.length = 0
  now += 400
  press('c6', 25)
  return /data="(\w+)"/.exec(table.sent.find(line => line.includes('type=move')) ?? '')?.[1]
}

test.each([
  ['a card has gone by itself', false, '', undefined],
  ['the user has played a card', true, '', 'c6'],
  ['the user has played a card and others have come', true, 's8s9', undefined],
])('when %s, the next press counts for what lies there, or for none', async (_, isOwn, newCards, expected) => {
  expect(await pressAfterLostCard(isOwn, newCards)).toBe(expected)
})
