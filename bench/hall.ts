import { atLeast, atMost, noted, type Section } from './figure'

const TABLES = 500
const CHANGES = 50
const FRAMES = 480
/** What a hand scrolls in a frame of 1/60 s, px. */
const STEP = 25

/** How a full hall scrolls while people sit down and stand up in it. */
export const hall: Section = async function* (open) {
  const house = await open()
  // A plain list tells no places: each table tells its own.
  for (const plain of [false, true]) {
    await house.service({ crowd: { tables: TABLES, perSecond: CHANGES, plain } })
    const page = await house.visit(plain ? '/sandbox2' : '/sandbox')
    await page.locator('ozu-tableitem .title').first().waitFor()
    await page.mouse.move(500, 400)
    const { rate, late } = await page.evaluate(scroll, { frames: FRAMES, step: STEP })
    const list = `${TABLES} tables${plain ? ' in a plain list' : ''}, ${CHANGES} changes a second`
    yield atLeast(60, `${list}: scrolling`, Math.round(rate), 'fps')
    yield noted(`  late frames of ${FRAMES}`, late)
    await page.waitForTimeout(3000)
    const { followed, far } = await page.evaluate(followedTiles)
    yield noted('  tiles followed', followed)
    yield atMost(0, '  of them more than a screen out of sight', far)
    await page.close()
  }
}

/** Scrolls by the same way in every frame; a frame is late when it misses its turn at 60 a second. */
async function scroll({ frames, step }: { frames: number; step: number }) {
  const room = document.querySelector('.room')!
  const start = await new Promise(requestAnimationFrame)
  let [last, late] = [start, 0]
  for (let frame = 0; frame < frames; frame++) {
    room.scrollTop += step
    const now = await new Promise(requestAnimationFrame)
    if (now - last > 25) late++
    last = now
  }
  return { rate: (frames * 1000) / (last - start), late }
}

function followedTiles() {
  const boxes = [...document.querySelectorAll('ozu-tableitem[data-subscribed]')].map(tile =>
    tile.getBoundingClientRect(),
  )
  const far = boxes.filter(({ top, bottom }) => bottom < -innerHeight || top > 2 * innerHeight)
  return { followed: boxes.length, far: far.length }
}
