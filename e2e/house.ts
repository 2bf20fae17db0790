import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect } from 'vitest'
import { type House, openHouse } from './harness'

/**
 * One house for the tests of a file. A page's error or missing file fails its test; a fault that the service saw fails
 * the file.
 */
export function houseOfTests(browserFlags?: string[]): House {
  const house = {} as House
  beforeAll(async () => {
    Object.assign(house, await openHouse(browserFlags))
  })
  afterEach(async () => {
    await Promise.all(house.browser.contexts().map(context => context.close()))
    expect(house.errors.splice(0)).toEqual([])
    // Markup that a test sends as a name is no file's.
    expect(house.missing.splice(0).filter(address => !address.includes('%3C'))).toEqual([])
  })
  afterAll(async () => {
    const { faults } = await house.service()
    await house.close()
    expect(faults).toEqual([])
  })
  return house
}

/** Waits for a notice. Over a window, its text stands there a second time for whoever listens. */
export const toast = (page: Page, text: string | RegExp) => page.locator('.toast').getByText(text).first().waitFor()
