import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { Connect, Plugin, Rolldown } from 'vite'
import type { Deployment } from '../src/base/deployment'
import { FIRST_SCREEN } from './first-screen'
import { LANGUAGES, readPhraseTables } from './phrase-tables'

interface Options {
  deployment: Deployment
  /** The build's folder name, which its pages carry in their addresses. */
  version: string
}

/**
 * The start page. Its first script dials the gate while everything else still loads; the gate takes the socket over.
 * The style sheet stands behind the sign that the page is opening, which so shows without it.
 * In development the same page asks the server for the sources.
 */
export function startPage({ deployment, version }: Options): Plugin {
  const page = (css: string, js: string, early: readonly string[] = []) => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="script-src-attr 'none'; object-src 'none'; base-uri 'none'">
<script>${earlySocket(deployment)}</script>
<script>${inlined('early-phrases.js')}</script>
<script>${earlyStart()}</script>
<meta name="viewport" content="width=device-width,initial-scale=1,maximum-scale=1,user-scalable=no,viewport-fit=cover">
<meta name="google" content="notranslate">
<meta name="theme-color" content="#ffffff" media="(prefers-color-scheme: light)">
<meta name="theme-color" content="#1b2126" media="(prefers-color-scheme: dark)">
<title>Ludrano</title>
<link rel="icon" href="/favicon.svg" type="image/svg+xml">
<style>${inlined('opening.css')}</style>
<script type="module" async src="${js}"></script>
${early.map(file => `<link rel="modulepreload" href="${file}">\n`).join('')}</head>
<body data-domain="${deployment.domains.main}">
<div id="opening">${readFileSync(new URL('../public/favicon.svg', import.meta.url), 'utf8').trim()}</div>
<link rel="stylesheet" href="${css}">
</body>
</html>
`
  return {
    name: 'start-page',
    // Both answer after Vite's own middlewares, so that only addresses which name no file get the page.
    configureServer: server => () => {
      const html = page('/src/styles/main.css', '/src/boot/main.ts')
      server.middlewares.use(answerPage(deployment, () => server.transformIndexHtml('/', html)))
    },
    configurePreviewServer: server => () => {
      const file = resolve(server.config.build.outDir, 'index.html')
      server.middlewares.use(answerPage(deployment, () => readFile(file, 'utf8')))
    },
    generateBundle(_options, bundle) {
      const folder = `/halvex/v/${version}`
      this.emitFile({
        type: 'asset',
        fileName: 'index.html',
        source: page(`${folder}/css/main.css`, `${folder}/js/main.js`, firstFiles(bundle)),
      })
      this.emitFile({ type: 'asset', fileName: 'halvex/stablefoldername.txt', source: version })
    },
  }
}

/** The files of the first screen and all that they import, save the entry, which the page names itself. */
function firstFiles(bundle: Rolldown.OutputBundle): string[] {
  const files = new Set<string>()
  const add = (file: string) => {
    const chunk = bundle[file]
    if (chunk?.type !== 'chunk' || files.has(file)) return
    files.add(file)
    for (const imported of chunk.imports) add(imported)
  }
  const chunks = Object.values(bundle).filter(output => output.type === 'chunk')
  const isFirst = (module: string) => FIRST_SCREEN.some(file => module.endsWith(file))
  for (const chunk of chunks) if (chunk.name === 'main' || chunk.moduleIds.some(isFirst)) add(chunk.fileName)
  return [...files].filter(file => !file.endsWith('/main.js')).map(file => `/${file}`)
}

/**
 * Answers every address that a browser opens with the page; bare local names lead to the site's own host. The phone app's
 * page stands on "localhost", without a port.
 */
function answerPage({ domains }: Deployment, read: () => Promise<string>): Connect.NextHandleFunction {
  return (request, response, next) => {
    if (request.method !== 'GET' || !request.headers.accept?.includes('text/html')) return next()
    const [name, port] = (request.headers.host ?? '').split(':')
    if ((port && (name === 'localhost' || name === '127.0.0.1')) || name === domains.main) {
      response.writeHead(302, { Location: `http://www.${domains.main}${port ? `:${port}` : ''}${request.url}` }).end()
      return
    }
    read().then(html => {
      response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-cache' }).end(html)
    }, next)
  }
}

function earlySocket({ domains, service }: Deployment): string {
  const scheme = service === 'as the page' ? `(location.protocol=='http:'?'ws':'wss')+` : `'wss'+`
  const port = service === 'as the page' ? `+(location.port&&':'+location.port)` : ''
  return inlined('early-socket.js').replace('ADDRESS', `${scheme}'://m.${domains.main}'${port}+'/_connect'`)
}

/** The button stands there before any phrase has come. */
function earlyStart(): string {
  const { phrases } = readPhraseTables()
  const words = Object.fromEntries(LANGUAGES.map(code => [code, phrases[code].reloadthepage]))
  return inlined('early-start.js').replace('WORDS', JSON.stringify(words))
}

/** A file of this folder as the page holds it: without the comment that it begins with, and without indentation. */
const inlined = (file: string) =>
  readFileSync(new URL(file, import.meta.url), 'utf8')
    .replace(/^\/[/*].*\n/, '')
    .replace(/\n\s*/g, '\n')
