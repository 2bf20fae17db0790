import type { Chat } from './chat'

/** One window for each chat id, until the user signs out. */
export const windows = new Map<string, Chat>()
