/*
 * Keeps the marks of hints in IndexedDB, one record for each id, so that they outlast the page.
 */
import { openDB } from 'idb'
import { env } from '../../base/env'
import { connection } from '../../base/indexed'
import type { Next } from './queue'

const use = connection(async () => {
  const database = await openDB('hints', 3, {
    upgrade(older) {
      // An upgrade drops the marks kept so far.
      if (older.objectStoreNames.contains('hints')) older.deleteObjectStore('hints')
      older.createObjectStore('hints', { keyPath: ['id'] })
    },
    // An open connection would hold up another tab that wants a newer database version.
    blocking: () => database.close(),
  })
  return database
})

/** The marks that this device has kept; none where it cannot keep any. */
export async function loadMarks(): Promise<{ id: string; next: Next }[]> {
  return env.LOCALTEST ? [] : ((await use(database => database.getAll('hints'))) ?? [])
}

export function storeMark(id: string, next: Next): void {
  if (!env.LOCALTEST) void use(database => database.put('hints', { id, next }))
}
