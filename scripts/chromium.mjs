// Finds the Chromium that tests drive, and installs Debian's where there is none.
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The shell without a window comes first: it opens a page for half the work. */
const NAMES = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
]

/** Without the font every emoji is a box. */
const PACKAGES = ['chromium-headless-shell', 'fonts-noto-color-emoji']

/** The browser's full path: CHROMIUM of the environment first, then what PATH holds; undefined without one. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const folders = (process.env.PATH ?? '').split(delimiter)
  return NAMES.flatMap(name => folders.map(folder => join(folder, name))).find(file => existsSync(file))
}

/** Makes sure that a Chromium is there; says in one sentence what to do when it cannot. */
export function ensureChromium() {
  if (findChromium()) return
  const isDebian = existsSync('/etc/debian_version') && process.getuid?.() === 0
  if (!isDebian) {
    throw new Error('The tests need Chromium: install it, or name its program in the environment variable CHROMIUM.')
  }
  console.log('Installing Chromium from the system’s packages …')
  spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit' })
  execFileSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...PACKAGES], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
}
