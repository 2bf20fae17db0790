import { openHouse } from '../e2e/harness'

const TABLES = 500
const CHANGES = 50
const FRAMES = 480
/** What a hand scrolls in a frame of 1/60 s, px. */
const STEP = 25

/** How a full hall scrolls while people sit down and stand up in it. */
export async function bench(): Promise<string[]> {
  return [...(await benchList(false)), ...(await benchList(true))]
}

/** A plain list tells no places: each table tells its own. */
async function benchList(plain: boolean): Promise<string[]> {
  const house = await openHouse()
  try {
    await house.service({ crowd: { tables: TABLES, perSecond: CHANGES, plain } })
    const page = await house.visit(plain ? '/sandbox2' : '/sandbox')
    await page.locator('ozu-tableitem .title').first().waitFor()
    await page.mouse.move(500, 400)
    const { late, longest, followed } = await page.evaluate(scroll, { frames: FRAMES, step: STEP })
    const change = `${CHANGES} changes a second${plain ? ', in a plain list' : ''}`
    return [
      `Scrolling through ${TABLES} tables with ${change}: ${late} of ${FRAMES} frames late, longest task ${longest} ms`,
      `Of ${TABLES} tables ${followed} are followed at the end`,
    ]
  } finally {
    await house.close()
  }
}

/** Scrolls by the same way in every frame; a frame is late when it misses its turn at 60 a second. */
function scroll({ frames, step }: { frames: number; step: number }) {
  const room = document.querySelector('.room')!
  let longest = 0
  new PerformanceObserver(list => {
    for (const { duration } of list.getEntries()) longest = Math.max(longest, Math.round(duration))
  }).observe({ type: 'longtask' })
  return new Promise<{ late: number; longest: number; followed: number }>(resolve => {
    let late = 0
    let last = 0
    const next = (now: number) => {
      if (last > 0 && now - last > 25) late++
      last = now
      room.scrollTop += step
      if (frames-- > 0) requestAnimationFrame(next)
      else resolve({ late, longest, followed: document.querySelectorAll('ozu-tableitem[data-subscribed]').length })
    }
    requestAnimationFrame(next)
  })
}
