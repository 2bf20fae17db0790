// npm test: everything that must hold, in the order in which a fault shows fastest.
import { spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { ensureChromium } from './chromium.mjs'
import { ensurePackages } from './packages.mjs'

// The npm and npx commands below need the project's folder, wherever the script was started from.
process.chdir(fileURLToPath(new URL('..', import.meta.url)))
ensurePackages()
ensureChromium()

const STEPS = [
  ['Format and lint', 'npm run -s lint'],
  ['Types', 'npm run -s types'],
  ['Unit tests', 'npx vitest run --project unit'],
  ['Page tests', 'npx vitest run --project page'],
  ['Production build', 'npm run -s build'],
  ['End-to-end tests', 'npx vitest run --project e2e'],
]
for (const [title, command] of STEPS) {
  console.log(`\n── ${title}`)
  // Waits for the step to end, so steps never overlap, and shows its output as it comes.
  const { status } = spawnSync(command, { shell: true, stdio: 'inherit' })
  if (status !== 0) {
    console.error(`\n${title}: failed`)
    // A step killed by a signal has the status null, which must still end in a failure code.
    process.exit(status || 1)
  }
}
console.log('\nAll of it holds.')
