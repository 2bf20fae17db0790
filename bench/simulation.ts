import { availableParallelism } from 'node:os'
import { openHouse } from '../e2e/harness'

const LINK = '/simulations#s=akq52.k93.a76.54&n.hcp=8-10&contract=4sS'
const SECONDS = 8

/** How a simulation gains by more runners, and how soon it stops. */
export async function bench(): Promise<string[]> {
  const house = await openHouse()
  const run = async (runners: number) => {
    const page = await house.visit(LINK)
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
  try {
    const count = Math.max(1, Math.floor((availableParallelism() - 1) / 2))
    const [one, many] = [await run(1), await run(count)]
    return [
      `One runner does ${one.rate.toFixed(0)} deals a second, ${count} do ${(many.rate / one.rate).toFixed(2)} times as many (aim: ${(0.8 * count).toFixed(1)})`,
      `"Stop" ends a simulation in ${many.stop.toFixed(0)} ms (aim: below 1000)`,
    ]
  } finally {
    await house.close()
  }
}
