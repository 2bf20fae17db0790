import { type Clock, sleep } from '../base/clock'
import { Markup } from '../base/markup'
import { Retries } from '../base/retries'
import type { Storage } from '../base/storage'
import { type Dictionary, fill, type PhraseTexts } from './dictionary'
import type { PhraseEngine } from './engine'
import type { CachedDictionary, Manifest, PhraseFiles } from './files'
import { getCountry, langName, normalCode } from './languages'
import type { MissingReports } from './missing'

declare module '../base/storage' {
  interface StoredKeys {
    /** The language that the reader chose. */
    language: string
    /** Another base address for the phrase files. */
    i18nurl: string
  }
}

/** What a deployment speaks. */
export interface PhraseSettings {
  /** The language of the built-in dictionary, which stands under every other one. */
  base: string
  /** The offered languages, in the order of the offer. */
  languages: readonly string[]
}

/** The page as the phrase service sees it. */
export interface PhrasePage {
  browserLanguages(): readonly string[]
  /** Readers who know Russian get Russian here, whatever their browser's first language. */
  prefersRussian(): boolean
  /** Readers who would get Russian get English here. */
  avoidsRussian(): boolean
  setDocumentLanguage(code: string): void
  /** The first phrases are there, of the language that the reader chose or probably speaks. */
  activated(code: string, chosen: boolean): void
  /** New phrases came: what waited for them can be shown. */
  phrasesArrived(): void
  /** Asks a reader who would lose something by it; undefined where nothing is lost. */
  askToReload(): Promise<boolean> | undefined
  reload(): void
}

export interface PhraseWorld {
  engine: PhraseEngine
  files: PhraseFiles
  missing: MissingReports
  stored: Storage<{ language: string }>
  clock: Clock
  page: PhrasePage
  /** Makes texts that were downloaded safe to show. */
  clean(texts: PhraseTexts): PhraseTexts
}

/** How long the first texts wait for a dictionary that is on its way. */
const WAIT_WITH_CACHE = 1500
const WAIT_WITHOUT_CACHE = 4000

/** A dictionary that was lost is asked for again while the first texts still wait. */
const FIRST_PAUSE = 1000

const REQUESTABLE = /^[a-z][\w#+.-]{0,79}$/i

/** Keys in lower case to the key and hash of their long text. */
type LongIndex = ReadonlyMap<string, readonly [key: string, hash: string]>

/** Decides the reader's language and keeps the active dictionary complete and current. */
export class PhraseService {
  /** The codes on offer. Those that turn out to have no dictionary leave it. */
  readonly allLanguages: Set<string>
  /** What the reader probably speaks, the likeliest first. */
  myLanguages: ReadonlySet<string> = new Set()

  private readonly requested = new Map<string, 'loading' | 'settled'>()
  private readonly base: string
  private basePhrases: PhraseTexts = {}
  private ownLong: LongIndex = new Map()
  private baseLong: LongIndex = new Map()
  private readonly waiters = new Set<() => void>()
  private activation = 0
  private arrivalPlanned = false

  constructor(
    private readonly world: PhraseWorld,
    settings: PhraseSettings,
  ) {
    this.base = settings.base
    this.allLanguages = new Set(settings.languages)
  }

  get language(): string | undefined {
    return this.world.engine.language
  }

  /** Activates the reader's language; with the base language its phrases are there when this returns. */
  start(basePhrases: PhraseTexts): Promise<void> {
    this.basePhrases = basePhrases
    this.myLanguages = this.candidates()
    this.world.engine.services.needLoad = key => this.needLoad(key)
    const offered = [this.storedLanguage(), ...this.myLanguages].find(code => code && this.allLanguages.has(code))
    return this.setLanguage(offered ?? this.base, true)
  }

  /** Changes the language. Once phrases are shown, the page starts anew in the other language. */
  async setLanguage(code: string | undefined, initial = false): Promise<void> {
    const { engine, page, stored } = this.world
    if (!code || code === this.language || !this.allLanguages.has(code)) return
    const question = engine.dictionary && page.askToReload()
    if (question && !(await question)) return
    engine.language = code
    if (!initial) stored.set('language', code)
    if (engine.dictionary) {
      page.reload()
      return
    }
    page.setDocumentLanguage(code)
    const activation = ++this.activation
    const dictionary = fill(new Map(), this.basePhrases)
    if (code === this.base) void this.refresh(code, dictionary, undefined)
    else await this.addOwnPhrases(code, dictionary)
    // A language that was chosen meanwhile wins.
    if (activation !== this.activation) return
    engine.dictionary = dictionary
    for (const resolve of this.waiters) resolve()
    this.waiters.clear()
    page.activated(this.language ?? code, !initial)
  }

  /** Resolves when the first phrases are there; undefined when they are. */
  waitLanguage(): Promise<void> | undefined {
    if (this.world.engine.dictionary) return undefined
    return new Promise(resolve => this.waiters.add(resolve))
  }

  /** The text of exactly this key, or the key itself. */
  getPhrase(key: string): string {
    const entry = this.world.engine.dictionary?.get(key)
    return typeof entry === 'object' ? entry.text : (entry ?? key)
  }

  hasPhrase(key: string): boolean {
    return this.world.engine.dictionary?.has(key) ?? false
  }

  /** The token of the key's short form where there is one: "{games_}" for "games". */
  shortPhrase(key: string): string {
    const dictionary = this.world.engine.dictionary
    if (dictionary?.get(`${key}_`)) return `{${key}_}`
    return dictionary?.has(key) ? `{${key}}` : key
  }

  /** The long text of a key, such as the rules of a game. */
  async long(key: string): Promise<Markup> {
    await this.loadLong(key)
    return Markup.unchecked(this.world.engine.translate(`{${key}}`, 'markup', { norequest: true }))
  }

  readonly langName = langName
  readonly getCountry = getCountry

  private storedLanguage(): string | undefined {
    const { stored } = this.world
    const kept = stored.get('language')
    if (!kept) return undefined
    const code = normalCode(kept)
    if (code !== kept) stored.set('language', code)
    return this.allLanguages.has(code) ? code : undefined
  }

  private candidates(): Set<string> {
    const { page } = this.world
    const browser = page.browserLanguages()
    let first = normalCode(browser[0] ?? '')
    if (page.prefersRussian() && browser.some(tag => tag.includes('ru'))) first = 'ru'
    if (page.avoidsRussian() && first === 'ru') first = 'en'
    const all = [first, ...browser.map(normalCode), this.storedLanguage() ?? '', this.base]
    return new Set(all.filter(code => code))
  }

  /** Puts the language's own phrases over the built-in ones: the kept ones at once, fresh ones if they come soon. */
  private async addOwnPhrases(code: string, dictionary: Dictionary): Promise<void> {
    const { clock, engine, files } = this.world
    // Fetched while the browser opens its store.
    void files.manifest()
    const kept = await this.takeKept(code, dictionary)
    let isLate = !kept
    const fresh = this.refresh(code, dictionary, kept).then(() => {
      isLate = false
    })
    await Promise.race([fresh, sleep(kept ? WAIT_WITH_CACHE : WAIT_WITHOUT_CACHE, clock)])
    engine.isStopgap = isLate
  }

  private async takeKept(code: string, dictionary: Dictionary): Promise<CachedDictionary | undefined> {
    const { clean, files } = this.world
    const kept = await files.cached(code)
    if (!kept) return undefined
    fill(dictionary, clean(kept.dict))
    this.ownLong = longIndex(kept.long)
    return kept
  }

  private async refresh(
    code: string,
    dictionary: Dictionary,
    kept: CachedDictionary | undefined,
    retries = new Retries(FIRST_PAUSE, this.world.clock),
  ): Promise<void> {
    const { clean, engine, files, page } = this.world
    const manifest = await files.manifest()
    const isGuess = code !== this.storedLanguage()
    const spoken = (manifest && !kept && isGuess && this.firstWithPhrases(code, manifest)) || code
    if (spoken !== code && code === this.language) {
      engine.language = spoken
      page.setDocumentLanguage(spoken)
      return this.refresh(spoken, dictionary, await this.takeKept(spoken, dictionary))
    }
    this.learn(manifest)
    const fresh = code === this.base ? undefined : await files.newer(code, kept)
    if (fresh === 'lost') {
      // Whoever has a copy gets the newer one with the next page.
      if (kept) return
      await retries.next()
      return this.refresh(code, dictionary, kept, retries)
    }
    const isBetter = Boolean(fresh) || engine.isStopgap
    engine.isStopgap = false
    if (fresh) fill(dictionary, clean(fresh))
    if (isBetter && engine.dictionary === dictionary) page.phrasesArrived()
  }

  /**
   * A language may be on offer before anybody has translated into it. Who has chosen it keeps it, over the built-in
   * phrases; where we only guessed, the reader's next one speaks.
   */
  private firstWithPhrases(code: string, { ui }: Manifest): string | undefined {
    return [code, ...this.myLanguages].find(each => each === this.base || (ui[each] && this.allLanguages.has(each)))
  }

  private learn(manifest: Manifest | undefined): void {
    const code = this.language
    if (!manifest || !code) return
    this.baseLong = longIndex(manifest.long[this.base])
    if (code === this.base) return
    this.ownLong = longIndex(manifest.long[code])
    for (const each of this.allLanguages) {
      if (each !== this.base && each !== code && !manifest.ui[each]) this.allLanguages.delete(each)
    }
  }

  /** Looks for a phrase that the dictionary lacks; whether its text may still arrive. */
  private needLoad(key: string): boolean {
    const state = this.requested.get(key)
    if (state || !REQUESTABLE.test(key)) return state === 'loading'
    this.requested.set(key, 'loading')
    void this.loadLong(key).then(found => {
      this.requested.set(key, 'settled')
      if (!found) this.world.missing.add(key)
      this.planArrival()
    })
    return true
  }

  /** Whether the key has a long text, be it that it could not be fetched. */
  private async loadLong(key: string): Promise<boolean> {
    const { clean, engine, files } = this.world
    const name = key.toLowerCase()
    if (!this.ownLong.has(name) && !this.baseLong.has(name)) this.learn(await files.manifest())
    const own = this.ownLong.get(name)
    const base = this.baseLong.get(name)
    if (!own && !base) return false
    const text =
      (own && (await files.longText(this.language ?? this.base, ...own))) ??
      (base && (await files.longText(this.base, ...base)))
    if (text !== undefined && engine.dictionary) {
      fill(engine.dictionary, clean({ [(own ?? base)?.[0] ?? key]: text }))
      this.planArrival()
    }
    return true
  }

  /** Many keys settle together: the page looks through its waiting texts once for all of them. */
  private planArrival(): void {
    if (this.arrivalPlanned) return
    this.arrivalPlanned = true
    this.world.clock.after(0, () => {
      this.arrivalPlanned = false
      this.world.page.phrasesArrived()
    })
  }
}

const longIndex = (texts: Readonly<Record<string, string>> = {}): LongIndex =>
  new Map(Object.entries(texts).map(([key, hash]) => [key.toLowerCase(), [key, hash]]))
