/*
 * Runs the same simulation for eight seconds with one runner and then with several, and compares
 * their deals a second. Each run has its own page, which also tells how long the button takes to
 * stop the work.
 */
import { availableParallelism } from 'node:os'
import { atLeast, below, noted, type Section } from './figure'

const LINK = '/simulations#s=akq52.k93.a76.54&n.hcp=8-10&contract=4sS'
const SECONDS = 8

/** How a simulation gains by more runners, and how soon it stops. */
export const simulation: Section = async function* (open) {
  const house = await open()
  const run = async (runners: number) => {
    const page = await house.visit(LINK)
    // Storage belongs to the site, so the page must be open before the number is set. The detour
    // over a blank page makes the second visit a full load, which a link differing at most in its
    // hash would not cause.
    await page.evaluate(count => localStorage.setItem('distribution_runners', String(count)), runners)
    await page.goto('about:blank')
    await page.goto(house.address + LINK)
    const main = page.locator('.sim [data-do=main]')
    await main.click()
    await page.waitForTimeout(SECONDS * 1000)
    const stop = await main.evaluate(async (button: HTMLElement) => {
      const start = performance.now()
      button.click()
      while (button.textContent === 'Stop') await new Promise(requestAnimationFrame)
      return performance.now() - start
    })
    const [boards = 0, seconds = 1] = (await page.locator('.sim_count > span').innerText())
      .match(/[\d.]+/g)!
      .map(Number)
    await page.context().close()
    return { rate: boards / seconds, stop }
  }
  // With 8 processors this gives 3 runners and an aim of 2.4 times; with 2 it is raised to 1.
  const count = Math.max(1, Math.floor((availableParallelism() - 1) / 2))
  const [one, many] = [await run(1), await run(count)]
  yield noted('Deals a second on one runner', one.rate)
  yield atLeast(0.8 * count, `On ${count} runners, against one`, many.rate / one.rate, 'times')
  yield below(1000, '"Stop" ends a simulation', many.stop, 'ms')
}
