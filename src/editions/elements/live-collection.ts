import type { RealtimeChannel, RealtimePostgresChangesPayload } from '@supabase/realtime-js'
import { log } from '../../base/log'
import { listOf, recordOf } from '../../gate/read'
import { visibilityObserver } from '../../runtime/in-view'
import { cssInject } from '../../runtime/styles'
import type { Supabase } from '../hosted/client'
import { hostedClient } from '../hosted/ready'
import { renderClub, renderPerson } from './cards'
import { render } from './placeholders'
import { conditionsOf, localSearch, matchesFilter, type Row } from './rows'

declare global {
  interface Window {
    /** The database that the page around the client keeps on this device. */
    zidir?: { getAll(table: string, limit: number): Promise<Row[]> | Row[] }
  }
  interface HTMLElementTagNameMap {
    'ozu-livecollection': LiveCollection
  }
}

const LOCAL_LIMIT = 30
const CARDS = new Map([
  ['person', renderPerson],
  ['club', renderClub],
])

/** The client gives all who name a channel the same one, which takes no listener once it is subscribed. */
let channelsMade = 0

/**
 * The rows of a table of the hosted database, kept up to date while they are on the screen.
 * <ozu-livecollection data-table="clubs" data-order="name.asc" data-render="club"></ozu-livecollection>
 */
export class LiveCollection extends HTMLElement {
  /** The rows on display, by id. */
  readonly items = new Map<string, HTMLElement>()
  declare renderItem?: (row: Row) => HTMLElement
  private readonly cache = new Map<string, { row: Row; element: HTMLElement }>()
  /** There from the first load until the element leaves the page. */
  private client: Supabase | undefined
  private channel: RealtimeChannel | 'opening' | undefined
  private isVisible = false
  /** Counts the comings and goings: an answer for an earlier stay is dropped. */
  private stay = 0

  connectedCallback(): void {
    void cssInject('hosted')
    visibilityObserver().observe(this)
    this.load(++this.stay).catch(failure => log(`livecollection: fetch error ${failure}`))
  }

  disconnectedCallback(): void {
    this.stay++
    visibilityObserver().unobserve(this)
    this.toggleVisibility(false)
    this.client = undefined
    this.clear()
    this.dropCache()
  }

  toggleVisibility(on: boolean): void {
    this.isVisible = on
    if (on) this.openChannel().catch(failure => log(`livecollection: no channel: ${failure}`))
    else {
      if (typeof this.channel === 'object') void this.client?.removeChannel(this.channel)
      this.channel = undefined
    }
  }

  getItem(id: unknown): HTMLElement | undefined {
    return this.items.get(String(id))
  }

  setItems(rows: readonly Row[], { append = false, noupdate = false } = {}): void {
    if (!append) this.keepOnly(rows)
    for (const [order, row] of rows.entries()) this.showRow(row, order, noupdate)
  }

  searchResult(rows: readonly Row[]): void {
    this.keepOnly(rows)
    for (const row of rows) this.showRow(row)
  }

  /** Narrows the rows that were ever shown to those like the text, without asking the service. */
  filter(text: string): void {
    const found = localSearch(text, [...this.cache.values()])
    if (this.cache.size > 0) this.keepOnly(found.map(({ row }) => row))
    for (const [rank, { row, element, score }] of found.entries()) {
      this.append(element)
      this.showRow(row, rank, true)
      element.dataset.match = String(score ?? '')
    }
  }

  clear(): void {
    this.keepOnly([])
  }

  dropCache(): void {
    this.cache.clear()
  }

  private get source(): { schema: string; table: string } {
    const parts = (this.dataset.table ?? '').split('.')
    return { schema: parts.length > 1 ? parts[0]! : 'public', table: parts.at(-1)! }
  }

  private async load(stay: number): Promise<void> {
    this.ariaBusy = 'true'
    const client = await hostedClient()
    const rows = this.source.table ? await this.fetchRows(client) : []
    if (stay !== this.stay) return
    for (const row of rows) this.showRow(row)
    this.ariaBusy = null
    this.client = client
    await this.openChannel()
  }

  private async fetchRows(client: Supabase): Promise<Row[]> {
    const { schema, table } = this.source
    const { local, limit, filter, order } = this.dataset
    if (local !== undefined) {
      const rows = (await window.zidir?.getAll(table, Number(limit) || LOCAL_LIMIT)) ?? []
      const timeOf = (row: Row) => new Date(row.updated as string).getTime() || 0
      return rows.toSorted((one, other) => timeOf(other) - timeOf(one))
    }
    const request = client.schema(schema).from(table).select()
    if (filter) request.or(conditionsOf(filter))
    const [column, direction] = (order ?? '').split('.')
    if (column) request.order(column, { ascending: direction === 'asc' })
    const { data, error } = await request
    if (error) log(`livecollection: fetch error ${error.message}`)
    return listOf(data).map(recordOf)
  }

  private async openChannel(): Promise<void> {
    const { client, source } = this
    if (!this.isVisible || !client || !source.table || this.channel) return
    this.channel = 'opening'
    await client.loadRealtime()
    if (this.channel !== 'opening') return
    this.channel = client
      .channel(`list-${source.schema}.${source.table}-${this.dataset.filter ?? 'all'}-${++channelsMade}`)
      .on<Row>('postgres_changes', { event: '*', ...source }, change => this.changed(change))
      .subscribe()
  }

  private changed(change: RealtimePostgresChangesPayload<Row>): void {
    if (change.eventType === 'DELETE') {
      this.removeRow(String(change.old.id))
      this.cache.delete(String(change.old.id))
    } else if (matchesFilter(change.new, this.dataset.filter)) this.showRow(change.new)
    else this.removeRow(String(change.new.id))
  }

  private showRow(row: Row, order = 0, noupdate = false): void {
    const id = String(row.id)
    const renderer = this.renderItem ?? CARDS.get(this.dataset.render ?? '') ?? CARDS.get(String(row.type))
    let element = this.items.get(id) ?? this.cache.get(id)?.element
    if (!element) {
      element = renderer?.(row) ?? this.fromTemplate(row)
      element.dataset.id = id
    } else if (!noupdate && !renderer) render(element, row)
    if (!this.cache.has(id)) this.cache.set(id, { row, element })
    if (!this.items.has(id)) this.append(element)
    this.items.set(id, element)
    element.style.order = String(order)
  }

  private fromTemplate(row: Row): HTMLElement {
    const pattern = this.querySelector('template')?.content.firstElementChild
    if (!(pattern instanceof HTMLElement)) return document.createElement('div')
    const element = pattern.cloneNode(true) as HTMLElement
    render(element, row)
    return element
  }

  private keepOnly(rows: readonly Row[]): void {
    const kept = new Set(rows.map(({ id }) => String(id)))
    for (const id of [...this.items.keys()]) if (!kept.has(id)) this.removeRow(id)
  }

  private removeRow(id: string): void {
    this.items.get(id)?.remove()
    this.items.delete(id)
  }
}

customElements.define('ozu-livecollection', LiveCollection)
