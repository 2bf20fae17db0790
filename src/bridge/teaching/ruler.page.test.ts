/*
 * Drives an exercise in a page through the bus alone: a script and a bid are fired as events, and
 * the text fired back as `fromserver` is gathered and searched for the expected records.
 */
import { expect, onTestFinished, test } from 'vitest'
import { Bus } from '../../base/bus'
import './ruler'

test('an exercise is driven by the bus: a script and moves go in, records come out', async () => {
  let wire = ''
  onTestFinished(Bus.on('fromserver', text => void (wire += text)))
  onTestFinished(() => localStorage.clear())
  Bus.fire('fetched', { name: '_drill', data: 'board s\nme s\n#1N\nok Right' })
  await expect.poll(() => wire).toContain('.bidbox {"only":"n1"')
  Bus.fire('sendmove', { name: '_drill', move: 'bid n1' })
  await expect.poll(() => wire).toContain('.dialog completereplay\n.bigstate OK. Right')
  expect(wire).toMatch(/^SET _drill\.\n\.game /)
})
