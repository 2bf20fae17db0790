/*
 * Turns typed text into calls of a hosted operation and hands the rows to a live collection.
 * Typing, a changed `data-search`, a removed badge and the first sight of the element lead to
 * `schedule`, which waits and then runs `search`; `reload` searches without the wait. They all
 * pass through `supersede`, which raises `turn`, so an answer that comes late no longer matches
 * and is dropped. `searched` holds row counts by normalized text and lets `typed` skip a text that
 * was answered before.
 */
import { systemClock } from '../../base/clock'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { spellingsOf } from '../../base/text'
import { listOf, recordOf } from '../../gate/read'
import { localizePlain, setLabel } from '../../lang/phrases'
import { setHash } from '../../runtime/history'
import { visibilityObserver } from '../../runtime/in-view'
import { construct } from '../../runtime/kit/elements'
import { hostedClient } from '../hosted/ready'
import { jsonOrText, networkError, type Result } from '../hosted/rest'
import './live-collection'

interface ActiveFilter {
  value: unknown
  caption: string
  /** The argument's name, where it is not the filter's key. */
  param?: string
}

const PAUSE = 300

/**
 * A search box over a search of the hosted database. What it holds in markup is shown while the box is empty.
 * <ozu-searchselect data-rpc="search_person" data-render="person" data-minlength="2"></ozu-searchselect>
 */
export class SearchSelect extends HTMLElement {
  static readonly observedAttributes = ['data-search']

  /** Set by the page before the element is shown. */
  declare activeFilters?: Record<string, ActiveFilter>
  private readonly input = document.createElement('input')
  private readonly badges = construct('.activefilters.hideempty')
  private readonly list = document.createElement('ozu-livecollection')
  private readonly predefined = construct('.predefined')
  private readonly notice = construct('p.notice.hideempty[role=status]')
  /** How many rows the service gave for each text that it has answered. */
  private readonly searched = new Map<string, number>()
  private stopTimer: End | undefined
  /** Counts the searches: only the last one's answer is shown. */
  private turn = 0
  private wasSeen = false

  connectedCallback(): void {
    // An element that is moved in the page connects again. Building twice would push the input and
    // the list into `predefined` as if they were markup.
    if (!this.contains(this.input)) this.build()
    visibilityObserver().observe(this)
  }

  disconnectedCallback(): void {
    visibilityObserver().unobserve(this)
    this.supersede()
    this.searched.clear()
  }

  /**
   * Also runs for an attribute in the markup, before the element is connected. Then only the
   * input's value is set: `build` reads it later, and the first sight starts the search.
   */
  attributeChangedCallback(): void {
    this.input.value = this.dataset.search ?? ''
    if (this.contains(this.input)) this.typed()
  }

  toggleVisibility(on: boolean): void {
    if (!on || this.wasSeen) return
    this.wasSeen = true
    this.schedule()
  }

  /**
   * Forgets the counts first, so that texts typed later are asked anew. The promise also resolves
   * when the text is too short or a newer search takes over.
   */
  reload(): Promise<void> {
    this.searched.clear()
    this.supersede()
    return this.search()
  }

  get getHash(): string {
    return this.hashText && `#${this.hashText}`
  }

  /**
   * The form used as key of `searched`, as search text and in the hash, so "Anna   B " and "anna
   * b" count as one. A blank in front stays, shortened to one.
   */
  private get text(): string {
    return this.input.value.trimEnd().toLowerCase().replace(/\s+/g, ' ')
  }

  /**
   * A filter `city` with the value Riga and the text "anna b" give `city=Riga&q=anna+b`. An empty
   * text adds no `q`.
   */
  private get hashText(): string {
    const filters = this.filters.map(([key, { value }]) => [key, String(value)])
    return String(new URLSearchParams([...filters, ...(this.text ? [['q', this.text]] : [])]))
  }

  private get filters(): [string, ActiveFilter][] {
    return Object.entries(this.activeFilters ?? {})
  }

  /** The operation to call; none while the text is too short. */
  private get operation(): string | undefined {
    // With `data-minlength="2"`, "a" gives nothing and "an" gives the operation. `data-rpc` wins
    // over `data-filterapi`, where `rpc:find` means `find`.
    const { rpc, filterapi = '', minlength } = this.dataset
    return this.text.length < Number(minlength ?? 0) ? undefined : rpc || /^rpc:(.+)/.exec(filterapi)?.[1]
  }

  private build(): void {
    const { input, list, predefined } = this
    const { filterplaceholder = '{Search}...', render } = this.dataset
    Object.assign(input, { name: 'filter', type: 'search', autocomplete: 'off' })
    setLabel(input, filterplaceholder, 'placeholder', 'aria-label')
    input.oninput = () => this.typed()
    if (render) list.dataset.render = render
    // Must come before the element's own parts are appended, or they would be moved along with the
    // markup.
    predefined.append(...this.childNodes)
    predefined.hidden = this.text !== ''
    list.append(predefined)
    // Badges are made only here, so filters set after the first connection go into the calls but
    // get no badge.
    this.badges.append(...this.filters.map(([key, filter]) => this.makeBadge(key, filter)))
    this.append(input, this.badges, this.notice, list)
  }

  private makeBadge(key: string, { value, caption }: ActiveFilter): HTMLElement {
    const badge = construct('button[type=button]')
    badge.textContent = `${caption} ×`
    Object.assign(badge.dataset, { key, value: String(value) })
    badge.onclick = () => {
      delete this.activeFilters?.[key]
      badge.remove()
      // Rows and counts belong to the old set of filters, and `searched` is keyed by the text
      // alone. Without clearing both, the old result would pass for the new one.
      this.list.dropCache()
      this.searched.clear()
      this.schedule()
    }
    return badge
  }

  private typed(): void {
    const { text, list, dataset } = this
    if (dataset.livehash !== undefined) setHash(this.hashText)
    this.supersede()
    this.predefined.hidden = text !== ''
    this.notice.textContent = this.searched.get(text) === 0 ? localizePlain('{Nothingfound}') : ''
    if (dataset.nocache === undefined) {
      if (text) list.filter(text)
      else list.clear()
      // A known text needs no call, even one with 0 rows, whose notice is set above. The running
      // search was already superseded, so it can't overwrite this state.
      if (this.searched.has(text)) return
    }
    this.schedule()
  }

  /**
   * Doesn't abort a request under way; `search` compares its own `turn` after the wait and ignores
   * the answer.
   */
  private supersede(): void {
    this.turn++
    this.stopTimer?.()
    this.ariaBusy = null
  }

  private schedule(): void {
    this.supersede()
    if (!this.operation) return
    this.ariaBusy = 'true'
    this.stopTimer = systemClock.after(PAUSE, () => void this.search())
  }

  private async search(): Promise<void> {
    // Taken once, because the box may change while the answers are awaited; the count must be
    // stored under the text that was asked.
    const { turn, text, operation } = this
    if (!operation) return
    const ask = (search_text: string): Promise<Result> =>
      hostedClient().then(client => client.call(operation, { search_text, ...this.furtherArguments() }), networkError)
    // One call for each spelling, with the rows joined in that order. If one of them fails, the
    // whole search counts as failed and the list keeps its rows.
    const answers = await Promise.all(spellingsOf(text).map(ask))
    if (turn !== this.turn) return
    const items = answers.flatMap(({ data }) => listOf(data)).map(recordOf)
    const error = answers.find(answer => answer.error)?.error
    if (error) log(`searchselect: ${operation} failed: ${error.detail ?? error.message}`)
    else {
      // Only a success is remembered, so a text that failed is asked again when it is next typed.
      this.searched.set(text, items.length)
      this.list.setItems(items, { noupdate: true })
    }
    this.notice.textContent = localizePlain(error ? '{Searchfailed}' : items.length === 0 ? '{Nothingfound}' : '')
    this.ariaBusy = null
    if (this.dataset.nolivehash === undefined) setHash(this.hashText)
    const detail = { hash: this.hashText, ...(error ? { error } : { items }) }
    this.dispatchEvent(new CustomEvent('updated', { bubbles: true, detail }))
  }

  /** The active filters, and `data-rpc_max-count="10"` as `max_count`. */
  private furtherArguments(): object {
    // Values are read as JSON where possible: "10" becomes the number 10, "abc" stays text, and an
    // empty value is left out. Attributes come last, so they win over a filter of the same name.
    const given = [...this.attributes].flatMap(({ name, value }) => {
      const argument = /^data-rpc_(.+)/.exec(name)?.[1]
      return argument && value ? [[argument.replaceAll('-', '_'), jsonOrText(value)]] : []
    })
    return Object.fromEntries([...this.filters.map(([key, { param, value }]) => [param ?? key, value]), ...given])
  }
}

customElements.define('ozu-searchselect', SearchSelect)
