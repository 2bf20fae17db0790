import type { Page } from 'playwright-core'

/** North, East, South, West: North and South take every trick. */
export const DEAL = 't98.akq.a53.kq42 765.j76.qjt.jt98 akqj2.t98.k42.a3 43.5432.9876.765'
export const OFFERED = '.solid_card[draggable_old]'

/** Each open card with its place: "0:sa", "2move:d2". */
export const cardsIn = (page: Page, selector: string): Promise<string[]> =>
  page.evaluate(
    selector =>
      [...document.querySelectorAll<HTMLElement & { str: string }>(`.solid_card:is(${selector})`)]
        .map(card => `${card.dataset.owner}:${card.str}`)
        .sort(),
    selector,
  )

/** Presses a button of the bidding box; a higher bid of bridge is unfolded first. */
export async function makeCall(page: Page, call: string): Promise<void> {
  const box = page.locator('.bidbox.visible')
  const [button, more] = [box.locator(`button[data-code="${call}"]`), box.locator('.morelines')]
  await button.or(more).first().waitFor()
  if ((await button.count()) === 0) await more.click()
  await button.click()
}

/** People see a hand at rest before they press a card in it, and other presses may not count: the browser waits too. */
export const handsRest = (page: Page) =>
  page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLElement & { former?: { until: number }[] }>('.solid_card')].every(
      ({ former = [] }) => former.every(({ until }) => until < performance.now() - 500),
    ),
  )

/** Waits for the user's turn, and plays the first card on offer; without one, presses the button for "no card". */
export async function playCard(page: Page): Promise<void> {
  await page.locator(`${OFFERED}, .specialmove.visible`).first().waitFor()
  await handsRest(page)
  const card = page.locator(OFFERED).first()
  if (await card.count()) await card.click({ position: { x: 8, y: 16 } })
  else await page.locator('.specialmove.visible').click()
}

/** Waits for a card among those that the selector names, and clicks its index. */
export async function clickCard(page: Page, code: string, selector = '[data-owner]'): Promise<void> {
  const found = await page.waitForFunction(
    ([code, selector]) =>
      [...document.querySelectorAll<HTMLElement & { str: string }>(`.solid_card:is(${selector})`)].find(
        card => card.str === code,
      ),
    [code, selector],
  )
  await handsRest(page)
  await found.asElement()?.click({ position: { x: 8, y: 16 } })
}
