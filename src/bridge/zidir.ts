import { database, type ObjectStore } from '../base/indexed'
import { tabStored } from '../base/storage'

declare module '../base/storage' {
  interface TabKeys {
    [key: `own_${string}`]: string
  }
}

/** What the user does alone is kept in the browser: a table's start data, its progress, the simulations that were run. */
export const zidir = database({ name: 'zidir', version: 2, stores: { progress: null, solo: null, simulations: null } })

/** The store, of which each tab has its own records; a new tab begins with those that were written last. */
export function zidirOfTab<T>(name: string, store: ObjectStore<T> = zidir<T>(name)): ObjectStore<T> {
  const own = (key: unknown) => `own_${name}_${key}` as const
  return {
    get: async key => (tabStored.json(own(key)) as T | undefined) ?? store.get(key),
    put(value, key) {
      // A tab that has no room for it takes the common record, not its own older one.
      if (!tabStored.setJson(own(key), value)) tabStored.remove(own(key))
      return store.put(value, key)
    },
    delete(key) {
      tabStored.remove(own(key))
      return store.delete(key)
    },
  }
}
