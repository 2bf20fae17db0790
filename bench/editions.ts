import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { gzipSync } from 'node:zlib'

/** What loads on demand, each with a text that only its file holds. */
const PARTS = {
  'hosted sign-in': 'GoTrueClient',
  'hosted live changes': 'phx_join',
  'phone shell': 'PluginHeaders',
  'video client': 'could not establish signal connection',
  'video room and tiles': 'mediaPositions',
  'same-room detection': 'nearby check: ',
}

/** What the vendors' clients and the video add to the editions that load them. */
export async function bench(): Promise<string[]> {
  const builds = resolve('dist/halvex/v')
  const folder = resolve(builds, readdirSync(builds).sort().at(-1) ?? '', 'js')
  const files = readdirSync(folder)
    .filter(name => name.endsWith('.js'))
    .map(name => readFileSync(resolve(folder, name), 'utf8'))
  return Object.entries(PARTS).map(([name, mark]) => {
    const bytes = gzipSync(files.filter(text => text.includes(mark)).join(''), { level: 9 }).length
    return `${name}: ${(bytes / 1024).toFixed(0)} KB compressed, when it loads`
  })
}
