import type { BrowserContextOptions, Page } from 'playwright-core'
import type { House } from './harness'

/** A new browser in which one of the local service's people has signed in by e-mail. */
export async function signedIn(house: House, name: string, path = '/', options?: BrowserContextOptions): Promise<Page> {
  const page = await house.visit(path, options)
  await page.locator('#myself .signin').click()
  await page.getByLabel('Email', { exact: true }).fill(`${name}@site.example`)
  await page.getByLabel('Password', { exact: true }).fill(name)
  await page.keyboard.press('Enter')
  await page.locator('#myself .signed').waitFor()
  return page
}
