/*
 * Shows tournament standings as a table whose rows are filled in near the screen. Records come in
 * through take, from the subscription or from showArchived, and lead to a redraw that works out
 * what all rows share, sets up the blocks and then fills those that are wanted. An
 * IntersectionObserver keeps the set of near blocks, and a change in that set runs the filling
 * alone. The rows map carries row elements from one filling to the next, so that a row still
 * wanted is reused.
 */
import { asWritten, markup } from '../../base/markup'
import { mapOf, readText } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { localDecimals } from '../../lang/region'
import { rootOf, scrollerOf } from '../../lobby/tables/scroller'
import { LiveComponent } from '../../people/live-component'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { dress } from '../../runtime/styles'
import { arrange, coalesced, person, put } from '../drawing'
import { parseEntry, readRobots, readTour } from '../topic/records'
import { arePercentages, readStandings, type Standing } from '../topic/standings'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/ranking': unknown
  }
}

/** Rows come in blocks of a known height, and only blocks near the screen hold theirs. */
const BLOCK = 10
/**
 * The margin around the scroller within which a block counts as near, so that its rows are there
 * before it scrolls into view.
 */
const NEAR = '400px'

/** The standings of a tournament: <ozu-ranking data-tourid="77"></ozu-ranking> */
export class OzuRanking extends LiveComponent {
  static readonly observedAttributes = ['data-tourid']
  static override observeVisibility = true

  private standings: readonly Standing[] = []
  private entries: ReadonlyMap<string, string> = new Map()
  private isArchived = false
  private full = readTour({})
  private readonly robots = new Map<string, string>()
  private readonly near = new Set<Element>()
  private rows = new Map<string, HTMLElement>()
  private observer: IntersectionObserver | undefined
  /** What holds for all rows. */
  private scale = { mostPlayed: 0, unit: '' }
  private readonly redraw = coalesced(() => this.draw())

  attributeChangedCallback(_: string, before: string | null, after: string | null): void {
    if (!this.isBuilt || before === after) return
    this.unsub('event')
    // Clearing and drawing at once keeps the rows of the former tournament from standing while the
    // new one has yet to answer.
    this.standings = []
    this.isArchived = false
    this.draw()
    if (this.isConnected) this.onVisible()
  }

  protected override onLive(): void {
    dress(this, 'tour')
    this.role = 'table'
    this.observer = new IntersectionObserver(seen => this.scrolled(seen), {
      root: rootOf(scrollerOf(this)),
      rootMargin: NEAR,
    })
    this.own({ release: () => this.observer?.disconnect() })
    // A draw that ran before this had no observer, or one since disconnected, so the blocks
    // already present are handed over here.
    for (const block of this.children) this.observer.observe(block)
    this.onVisible()
  }

  protected override onVisible(): void {
    const { tourid } = this.dataset
    this.hidden = !tourid
    if (tourid) this.sub('event', () => wsGate.subscribe(`event_${tourid}`, this.take))
  }

  protected override onHidden(): void {
    // While no standings have come the subscription is kept, even out of sight.
    if (this.standings.length > 0) this.unsub('event')
  }

  /** Shows a tournament that has no topic any more. */
  showArchived(records: Readonly<Record<string, unknown>>): void {
    // Must be set before the records go in, because take then ignores a NOTFOUND among them. A
    // change of data-tourid takes it back.
    this.isArchived = true
    for (const [record, value] of Object.entries(records)) this.take(value, record)
  }

  private readonly take = (value: unknown, record: string | null): void => {
    // Emptying data-tourid runs attributeChangedCallback, which ends the subscription and clears
    // the table; onVisible then hides the element.
    if (record === 'DONE' && value === 'NOTFOUND' && !this.isArchived) this.dataset.tourid = ''
    else if (record === 'standings') this.standings = readStandings(readText(value))
    else if (record === 'entries') this.entries = mapOf(value)
    else if (record === 'full') this.full = readTour(value)
    else if (record === 'robots') for (const { uid, name } of readRobots(value)) this.robots.set(uid, name)
    else return
    this.redraw()
  }

  private scrolled(seen: readonly IntersectionObserverEntry[]): void {
    // The observer reports the blocks whose state has changed, not all of them, so the set is
    // adjusted and not rebuilt.
    for (const { target, isIntersecting } of seen) {
      if (isIntersecting) this.near.add(target)
      else this.near.delete(target)
    }
    this.fill()
  }

  private draw(): void {
    const { standings } = this
    // An entry without a number of played deals counts as 0 here, and drawRow shows no arrears for
    // it.
    this.scale = {
      mostPlayed: standings.reduce((most, { played = 0 }) => Math.max(most, played), 0),
      unit: arePercentages(this.full.scoring, standings, this.full.game) ? '%' : '',
    }
    this.ariaRowCount = String(standings.length)
    const count = Math.ceil(standings.length / BLOCK)
    // The children are copied first, since the live collection would shift under the loop as
    // blocks are removed. A removed block must also leave the observer and the near set, or both
    // would go on holding it.
    for (const block of [...this.children].slice(count)) {
      this.observer?.unobserve(block)
      this.near.delete(block)
      block.remove()
    }
    for (let index = 0; index < count; index++) {
      const block = (this.children[index] as HTMLElement | undefined) ?? construct('.block[role=rowgroup]', this)
      // Observing a block that is observed already does nothing, so old and new blocks need no
      // distinction.
      this.observer?.observe(block)
      // An empty block is told its number of rows too, so that its height can be kept without
      // them. For 23 standings the blocks get 10, 10 and 3.
      block.style.setProperty('--rows', String(Math.min(BLOCK, standings.length - index * BLOCK)))
    }
    this.fill()
  }

  private fill(): void {
    // The new map replaces the old one at the end: drawRow still finds the former rows during the
    // loop, and rows outside the wanted blocks are let go afterwards.
    const rows = new Map<string, HTMLElement>()
    // The user's own entry in this tournament, looked up by the key of the full record or, when
    // that is empty, by data-tourid. It decides which row is marked.
    const mine =
      session.uid && wsGate.getMap(`user_${session.uid}.tours`)?.get(this.full.key || (this.dataset.tourid ?? ''))
    for (const [index, block] of [...this.children].entries()) {
      // The first block is filled without waiting for the observer's report, so the top of the
      // table shows with the first drawing.
      const isWanted = index === 0 || this.near.has(block)
      const standings = isWanted ? this.standings.slice(index * BLOCK, (index + 1) * BLOCK) : []
      for (const standing of standings) rows.set(standing.id, this.drawRow(standing, standing.id === mine))
      arrange(
        block,
        standings.map(({ id }) => rows.get(id)!),
      )
    }
    this.rows = rows
  }

  private drawRow({ id, place, isFirstOfGroup, score, played }: Standing, isMine: boolean): HTMLElement {
    const row = this.rows.get(id) ?? makeRow(id)
    const [placeCell, members, behindCell, scoreCell] = row.children
    const behind = played === undefined ? 0 : this.scale.mostPlayed - played
    row.classList.toggle('myranking', isMine)
    placeCell!.textContent = isFirstOfGroup ? String(place) : ''
    put(members!, this.membersOf(id))
    behindCell!.textContent = behind > 0 ? `−${behind}` : ''
    // An empty score stays empty and gets no unit; 61.5 with percentages becomes "61.5%" in the
    // user's decimal notation.
    scoreCell!.textContent = score && localDecimals(score) + this.scale.unit
    return row
  }

  private membersOf(entry: string) {
    const { uins } = parseEntry(this.entries.get(entry))
    // A robot is shown by the name from its record, anybody else as a person. Several members get
    // short captions and a plus sign before each but the first.
    const members = uins.map((uin, index) => {
      const robot = this.robots.get(uin)
      const member = robot
        ? markup`<span class="robot">${icon('robot')}<span class="ellipsis">${asWritten(robot)}</span></span>`
        : person(uin, { size: 24, layout: 'row', caption: uins.length > 1 ? 'first' : 'full' })
      return markup`${index > 0 && markup`<span class="plus"> + </span>`}${member}`
    })
    return markup`${members}`
  }
}

function makeRow(entry: string): HTMLElement {
  const row = construct('.row[role=row]')
  row.dataset.entry = entry
  // drawRow takes the cells by position, so this order and its destructuring must change together.
  for (const cell of ['place', 'members', 'behind', 'score']) construct(`span.${cell}[role=cell]`, row)
  return row
}

customElements.define('ozu-ranking', OzuRanking)
