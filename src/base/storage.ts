/**
 * The texts that live in the browser's per-origin store, by key. A feature adds its keys by declaration merging:
 * `declare module '../base/storage' { interface StoredKeys { lastUid: string } }`.
 * Keys that end in an id are written as templates: [key: `domaindata_${string}`]: string.
 */
export interface StoredKeys {
  UUID: string
}

/**
 * The same for what somebody has made or chosen: each person at the device has their own. Only `keepOwn` and `ownOf` of
 * core/me/own.ts reach it.
 */
// biome-ignore lint/suspicious/noEmptyInterface: features add their entries
export interface OwnKeys {}

/** The same for the store that belongs to one tab. */
export interface TabKeys {
  authorization: string
}

/** Key-value storage that never throws: a store that is full, forbidden or missing behaves like an empty one. */
export class Storage<Keys> {
  constructor(private readonly open: () => globalThis.Storage | undefined) {}

  get<K extends keyof Keys & string>(key: K): string | undefined {
    return this.attempt(store => store.getItem(key) ?? undefined)
  }

  /** Whether the text was kept. */
  set<K extends keyof Keys & string>(key: K, text: string): boolean {
    return (
      this.attempt(store => {
        store.setItem(key, text)
        return true
      }) ?? false
    )
  }

  remove<K extends keyof Keys & string>(key: K): void {
    this.attempt(store => store.removeItem(key))
  }

  /** The value kept as JSON; undefined when it is missing, null or unreadable. The caller checks its shape. */
  json<K extends keyof Keys & string>(key: K): unknown {
    try {
      return JSON.parse(this.get(key) ?? 'null') ?? undefined
    } catch {
      return undefined
    }
  }

  setJson<K extends keyof Keys & string>(key: K, value: unknown): boolean {
    return this.set(key, JSON.stringify(value))
  }

  /** Whether the browser offers the store at all. */
  get available(): boolean {
    return this.attempt(store => store.length >= 0) ?? false
  }

  /** The keys held at present. */
  keys(): string[] {
    return this.attempt(store => Array.from({ length: store.length }, (_, index) => store.key(index) ?? '')) ?? []
  }

  private attempt<T>(act: (store: globalThis.Storage) => T): T | undefined {
    try {
      const store = this.open()
      return store && act(store)
    } catch {
      return undefined
    }
  }
}

/** Kept for this origin until removed. */
export const stored = new Storage<StoredKeys>(() => globalThis.localStorage)

/** Kept for this tab only; survives a reload. */
export const tabStored = new Storage<TabKeys>(() => globalThis.sessionStorage)

/** A store in memory, for tests and for features that take their storage from outside. */
export function memoryStorage<Keys>(): Storage<Keys> {
  const texts = new Map<string, string>()
  const store: globalThis.Storage = {
    get length() {
      return texts.size
    },
    clear: () => texts.clear(),
    getItem: key => texts.get(key) ?? null,
    key: index => [...texts.keys()][index] ?? null,
    removeItem: key => void texts.delete(key),
    setItem: (key, text) => void texts.set(key, text),
  }
  return new Storage<Keys>(() => store)
}
