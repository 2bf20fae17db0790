// Runs a TypeScript file of this project: node scripts/run.mjs bench/gate.ts
import { resolve } from 'node:path'
import { runnerImport } from 'vite'

const [file] = process.argv.splice(2, 1)
await runnerImport(resolve(file), { configFile: false, logLevel: 'error' })
