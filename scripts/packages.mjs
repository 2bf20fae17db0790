// Brings node_modules in line with package-lock.json, and does nothing when it is already.
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'

const MARK = 'node_modules/.installed-lock'

/** Installs the project's packages when they are missing or older than the lock file. */
export function ensurePackages() {
  const lock = readFileSync('package-lock.json', 'utf8')
  if (existsSync(MARK) && readFileSync(MARK, 'utf8') === lock) return
  console.log('Installing packages …')
  // `ci` empties the folder first: only where there is nothing to keep.
  execFileSync('npm', [existsSync('node_modules') ? 'install' : 'ci', '--no-audit', '--no-fund'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  writeFileSync(MARK, lock)
}
