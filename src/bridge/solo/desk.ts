import { tabStored } from '../../base/storage'
import { keepOwnIn, ownIn } from '../../core/me/own'
import { person } from '../../gate/session'
import { zidir } from '../zidir'
import { beside, type ProgressRecord, readProgress } from './progress'

declare module '../../base/storage' {
  interface TabKeys {
    [key: `own_${string}`]: string
  }
}

/** "solo" has the deals that only this device knows; "progress" tells what was done to those that an address brings. */
type Drawer = 'solo' | 'progress'

const commonOf = (drawer: Drawer) => {
  const store = zidir<ProgressRecord>(drawer)
  return { ...store, get: async (key: string | string[]) => readProgress(await store.get(key)) }
}

/**
 * Where a table's work lies: each tab has its own record, and each person one that all tabs write. A new tab begins
 * with what was worked on last.
 */
export class Desk {
  private known = ''

  constructor(private readonly id: string) {}

  /** What this person has left here, with what they have made as a guest beside it. */
  async find(drawer: Drawer, isReload = false): Promise<ProgressRecord> {
    await this.sortOut()
    const me = person()
    const inTab = readProgress(wholeOf(this.ofTab(drawer), this.ofTab('progress')))
    // A page that is loaded again goes on, also when the sign-in has ended.
    const goesOn = inTab && (inTab.by === me || (isReload && !me))
    const by = goesOn ? inTab.by : me
    const mine = await ownIn(commonOf(drawer), this.id, beside, goesOn ? inTab : undefined)
    this.known = JSON.stringify({ ...mine, by })
    const isGuests = me && inTab && !inTab.by
    const work = isGuests ? (mine ? beside(mine, inTab, isReload) : inTab) : mine
    return { ...(work ?? NOTHING_DONE), by }
  }

  write(record: ProgressRecord): void {
    const drawer = record.data ? 'solo' : 'progress'
    const text = JSON.stringify(record)
    // A tab that has no room for it takes the common record, not its own older one.
    if (!tabStored.set(`own_${drawer}_${this.id}`, text)) tabStored.remove(`own_${drawer}_${this.id}`)
    // Whoever only looks at it has not worked on it: another tab may have.
    if (text !== this.known) void keepOwnIn(commonOf(drawer), this.id, record, record.by)
    this.known = text
  }

  private ofTab(drawer: Drawer) {
    return tabStored.json(`own_${drawer}_${this.id}`) as ProgressRecord | undefined
  }

  /** Older clients, which may still be open in another tab, keep everybody's deals in one place. */
  private async sortOut(): Promise<void> {
    const { id } = this
    const [starts, progresses] = [zidir<ProgressRecord>('solo'), zidir<ProgressRecord>('progress')]
    const [left, progress] = await Promise.all([starts.get(id), progresses.get(id)])
    if (!left || left.boards) return
    const isKept = await keepOwnIn(starts, id, wholeOf(left, progress)!, left.by)
    if (!isKept || !left.by) return
    if (progress) await keepOwnIn(progresses, id, progress, left.by)
    await Promise.all([starts.delete(id), progresses.delete(id)])
  }
}

const NOTHING_DONE: ProgressRecord = { boards: {}, currentBoard: 0 }

/** Older clients keep the deals apart from what was done to them. */
const wholeOf = (work: ProgressRecord | undefined, progress: ProgressRecord | undefined): ProgressRecord | undefined =>
  work && (work.boards ? work : { ...NOTHING_DONE, ...progress, ...work })
