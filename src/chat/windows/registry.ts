import type { Chat } from './chat'

/** One window for each chat id, until the user signs out. */
export const windows = new Map<string, Chat>()

/** Everybody of whom a window has shown a line: only they can be complained of. */
export const allSenders = new Set<string>()
