import { loadavg } from 'node:os'
import { type House, openHouse } from '../e2e/harness'
import { board } from './board'
import { cards } from './cards'
import { chat } from './chat'
import { dds } from './dds'
import { domino } from './domino'
import { type Figure, lineOf, type Section } from './figure'
import { gammon } from './gammon'
import { gate } from './gate'
import { hall } from './hall'
import { lobby } from './lobby'
import { people } from './people'
import { phrases } from './phrases'
import { poker } from './poker'
import { preferans } from './preferans'
import { simulation } from './simulation'
import { size } from './size'
import { solo } from './solo'
import { standings } from './standings'
import { stillness } from './stillness'
import { table } from './table'

const SECTIONS: Record<string, Section> = {
  size,
  gate,
  phrases,
  lobby,
  stillness,
  hall,
  chat,
  standings,
  people,
  table,
  cards,
  board,
  solo,
  dds,
  simulation,
  poker,
  preferans,
  gammon,
  domino,
}
/** A section that waits for what never comes is given up after this many ms. */
const PATIENCE = 300_000

/**
 * `npm run bench`: what is promised of speed, size and memory, one section after the other so that none disturbs
 * another. `npm run bench -- cards chat` runs some of them.
 */
export async function bench(): Promise<string[]> {
  const names = process.argv.length > 2 ? process.argv.slice(2) : Object.keys(SECTIONS)
  const start = Date.now()
  const seconds = () => Math.round((Date.now() - start) / 1000)
  const aims: boolean[] = []
  const failed: string[] = []
  for (const name of names) {
    console.log(`\n── ${name} (at ${seconds()} s, load ${loadavg()[0]?.toFixed(1)})`)
    try {
      await run(name, figure => {
        console.log(lineOf(figure))
        if (figure.aim) aims.push(figure.aim.isMet)
      })
    } catch (error) {
      console.log('FAILED:', error)
      failed.push(name)
    }
  }
  const missed = aims.filter(isMet => !isMet).length
  if (missed + failed.length > 0) process.exitCode = 1
  const failures = failed.length > 0 ? `; failed: ${failed.join(', ')}` : ''
  return ['', `${missed} of ${aims.length} aims missed${failures} (${seconds()} s)`]
}

async function run(name: string, tell: (figure: Figure) => void): Promise<void> {
  const section = SECTIONS[name]
  if (!section) throw new Error(`the sections are: ${Object.keys(SECTIONS).join(' ')}`)
  let house: House | undefined
  // Closing the browser ends whatever waits for it.
  const timer = setTimeout(() => house?.browser.close(), PATIENCE)
  try {
    for await (const figure of section(async () => (house ??= await openHouse()))) tell(figure)
    if (house?.errors.length) throw new Error(house.errors.join('\n'))
  } finally {
    clearTimeout(timer)
    await house?.close()
  }
}
