import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** Lists the built files for the phone app's updater, which so knows what the app already carries. */
export function builtinHashes(): Plugin {
  return {
    name: 'builtin-hashes',
    writeBundle({ dir = 'dist' }) {
      const files = readdirSync(dir, { recursive: true, encoding: 'utf8' })
        .filter(path => statSync(join(dir, path)).isFile())
        .map(path => {
          const bytes = readFileSync(join(dir, path))
          const sha256 = createHash('sha256').update(bytes).digest('hex')
          return [path.replaceAll('\\', '/'), { sha256, size: bytes.length }]
        })
      writeFileSync(join(dir, 'ota-builtin-hashes'), JSON.stringify({ files: Object.fromEntries(files) }))
    },
  }
}
