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
  ['forms'],
  ['accounts', 'people', 'panel'],
  ['chat'],
  ['lobby'],
  ['table'],
  ['cards'],
  ['dds'],
  ['bridge', 'boardgames'],
  ['tournaments'],
  ['editions'],
  ['boot'],
]
const floorOf = new Map(FLOORS.flatMap((row, floor) => row.map(folder => [folder, floor])))
const IMPORT = /^\s*(?:import|export)\s+(?!type\b)(?:[^'";]*?\sfrom\s+)?['"](\.[^'"]+)['"]/gm
/** `import('./x')` that runs; after `typeof`, or with a type's name behind it, it is a type. */
const LAZY_IMPORT = /(?<!typeof )\bimport\(\s*['"](\.[^'"]+)['"]\s*\)(?!\.[A-Z])/g

const faults = readdirSync('src', { recursive: true })
  .map(file => file.replaceAll('\\', '/'))
  // Tests and their fixtures may stand anywhere.
  .filter(file => file.endsWith('.ts') && !/\.(?:test|fixture)\.ts$/.test(file))
  .flatMap(file => {
    const folder = file.split('/')[0]
    if (!floorOf.has(folder)) return [`src/${file}: the folder has no floor`]
    const code = readFileSync(`src/${file}`, 'utf8')
    return [...code.matchAll(IMPORT), ...code.matchAll(LAZY_IMPORT)].flatMap(([, target]) => {
      const goal = posix.join(posix.dirname(file), target).split('/')[0]
      if (goal === folder || floorOf.get(goal) < floorOf.get(folder)) return []
      return [`src/${file}: ${folder}/ may not import from ${goal}/ (${target})`]
    })
  })

for (const fault of faults) console.error(fault)
if (faults.length > 0) process.exit(1)
