/*
 * Draws two queue tiles in turn into the same spot and dispatches presses at them, while a spy
 * takes the lines that would go to the gate. `performance.now()` and the time stamps of events
 * both read `now`, so how recent a change looks depends on the steps added here, not on the speed
 * of the machine.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { Scope } from '../../base/scope'
import { fillSlot } from '../../base/slots'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { beforeChange, watchPresses } from '../../runtime/kit/press'
import { Queue, readQueue } from './queue'
import { RegerTile } from './tile'

test('a press on a queue joins none that has just taken its place, and its own however many wait there by now', async () => {
  const scope = new Scope()
  onTestFinished(() => scope.end())
  watchPresses(scope)
  session.uid = '17'
  fillSlot('gateConnect', () => {})
  const play = vi.spyOn(wsGate, 'sendPlay').mockResolvedValue({ ok: true })
  let now = performance.now() + 10_000
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => now)
  onTestFinished(() => void vi.restoreAllMocks())

  const make = (id: string) => {
    const queue = new Queue(id, readQueue({ game: 'chess', title: `Queue ${id}`, active: 1, instant: 1 })!, () => {})
    return { queue, tile: new RegerTile(queue) }
  }
  const [free, paid] = [make('5'), make('6')]
  const list = document.body.appendChild(document.createElement('div'))
  const show = async ({ tile }: typeof free) => {
    beforeChange()
    tile.draw()
    list.replaceChildren(tile.holder)
    await new Promise(requestAnimationFrame)
  }
  const press = async ({ tile: { holder } }: typeof free) => {
    const { left, top } = holder.getBoundingClientRect()
    const at = { clientX: left + 4, clientY: top + 4, bubbles: true, detail: 1 }
    for (const type of ['pointerdown', 'click']) holder.dispatchEvent(new PointerEvent(type, at))
    await new Promise(resolve => setTimeout(resolve))
    // Taking the calls out leaves none for the next press. The pattern reads one digit, so an id
    // here must have just one: `reger=16` would come out as '1'.
    return play.mock.calls.splice(0).map(([line]) => /reger=(\d)/.exec(line)?.[1])
  }
  await show(free)
  now += 1000
  await show(paid)
  // No time has passed since this tile replaced the other, so nothing is sent; a second later the
  // same press goes through.
  expect(await press(paid)).toEqual([])
  now += 1000
  expect(await press(paid)).toEqual(['6'])
  now += 1000
  // The count alters the tile's look but not its `data-decides`, so the press after this redraw
  // counts without a further step of the clock.
  paid.queue.count = '3'
  await show(paid)
  expect(await press(paid)).toEqual(['6'])
})
