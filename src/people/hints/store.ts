import { type IDBPDatabase, openDB } from 'idb'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import type { Next } from './queue'

let database: IDBPDatabase | undefined

/** The marks that this device has kept; none where it cannot keep any. */
export async function loadMarks(): Promise<{ id: string; next: Next }[]> {
  if (env.LOCALTEST) return []
  try {
    database = await openDB('hints', 3, {
      upgrade(older) {
        if (older.objectStoreNames.contains('hints')) older.deleteObjectStore('hints')
        older.createObjectStore('hints', { keyPath: ['id'] })
      },
      blocking: () => database?.close(),
    })
    return await database.getAll('hints')
  } catch (failure) {
    log(`hints:db: failed to load local hints: ${messageOf(failure)}`)
    return []
  }
}

export function storeMark(id: string, next: Next): void {
  database?.put('hints', { id, next }).catch(failure => log(`hints:db: not stored: ${messageOf(failure)}`))
}
