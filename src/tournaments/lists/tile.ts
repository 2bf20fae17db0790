/*
 * Keeps one tile of a tournament list in step with its topic. Connecting, disconnecting and
 * attribute changes lead to follow, which holds at most one subscription; its records ask for a
 * redraw, and draw turns them and the brief text into the tile's content through tileFace. The
 * tile reports to the list by bubbling events: once it is known whether the tournament exists, and
 * later when its sort key has changed.
 */
import { Bus } from '../../base/bus'
import { markup } from '../../base/markup'
import { encodeText } from '../../base/text'
import type { RecordHandler, Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import type { ListItem } from '../../lobby/tables/list-item'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { getHiresIcon } from '../../runtime/pictures/addresses'
import { dress } from '../../runtime/styles'
import { coalesced, put } from '../drawing'
import { tileFace } from './tile-face'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/touritem': unknown
  }
}

/** A tournament in a live list. */
export class TourItem extends HTMLElement implements ListItem {
  static readonly observedAttributes = ['data-topic', 'data-brief', 'data-paused']

  // The list may have set these before the element was defined.
  declare listId?: string
  /**
   * A declared field creates no property when the element is constructed, so a value set earlier
   * survives; an ordinary field would overwrite it with undefined.
   */
  declare sortKey?: number
  /**
   * Undefined until it is known whether the tournament exists. draw announces a living one only in
   * that state, so it does so once.
   */
  declare resolved?: boolean | undefined
  private readonly link = construct('a.tourlink')
  private readonly sign = construct('.sign', this.link)
  private readonly words = construct('.words', this.link)
  private records: Readonly<Record<string, unknown>> = {}
  private topic: Subscription | undefined
  private picture: string | undefined
  readonly redraw = coalesced(() => this.draw())

  connectedCallback(): void {
    dress(this, 'touritem')
    // A custom element made by createElement may not have children yet when its constructor ends,
    // so the link goes in here. Its parent then also tells that the tile has been connected
    // before.
    if (!this.link.parentNode) this.append(this.link)
    this.draw()
    this.follow()
  }

  /** A tile that is only moved keeps its subscription. */
  disconnectedCallback(): void {
    // In a move by remove and insert the tile is connected again before the microtask runs. follow
    // then finds the same topic wanted and changes nothing.
    queueMicrotask(() => this.follow())
  }

  /**
   * Having this method, though empty, makes the browser call it on moveBefore in place of the
   * disconnected and connected callbacks.
   */
  connectedMoveCallback(): void {}

  attributeChangedCallback(name: string): void {
    // Before the first connection nothing needs doing, because connectedCallback reads the
    // attributes itself.
    if (!this.link.parentNode) return
    if (name === 'data-brief') this.redraw()
    else this.follow()
  }

  private follow(): void {
    const { topic, paused } = this.dataset
    // The mere presence of data-paused pauses the tile, even with an empty value. An empty topic
    // counts as none.
    const wanted = this.isConnected && paused === undefined ? topic || undefined : undefined
    if (wanted === this.topic?.topic) return
    this.topic?.release()
    this.topic = wanted === undefined ? undefined : wsGate.subscribe(wanted, this.take)
    if (wanted) this.dataset.subscribed = wanted
    else delete this.dataset.subscribed
  }

  /**
   * The value is not stored here: draw reads the records from the subscription's state. Handling a
   * record thus means asking for a redraw, except for NOTFOUND, which reports the tile as dead.
   */
  private readonly take: RecordHandler = (value, record, { type }) => {
    this.dataset.answered = '1'
    if (value === 'NOTFOUND') return this.resolve(false)
    if (type !== 'done' && record) this.redraw()
  }

  private resolve(alive: boolean): void {
    this.resolved = alive
    this.dispatchEvent(new CustomEvent('itemresolved', { bubbles: true, detail: { alive } }))
  }

  private draw(): void {
    const { state } = this.topic ?? {}
    // What is not told any more has ended. While nothing is told, the tile stays as it is.
    if (state?.full) this.records = { ...state }
    const { sortKey, phase, hasPhase, game, kind, club, start, title, sub, count, picture } = tileFace(
      this.records,
      this.dataset.brief,
    )
    // The first drawing counts as a move too, since no sort key was set before it.
    const hasMoved = sortKey !== this.sortKey
    this.sortKey = sortKey
    Object.assign(this.dataset, { game, kind, club, phase })
    this.classList.add('touritem')
    for (const each of ['reg', 'wait', 'play', 'done']) this.classList.toggle(each, hasPhase && each === phase)
    this.link.href = `/t/${encodeURIComponent(this.listId ?? this.dataset.id ?? '')}`
    put(
      this.words,
      markup`<span class="tourtitle">${start && `${start}. `}${title || '{Tournament}'}</span>
        <span class="toursub hideempty">${sub}</span><span class="tourcount hideempty">${count && markup`${icon('person')}${count}`}</span>`,
    )
    this.showPicture(picture)
    // The first full record is announced as itemresolved, and this stands in for itemresort in the
    // same drawing.
    if (this.records.full && this.resolved === undefined) this.resolve(true)
    else if (hasMoved) this.dispatchEvent(new Event('itemresort', { bubbles: true }))
  }

  /** The cup stands until the picture has come, and stays when it does not. */
  private showPicture(id: string): void {
    // An unchanged id leaves the loaded image in place, so redraws for other records do not bring
    // the cup back.
    if (id === this.picture) return
    this.picture = id
    this.sign.replaceChildren()
    put(construct('span', this.sign), icon('trophy'))
    if (!id) return
    const image = new Image()
    image.alt = ''
    // The picture may have changed while this image was loading; a late image of a former id is
    // then ignored.
    image.onload = () => this.picture === id && this.sign.replaceChildren(image)
    image.src = getHiresIcon(encodeText(id), 256)
  }
}

customElements.define('ozu-touritem', TourItem)

// Of a tournament that is days away a tile tells the date, and on its day the hour.
Bus.on('newday', () => {
  for (const tile of document.querySelectorAll<TourItem>('ozu-touritem')) tile.redraw()
})
