import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const BUILDS = 'dist/halvex/v'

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
