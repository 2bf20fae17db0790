import type { ObjectStore } from '../base/indexed'
import { readJson, recordOf } from '../gate/read'
import type { PhraseTexts } from './dictionary'

/** What phrase files the static host has: each name carries the hash of the file's content. */
export interface Manifest {
  /** Language to the hash of its dictionary. */
  ui: Readonly<Record<string, string>>
  /** Language to its long texts, each a key and a hash. */
  long: Readonly<Record<string, Readonly<Record<string, string>>>>
}

/** A language's dictionary as it was downloaded last. */
export interface CachedDictionary {
  lang: string
  hash: string
  dict: PhraseTexts
  long: Readonly<Record<string, string>>
}

export interface CachedText {
  lang: string
  key: string
  hash: string
  text: string
}

export interface PhraseFileSources {
  dicts: ObjectStore<CachedDictionary>
  long: ObjectStore<CachedText>
  /** The file's text; undefined stands for every failure. */
  download(address: string): Promise<string | undefined>
  /** The folder of the phrase files, without a final "/". */
  base(): string
  now(): number
}

/** The phrase files of the static host and the copies that this browser keeps of them. */
export class PhraseFiles {
  private fetching: Promise<Manifest | undefined> | undefined

  constructor(private readonly sources: PhraseFileSources) {}

  /** Fetched once a page; a failure is forgotten, so that the next need tries again. */
  manifest(): Promise<Manifest | undefined> {
    this.fetching ??= this.fetchManifest()
    return this.fetching
  }

  cached(lang: string): Promise<CachedDictionary | undefined> {
    return this.sources.dicts.get(lang)
  }

  /** The language's dictionary when the host has another one than the copy kept here; "lost" when it did not come. */
  async newer(lang: string, kept: CachedDictionary | undefined): Promise<PhraseTexts | 'lost' | undefined> {
    const manifest = await this.manifest()
    if (!manifest) return 'lost'
    const hash = manifest.ui[lang]
    if (!hash || hash === kept?.hash) return undefined
    const dict = recordIn(await this.sources.download(`${this.sources.base()}/ui.${lang}.${hash}.json`))
    if (!dict) {
      // The host may have another one by now.
      this.fetching = undefined
      return 'lost'
    }
    void this.sources.dicts.put({ lang, hash, dict, long: manifest.long[lang] ?? {} })
    return dict
  }

  async longText(lang: string, key: string, hash: string): Promise<string | undefined> {
    const kept = await this.sources.long.get([lang, key])
    if (kept?.hash === hash) return kept.text
    const name = `${encodeURIComponent(key)}.${hash}.txt`
    const text = await this.sources.download(`${this.sources.base()}/long/${lang}/${name}`)
    if (text === undefined) return kept?.text
    void this.sources.long.put({ lang, key, hash, text })
    return text
  }

  private async fetchManifest(): Promise<Manifest | undefined> {
    const minute = Math.floor(this.sources.now() / 60_000)
    const found = recordIn(await this.sources.download(`${this.sources.base()}/manifest.json?t=${minute}`))
    if (!found) {
      this.fetching = undefined
      return undefined
    }
    const long = Object.entries(recordOf(found.long)).map(([lang, keys]) => [lang, textsOf(keys)])
    return { ui: textsOf(found.ui), long: Object.fromEntries(long) }
  }
}

const textsOf = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(recordOf(value)).filter((pair): pair is [string, string] => typeof pair[1] === 'string'),
  )

function recordIn(text: string | undefined): Readonly<Record<string, unknown>> | undefined {
  const value = readJson(text ?? '')
  return value && typeof value === 'object' && !Array.isArray(value) ? recordOf(value) : undefined
}
