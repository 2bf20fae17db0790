import { createHash } from 'node:crypto'
import { dirname, resolve } from 'node:path'
import type { Connect, Plugin } from 'vite'
import { LANGUAGES, type Language, type PhraseTables, readPhraseTables, type Texts } from './phrase-tables'

const MODULE = 'virtual:phrases'
const FOLDER = 'halvex/i18n/ludrano'

/**
 * Makes everything that shows texts from the tables in `phrases/`: the built-in dictionary (`import texts from
 * 'virtual:phrases'`), the files that other languages download, and the language modules of the phone edition.
 */
export function phrases(): Plugin {
  const serve: Connect.NextHandleFunction = (request, response, next) => {
    const [, name] = /^\/halvex\/i18n\/ludrano\/([^?]+)/.exec(request.url ?? '') ?? []
    const text = name && phraseFiles(readPhraseTables())[decodeURI(name)]
    if (text === undefined || text === '') return next()
    const type = name?.endsWith('.json') ? 'application/json' : 'text/plain'
    // The static host is another one than the page's.
    response.setHeader('Access-Control-Allow-Origin', '*')
    response.setHeader('Content-Type', `${type}; charset=utf-8`)
    response.end(text)
  }
  return {
    name: 'phrases',
    configureServer: server => void server.middlewares.use(serve),
    configurePreviewServer: server => void server.middlewares.use(serve),
    resolveId: id => (id === MODULE ? `\0${MODULE}` : undefined),
    load(id) {
      if (id !== `\0${MODULE}`) return undefined
      const tables = readPhraseTables()
      // In development only a full path is found again.
      for (const file of tables.files) this.addWatchFile(resolve(file))
      // Browsers read a text as JSON faster than the same texts as a program.
      return `export default JSON.parse(${JSON.stringify(JSON.stringify(tables.phrases.ru))})`
    },
    generateBundle(_, bundle) {
      const tables = readPhraseTables()
      for (const [name, source] of Object.entries(phraseFiles(tables))) {
        this.emitFile({ type: 'asset', fileName: `${FOLDER}/${name}`, source })
      }
      // Beside the other scripts of the build.
      const entry = Object.values(bundle).find(file => file.type === 'chunk' && file.isEntry && file.name === 'main')
      const scripts = dirname(entry?.fileName ?? 'js/main.js')
      for (const language of LANGUAGES) {
        const source = languageModule(tables, language)
        this.emitFile({ type: 'asset', fileName: `${scripts}/lang/${language}_module.js`, source })
      }
    },
  }
}

/** The downloaded files by name: each carries the hash of its text, and the manifest tells the names. */
export function phraseFiles({ phrases: texts, long }: PhraseTables): Texts {
  const files: Texts = {}
  const ui: Texts = {}
  const longHashes: Partial<Record<Language, Texts>> = {}
  for (const language of LANGUAGES) {
    if (language !== 'ru') {
      const dictionary = JSON.stringify(texts[language])
      ui[language] = hashOf(dictionary)
      files[`ui.${language}.${ui[language]}.json`] = dictionary
    }
    const hashes: Texts = {}
    for (const [key, text] of Object.entries(long[language])) {
      hashes[key] = hashOf(text)
      files[`long/${language}/${key}.${hashes[key]}.txt`] = text
    }
    longHashes[language] = hashes
  }
  files['manifest.json'] = JSON.stringify({ ui, long: longHashes })
  return files
}

const hashOf = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 10)

const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

/** Plain phrases only: the edition that reads these modules knows no other form. */
function languageModule({ phrases: texts }: PhraseTables, language: Language): string {
  const special = /[{}\n]|\$\d|\[[\w$.]+\]|<\/|<img|<br/i
  const pairs = Object.keys(texts.ru)
    .filter(key => LANGUAGES.every(each => !special.test(texts[each][key] ?? '')))
    .sort((a, b) => compare(a.toUpperCase(), b.toUpperCase()) || compare(a, b))
    .map(key => [key, texts[language][key] ?? ''])
  return `export default ${JSON.stringify(pairs)}\n`
}
