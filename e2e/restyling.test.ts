import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { houseOfTests } from './house'
import { openTable } from './tables'

const BUILDS = 'dist/halvex/v'

const house = houseOfTests()

/** Selectors with a ":has()" or an ":nth-…()" before their last part, which names nothing: ".a:has(b) > *". */
function boundless(sheet: string): string[] {
  let text = sheet.replace(/:(has|nth-[\w-]+)\(/g, '§(')
  // From the inside outwards, brackets give way to a mark of what they held.
  while (/\([^()]*\)/.test(text)) text = text.replace(/\([^()]*\)/g, held => (held.includes('§') ? '§' : ''))
  const selectors = (text.match(/[^{};]+(?={)/g) ?? []).flatMap(list => list.split(','))
  return selectors.filter(selector => /§.*[ >+~](\*|:(?!is|where|:)[\w-]+)+(::?[\w-]+)*$/.test(selector))
}

// The browser keeps one list of what any ":has()" may affect, and one for ":nth-…()".
// One rule that names nothing puts the whole page on such a list.
test('no rule has the whole page restyled at every change', () => {
  expect(boundless('.a:has(b)>*,.a:has(b)>.c{top:0}.a:not(:has(>b)) :not(.c){top:0}')).toHaveLength(2)
  const sheets = readdirSync(BUILDS, { recursive: true, encoding: 'utf8' }).filter(path => path.endsWith('.css'))
  expect(sheets.length).toBeGreaterThan(20)
  expect(sheets.flatMap(path => boundless(readFileSync(`${BUILDS}/${path}`, 'utf8')))).toEqual([])
})

// A hall fetches ahead the sheets of all tables that it shows, each when it arrives.
test('a table stands the same whichever sheets have loaded, and in whatever order', async () => {
  const { page } = await openTable(house, { game: 'chess', seats: ['visitor', 'robot'] }, { reducedMotion: 'reduce' })
  await page.getByRole('button', { name: 'Resign' }).click()
  await page.getByRole('button', { name: 'Yes', exact: true }).click()
  await page.locator('.postgamebrief.visible').waitFor()
  const places = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('.playzone > *, .boardarea > *, .tabletitle > *')].map(element => {
        const { x, y, width, height } = element.getBoundingClientRect()
        return [element.className, Math.round(x), Math.round(y), Math.round(width), Math.round(height)].join(' ')
      }),
    )
  const before = await places()
  const sheets = readdirSync(BUILDS, { recursive: true, encoding: 'utf8' }).filter(path =>
    /css.(?!main).*css$/.test(path),
  )
  for (const order of [sheets, sheets.toReversed()]) {
    const content = order.map(path => readFileSync(`${BUILDS}/${path}`, 'utf8')).join('\n')
    const style = await page.addStyleTag({ content })
    await expect.poll(places).toEqual(before)
    await style.evaluate(element => (element as HTMLElement).remove())
  }
})
