import { gzipSync } from 'node:zlib'
import { openHouse } from '../e2e/harness'
import { openTable } from '../e2e/tables'

/** What the two poker tables load beyond the table of a card game. */
export async function bench(): Promise<string[]> {
  const house = await openHouse()
  const loaded = async (game: string, shown: string) => {
    const { page } = await openTable(house, { game, seats: ['visitor', 'robot'], still: true })
    await page.locator(shown).first().waitFor()
    await page.waitForTimeout(2000)
    const names = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
    return { page, files: names.filter(name => /\.(js|css)(\?|$)/.test(name)) }
  }
  try {
    const cards = await loaded('durak', '.cardspanel')
    const lines: string[] = []
    for (const [game, shown] of Object.entries({ poker: '.poker.shown', openface: '.chio_hand.visible' })) {
      const { page, files } = await loaded(game, shown)
      const added = files.filter(name => !cards.files.includes(name))
      const texts = await page.evaluate(all => Promise.all(all.map(async name => (await fetch(name)).text())), added)
      const kb = texts.reduce((sum, text) => sum + gzipSync(text, { level: 9 }).length / 1024, 0)
      lines.push(`${game} adds ${kb.toFixed(1)} KB compressed to a card table (aim: below 40)`)
    }
    return lines
  } finally {
    await house.close()
  }
}
