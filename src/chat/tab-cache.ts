import { log } from '../base/log'
import { type Storage, tabStored } from '../base/storage'
import { listOf, numberOf, recordOf } from '../gate/read'
import { session } from '../gate/session'

declare module '../base/storage' {
  interface TabKeys {
    /** Whose chats the tab keeps. */
    chatuser: string
  }
}

export type TabStore = Storage<Record<string, string>>

/** The tab's store, for keys that end in the name of a chat. */
export const chatTabStore = tabStored as unknown as TabStore

const CHAT_KEY = /^(?:ozuchat|chat|chatparam|chatdraft)_/

/** Somebody may have signed in from another tab since this one was loaded: what it keeps of the former user goes. */
export function claimTab(user = session.uid): void {
  const former = tabStored.get('chatuser')
  if (former && former !== user) for (const key of chatTabStore.keys()) if (CHAT_KEY.test(key)) chatTabStore.remove(key)
  if (user) tabStored.set('chatuser', user)
}

const MAX_CHATS = 30

/** The last lines of many chats in the tab's store. When it is full, the chats that are silent longest go. */
export class TabCache {
  /** `chatOf` gives the chat that a key belongs to; nothing for the keys of others. */
  constructor(
    private readonly chatOf: (key: string) => string | undefined,
    readonly store: TabStore = chatTabStore,
  ) {}

  keys(): string[] {
    return this.store.keys().filter(key => this.chatOf(key) !== undefined)
  }

  write(key: string, value: unknown): void {
    const own = this.chatOf(key)
    if (this.store.get(key) === undefined) this.prune(MAX_CHATS, own)
    if (this.store.setJson(key, value)) return
    log(`chat: cache write ${key} failed, pruning`)
    for (let kept = MAX_CHATS; kept > 0; kept >>= 1) {
      const count = this.prune(kept, own)
      if (this.store.setJson(key, value)) {
        log(`chat: cache pruned ${count} (keep ${kept}), write ${key} ok`)
        return
      }
    }
    log(`chat: cache write ${key} failed even alone, not cached`)
  }

  clear(): void {
    for (const key of this.keys()) this.store.remove(key)
  }

  /** Leaves so many chats, the own one among them; gives how many went. */
  private prune(kept: number, own: string | undefined): number {
    const keys = this.keys()
    const times = new Map<string | undefined, number>()
    for (const key of keys) {
      const chat = this.chatOf(key)
      const time = numberOf(recordOf(listOf(this.store.json(key)).at(-1)).time) ?? 0
      if (chat !== own) times.set(chat, Math.max(time, times.get(chat) ?? 0))
    }
    const gone = new Map([...times].sort(([, one], [, other]) => other - one).slice(kept - 1))
    for (const key of keys) if (gone.has(this.chatOf(key))) this.store.remove(key)
    return gone.size
  }
}
