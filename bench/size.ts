import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { gzipSync } from 'node:zlib'

const GOAL_KB = 150

/** What the built page must load before its shell shows: the entry, what it imports at once, and the first sheet. */
export async function bench(): Promise<string[]> {
  const builds = resolve('dist/halvex/v')
  const folder = resolve(builds, readdirSync(builds).sort().at(-1) ?? '')
  const scripts = new Set<string>()
  const follow = (name: string) => {
    if (scripts.has(name)) return
    scripts.add(name)
    const text = readFileSync(resolve(folder, 'js', name), 'utf8')
    for (const [, next] of text.matchAll(/(?:\bfrom|\bimport)\s*["']\.\/([\w.-]+\.js)["']/g)) if (next) follow(next)
  }
  follow('main.js')
  const kb = (file: string) => gzipSync(readFileSync(resolve(folder, file)), { level: 9 }).length / 1024
  const dictionary = [...scripts].filter(name => name.startsWith('phrases'))
  const start = [...scripts].filter(name => !dictionary.includes(name)).map(name => `js/${name}`)
  const total = [...start, 'css/main.css'].map(kb).reduce((sum, size) => sum + size, 0)
  const words = dictionary.map(name => kb(`js/${name}`)).reduce((sum, size) => sum + size, 0)
  return [`start: ${total.toFixed(0)} KB compressed (aim: below ${GOAL_KB}), and ${words.toFixed(0)} KB of phrases`]
}
