/*
 * Draws the state and results of a task into a holder and lets the user change doublings and
 * vulnerability there. The task calls `draw` through `onRedraw`; a click goes through
 * `applyModifier` or `applyVul`, which alter the shared `ResultFigures` and show the same averages
 * anew, with no further simulation. Text and cells pass through `write`, which leaves unchanged
 * content alone. A holder belongs to the view that took it last, and an earlier view stops drawing
 * there.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import { phraseWith } from '../../base/text'
import { setContent } from '../../lang/phrases'
import { formatNumber } from '../../lang/region'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { puff, shake } from '../../table/effects/motion'
import { type Figures, type Line, lineOf, ResultFigures } from './figures'
import type { Task } from './task'

export type ResultsEvent =
  | { readonly type: 'modifierchanged'; readonly contract: string; readonly value: string }
  | { readonly type: 'vulnchanged'; readonly value: string }

export interface ResultsOptions {
  readonly holder: ResultsHolder
  /** Shows the percentage. */
  readonly progressHolder?: HTMLElement | undefined
  readonly handler?: ((event: ResultsEvent) => void) | undefined
}

/**
 * `_task` names the view that owns the holder; `draw` compares itself with it.
 */
export type ResultsHolder = HTMLElement & { _task?: ResultsView }

type Cell = Markup | string

const LINES: readonly Line[] = ['ns', 'ew']
const STATES = { '': '', running: '', paused: '{pause}', finished: '{sim_finished}' }

const tenths = (value: number): string => formatNumber(value, { maximumFractionDigits: 1 })

/**
 * The position in `shdc` picks the sign, so `d` at 2 gives the diamond. The trailing U+FE0E asks
 * for the text form of the sign instead of an emoji.
 */
export const strainSign = (strain: string): Markup =>
  markup`<span data-suit="${strain}">${strain === 'n' ? '{NT}' : `${'♠♥♦♣'.charAt('shdc'.indexOf(strain))}\uFE0E`}</span>`

export const dblMark = (count: number): Markup | undefined =>
  count ? markup`<span class="sim_double" data-count="${count}">${'x'.repeat(count)}</span>` : undefined

/** Of a task that has ended by itself without a single board. */
function whyEmpty({ globalStat, isfinished, hasFailed, options }: Task): string | undefined {
  // A break by the user is no failure to explain: it falls through to the ordinary line with
  // boards and seconds.
  if (globalStat.count > 0 || !isfinished || options.signal?.signal.aborted) return undefined
  return hasFailed ? '{Sim_failed}' : '{Sim_nodeals}'
}

/** The table of a simulation's results, on which contracts are doubled and lines made vulnerable. */
export class ResultsView {
  private readonly figures: ResultFigures
  private readonly count = construct('.sim_count')
  private readonly table = construct('table.sim_table')
  private readonly pauseButton = construct('button.sim_pause[type=button]', () => this.task.pause())
  private readonly switches: HTMLButtonElement[]
  /**
   * What was last written into each element. Being weak, it does not hold on to rows that have
   * left the table.
   */
  private readonly drawn = new WeakMap<Element, string>()

  constructor(
    private readonly task: Task,
    private readonly options: ResultsOptions,
  ) {
    const { holder } = options
    this.figures = new ResultFigures(task.options.distribution)
    // A line that declares none of the contracts gets no switch, since its vulnerability would
    // change no score here.
    this.switches = LINES.filter(line => this.figures.lines.has(line)).map(line => this.makeSwitch(line))
    const bar = construct('.sim_bar')
    bar.append(this.count, ...this.switches, this.pauseButton)
    holder.replaceChildren(bar, this.table)
    holder._task = this
    // Set as a property, so a later view on the same holder replaces this handler instead of
    // adding a second one that would double twice.
    holder.onclick = ({ target }) => this.progressClick(target as HTMLElement)
    task.onRedraw = () => this.draw()
    this.draw()
  }

  /** `modifier` is "", "X" or "XX". */
  applyModifier(code: string, modifier: string): void {
    // The length of the modifier is the number of doublings, "XX" being 2. The handler is not told
    // here; `progressClick` does that for clicks, so a caller from outside gets no echo.
    this.figures.doublings.set(code, modifier.length)
    this.showResults()
    this.puffContracts(each => each === code)
  }

  applyVul(vulnerability: string): void {
    const former = this.figures.vulnerability
    if (vulnerability === former) return
    this.figures.vulnerability = vulnerability
    this.showResults()
    // Only contracts whose own line has changed are puffed: from "ns" to "ns ew" these are the
    // ones East-West declare.
    this.puffContracts(code => former.includes(lineOf(code)) !== vulnerability.includes(lineOf(code)))
  }

  private makeSwitch(line: Line): HTMLButtonElement {
    const button = construct('button.sim_line[type=button][title={Vulnerable}]', () => {
      // Flips the clicked line and keeps the other: with "ns" set, a click on EW gives "ns ew",
      // and one on NS after that leaves "ew".
      const isOn = (each: Line) => this.figures.vulnerability.includes(each) !== (each === line)
      const value = LINES.filter(isOn).join(' ')
      this.applyVul(value)
      this.options.handler?.({ type: 'vulnchanged', value })
    })
    button.value = line
    button.textContent = line.toUpperCase()
    return button
  }

  private progressClick(target: HTMLElement): void {
    const contract = target.closest<HTMLElement>('[data-contract]')?.dataset.contract
    if (contract) {
      // Goes round from undoubled to X to XX and back: (2 + 1) % 3 is 0, the empty string.
      const value = 'X'.repeat(((this.figures.doublings.get(contract) ?? 0) + 1) % 3)
      this.applyModifier(contract, value)
      this.options.handler?.({ type: 'modifierchanged', contract, value })
    } else if (target.matches('[name=turbo], [data-name=runners]')) (this.task.turbo() ? puff : shake)(target)
  }

  private draw(): void {
    const { task, pauseButton } = this
    const { holder, progressHolder } = this.options
    // The former task may still call for redraws after another view has taken the holder over.
    if (holder._task !== this) return
    const { desc } = task.options.distribution
    const { count } = task.globalStat
    const total = whyEmpty(task) ?? phraseWith('sim_boardsin', count, tenths(task.elapsed / 1000))
    this.write(this.count, markup`${desc && markup`<b>${asWritten(desc)}</b>`}<span>${total}</span>`)
    this.showResults()
    const percent = markup`${Math.round(task.progressPercent)}% <span class="sim_state">${STATES[task.state]}</span>`
    if (progressHolder) this.write(progressHolder, percent)
    pauseButton.disabled = task.isfinished
    this.write(pauseButton, task.ispaused ? markup`${icon('play')} {Sim_resume}` : markup`${icon('pause')} {Pause}`)
  }

  private showResults(): void {
    const { figures, table } = this
    table.dataset.vul = figures.vulnerability
    for (const button of this.switches) button.ariaPressed = String(figures.vulnerability.includes(button.value))
    const contracts = figures.contracts(this.task.globalStat.parsed)
    // Before the first boards are in there are no contracts, and the table is left as it is.
    if (contracts.length === 0) return
    const row = ({ key, tricks, score }: Figures, label: Cell, chance: string): [string, Cell[]] => [
      key,
      [label, chance, tenths(tricks), tenths(score)],
    ]
    // `chance` is the edge of North-South, so for a contract by East-West it tells how often it
    // fails; the arrow marks that.
    const contractRow = (each: Figures) =>
      row(each, this.label(each.key), `${lineOf(each.key) === 'ew' ? '↓' : ''}${tenths(each.chance)}%`)
    const leadRow = (each: Figures) => {
      // "st" gives "10" and "sk" gives "K"; a whole suit such as "s" has no rank and shows its
      // sign alone.
      const rank = each.key.slice(1).toUpperCase().replace('T', '10')
      return row(each, markup`${strainSign(each.key.charAt(0))}${rank}`, each.chance ? `${tenths(each.chance)}%` : '')
    }
    this.updateTable('contracts', new Map(contracts.map(contractRow)), ['', '{Sim_chance}', '{Tricks}', '{Score}'])
    for (const { key, leads } of contracts) {
      const header = [this.label(key), '{Sim_defeat}', '{Tricks}', '{Score}']
      if (leads.length > 0) this.updateTable(`lead_${key}`, new Map(leads.map(leadRow)), header)
    }
  }

  private label(code: string): Markup {
    // The code is taken apart by character: "4sE" is level 4, strain `s`, declarer E. The
    // `data-contract` on the button is what `progressClick` and `puffContracts` look for.
    const [level, strain = '', declarer] = code
    return markup`<button type="button" data-contract="${code}" title="{Sim_double}"><b data-line="${lineOf(code)}">${declarer}</b>:${level}${strainSign(strain)}${dblMark(this.figures.doublings.get(code) ?? 0)}</button>`
  }

  /** Rows keep their place in the page and slide to where they rank. */
  private updateTable(origin: string, rows: ReadonlyMap<string, Cell[]>, header: readonly Cell[]): void {
    const section = [...this.table.tBodies].find(each => each.dataset.origin === origin) ?? this.table.createTBody()
    section.dataset.origin = origin
    // The heading is row 0 of its section and has no key, hence the `slice(1)` in `keyed`.
    this.fill(section.rows[0] ?? section.insertRow(), header, 'th')
    // Read afresh at each call, because rows are removed and inserted in between.
    const keyed = () => [...section.rows].slice(1)
    for (const line of keyed()) if (!rows.has(line.dataset.key ?? '')) line.remove()
    for (const [position, [key, cells]] of [...rows].entries()) {
      const line = keyed().find(each => each.dataset.key === key) ?? section.insertRow()
      line.dataset.key = key
      this.fill(line, cells, 'td')
      // The shift is counted in row heights from the row's real place, heading included: a row at
      // index 3 that ranks first gets (0 + 1 - 3) * 100, or -200%, two rows up. This relies on
      // rows of equal height.
      line.style.translate = `0 ${(position + 1 - line.sectionRowIndex) * 100}%`
    }
  }

  private fill(line: HTMLTableRowElement, cells: readonly Cell[], tag: 'td' | 'th'): void {
    for (const [index, cell] of cells.entries()) {
      // Cells are added but not taken away, so a row has to keep its number of cells. An empty
      // heading becomes a plain `td`.
      this.write(line.cells[index] ?? line.appendChild(document.createElement(cell ? tag : 'td')), cell)
    }
  }

  /** A control that is written anew under the finger loses its click. */
  private write(element: HTMLElement, content: Cell): void {
    const text = typeof content === 'string' ? content : content.html
    if (this.drawn.get(element) !== text) setContent(element, content)
    this.drawn.set(element, text)
  }

  private puffContracts(isChanged: (code: string) => boolean): void {
    for (const label of this.table.querySelectorAll<HTMLElement>('[data-contract]')) {
      if (!isChanged(label.dataset.contract ?? '')) continue
      puff(label, { scale: 1.15 })
      // The contract's button also stands in the heading of its leads, a row without a key; there
      // only the label is puffed.
      const score = label.closest('tr[data-key]')?.lastElementChild
      if (score) puff(score, { scale: 1.15 })
    }
  }
}
