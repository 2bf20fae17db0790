import { type DBSchema, type IDBPDatabase, openDB } from 'idb'
import { env } from '../../base/env'
import { connection } from '../../base/indexed'
import { log } from '../../base/log'
import { session } from '../../gate/session'
import type { ChatMessage } from '../message'
import { TabCache } from '../tab-cache'
import type { ChatHead } from './heads'

interface Schema extends DBSchema {
  messages: { key: [string, number]; value: ChatMessage & { me: string }; indexes: { chatid: string } }
  heads: { key: [string, string]; value: ChatHead; indexes: { me: string } }
}

const use = connection(async () => {
  const database: IDBPDatabase<Schema> = await openDB<Schema>('chat', 3, {
    upgrade(made) {
      for (const name of [...made.objectStoreNames]) made.deleteObjectStore(name)
      made.createObjectStore('messages', { keyPath: ['chatid', 'no'] }).createIndex('chatid', 'chatid')
      made.createObjectStore('heads').createIndex('me', 'me')
    },
    blocking: () => database.close(),
  })
  return database
})

/** The chat goes on without a store that is missing or fails, and for as long as the page is a solo one. */
const attempt: typeof use = async act => (env.SOLO ? undefined : use(act))

const allOf = (chatid: string) => IDBKeyRange.bound([chatid], [chatid, []])

/** Private and club chats, kept in the browser until the user signs out. */
export const chatStore = {
  heads: async (me: string) => (await attempt(database => database.getAllFromIndex('heads', 'me', me))) ?? [],

  putHead: (head: ChatHead) => attempt(database => database.put('heads', head, [head.me, head.chatid])),

  putMessage(message: ChatMessage) {
    const me = session.uid ?? ''
    return attempt(database => database.put('messages', { ...message, me }))
  },

  /** The newest messages of those with lower numbers that are not older than `since`, oldest first. */
  async latest(
    chatid: string,
    count: number,
    since: number,
    before = Number.POSITIVE_INFINITY,
  ): Promise<ChatMessage[]> {
    const read = await attempt(async database => {
      const found: ChatMessage[] = []
      let cursor = await database
        .transaction('messages')
        .store.openCursor(IDBKeyRange.bound([chatid], [chatid, before], false, true), 'prev')
      for (
        ;
        cursor && found.length < count && (cursor.value.time ?? since) >= since;
        cursor = await cursor.continue()
      ) {
        // A session may have ended without a sign-out, and somebody else is here now.
        if (cursor.value.me === session.uid) found.unshift(cursor.value)
      }
      return found
    })
    return read ?? []
  },

  removeMessages: (chatid: string) => attempt(database => database.delete('messages', allOf(chatid))),

  clear: () =>
    attempt(async database => {
      await Promise.all([database.clear('messages'), database.clear('heads')])
      log('Local messages db cleaned completely')
    }),
}

/**
 * What the tab keeps. Of chats of tables and of the room "chat_<id>" has the last lines, "chatparam_<id>" the numbers;
 * "chatdraft_<id>" is what was begun in any chat.
 */
export const tabChats = new TabCache(key => /^chat(?:param|draft)?_(.+)$/.exec(key)?.[1])
