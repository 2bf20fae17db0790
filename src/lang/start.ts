import { Bus } from '../base/bus'
import { systemClock } from '../base/clock'
import { webAddress } from '../base/deployment'
import { DOMAINS, isOzvenaHost } from '../base/domains'
import { env } from '../base/env'
import { database, type ObjectStore } from '../base/indexed'
import { slot } from '../base/slots'
import { stored } from '../base/storage'
import { phrases } from './active'
import { cleanMarkup } from './clean'
import { retranslate, setContent, translatePage } from './content'
import type { PhraseTexts } from './dictionary'
import { type CachedDictionary, PhraseFiles } from './files'
import { langName } from './languages'
import { MissingReports } from './missing'
import { type PhrasePage, PhraseService } from './service'
import { browserLanguages } from './transliterate'

declare module '../base/bus' {
  interface BusEvents {
    /** The reader chose a language before any was there, and its phrases came. The value is its own name. */
    languagechosen: string
    /** Phrases came that were not there before: texts that were made of them can be made anew. */
    phrasescame: undefined
  }
}
declare module '../base/storage' {
  interface StoredKeys {
    /** "1" when this browser keeps a copy of a dictionary. */
    phraseskept: string
  }
}
declare module '../base/slots' {
  interface Slots {
    /** A call of the hosted service, in the editions that have one. */
    hostedCall(name: string, args: object): Promise<unknown>
    /** Asks before a reload by which something would be lost; undefined where nothing would. */
    askToReload(): Promise<boolean> | undefined
  }
}

declare global {
  /** What the start page has asked for already: the text by its address, empty when that failed. */
  var __phrasesEarly: Readonly<Record<string, Promise<string>>> | undefined
}

const PROJECT = 'ludrano'
const OFFERED = 'ru en uk be kk uz az hy ka lt lv et ro bg'
const ANNOUNCE_AFTER = 200
const DOWNLOAD_LIMIT = 60_000

const open = database({ name: 'i18n', version: 1, stores: { dicts: 'lang', long: ['lang', 'key'] } })
const dicts = open<CachedDictionary>('dicts')

/** A browser takes long to make a database: on a first visit nobody waits to hear that it is empty. */
const keptDicts: ObjectStore<CachedDictionary> = {
  ...dicts,
  get: async lang => (stored.get('phraseskept') ? dicts.get(lang) : undefined),
  put: async dictionary => {
    const isKept = await dicts.put(dictionary)
    if (isKept) stored.set('phraseskept', '1')
    return isKept
  },
}

const page: PhrasePage = {
  browserLanguages,
  prefersRussian: () => location.href.includes(DOMAINS.ruDefault),
  avoidsRussian: () => isOzvenaHost(location.hostname),
  setDocumentLanguage(code) {
    document.documentElement.lang = code
  },
  activated(code, chosen) {
    translatePage()
    Bus.fire('phrasescame')
    for (const element of document.querySelectorAll('[data-language="current"]')) setContent(element, code)
    systemClock.after(ANNOUNCE_AFTER, () => document.dispatchEvent(new Event('languageload')))
    if (chosen) Bus.fire('languagechosen', langName(code))
  },
  phrasesArrived() {
    retranslate()
    Bus.fire('phrasescame')
  },
  askToReload: () => slot('askToReload')?.(),
  reload() {
    if (!env.isTauri) {
      // On a dead line the reader stays here, and has the language as soon as the page can be had.
      if (globalThis.__startAgain) globalThis.__startAgain(() => true)
      else location.reload()
      return
    }
    // The desktop shell keeps a page that it knows, unless its address is a new one.
    const address = new URL(location.href)
    address.searchParams.set('_r', String(Date.now()))
    location.href = address.pathname + address.search
  },
}

/** The client's one phrase service. */
export const kobrLang = new PhraseService(
  {
    engine: phrases,
    files: new PhraseFiles({ dicts: keptDicts, long: open('long'), download, base: phraseFolder, now: Date.now }),
    missing: new MissingReports(systemClock, keys => {
      const report = { project: PROJECT, lang: kobrLang.language, keys }
      slot('hostedCall')?.('report_missing_phrases', report).catch(() => {})
    }),
    stored,
    clock: systemClock,
    page,
    clean: cleanTexts,
  },
  { base: 'ru', languages: OFFERED.split(' ') },
)

/** Speaks the reader's language from here on. To be called before anything shows a text. */
export function startPhrases(basePhrases: PhraseTexts): void {
  void kobrLang.start(basePhrases)
  window.addEventListener('keydown', switchByKey, { capture: true })
}

/** Ctrl+L changes between the first two languages on offer. */
function switchByKey(event: KeyboardEvent): void {
  if (!event.ctrlKey || event.code !== 'KeyL') return
  event.preventDefault()
  event.stopImmediatePropagation()
  const codes = [...kobrLang.allLanguages]
  void kobrLang.setLanguage(codes[(codes.indexOf(kobrLang.language ?? '') + 1) % 2])
}

function phraseFolder(): string {
  const host = location.hostname.replace(/^(?:www\d*|test)\./, '')
  return stored.get('i18nurl') ?? `${env.IMGPATH || webAddress(`s.${host}`)}/halvex/i18n/${PROJECT}`
}

async function download(address: string): Promise<string | undefined> {
  const early = await globalThis.__phrasesEarly?.[address]
  if (early) return early
  try {
    const answer = await fetch(address, { signal: AbortSignal.timeout(DOWNLOAD_LIMIT) })
    return answer.ok ? await answer.text() : undefined
  } catch {
    return undefined
  }
}

function cleanTexts(texts: PhraseTexts): PhraseTexts {
  const clean = (text: unknown) => (typeof text === 'string' && text.includes('<') ? cleanMarkup(text).html : text)
  return Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, clean(text)]))
}
