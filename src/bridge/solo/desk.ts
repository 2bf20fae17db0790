import type { ObjectStore } from '../../base/indexed'
import { tabStored } from '../../base/storage'
import { placeOf } from '../../core/me/own'
import { person } from '../../gate/session'
import { zidir } from '../zidir'
import { beside, type ProgressRecord } from './progress'

declare module '../../base/storage' {
  interface TabKeys {
    [key: `own_${string}`]: string
  }
}

/** `by`: whose it is; a guest has no name. */
interface Work extends ProgressRecord {
  by?: string | undefined
}

/** "solo" has the deals that only this device knows; "progress" tells what was done to those that an address brings. */
type Drawer = 'solo' | 'progress'
type Drawers = (drawer: Drawer) => ObjectStore<Work>

const ofTab: Drawers = drawer => {
  const name = (key: unknown) => `own_${drawer}_${key}` as const
  return {
    get: async key => tabStored.json(name(key)) as Work | undefined,
    async put(work, key) {
      // A tab that has no room for it takes the common record, not its own older one.
      if (!tabStored.setJson(name(key), work)) tabStored.remove(name(key))
    },
    delete: async key => tabStored.remove(name(key)),
  }
}

/**
 * Where a table's work lies: each tab has its own record, and each person one that all tabs write. A new tab begins
 * with what was worked on last.
 */
export class Desk {
  by: string | undefined = person()
  /** What was found, until the table has taken it up. */
  private found: Promise<Work | undefined> | undefined
  private known = ''

  constructor(
    private readonly id: string,
    private readonly common: Drawers = zidir,
  ) {}

  get isMine(): boolean {
    return this.by === person()
  }

  /** What this person has left here, with what they have made as a guest beside it. */
  find(drawer: Drawer, isReload = false): Promise<Work | undefined> {
    this.found = this.read(drawer, isReload)
    return this.found
  }

  /** The same for the deal that begins now; after the first one only what was looked for. */
  takeUp(drawer: Drawer, isFirst: boolean): Promise<Work | undefined> | undefined {
    const found = this.found ?? (isFirst ? this.read(drawer, false) : undefined)
    this.found = undefined
    return found
  }

  private async read(drawer: Drawer, isReload: boolean): Promise<Work | undefined> {
    const { id } = this
    const store = this.common(drawer)
    await this.sortOut()
    const me = person()
    const inTab = wholeOf(await ofTab(drawer).get(id), await ofTab('progress').get(id))
    // A page that is loaded again goes on, also when the sign-in has ended.
    const isInTab = inTab && (inTab.by === me || (isReload && !me))
    let work = isInTab ? inTab : await store.get(placeOf(this.id, me))
    this.by = isInTab ? inTab.by : me
    this.known = JSON.stringify(work)
    if (!me) return work
    const guests = await store.get(id)
    for (const left of [inTab, guests]) {
      if (left && left.by === undefined) work = work ? beside(work, left, isReload && left === inTab) : left
    }
    if (work) this.write(work)
    if (guests) await store.delete(id)
    return work
  }

  /** What is dealt at a table whose person has left is a guest's. */
  dealAnew(): void {
    if (!this.isMine) this.by = undefined
  }

  write(record: ProgressRecord): void {
    const drawer = record.data ? 'solo' : 'progress'
    const work = { ...record, by: this.by }
    const text = JSON.stringify(work)
    void ofTab(drawer).put(work, this.id)
    // Whoever only looks at it has not worked on it: another tab may have.
    if (text !== this.known) void this.common(drawer).put(work, placeOf(this.id, this.by))
    this.known = text
  }

  /** Older clients, which may still be open in another tab, keep everybody's deals in one place. */
  private async sortOut(): Promise<void> {
    const [starts, progresses] = [this.common('solo'), this.common('progress')]
    const [left, progress] = await Promise.all([starts.get(this.id), progresses.get(this.id)])
    if (!left || left.boards) return
    const place = placeOf(this.id, left.by)
    await starts.put(wholeOf(left, progress)!, place)
    if (place === this.id) return
    if (progress) await progresses.put(progress, place)
    await Promise.all([starts.delete(this.id), progresses.delete(this.id)])
  }
}

const NOTHING_DONE: ProgressRecord = { boards: {}, currentBoard: 0 }

/** Older clients keep the deals apart from what was done to them. */
const wholeOf = (work: Work | undefined, progress: Work | undefined): Work | undefined =>
  work && (work.boards ? work : { ...NOTHING_DONE, ...progress, ...work })
