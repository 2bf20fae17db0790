// Compiles the engine into `compiled.ts`: node src/dds/bridge/engine/build.mjs
import { writeFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import asc from 'assemblyscript/asc'

const folder = dirname(fileURLToPath(import.meta.url))
/**
 * `abort=` leaves the module no import to fill, which `Engine` relies on when it instantiates
 * without an import object.
 */
const OPTIONS = ['--baseDir', folder, '-O3', '--noAssert', '--runtime', 'stub', '--use', 'abort=']

/** The engine as base64. */
export async function compile(...options) {
  let binary = new Uint8Array()
  const { error, stderr } = await asc.main(['index.ts', '--outFile', 'engine.wasm', ...OPTIONS, ...options], {
    // Keeps the output in memory whatever its name, so a second output file would overwrite the
    // binary.
    writeFile: (_name, contents) => {
      binary = contents
    },
  })
  if (error) throw new Error(`The engine does not compile.\n${stderr}`)
  return Buffer.from(binary).toString('base64')
}

/** The text of `compiled.ts`. */
export async function compileEngine() {
  // Turns on `ASC_FEATURE_SIMD`, so `fits` in known.ts compares all four suits at once instead of
  // looping.
  const withSimd = await compile('--enable', 'simd')
  const plain = await compile()
  return `// The compiled engine, made by engine/build.mjs. A test finds out when it is older than its source.
export const WITH_SIMD =
  '${withSimd}'
export const PLAIN =
  '${plain}'
`
}

// Importing the module writes nothing; only running it directly replaces `compiled.ts`.
if (process.argv[1] === fileURLToPath(import.meta.url)) {
  writeFileSync(resolve(folder, '../compiled.ts'), await compileEngine())
}
