// Runs a TypeScript file of this project, built as the product is, and prints what its `bench` finds:
// node scripts/run.mjs bench/gate.ts
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'vite'

const [file] = process.argv.splice(2, 1)
const outDir = resolve('node_modules/.run', String(process.pid))
// Unbuilt modules call each other through the loader's wrappers, which makes a solver look half as fast as it is.
await build({
  configFile: false,
  publicDir: false,
  logLevel: 'error',
  build: { ssr: resolve(file), outDir, rolldownOptions: { output: { entryFileNames: 'run.mjs' } } },
})
try {
  const { bench } = await import(pathToFileURL(resolve(outDir, 'run.mjs')).href)
  for (const line of (await bench?.()) ?? []) console.log(line)
} finally {
  rmSync(outDir, { recursive: true })
}
