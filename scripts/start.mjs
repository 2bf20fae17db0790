// npm start: builds the client and serves it together with its local service on one port.
import { createServer } from 'node:net'
import { fileURLToPath } from 'node:url'
import { ensurePackages } from './packages.mjs'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))
ensurePackages()

process.env.VITE_CONFIG_NATIVE_IGNORE_WARNING = 'true'
const { build, preview } = await import('vite')
console.log('Building the client …')
await build({ logLevel: 'warn' })
const port = await freePort(Number(process.env.PORT) || 8080)
const server = await preview({ preview: { port, strictPort: true, host: process.env.HOST ?? '127.0.0.1' } })
console.log(`\nLudrano is open at http://www.ludrano.localhost:${port}/`)
for (const name of ['vizidovovadi', 'zentola', 'kobrina', 'ozvena']) {
  console.log(`  another edition: http://www.${name}.localhost:${port}/`)
}
console.log('Ctrl+C stops it.')
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => server.close().finally(() => process.exit(0)))

/** The wanted port, or the next one that nobody uses. */
async function freePort(wanted) {
  const isFree = await new Promise(resolve => {
    const probe = createServer()
    probe.once('error', () => resolve(false))
    probe.listen(wanted, '127.0.0.1', () => probe.close(() => resolve(true)))
  })
  return isFree ? wanted : freePort(wanted + 1)
}
