/*
 * Carries a piece with the mouse while counting the page's layout reads and tracing its tasks. The
 * piece is pressed first, then the counters are put in, then the trace runs over the movement, so
 * the work of the press itself stays out of the count. The counters replace members of the page's
 * own objects and stay there until the page is gone.
 */
import type { Page } from 'playwright-core'
import { longestTask, tasksDuring } from './browser'
import { atMost, type Figure } from './figure'

const STEPS = 60

/** Presses a piece and carries it across the table. */
export async function drag(page: Page, piece: string, selector: string): Promise<Figure[]> {
  const element = page.locator(selector).first()
  await element.hover()
  // A table that has just opened, or seen a move, checks its layout again for some seconds.
  await page.waitForTimeout(6000)
  const { x, y } = (await element.boundingBox())!
  await page.mouse.down()
  const count = await page.evaluateHandle(countLayoutReads)
  const tasks = await tasksDuring(page, () => page.mouse.move(x + 300, y - 300, { steps: STEPS }))
  const reads = await count.evaluate(({ reads }) => reads)
  // Proves that a drag was really under way; a press that picked up nothing could also read no
  // layout and pass.
  await page.locator('[dragged=drag]').waitFor()
  return [
    atMost(0, `Dragging a ${piece}: reads of the layout`, reads),
    ...longestTask(16, `Dragging a ${piece}`, tasks),
  ]
}

function countLayoutReads(): { reads: number } {
  const count = { reads: 0 }
  const reading = /^(offset|client|scroll)(Width|Height|Top|Left)$|ClientRects?$|FromPoint$|^getComputedStyle$/
  for (const owner of [Element.prototype, HTMLElement.prototype, Document.prototype, window]) {
    for (const [name, member] of Object.entries(Object.getOwnPropertyDescriptors(owner))) {
      if (!reading.test(name)) continue
      const kind = member.get ? 'get' : 'value'
      const read = member[kind]
      // The rest of the member is kept, so setting `scrollTop` still works and is not counted as a
      // read.
      Object.defineProperty(owner, name, {
        ...member,
        [kind](...given: unknown[]) {
          count.reads++
          return read.apply(this, given)
        },
      })
    }
  }
  return count
}
