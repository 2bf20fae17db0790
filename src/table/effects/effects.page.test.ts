/*
 * Checks the effects on elements that stand in a live page, since they depend on measured boxes
 * and running animations. The elements are placed through one helper that also removes them when
 * the test finishes, so tests do not see each other's leftovers.
 */
import { expect, onTestFinished, test } from 'vitest'
import { rollNumber } from '../../runtime/animation/roll-number'
import { construct } from '../../runtime/kit/construct'
import { dust } from './dust'
import { shake } from './motion'
import { rollTo } from './roll'

function placed(description: string): HTMLElement {
  const element = construct(description, document.body)
  onTestFinished(() => element.remove())
  return element
}

test('a movement adds to the place that a transform gives', () => {
  const card = placed('.card ace')
  card.style.transform = 'translateY(100px)'
  const { top, left } = card.getBoundingClientRect()
  shake(card)
  // Set by hand to 150 of 500 ms, where the sideways offset is not zero, so nothing has to be
  // waited for.
  card.getAnimations()[0]!.currentTime = 150
  expect(card.getBoundingClientRect().top).toBe(top)
  expect(card.getBoundingClientRect().left).not.toBe(left)
})

test('a change during a roll is made at once, and the roll still makes its own', async () => {
  const badge = placed('.badge 1')
  const made: number[] = []
  await Promise.all([1, 2].map(step => rollTo(badge, () => made.push(step))))
  // The second call finds the badge already rolling and changes it at once, while the first still
  // waits for its quarter turn.
  expect(made).toEqual([2, 1])
})

test('a number that rolls again before it has come to rest ends as plain text', async () => {
  const score = placed('span 1')
  rollNumber(score, 2)
  rollNumber(score, 3)
  await expect.poll(() => [score.innerHTML, score.style.cssText]).toEqual(['3', ''])
})

test('the last item that turns to dust takes its list along', async () => {
  const list = placed('.dustable')
  await dust(construct('.item cup', list), { cell: 200, duration: 10 })
  expect([list.childElementCount, list.className, document.querySelector('.dustoverlay')]).toEqual([
    0,
    'dustable display_none',
    null,
  ])
})
