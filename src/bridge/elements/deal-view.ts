/*
 * Shows one deal as a custom element: a bar of deal buttons, the diagram of the hands and the list
 * of results. Setting `data` stores the record and redraws; the grouped rows are kept, and the
 * selection is an index into them. `fillDiagram` joins the selection, the viewer's own result and
 * the details, and fires `protoselect` for a protocol whose details are not there yet; the owner
 * answers with `setProto`. Another deal is only asked for with `dealselect`: the view changes when
 * the owner sets new `data`. Nothing is drawn before the element is connected.
 */
import { asWritten, markup } from '../../base/markup'
import { seatLetter } from '../../cards/deal/cards'
import { session } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { track } from '../../runtime/settings'
import { cssInject, dress } from '../../runtime/styles'
import { prettyContract } from '../brief'
import './auction-view'
import { fire, takeOverProperties, writeData } from './common'
import './deal-diagram'
import { type DoubleDummy, doubleDummyTable, type Par, parLine, protocolRow, summary } from './deal-view-parts'
import { groupProtocols, type Protocol, type ProtocolRow, signature, type Viewer } from './protocol-list'
import { parseInitial, type SeatName, seatIndex } from './seats'

export { parseInitial, prettyContract, seatIndex }

declare global {
  interface HTMLElementTagNameMap {
    'ozu-dealview': DealView
  }
  interface HTMLElementEventMap {
    /** The key of the deal that the user wants to see. */
    dealselect: CustomEvent<string>
    /** The details of this protocol are wanted: the answer is `setProto`. */
    protoselect: CustomEvent<{ id: number; protocol: Protocol }>
  }
}

/**
 * `key` names the deal in `dealselect`, `no` is what its button shows.
 */
export interface DealEntry {
  key?: string | number | undefined
  no?: string | number | undefined
  title?: string | undefined
}

export interface DealViewData extends Viewer {
  no?: number | undefined
  /**
   * A bare string or number serves as key and label at once.
   */
  deals?: readonly (DealEntry | string | number)[] | undefined
  /** The key of the highlighted deal, when that is not `no`. */
  current?: string | number | undefined
  /**
   * Both flags put a spinner in the diagram's place while `deal` is empty; this one also puts one
   * in the bar, `loading` one on the list.
   */
  navloading?: boolean | undefined
  loading?: boolean | undefined
  /** Four dotted hands from North. */
  deal?: string | undefined
  /** "N/None"; `dealer` and `vul` go before it. */
  initial?: string | undefined
  dealer?: SeatName
  vul?: string | undefined
  dd?: DoubleDummy | undefined
  par?: Par | undefined
  protocols?: Protocol[] | undefined
}

/** A window that is opening has no height for so many frames. */
const SCROLL_TRIES = 10

/** One deal with the protocols of all tables that played it. It draws what its owner puts into `data`, and fetches nothing. */
export class DealView extends HTMLElement {
  private record: DealViewData | undefined
  /**
   * In the order of the drawn rows: `selected`, `remembered` and `data-row` are indexes into it.
   */
  private rows: ProtocolRow[] = []
  /**
   * While undefined, the viewer's own row fills the diagram, if there is one.
   */
  private selected: number | undefined
  /** What the space key selects again. */
  private remembered: number | undefined
  /**
   * Ids whose `protoselect` has no answer yet, so that redraws and clicks don't ask twice.
   */
  private readonly asked = new Set<number>()
  /**
   * True until the list has once been scrolled to the viewer's row for this deal.
   */
  private seeksOwnRow = true
  /**
   * New `data` does not reset this, so the choice holds from deal to deal.
   */
  private showsAllTricks = false
  private readonly bar = construct('.dv_nav')
  private readonly place = construct('.dv_diagram')
  private readonly list = construct('.dv_list')
  private readonly diagram = document.createElement('ozu-dealdiagram')

  constructor() {
    super()
    // The listener sits on the element itself, as the rows and buttons are replaced at each draw.
    this.addEventListener('click', ({ target }) => this.onClick(target as Element))
    this.addEventListener('keydown', event => {
      if (this.onKey(event)) event.preventDefault()
    })
    takeOverProperties<DealView>(this, ['data'])
  }

  get data(): DealViewData | undefined {
    return this.record
  }

  set data(data: DealViewData | undefined) {
    // The arrays are compared by identity: a new one with equal contents drops the selection too,
    // because indexes and open requests belong to the old list. Whoever only updates a flag must
    // pass the same `protocols` array to keep the selection.
    if (data?.no !== this.record?.no || data?.protocols !== this.record?.protocols) {
      this.selected = this.remembered = undefined
      this.asked.clear()
      this.seeksOwnRow = true
    }
    this.record = data
    this.draw()
  }

  /** Answers "protoselect"; without details the protocol counts as failed, and is asked for again when selected. */
  setProto(id: number, details?: Protocol): void {
    // Without this a failed request could never go out again. The `detailed: false` set below
    // keeps `fillDiagram` from repeating it at once.
    this.asked.delete(id)
    for (const protocol of this.record?.protocols ?? []) {
      if (protocol.id !== id) continue
      const before = signature(protocol)
      // The details may replace a textual `result` by a list, so the text is first saved where
      // `tricksText` looks.
      if ((protocol.tricks ?? '') === '' && typeof protocol.result === 'string') protocol.tricks = protocol.result
      // This writes into the owner's own objects, so the details survive a redraw. `detailed`
      // comes last and wins over a field of that name in `details`.
      Object.assign(protocol, details, { detailed: !!details })
      // Only a table marked `mine` redraws the list, and only when something its row tells has
      // changed.
      if (protocol.mine && signature(protocol) !== before) this.redrawList()
    }
    this.fillDiagram()
  }

  connectedCallback(): void {
    dress(this, 'deal')
    void cssInject('spinner')
    // Without a tabindex the element could not be focused and would get no keys of its own; one
    // set by the page is respected.
    if (!this.hasAttribute('tabindex')) this.tabIndex = 0
    track(this, 'sidemode')
    // Data that was set before the element entered the page was only stored, and appears now.
    this.draw()
  }

  /** The settings tell of a change before they hold the new value. */
  ontrack(): void {
    queueMicrotask(() => this.draw())
  }

  private draw(): void {
    const data = this.record
    if (!this.isConnected) return
    if (!data) {
      this.replaceChildren()
      return
    }
    // The frame is built on the first draw and after it was emptied; otherwise its parts stay and
    // only their contents change.
    if (!this.contains(this.bar)) {
      this.replaceChildren(this.bar)
      construct('.dv_body', this).append(this.place, this.list)
    }
    // The order counts: `showSelection` marks the rows that `drawList` has just made, and its call
    // of `fillDiagram` does nothing unless the diagram is already in place.
    this.drawBar(data)
    this.placeDiagram(data)
    this.drawList(data)
    this.showSelection()
    this.centreOwnRow(SCROLL_TRIES)
  }

  private drawBar(data: DealViewData): void {
    // Compared as text, so the key 7 matches "7".
    const current = String(data.current ?? data.no)
    const buttons = entriesOf(data).map(
      ({ key, no, title }) =>
        markup`<button type="button" tabindex="-1" value="${key}" title="${asWritten(title ?? '')}" aria-current="${String(String(key) === current)}">${no}</button>`,
    )
    // A focused button is lost when the buttons are replaced. The view then takes the focus, so
    // that its keys go on working.
    const hadFocus = this.bar.contains(document.activeElement)
    const spinner = data.navloading && markup`<span class="spinner"></span>`
    setContent(this.bar, markup`${buttons.length > 0 && markup`<span>{Deal}</span>`}${buttons}${spinner}`)
    if (hadFocus) this.focus()
    const button = this.currentButton
    // Puts the button in the middle: at offset 300 with width 40, in a bar of 200, the scroll
    // position is 300 + (40 - 200) / 2 = 220.
    if (button) this.bar.scrollLeft = button.offsetLeft + (button.offsetWidth - this.bar.clientWidth) / 2
  }

  private get currentButton(): HTMLButtonElement | null {
    return this.bar.querySelector('[aria-current=true]')
  }

  private placeDiagram(data: DealViewData): void {
    const { place, diagram } = this
    // The place never shrinks, so the window does not jump between two deals.
    if (diagram.offsetHeight > 0) {
      // The last minimum is read back from the style: after 300px, a diagram of 280 leaves it at
      // 300.
      const { minHeight, minWidth } = place.style
      place.style.minHeight = `${Math.max(diagram.offsetHeight, Number.parseFloat(minHeight) || 0)}px`
      // The figure has to be picked out of a text like "min(100%, 400px)", which `parseFloat`
      // can't read.
      place.style.minWidth = `min(100%, ${Math.max(diagram.offsetWidth, Number(/(\d+)px/.exec(minWidth)?.[1] ?? 0))}px)`
    }
    const isAwaited = !data.deal && Boolean(data.loading || data.navloading)
    place.classList.toggle('spinner', isAwaited)
    if (!data.deal) {
      setContent(place, isAwaited ? '' : markup`<p class="dv_empty">{Dealnotloaded}</p>`)
      return
    }
    const letter = (seat: number) => (seat < 0 ? '' : seatLetter(seat).toLowerCase())
    writeData(diagram, {
      value: data.deal,
      vul: data.vul ?? parseInitial(data.initial).vul,
      dealer: letter(dealerOf(data)),
      pov: letter(seatIndex(data.pov)),
    })
    // Putting it in again would disconnect and reconnect it at each draw, so this happens only
    // when it is out.
    if (!diagram.isConnected) place.replaceChildren(diagram)
  }

  private drawList(data: DealViewData): void {
    this.rows = groupProtocols(data.protocols ?? [], data, session.uid)
    // While results are loading, an empty list is no finding yet and shows the spinner alone.
    const isEmpty = this.rows.length === 0 && !data.loading
    const rows = this.rows.map((row, index) => protocolRow(row, index, data))
    setContent(this.list, isEmpty ? markup`<p class="dv_empty">{Nothingfound}</p>` : markup`${rows}`)
    this.list.classList.toggle('spinner', !!data.loading)
  }

  /** The selection stays with its protocol, wherever that stands now. */
  private redrawList(): void {
    // Regrouping makes the indexes stale, so the protocols behind them are held: one in row 2 that
    // rises to the top ends up with index 0.
    const held = [this.selected, this.remembered].map(index => this.rows[index ?? -1]?.protocol)
    this.drawList(this.record!)
    const [selected, remembered] = held.map(
      protocol => protocol && this.rows.findIndex(({ members }) => members.includes(protocol)),
    )
    Object.assign(this, { selected, remembered })
    this.showSelection()
  }

  private select(index: number | undefined): void {
    this.selected = index
    const protocol = this.rows[index ?? -1]?.protocol
    // Choosing a failed protocol removes its mark, so `fillDiagram` takes it for one never asked
    // for and fires again.
    if (protocol?.detailed === false) delete protocol.detailed
    this.showSelection()
  }

  private showSelection(): void {
    for (const [index, row] of [...this.list.children].entries())
      row.classList.toggle('selected', index === this.selected)
    this.fillDiagram()
    this.list.querySelector('.selected')?.scrollIntoView({ block: 'nearest' })
  }

  private centreOwnRow(tries: number): void {
    const { list } = this
    const row = list.querySelector<HTMLElement>('.mine')
    // A list that was centred once, or in which a row is selected, is not moved under the user.
    if (!row || !this.seeksOwnRow || this.selected !== undefined) return
    if (list.clientHeight > 0) {
      list.scrollTop = row.offsetTop + (row.offsetHeight - list.clientHeight) / 2
      this.seeksOwnRow = false
    } else if (tries > 0) requestAnimationFrame(() => this.centreOwnRow(tries - 1))
  }

  private fillDiagram(): void {
    const { record: data, diagram } = this
    // A diagram outside the page means that no deal is shown: then no details are asked for
    // either.
    if (!data || !diagram.isConnected) return
    const own = this.rows.find(row => row.isMine)
    const row = this.rows[this.selected ?? -1] ?? own
    const shown = row?.protocol
    // With nothing selected and no table of the viewer's, both are undefined and therefore equal,
    // so the tricks and the par also show for the bare deal.
    const isMine = row === own || (shown?.id !== undefined && shown.id === own?.protocol.id)
    diagram.corner =
      isMine && data.dd
        ? markup`${doubleDummyTable(data.dd, data, this.showsAllTricks)}${data.par && parLine(data.par, data)}`
        : markup`${isMine && data.par && parLine(data.par, data)}`
    diagram.bottomright = shown && summary(shown, data, isMine)
    // An absent `detailed` means that no answer came yet; true and false both mean one did. A
    // protocol without an id can't be asked for.
    const wanted = shown?.detailed === undefined ? shown?.id : undefined
    // Seat 0 is a valid seat and must be written, hence the comparison instead of a test for
    // truth.
    const seat = (name: string, index: number) => index >= 0 && markup` data-${name}="${index}"`
    diagram.busy = wanted !== undefined
    diagram.topright =
      shown?.auction &&
      markup`<ozu-auctionview data-value="${asWritten(shown.auction)}"${seat('dealer', dealerOf(data))}${seat('pov', seatIndex(data.pov))}></ozu-auctionview>`
    diagram.names = shown?.names ?? (data.protocols?.some(({ id }) => id !== undefined) ? [] : undefined)
    if (wanted === undefined || this.asked.has(wanted)) return
    // Noted before the event goes out, because an owner may call `setProto` while handling it.
    // Added afterwards, the id would stay here and block the next request.
    this.asked.add(wanted)
    fire(this, 'protoselect', { id: wanted, protocol: shown })
  }

  private onClick(target: Element): void {
    const row = target.closest<HTMLElement>('.dv_row')?.dataset.row
    // The row is still text here, so "0" counts as given. A click on the selected row clears the
    // selection.
    if (row) this.select(Number(row) === this.selected ? undefined : Number(row))
    else if (target.closest('.dv_dd')) {
      this.showsAllTricks = !this.showsAllTricks
      this.fillDiagram()
    } else this.askForDeal(target.closest('.dv_nav > [aria-current=false]'))
  }

  private askForDeal(button: Element | null | undefined): void {
    // Beside the first and last button stand the label, the spinner or nothing; none of these is a
    // button, so the ends ask for nothing.
    if (button instanceof HTMLButtonElement) fire(this, 'dealselect', button.value)
  }

  /** Whether the key was ours. */
  private onKey({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
    // False without a modifier, so plain left and right arrows are left to the page.
    const arrow = (shiftKey || ctrlKey || metaKey) && key
    // With three rows and none selected, ArrowDown starts at 0 and ArrowUp at (2 + 1) - 1 = 2. An
    // empty list gives -1 and leaves both keys alone.
    const last = this.rows.length - 1
    if (key === 'PageDown' || key === ']' || arrow === 'ArrowRight')
      this.askForDeal(this.currentButton?.nextElementSibling)
    else if (key === 'PageUp' || key === '[' || arrow === 'ArrowLeft') {
      this.askForDeal(this.currentButton?.previousElementSibling)
    } else if (key === ' ') {
      // Space hides and brings back: with row 2 selected it is remembered and cleared, and the
      // next space selects 2 again.
      const next = this.selected === undefined ? this.remembered : undefined
      this.remembered = this.selected ?? this.remembered
      this.select(next)
    } else if (key === 'ArrowDown' && last >= 0) this.select(Math.min(last, (this.selected ?? -1) + 1))
    else if (key === 'ArrowUp' && last >= 0) this.select(Math.max(0, (this.selected ?? last + 1) - 1))
    else return false
    return true
  }
}

/**
 * Gives -1 when neither field names a seat; the callers then write an empty text or no attribute.
 */
function dealerOf({ dealer, initial }: DealViewData): number {
  const seat = seatIndex(dealer)
  return seat >= 0 ? seat : (parseInitial(initial).dealer ?? -1)
}

function entriesOf({ deals = [], current, no }: DealViewData): DealEntry[] {
  const entries = deals
    .map(deal => (typeof deal === 'object' ? deal : { key: deal, no: deal }))
    .filter(({ key }) => (key ?? '') !== '')
  const isListed = entries.some(({ key }) => String(key) === String(current ?? no))
  // A list of bare keys that lacks the shown deal gets a button for it: deals 1 and 2 with `no` 5
  // give 1, 2, 5, and an empty list gives 5 alone. Lists with entry objects stay as given.
  return !isListed && no && deals.every(deal => typeof deal !== 'object') ? [...entries, { key: no, no }] : entries
}

customElements.define('ozu-dealview', DealView)
