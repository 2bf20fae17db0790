/*
 * Runs the service with a real engine, phrase files and missing-key reports over in-memory stores,
 * a faked page and a host made of a plain object. Downloads, waits, retries and reports share one
 * manual clock, so time passes only where a test advances it. Kept choices and dictionaries go
 * into the stores before start, and the outcome is read from the engine, the service, the download
 * list and the page's mocks.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '../base/clock'
import { memoryStore } from '../base/indexed'
import { memoryStorage } from '../base/storage'
import { PhraseEngine } from './engine'
import { type CachedDictionary, type CachedText, PhraseFiles } from './files'
import { MissingReports } from './missing'
import { type PhrasePage, PhraseService } from './service'

/**
 * "only" is absent from the host's English dictionary, so a translation that shows it proves that
 * gaps are filled from here.
 */
const BUILT_IN = { yes: 'да', only: 'только здесь' }

/** A page with a static host whose files a test fills; `slow` holds the answers back. */
function newPage(languages: string[], files: Record<string, string | undefined> = {}, options = { russian: false }) {
  const clock = new ManualClock()
  const engine = new PhraseEngine({ needLoad: () => false, transliterate: text => text, recordOf: () => undefined })
  const stored = memoryStorage<{ language: string }>()
  const dicts = memoryStore<CachedDictionary>('lang')
  // The two key fields match the [lang, key] pair by which PhraseFiles looks a text up.
  const long = memoryStore<CachedText>('lang', 'key')
  const downloads: string[] = []
  const slow = { ms: 0 }
  const reports: (readonly string[])[] = []
  const page = {
    browserLanguages: () => languages,
    prefersRussian: () => options.russian,
    avoidsRussian: () => false,
    setDocumentLanguage: vi.fn(),
    activated: vi.fn(),
    phrasesArrived: vi.fn(),
    askToReload: vi.fn((): Promise<boolean> | undefined => undefined),
    reload: vi.fn(),
  } satisfies PhrasePage
  // The delay is read when a request is made, the file when it is answered. A test can therefore
  // add files later, and a name without a file resolves to undefined, which PhraseFiles takes for
  // a failure.
  const download = (address: string) => {
    // "/i18n/manifest.json?t=7" becomes "manifest.json", so expectations need not know the minute.
    const name = address.replace(/^\/i18n\/|\?.*/g, '')
    downloads.push(name)
    return new Promise<string | undefined>(resolve => clock.after(slow.ms, () => resolve(files[name])))
  }
  const service = new PhraseService(
    {
      engine,
      files: new PhraseFiles({ dicts, long, download, base: () => '/i18n', now: () => clock.now() }),
      missing: new MissingReports(clock, keys => reports.push(keys)),
      stored,
      clock,
      page,
      clean: texts => texts,
    },
    { base: 'ru', languages: ['ru', 'en', 'uk', 'kk'] },
  )
  return { clock, engine, stored, dicts, downloads, slow, reports, page, service }
}

/**
 * English alone has a dictionary; Rules exists only in English and About only in Russian, which
 * makes the fallback for long texts visible.
 */
const HOST = {
  'manifest.json': JSON.stringify({ ui: { en: 'h1' }, long: { en: { Rules: 'r1' }, ru: { About: 'a1' } } }),
  'ui.en.h1.json': JSON.stringify({ yes: 'yes' }),
  'long/en/Rules.r1.txt': 'Long rules',
  'long/ru/About.a1.txt': 'О нас',
}

// "kz" is kept under an older code and still beats the browser's English as "kk"; "fr" is not on
// offer, so the browser decides. With no match at all, as for "ja", the base language is taken.
test.each([
  [['de-DE', 'ru'], { russian: true }, undefined, 'ru'],
  [['de-DE', 'uk-UA', 'en'], undefined, undefined, 'uk'],
  [['ja'], undefined, undefined, 'ru'],
  [['en-US'], undefined, 'kz', 'kk'],
  [['en-US'], undefined, 'fr', 'en'],
])('a browser of %s starts in the first language on offer', (languages, options, kept, expected) => {
  const { service, stored } = newPage(languages, {}, options)
  if (kept) stored.set('language', kept)
  void service.start(BUILT_IN)
  // Nothing is awaited and the clock stands still, so the language must be settled within the call
  // to start.
  expect(service.language).toBe(expected)
})

test('the base language speaks at once and needs no dictionary', async () => {
  const { clock, downloads, engine, service } = newPage(['ru'], HOST)
  void service.start(BUILT_IN)
  expect(engine.translate('{Yes}')).toBe('Да')
  await clock.advance(10_000)
  expect(downloads).toEqual(['manifest.json'])
  expect([...service.allLanguages]).toEqual(['ru', 'en', 'uk', 'kk'])
})

test('another language comes with its dictionary, and keeps it for the next time', async () => {
  const { clock, dicts, engine, page, service } = newPage(['en'], HOST)
  void service.start(BUILT_IN)
  const ready = vi.fn()
  void service.waitLanguage()?.then(ready)
  // Until the dictionary is there the token stays as written, without borrowing the built-in
  // phrase.
  expect(engine.translate('{yes}')).toBe('{yes}')
  await clock.advance(100)
  expect(ready).toHaveBeenCalled()
  expect(engine.translate('{yes}, {only}')).toBe('yes, только здесь')
  expect(page.activated).toHaveBeenCalledWith('en', false)
  expect([...service.allLanguages]).toEqual(['ru', 'en'])
  expect(await dicts.get('en')).toMatchObject({ hash: 'h1', dict: { yes: 'yes' }, long: { Rules: 'r1' } })
})

test('a slow host does not hold the page up; what comes late still takes effect', async () => {
  const { clock, dicts, engine, page, service, slow } = newPage(['en'], HOST)
  await dicts.put({ lang: 'en', hash: 'h0', dict: { yes: 'yeah' }, long: {} })
  // The manifest now arrives at 3000 ms and the dictionary, asked for only after it, at 6000 ms.
  slow.ms = 3000
  void service.start(BUILT_IN)
  await clock.advance(1499)
  expect(engine.dictionary).toBeUndefined()
  // The wait for the host ends at exactly 1500 ms, and the kept dictionary with the outdated hash
  // takes over.
  await clock.advance(1)
  expect(engine.translate('{yes} {YES}')).toBe('yeah YEAH')
  page.phrasesArrived.mockClear()
  await clock.advance(6000)
  expect(engine.translate('{yes} {YES}')).toBe('yes YES')
  expect(page.phrasesArrived).toHaveBeenCalled()
})

test('without a kept dictionary the built-in phrases stand in until the own ones come', async () => {
  const { clock, engine, page, service, slow } = newPage(['en'], HOST)
  slow.ms = 3000
  void service.start(BUILT_IN)
  // At 4000 ms the manifest is here but the dictionary is still on its way, so the built-in
  // phrases count as a stopgap.
  await clock.advance(4000)
  expect([engine.translate('{yes}'), engine.isStopgap]).toEqual(['да', true])
  // The flag must be cleared before the page is told, since whatever redraws on this call may read
  // it.
  page.phrasesArrived.mockImplementation(() => expect(engine.isStopgap).toBe(false))
  await clock.advance(2000)
  expect([engine.translate('{yes}'), page.phrasesArrived.mock.calls.length > 0]).toEqual(['yes', true])
})

// The two delays put the manifest before and after the 1500 ms wait. Neither "kk" nor "uk" has a
// hash in it, so English is reached third, without a reload and without being stored as a choice.
test.each([0, 3000])('a language without phrases gives way to the next one that has some, after %i ms', async ms => {
  const { clock, engine, page, service, slow, stored } = newPage(['kk', 'uk-UA', 'en-GB', 'ru'], HOST)
  slow.ms = ms
  void service.start(BUILT_IN)
  await clock.advance(10_000)
  expect([service.language, engine.translate('{yes}'), engine.isStopgap]).toEqual(['en', 'yes', false])
  expect(page.setDocumentLanguage).toHaveBeenLastCalledWith('en')
  expect([page.reload.mock.calls, stored.get('language')]).toEqual([[], undefined])
})

test('a chosen language stays chosen before it has phrases, over the built-in ones', async () => {
  const { clock, engine, page, service, stored } = newPage(['en-GB'], HOST)
  stored.set('language', 'kk')
  void service.start(BUILT_IN)
  await clock.advance(10_000)
  // No dictionary for "kk" is listed, so nothing better is awaited and the built-in phrases are no
  // stopgap here.
  expect([service.language, engine.translate('{yes}'), engine.isStopgap]).toEqual(['kk', 'да', false])
  expect([page.setDocumentLanguage.mock.calls, [...service.allLanguages]]).toEqual([[['kk']], ['ru', 'en', 'kk']])
})

test('a kept dictionary that is still the current one is not fetched again', async () => {
  const { clock, dicts, downloads, engine, service } = newPage(['en'], HOST)
  // The hash equals the manifest's but the text differs from the host's file, so "yeah" can only
  // come from the store.
  await dicts.put({ lang: 'en', hash: 'h1', dict: { yes: 'yeah' }, long: {} })
  void service.start(BUILT_IN)
  await clock.advance(100)
  expect([downloads, engine.translate('{yes}')]).toEqual([['manifest.json'], 'yeah'])
})

// Three failures: no files at all, a manifest that is not JSON, and a dictionary that is broken
// behind a good manifest.
test.each([{}, { 'manifest.json': '<html>404' }, { ...HOST, 'ui.en.h1.json': '[' }])(
  'without usable files the built-in phrases serve',
  async files => {
    const { clock, engine, service } = newPage(['en'], files)
    void service.start(BUILT_IN)
    await clock.advance(4000)
    expect(engine.translate('{yes}')).toBe('да')
  },
)

test('a dictionary that was lost with its line is asked for again until it comes', async () => {
  const files: Record<string, string | undefined> = {}
  const { clock, engine, page, service } = newPage(['en'], files)
  void service.start(BUILT_IN)
  await clock.advance(10_000)
  expect(engine.translate('{yes}')).toBe('да')
  // First only the manifest returns, so the dictionary fails in its turn. That makes PhraseFiles
  // forget the manifest, and the next attempt fetches both again.
  files['manifest.json'] = HOST['manifest.json']
  await clock.advance(20_000)
  page.phrasesArrived.mockClear()
  files['ui.en.h1.json'] = HOST['ui.en.h1.json']
  await clock.advance(60_000)
  // Exactly one notice after the clearing: once the dictionary has come, later time brings no
  // further ones.
  expect([engine.translate('{yes}'), page.phrasesArrived.mock.calls.length]).toEqual(['yes', 1])
})

test('whoever would lose something by another language is asked first', async () => {
  const { page, service, stored } = newPage(['ru'], HOST)
  void service.start(BUILT_IN)
  // A refusal must leave the language, the stored choice and the page as they were.
  page.askToReload.mockResolvedValueOnce(false)
  await service.setLanguage('en')
  expect([service.language, stored.get('language'), page.reload.mock.calls]).toEqual(['ru', undefined, []])
  page.askToReload.mockResolvedValueOnce(true)
  await service.setLanguage('en')
  expect([stored.get('language'), page.reload.mock.calls.length]).toEqual(['en', 1])
})

test('a choice made while the first language is still loading wins', async () => {
  const { clock, engine, page, service, stored } = newPage(['en'], HOST)
  void service.start(BUILT_IN)
  // Called before the English files arrive; their late arrival must not switch the language back,
  // and no reload is needed yet.
  void service.setLanguage('ru')
  await clock.advance(10_000)
  expect([service.language, engine.translate('{yes}'), stored.get('language')]).toEqual(['ru', 'да', 'ru'])
  expect(page.setDocumentLanguage).toHaveBeenLastCalledWith('ru')
  void service.setLanguage('fr')
  expect(page.reload).not.toHaveBeenCalled()
  // Not awaited on purpose of the check below: askToReload gives undefined here, so the reload has
  // to happen within the call.
  void service.setLanguage('en')
  expect(page.reload).toHaveBeenCalledOnce()
})

test('long texts are fetched when a text names them, in the base language where the own one lacks them', async () => {
  const { clock, downloads, engine, reports, service } = newPage(['en'], HOST)
  void service.start(BUILT_IN)
  await clock.advance(100)
  // The first mention only starts the downloads and leaves the tokens standing; the same text must
  // be translated again afterwards.
  expect(engine.translate('{rules} {About}')).toBe('{rules} {About}')
  expect(engine.missed).toBe('loading')
  await clock.advance(100)
  expect(engine.translate('{Rules} {About}')).toBe('Long rules О нас')
  expect((await service.long('rules')).html).toBe('long rules')
  await clock.advance(60_000)
  // Rules was asked for in two spellings and more than once, yet each long text was downloaded a
  // single time.
  expect(downloads.filter(name => name.startsWith('long/'))).toHaveLength(2)
  // A minute is well beyond the 15 seconds of a report, so keys that have a long text never
  // entered the queue.
  expect(reports).toEqual([])
})

test('keys that nobody has are reported once, in batches, and only what can be a key', async () => {
  const { clock, engine, reports, service } = newPage(['ru'], HOST)
  void service.start(BUILT_IN)
  await clock.advance(100)
  // Only "lost" qualifies, and only once: the first report begins with "lost" and "lost0".
  engine.translate('{_xyz} {12} {two words} {lost} {lost}')
  for (let number = 0; number < 300; number++) engine.translate(`{lost${number}}`)
  await clock.advance(14_000)
  expect(reports).toEqual([])
  await clock.advance(120_000)
  // 301 different keys were missed, but the limit of 200 a page cuts them to four full batches.
  expect(reports.map(keys => keys.length)).toEqual([50, 50, 50, 50])
  expect(reports[0]?.slice(0, 2)).toEqual(['lost', 'lost0'])
  engine.translate('{lost}')
  // A reported key still counts as missing when it is translated again.
  expect(engine.missed).toBe('missing')
})
