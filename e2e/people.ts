import type { BrowserContext, BrowserContextOptions, Page } from 'playwright-core'
import type { House } from './harness'

type Storage = Awaited<ReturnType<BrowserContext['storageState']>>

/** The header's picture of whoever is signed in. */
export const me = (page: Page) => page.locator('#myself .signed ozu-person[data-id]:not([data-id^="-"])')

/** Fills the open sign-in window as one of the local service's people. */
export async function fillSignIn(page: Page, name: string): Promise<void> {
  await page.getByLabel('Email', { exact: true }).fill(`${name}@site.example`)
  await page.getByLabel('Password', { exact: true }).fill(name)
  await page.keyboard.press('Enter')
}

export async function signIn(page: Page, name: string): Promise<Page> {
  await page.locator('#myself .signin').click()
  await fillSignIn(page, name)
  await me(page).waitFor({ state: 'attached' })
  return page
}

/** A new browser in which the person has just signed in by e-mail. */
export async function signedIn(house: House, name: string, path = '/', options?: BrowserContextOptions): Promise<Page> {
  return signIn(await house.visit(path, options), name)
}

/** Opens new browsers of people who have signed in on an earlier day: each goes through the window only once. */
export function returningPeople(house: House, options?: BrowserContextOptions) {
  const kept = new Map<string, Promise<Storage>>()
  const firstVisit = async (name: string) => {
    const context = (await signedIn(house, name, '/sandbox')).context()
    const storage = await context.storageState()
    await context.close()
    return storage
  }
  return async (name: string, path = '/'): Promise<Page> => {
    const storage = kept.get(name) ?? firstVisit(name)
    kept.set(name, storage)
    const page = await house.visit(path, { ...options, storageState: await storage })
    await me(page).waitFor({ state: 'attached' })
    return page
  }
}
