import { env } from '../../base/env'
import { log } from '../../base/log'

/** Uncaught errors go into the session log, after the line that names the build. */
export function startErrorLog(): void {
  log(`JSBUILD ${env.HALVEXVERSION ?? 'raw sources'}`)
  window.addEventListener('error', ({ message, filename, lineno, colno }) => {
    log(`Error ${message} at ${filename}:${lineno}:${colno}`)
  })
}
