/*
 * Shows the rows of a hosted table as child elements and follows their changes through a realtime
 * channel while the element is in view. A load fetches the rows, puts them in order, applies what
 * was told meanwhile and then tries to open the channel; each time the channel reports itself
 * subscribed, another load catches up. Displayed elements are held by id, and a second map also
 * keeps those taken off the display, so they can return without being built again. Outside code
 * can set, search or narrow the rows through the public methods.
 */
import type { RealtimeChannel, RealtimePostgresChangesPayload } from '@supabase/realtime-js'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { listOf, recordOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { visibilityObserver } from '../../runtime/in-view'
import { construct } from '../../runtime/kit/elements'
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

type Change = RealtimePostgresChangesPayload<Row>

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
  /**
   * Declared without a field, so construction does not write undefined over a renderer that the
   * element was given before its upgrade.
   */
  declare renderItem?: (row: Row) => HTMLElement
  /**
   * Rows ever shown, each as first seen, with its element. It outlives removal from the display,
   * since filter() searches here.
   */
  private readonly cache = new Map<string, { row: Row; element: HTMLElement }>()
  /** There from the first load until the element leaves the page. */
  private client: Supabase | undefined
  /**
   * 'opening' holds the place while the realtime code loads, so that a second call does not open
   * another channel.
   */
  private channel: RealtimeChannel | 'opening' | undefined
  private isVisible = false
  /** Counts the loads and goings: only the last one's answer is taken. */
  private turn = 0
  /** What was told while the rows were on their way: they may be older. */
  private told: Change[] = []
  private notice: HTMLElement | undefined

  connectedCallback(): void {
    void cssInject('hosted')
    visibilityObserver().observe(this)
    void this.load()
  }

  /**
   * The new turn makes a load under way drop its answer. The channel has to go before the client
   * is forgotten, because it is removed through the client.
   */
  disconnectedCallback(): void {
    this.turn++
    visibilityObserver().unobserve(this)
    this.toggleVisibility(false)
    this.client = undefined
    this.showFailure(false)
    this.clear()
    this.dropCache()
  }

  toggleVisibility(on: boolean): void {
    this.isVisible = on
    if (on) this.openChannel().catch(failure => log(`livecollection: no channel: ${failure}`))
    else {
      if (typeof this.channel === 'object') void this.client?.removeChannel(this.channel)
      // Also calls off an opening under way: openChannel looks for 'opening' again after its wait.
      this.channel = undefined
    }
  }

  getItem(id: unknown): HTMLElement | undefined {
    return this.items.get(String(id))
  }

  /**
   * Unless appending, rows not in the list leave the display. With noupdate, elements that exist
   * already keep their content.
   */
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
    // With nothing in the cache there is nothing to search, and the display stays as it is.
    if (this.cache.size > 0) this.keepOnly(found.map(({ row }) => row))
    for (const [rank, { row, element, score }] of found.entries()) {
      this.append(element)
      // The cached row may be older than what the element shows, hence no update.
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
    // "clubs" gives public and clubs, "a.b" gives a and b. Without data-table the table is empty,
    // and neither a fetch nor a channel follows.
    const parts = (this.dataset.table ?? '').split('.')
    return { schema: parts.length > 1 ? parts[0]! : 'public', table: parts.at(-1)! }
  }

  /** Fetches the rows, when the element comes and whenever changes may have been missed. */
  private async load(): Promise<void> {
    const turn = ++this.turn
    this.told = []
    if (this.items.size === 0) this.ariaBusy = 'true'
    const client = await hostedClient().catch(failure => void log(`livecollection: no client: ${failure}`))
    const rows = client && this.source.table ? await this.fetchRows(client) : undefined
    // A newer load or a departure has taken over; its state must not be overwritten.
    if (turn !== this.turn) return
    if (rows) {
      this.showRows(rows)
      // A row inserted after the database had read the table is missing from the answer, so
      // showRows took it away again; this brings it back.
      for (const change of this.told) this.apply(change)
    }
    // A failed reload stays silent while older rows are still on display.
    this.showFailure(!rows && this.source.table !== '' && this.items.size === 0)
    this.ariaBusy = null
    this.client = client
    // If the element came into view before the client was there, the first attempt gave up; this
    // one makes up for it.
    await this.openChannel().catch(failure => log(`livecollection: no channel: ${failure}`))
  }

  /** Undefined when they could not be had. */
  private async fetchRows(client: Supabase): Promise<Row[] | undefined> {
    const { schema, table } = this.source
    const { local, limit, filter, order } = this.dataset
    // The attribute counts by its presence, even when empty.
    if (local !== undefined) {
      const rows = (await window.zidir?.getAll(table, Number(limit) || LOCAL_LIMIT)) ?? []
      // A date that cannot be read counts as 0 and sorts last, since the newest come first.
      const timeOf = (row: Row) => new Date(row.updated as string).getTime() || 0
      return rows.toSorted((one, other) => timeOf(other) - timeOf(one))
    }
    const request = client.schema(schema).from(table).select()
    // The request adds its own "or(…)", so the one in the attribute is taken off.
    if (filter) request.or(conditionsOf(filter))
    const [column, direction] = (order ?? '').split('.')
    // Anything but "asc" sorts descending, also a column given alone.
    if (column) request.order(column, { ascending: direction === 'asc' })
    const { data, error } = await request
    if (!error) return listOf(data).map(recordOf)
    log(`livecollection: fetch error ${error.message}`)
    return undefined
  }

  /** In their order; what stands in its place already is not touched. */
  private showRows(rows: readonly Row[]): void {
    this.keepOnly(rows)
    let next: HTMLElement | undefined
    // Goes from the last row to the first, so each element has its successor in place. From 1, 3
    // to 1, 2, 4: 3 leaves, 4 is appended, 2 moves before 4, and 1 is not touched.
    for (const row of rows.toReversed()) {
      const element = this.showRow(row)
      if (next && element.nextElementSibling !== next) next.before(element)
      next = element
    }
  }

  private showFailure(on: boolean): void {
    this.notice?.remove()
    this.notice = on ? construct('.notice[role=status]', this) : undefined
    if (!this.notice) return
    setContent(this.notice, markup`{Couldnotload} <button type="button">{Tryagain}</button>`)
    this.notice.querySelector('button')!.onclick = () => {
      this.showFailure(false)
      void this.load()
    }
  }

  private async openChannel(): Promise<void> {
    const { client, source } = this
    // Called both on coming into view and after each load; it goes on only when every condition is
    // met and no channel exists.
    if (!this.isVisible || !client || !source.table || this.channel) return
    this.channel = 'opening'
    await client.loadRealtime()
    if (this.channel !== 'opening') return
    const channel = client
      .channel(`list-${source.schema}.${source.table}-${this.dataset.filter ?? 'all'}-${++channelsMade}`)
      .on<Row>('postgres_changes', { event: '*', ...source }, change => {
        // Kept as well as applied, because a load under way may yet bring rows from before this
        // change.
        this.told.push(change)
        this.apply(change)
      })
    // Set before subscribing, since the state callback ignores a channel that is no longer the
    // current one.
    this.channel = channel
    // Nobody tells what has changed before, nor while the line was down.
    channel.subscribe(state => state === 'SUBSCRIBED' && this.channel === channel && void this.load())
  }

  /**
   * A changed row that no longer passes the filter leaves the display. A deleted one leaves the
   * cache too, or filter() could bring it back.
   */
  private apply(change: Change): void {
    if (change.eventType === 'DELETE') {
      this.removeRow(String(change.old.id))
      this.cache.delete(String(change.old.id))
    } else if (matchesFilter(change.new, this.dataset.filter)) this.showRow(change.new)
    else this.removeRow(String(change.new.id))
  }

  private showRow(row: Row, order = 0, noupdate = false): HTMLElement {
    const id = String(row.id)
    // A renderer set on the element comes first, then data-render, then the row's own type; with
    // none of them the template is used.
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
    return element
  }

  private fromTemplate(row: Row): HTMLElement {
    const pattern = this.querySelector('template')?.content.firstElementChild
    // Without a usable template the row still gets an element, an empty div, so that ids and order
    // keep working.
    if (!(pattern instanceof HTMLElement)) return document.createElement('div')
    const element = pattern.cloneNode(true) as HTMLElement
    render(element, row)
    return element
  }

  private keepOnly(rows: readonly Row[]): void {
    const kept = new Set(rows.map(({ id }) => String(id)))
    for (const id of [...this.items.keys()]) if (!kept.has(id)) this.removeRow(id)
  }

  /**
   * Takes the row off the display only; its element stays in the cache.
   */
  private removeRow(id: string): void {
    this.items.get(id)?.remove()
    this.items.delete(id)
  }
}

customElements.define('ozu-livecollection', LiveCollection)
