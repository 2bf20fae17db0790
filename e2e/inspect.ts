import axe from 'axe-core'
import type { Page } from 'playwright-core'

type WithAxe = typeof globalThis & { axe: typeof axe }

/** Colours and places are judged at rest: what fades or flies is let finish, what turns for ever is not waited for. */
const comeToRest = (page: Page) =>
  page.evaluate(() => {
    const ending = document.getAnimations().filter(({ effect }) => Number(effect?.getComputedTiming().endTime) < 2000)
    const running = ending.filter(({ playState }) => playState === 'running')
    return Promise.allSettled(running.map(({ finished }) => finished)).then(() => {})
  })

/** What a person sees or hears read aloud that was meant for the program: "{Key}", "undefined", "NaN". */
const rawTexts = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const raw = /\{[\w.:-]+(?:,[^{}]*)?\}|\b(?:undefined|NaN|null|Infinity|Invalid Date)\b|\[object /
    const shown = [...document.body.querySelectorAll('*')].filter(each =>
      (each.closest('select') ?? each).checkVisibility({ visibilityProperty: true }),
    )
    const texts = shown.flatMap(element => [
      ...[...element.childNodes].filter(node => node instanceof Text).map(node => node.data),
      ...['title', 'aria-label', 'placeholder', 'alt'].map(name => element.getAttribute(name) ?? ''),
      ...['::before', '::after'].map(part => getComputedStyle(element, part).content),
      element instanceof HTMLInputElement ? element.value : '',
    ])
    return [document.title, ...texts].filter(text => raw.test(text)).map(text => `raw text: ${text.trim()}`)
  })

/** What axe-core finds, but for the zoom lock, which a table played with fingers needs. */
async function accessFaults(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in globalThis))) await page.evaluate(axe.source)
  return page.evaluate(async () => {
    const off = { enabled: false }
    const { violations } = await (globalThis as WithAxe).axe.run({
      rules: { 'meta-viewport': off, 'meta-viewport-large': off },
      resultTypes: ['violations'],
      iframes: false,
    })
    return violations.flatMap(({ id, nodes }) =>
      nodes.map(({ target, html, any }) => `${id}: ${target} ${html.slice(0, 160)} ${any[0]?.message ?? ''}`),
    )
  })
}

/** Everything that is wrong with the screen as it stands; empty when it is sound. */
export async function inspect(page: Page): Promise<string[]> {
  await comeToRest(page)
  const tooWide = await page.evaluate(() => document.documentElement.scrollWidth > innerWidth)
  return [
    ...(tooWide ? ['the page is wider than the window'] : []),
    ...(await rawTexts(page)),
    ...(await accessFaults(page)),
  ]
}

/** Collects from now on the bug reports that the page sets out to file. */
export function watchReports(page: Page): string[] {
  const reports: string[] = []
  page.on('request', request => {
    if (/\/(?:can_bugreport|petition)\b/.test(request.url()) && request.method() !== 'OPTIONS')
      reports.push(`${request.url()} ${request.postData()?.slice(0, 300) ?? ''}`)
  })
  return reports
}
