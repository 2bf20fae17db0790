// Checks that code imports only from its own folder and from the floors below it.
// Type imports are free: they are gone before anything runs.
import { readdirSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'

/** From the ground up; folders of one row do not know each other. */
const FLOORS = [
  ['base'],
  ['gate'],
  ['lang'],
  ['runtime'],
  ['core'],
  ['accounts', 'people', 'chat', 'panel'],
  ['lobby'],
  ['table'],
  ['cards'],
  ['dds'],
  ['bridge', 'boardgames'],
  ['tournaments'],
  ['boot'],
]
const floorOf = new Map(FLOORS.flatMap((row, floor) => row.map(folder => [folder, floor])))
const IMPORT = /^\s*(?:import|export)\s+(?!type\b)(?:[^'";]*?\sfrom\s+)?['"](\.[^'"]+)['"]/gm

const faults = readdirSync('src', { recursive: true })
  .map(file => file.replaceAll('\\', '/'))
  // The entry's tables of loaders open features by name, and tests may stand anywhere.
  .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  .flatMap(file => {
    const folder = file.split('/')[0]
    if (!floorOf.has(folder)) return [`src/${file}: the folder has no floor`]
    return [...readFileSync(`src/${file}`, 'utf8').matchAll(IMPORT)].flatMap(([, target]) => {
      const goal = posix.join(posix.dirname(file), target).split('/')[0]
      if (goal === folder || floorOf.get(goal) < floorOf.get(folder)) return []
      return [`src/${file}: ${folder}/ may not import from ${goal}/ (${target})`]
    })
  })

for (const fault of faults) console.error(fault)
if (faults.length > 0) process.exit(1)
