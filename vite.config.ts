import { readdirSync, readFileSync } from 'node:fs'
import { basename, resolve } from 'node:path'
import { defineConfig, type Plugin } from 'vite'
import { builtinHashes } from './scripts/builtin-hashes'
import { cardArt } from './scripts/card-art/plugin'
import { firstScreenChunk } from './scripts/first-screen'
import { fontLicence } from './scripts/font-licence'
import { phrases } from './scripts/phrases'
import { startPage } from './scripts/start-page'
import { localService } from './service/plugin'
import type { Deployment } from './src/base/deployment'

/** `DEPLOYMENT=<name> npm run build` takes `deployments/<name>.json`; a full path names a file elsewhere. */
const settings = resolve('deployments', `${process.env.DEPLOYMENT ?? 'local'}.json`)
const deployment: Deployment = JSON.parse(readFileSync(settings, 'utf8'))

/** Begins with the day, by which an open page tells how old it has become. */
const version = process.env.BUILD_VERSION ?? new Date().toISOString().slice(0, 16).replace('T', '.').replace(':', '')

/** One sheet a feature, loaded by name; those that begin with "_" are parts of others. */
const sheets = Object.fromEntries(
  readdirSync('src/styles')
    .filter(file => file.endsWith('.css') && !file.startsWith('_'))
    .map(file => [`css/${basename(file, '.css')}`, resolve('src/styles', file)]),
)

const folder = `halvex/v/${version}`

export default defineConfig({
  appType: 'custom',
  resolve: {
    alias: {
      '#deployment': settings,
      ...(deployment.videoStandIn && { '#video-stand-in': resolve('service/video/peer-room.ts') }),
    },
  },
  plugins: [
    phrases(),
    cardArt(),
    startPage({ deployment, version }),
    fontLicence(),
    builtinHashes(),
    localService(),
  ] as Plugin[],
  server: { allowedHosts: ['.localhost'] },
  preview: { allowedHosts: ['.localhost'] },
  build: {
    target: 'es2022',
    // What knows the functions that the code calls knows light-dark() too: a colour follows the scheme of its place.
    cssTarget: ['chrome126', 'firefox126', 'safari18'],
    assetsInlineLimit: 0,
    cssCodeSplit: true,
    // The largest file is the vendor's card form, which only a buyer loads.
    chunkSizeWarningLimit: 600,
    // Most licences of the bundled packages ask that their text travels with the code.
    license: { fileName: 'licences.txt' },
    modulePreload: { polyfill: false },
    rolldownOptions: {
      input: { main: resolve('src/boot/main.ts'), dds_worker: resolve('src/dds/worker.ts'), ...sheets },
      output: {
        // The dictionary changes with the texts. What the first screen needs comes in few files, not in dozens.
        codeSplitting: {
          groups: [
            { name: 'phrases', test: /virtual:phrases/ },
            { debugName: 'basics', name: (id, graph) => (firstScreenChunk(id, graph) === 'basics' ? 'basics' : null) },
            { debugName: 'client', name: (id, graph) => (firstScreenChunk(id, graph) === 'client' ? 'client' : null) },
            { debugName: 'lobby', name: (id, graph) => (firstScreenChunk(id, graph) === 'lobby' ? 'lobby' : null) },
          ],
        },
        entryFileNames: `${folder}/js/[name].js`,
        chunkFileNames: `${folder}/js/[name]-[hash].js`,
        assetFileNames: ({ names }: { names: string[] }) =>
          names[0]?.endsWith('.css') ? `${folder}/[name][extname]` : `${folder}/files/[name]-[hash][extname]`,
      },
    },
  },
})
