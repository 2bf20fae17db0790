/*
 * Keeps the score sheet of a preferans table on the page. `parse` stores the record's text and
 * `draw` rebuilds from it, so a change of players or layout can redraw without a new record.
 * Blocks and record elements are reused, and a record is rebuilt only when its text differs. The
 * marks come in a second pass, since they need the latest deal among all the changed records.
 */
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { readText } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, html } from '../../runtime/kit/elements'
import { dress } from '../../runtime/styles'
import type { Game } from '../../table/game'
import { ARROWS, getPosRelative } from '../../table/seats/positions'
import { markOf, type PoolEntry, type PoolRecord, readPool } from './sheet'

interface Block {
  readonly holder: HTMLElement
  readonly name: HTMLElement
  readonly records: { element: HTMLElement; text?: string }[]
}

/**
 * Indexed by the record's place in its field; places past the end are whists and get an arrow
 * instead.
 */
const LABELS = ['', '{Pool}', '{Pool_dump}']
const DIFFS_MS = 3000

/** The score sheet of a preferans table. */
export default class Pool {
  readonly holder = construct('.pool_box')
  readonly icon = html(
    markup`<button class="pool_icon" title="{Pool}" aria-label="{Pool}" hidden>${icon('sheet')}</button>`,
  )!
  private readonly total = construct('.pool_total', this.holder)
  /**
   * Blocks are made on first need and then kept; a seat that leaves the sheet is only hidden.
   */
  private readonly blocks = new Map<number, Block>()
  private lastStr = ''
  private isShowingDiffs = false

  constructor(private readonly game: Game) {
    if (game.info.isbridge) return
    dress(this.holder, 'pool')
    game.panels.installLittle('pool', this, true)
    // The seats and their people may be told after the sheet.
    game.scope.add(game.watcher.watch('checkplayers', () => this.lastStr && this.draw()))
    // Arrows depend on where the players sit on the screen. `blockOf` asks for a layout only when
    // it makes a block, so redrawing known seats here does not set off another.
    game.view.afterLayout.add(() => this.lastStr && this.draw())
  }

  parse(value: unknown): void {
    const text = readText(value)
    // The same text told again is ignored, which keeps the marks and a running fade as they are.
    if (this.game.info.isbridge || text === this.lastStr) return
    this.lastStr = text
    this.game.panels.showLittleIcon('pool', text !== '')
    this.holder.dataset.tabempty = text ? '' : '1'
    // An empty text is not drawn: the icon is hidden and the holder flagged empty, while the
    // blocks keep their content.
    if (text) this.draw()
  }

  onShow(): void {
    this.showDiffs()
  }

  showDiffs(): void {
    // One run at a time: a second call during the three seconds does nothing, so the first timer
    // cannot cut a later fade short.
    if (this.isShowingDiffs) return
    // The list is fixed now, so the timer clears the class from these same entries even if others
    // have been drawn by then.
    const changed = [...this.holder.querySelectorAll('.score[data-change]')]
    this.isShowingDiffs = true
    for (const entry of changed) entry.classList.add('fadechange')
    this.game.scope.after(this.game.clock, DIFFS_MS, () => {
      for (const entry of changed) entry.classList.remove('fadechange')
      this.isShowingDiffs = false
      log('score: ready for diffs')
    })
  }

  private draw(): void {
    const { seats } = this.game
    const sheet = readPool(this.lastStr, seats.maxPlayers || 4)
    if (sheet.type !== this.holder.dataset.type) {
      this.holder.dataset.type = this.icon.dataset.type = sheet.type
      // `splice(0)` also empties the arrays, so after a change of type each record is built anew
      // and counts as changed.
      for (const { records } of this.blocks.values()) for (const { element } of records.splice(0)) element.remove()
    }
    // Stays at -1 when no record has changed or the changed ones name no deal; the marks are then
    // left alone below.
    let latestDeal = -1
    for (const [seat, records] of sheet.seats) {
      const block = this.blockOf(seat)
      block.holder.toggleAttribute('data-mine', seat === seats.getMyPlace())
      const player = seats.getPlayer(seat)
      const known = player?.hiddenIdentity ? localizePlain(player.hiddenName) : (player?.nick ?? '')
      block.name.textContent = seat === seats.myPlace ? localizePlain('{You}') : known
      for (const [number, record] of records.entries()) {
        // Only changed records count. If one changes to an entry of deal 7 and the others stay at
        // deal 6, the latest deal is 7 and the marks of deal 6 go.
        if (drawRecord(block, number, record)) latestDeal = Math.max(latestDeal, record.lastDeal)
        // Drawn even for unchanged records, because the arrow can turn while the text stays.
        // Record 3 is one step on, record 4 two.
        const label = LABELS[number] ?? `{Whists} ${this.arrowTo([...sheet.seats.keys()], seat, number - 2)}`
        block.records[number]!.element.dataset.label = localizePlain(label)
      }
    }
    for (const [seat, { holder }] of this.blocks) holder.hidden = !sheet.seats.has(seat)
    this.total.textContent = sheet.total
    this.total.style.setProperty('--pool-progress', String(sheet.progress))
    if (latestDeal < 0) return
    // Runs over all the records, as an unchanged one may carry a mark from an earlier deal.
    for (const [seat, records] of sheet.seats) {
      for (const [number, record] of records.entries()) {
        const { element } = this.blockOf(seat).records[number]!
        const mark = markOf(number, record, latestDeal)
        if (mark === undefined) element.removeAttribute('marked')
        else element.setAttribute('marked', mark)
      }
    }
  }

  /** Where on the sheet the player stands whom a seat's whists are written against: the next one first. */
  private arrowTo(order: readonly number[], seat: number, steps: number): string {
    const { view, seats } = this.game
    // Steps go round the seats on the sheet. With seats 0, 1 and 2, two steps from seat 2 lead to
    // (2 + 2) % 3, seat 1; with seats 0 and 2, one step from seat 2 leads to seat 0.
    const other = order[(order.indexOf(seat) + steps) % order.length]!
    const position = getPosRelative(view.getpov, other, seats.maxPlayers)
    return position ? ARROWS[position] : ''
  }

  private blockOf(seat: number): Block {
    let block = this.blocks.get(seat)
    if (!block) {
      const holder = construct('.pool_plr', this.holder)
      this.blocks.set(seat, (block = { holder, name: construct('.pool_name', holder), records: [] }))
      this.game.view.requireLayout(seat, block)
    }
    return block
  }
}

/** Whether the record has changed. */
function drawRecord(block: Block, number: number, { text, entries, last, lastDeal }: PoolRecord): boolean {
  // A new record has no text yet, so even an empty string counts as a change the first time.
  const shown = (block.records[number] ??= { element: construct(`.pool_record[data-no=${number}]`, block.holder) })
  if (shown.text === text) return false
  const { element } = shown
  shown.text = text
  // A new game begins with an empty sheet.
  if (lastDeal < 0) element.removeAttribute('marked')
  element.replaceChildren(...entries.flatMap(entry => [entryElement(entry), ' ']))
  // Only the result, record 0, carries a sign; it follows the last value, and zero leaves it
  // blank.
  if (number === 0) element.dataset.sign = last > 0 ? 'plus' : last < 0 ? 'minus' : ''
  return true
}

function entryElement({ value, change, hasSeparator }: PoolEntry): HTMLElement {
  const element = construct('span')
  element.textContent = value
  // Compared with undefined, so an empty change, written "()", still makes the entry a score.
  element.classList.toggle('score', change !== undefined)
  element.classList.toggle('skakseparator', hasSeparator)
  if (change !== undefined) element.dataset.change = change
  return element
}
