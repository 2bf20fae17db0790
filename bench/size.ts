/*
 * Weighs the built scripts by reading them from disk, without a browser. It follows the imports
 * from main.js to find what the start loads, then looks for the marks of the parts on demand,
 * which must be absent there but present in some file of the build.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { atMost, below, noted, type Section } from './figure'
import { compressed } from './measure'

/** What loads on demand, each with a text that only its file holds. */
const ON_DEMAND = {
  "The chat's list of lines": 'chat_part',
  "A tournament's standings": 'mostPlayed',
  'Hosted sign-in': 'GoTrueClient',
  'Hosted live changes': 'phx_join',
  'The phone shell': 'PluginHeaders',
  'The video client': 'could not establish signal connection',
  'The video room with its tiles': 'mediaPositions',
  'Same-room detection': 'nearby check: ',
}

/** What the built page must load before its shell shows, and what the vendors' clients and the video add later. */
export const size: Section = function* () {
  const builds = resolve('dist/halvex/v')
  // The folder whose name sorts last as text is the one measured.
  const folder = resolve(builds, readdirSync(builds).sort().at(-1) ?? '')
  const read = (path: string) => readFileSync(resolve(folder, path), 'utf8')
  const script = (name: string) => read(`js/${name}`)
  const first = new Set(['main.js'])
  // A set being walked also yields names added on the way, so this reaches imports of imports, and
  // a cycle ends because a known name is not added again. The pattern leaves out import("./x.js"),
  // where a bracket precedes the quote.
  for (const name of first)
    for (const [, next = ''] of script(name).matchAll(/(?:\bfrom|\bimport)\s*["']\.\/([\w.-]+\.js)["']/g))
      first.add(next)
  const start = [...first].filter(name => !name.startsWith('phrases')).map(script)
  yield below(
    150,
    'Script and style of the start without the phrases, compressed',
    compressed([...start, read('css/main.css')]),
    'KB',
  )

  const all = readdirSync(resolve(folder, 'js'))
    .filter(name => name.endsWith('.js'))
    .map(script)
  const early = Object.values(ON_DEMAND).filter(mark => start.some(text => text.includes(mark)))
  yield atMost(0, 'Of the following, in the start', early.length)
  for (const [part, mark] of Object.entries(ON_DEMAND)) {
    const files = all.filter(text => text.includes(mark))
    // A mark that no file holds would otherwise pass the check above and weigh nothing.
    if (files.length === 0) throw new Error(`no file holds "${mark}"`)
    yield noted(`${part} adds when it loads, compressed`, compressed(files), 'KB')
  }
}
