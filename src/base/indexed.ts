import { type Clock, sleep, systemClock } from './clock'
import { messageOf } from './failure'
import { log } from './log'

/** After so long without an answer the database counts as empty, until it opens: some browsers never answer. */
const PATIENCE = 5000

/** A record's key: one text, or one for each of the fields that make it up. */
export type StoreKey = string | string[]

/** One named store of the browser's object database. Where the database is missing or fails, it is empty. */
export interface ObjectStore<T> {
  get(key: StoreKey): Promise<T | undefined>
  /** `key` is for stores whose records do not carry their own. Whether the value was kept. */
  put(value: T, key?: string): Promise<boolean>
  delete(key: StoreKey): Promise<void>
}

export interface DatabasePlan {
  name: string
  version: number
  /** Store names, each with the field or fields that are its records' key, or null when the key is given beside. */
  stores: Record<string, StoreKey | null>
}

/**
 * Gives a database, which `open` opens on first use, to whoever needs it. The result is undefined where there is none.
 * A connection ends when another tab changes the database, and while a phone sleeps: the next use opens it again.
 */
export function connection<D>(open: () => Promise<D | 'blocked' | undefined>, clock: Clock = systemClock) {
  let opening: Promise<D | 'blocked' | undefined> | undefined
  let patience: Promise<'blocked'> | undefined
  const logged = (failure: unknown) => void log(`Database: ${messageOf(failure)}`)
  return async function use<T>(act: (held: D) => Promise<T>, tries = 2): Promise<T | undefined> {
    if (!opening) patience = sleep(PATIENCE, clock).then(() => 'blocked')
    const current = (opening ??= open())
    const held = await Promise.race([current, patience]).catch(logged)
    if (held === 'blocked') return undefined
    try {
      if (held) return await act(held)
    } catch (failure) {
      if ((failure as Error).name !== 'InvalidStateError') return logged(failure)
    }
    if (opening === current) opening = undefined
    return held && tries > 1 ? use(act, tries - 1) : undefined
  }
}

/** Opens the database on first use and gives its stores by name. */
export function database(plan: DatabasePlan, clock?: Clock): <T>(store: string) => ObjectStore<T> {
  const use = connection(() => openDatabase(plan), clock)
  const run = <T>(store: string, mode: IDBTransactionMode, act: (held: IDBObjectStore) => IDBRequest) =>
    use(async held => {
      const transaction = held.transaction(store, mode)
      return answerOf<T>(transaction, () => act(transaction.objectStore(store)))
    })
  return <T>(store: string) => ({
    get: key => run<T>(store, 'readonly', held => held.get(key)),
    put: async (value, key) => (await run(store, 'readwrite', held => held.put(value, key))) !== undefined,
    delete: async key => void (await run(store, 'readwrite', held => held.delete(key))),
  })
}

/** The same in memory, for tests. */
export function memoryStore<T>(...keyFields: (keyof T & string)[]): ObjectStore<T> {
  const records = new Map<string, T>()
  return {
    get: async key => structuredClone(records.get(String(key))),
    async put(value, key) {
      records.set(key ?? keyFields.map(each => value[each]).join(), structuredClone(value))
      return true
    },
    delete: async key => void records.delete(String(key)),
  }
}

/** "blocked": a tab that sleeps holds an older version. Who asks again would stand in line behind this one, unanswered. */
function openDatabase({ name, version, stores }: Omit<DatabasePlan, 'version'> & { version?: number }) {
  return new Promise<IDBDatabase | 'blocked' | undefined>(resolve => {
    try {
      const request = indexedDB.open(name, version)
      request.onupgradeneeded = () => {
        for (const [store, keyPath] of Object.entries(stores)) {
          if (request.result.objectStoreNames.contains(store)) continue
          request.result.createObjectStore(store, keyPath === null ? {} : { keyPath })
        }
      }
      request.onsuccess = () => {
        // Another tab with a newer version must not wait for this one.
        request.result.onversionchange = () => request.result.close()
        resolve(request.result)
      }
      request.onerror = () => {
        // A newer client has raised the version in another tab. Its stores hold ours.
        const isNewer = version !== undefined && request.error?.name === 'VersionError'
        resolve(isNewer ? openDatabase({ name, stores }) : undefined)
      }
      request.onblocked = () => resolve('blocked')
    } catch {
      resolve(undefined)
    }
  })
}

/** A full disk shows only when the transaction ends. */
function answerOf<T>(transaction: IDBTransaction, act: () => IDBRequest): Promise<T | undefined> {
  return new Promise(resolve => {
    try {
      const request = act()
      transaction.oncomplete = () => resolve(request.result as T)
      transaction.onabort = () => resolve(undefined)
    } catch {
      resolve(undefined)
    }
  })
}
