/*
 * Holds the newest entries of a chat element in memory and mirrors them to the tab's store, whose
 * key is asked for anew at each access. Restoring leaves out expired values, turns the rest into
 * entries and lets the caller refuse some; later changes replace the list and write it whole.
 * Restore has to come before the first add, since that write replaces what was stored.
 */
import { log } from '../../base/log'
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { renderLinks } from '../assist/links'
import { nowSeconds } from '../message'
import { TabCache } from '../tab-cache'
import { isAmong } from './duplicates'
import { type ChatEntry, normalizeWire } from './entry'

const KEPT = 20
const LIFETIME = 1800

const isHistoryKey = (key: string) => key.startsWith('ozuchat_') && !key.endsWith('_draft') && key !== 'ozuchat_recents'

const cache = new TabCache(key => (isHistoryKey(key) ? key : undefined))

/**
 * A value without a readable time counts as 0 and so as expired. At 10000 seconds a time of 8201
 * stays and 8200 goes.
 */
const freshOf = (key: string) =>
  listOf(cache.store.json(key)).filter(entry => (numberOf(recordOf(entry).time) ?? 0) > nowSeconds() - LIFETIME)

export function dropOldHistories(): void {
  for (const key of cache.keys()) {
    const fresh = freshOf(key)
    if (fresh.length > 0) cache.store.setJson(key, fresh)
    else cache.store.remove(key)
  }
}

/** The last lines of one chat element, which a reload of the tab brings back. */
export class History {
  private entries: ChatEntry[] = []

  constructor(private readonly key: () => string) {}

  /** Offers the stored lines; those that are not taken are stored no longer. */
  restore(take: (entry: ChatEntry) => boolean): void {
    // Unreadable values vanish here and do not count as dropped, so they alone cause no write.
    const stored = freshOf(this.key()).flatMap(value => readStored(value) ?? [])
    this.entries = stored.filter(take)
    const dropped = stored.length - this.entries.length
    if (dropped === 0) return
    log(`ozu-chat: dropped ${dropped} stored messages (duplicates/filtered)`)
    this.write()
  }

  add(entry: ChatEntry): void {
    if (this.entries.includes(entry)) return
    if (isAmong(entry, this.entries)) {
      log('ozu-chat: duplicate not stored')
      return
    }
    this.entries = [...this.entries, entry].slice(-KEPT)
    this.write()
  }

  remove(entry: ChatEntry): void {
    this.entries = this.entries.filter(other => other !== entry)
    this.write()
  }

  /** To be called when a stored entry has changed. */
  write(): void {
    if (this.entries.length === 0) {
      cache.store.remove(this.key())
      return
    }
    // A linked entry is stored without its html, because readStored renders it again from
    // `linked`.
    const stored = this.entries.map(({ html, ...rest }) => ({ ...rest, html: rest.linked ? undefined : html?.html }))
    cache.write(this.key(), stored)
  }

  clear(): void {
    this.entries = []
    this.write()
  }
}

function readStored(value: unknown): ChatEntry | undefined {
  const entry = normalizeWire(value)
  const linked = textOf(recordOf(value).linked)
  return entry && linked ? { ...entry, ...renderLinks(linked) } : entry
}
