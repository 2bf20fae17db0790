import { type Storage, stored } from '../../base/storage'
import { listOf, recordOf, textOf } from '../../gate/read'

declare module '../../base/storage' {
  interface StoredKeys {
    /** The doors of the halls visited last, as JSON: {"room_9":[{"href":"/pref","title":"Pref"}]}. */
    halldoors: string
  }
}

/** A way from a hall to another room. */
export interface Door {
  href: string
  title: string
  short?: string
}

/** Reads a `doors` record; entries that lead nowhere are left out. */
export function readDoors(value: unknown): Door[] {
  return listOf(value).flatMap(entry => {
    const { href, title, short } = recordOf(entry)
    const address = textOf(href)
    if (!address) return []
    return { href: address, title: textOf(title) ?? '', ...(textOf(short) && { short: textOf(short) as string }) }
  })
}

/** A web address, or a path of this site: "//host" and "javascript:" lead nowhere else. */
export const doorAddress = (href: string): string =>
  /^https?:\/\//i.test(href) ? href : `/${href.replace(/^[\\/\s]+/, '')}`

const REMEMBERED = 12

/** Remembers the doors of halls between visits, so that they stand there before the service has answered. */
export class DoorsCache {
  constructor(private readonly store: Storage<{ halldoors: string }> = stored) {}

  get(hall: string): Door[] | undefined {
    const halls = this.read()
    return halls.has(hall) ? readDoors(halls.get(hall)) : undefined
  }

  set(hall: string, doors: readonly Door[]): void {
    const halls = this.read()
    halls.delete(hall)
    halls.set(hall, doors)
    this.store.setJson('halldoors', Object.fromEntries([...halls].slice(-REMEMBERED)))
  }

  private read(): Map<string, unknown> {
    return new Map(Object.entries(recordOf(this.store.json('halldoors'))))
  }
}
