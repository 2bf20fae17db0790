import { log } from '../base/log'
import type { Storage, StoredKeys } from '../base/storage'

declare module '../base/storage' {
  interface StoredKeys {
    /** "friends", or the id of the club whose people the side panel shows. */
    lastGroupKey: string
    /** The same for whom the user writes to in rooms, where that is another group. */
    lastGroupWritten: string
    /** Who chose it. */
    lastGroupUid: string
    lastGroupName: string
    /** The club chosen last: the first one of the menu. */
    lastTeamId: string
  }
}

export const FRIENDS = 'friends'

/** The group that this device's user chose last; it is nobody else's business. */
export class SavedGroup {
  constructor(
    private readonly store: Storage<StoredKeys>,
    private readonly identity: () => string,
  ) {}

  /** The club's id, or "friends"; a choice of somebody else is forgotten. */
  read(): string | undefined {
    const key = this.store.get('lastGroupKey')
    const me = this.identity()
    if (!me || !key) return undefined
    const owner = this.store.get('lastGroupUid')
    if (owner === me) return key
    log(`rightpanel: saved group belongs to another identity (${owner || 'none'}), forgetting`)
    this.forget()
    return undefined
  }

  /** To whom the user writes in rooms. */
  get written(): string | undefined {
    const listed = this.read()
    return listed && (this.store.get('lastGroupWritten') ?? listed)
  }

  save(key: string, written: string, name?: string): void {
    const me = this.identity()
    this.store.set('lastGroupKey', key)
    this.store.set('lastGroupWritten', written)
    if (me) this.store.set('lastGroupUid', me)
    else this.store.remove('lastGroupUid')
    if (key !== FRIENDS) this.store.set('lastTeamId', key)
    this.saveName(name)
  }

  saveName(name: string | undefined): void {
    if (name) this.store.set('lastGroupName', name)
    else this.store.remove('lastGroupName')
  }

  get name(): string | undefined {
    return this.store.get('lastGroupName')
  }

  get lastClub(): string | undefined {
    return this.store.get('lastTeamId')
  }

  forget(): void {
    for (const key of ['lastGroupKey', 'lastGroupWritten', 'lastGroupUid', 'lastGroupName', 'lastTeamId'] as const)
      this.store.remove(key)
  }
}
