/** The settings box of the sheet before a game: the time control, and where the deals come from. */

import { asWritten, type Markup, markup } from '../../base/markup'
import { decoded, phraseWith } from '../../base/text'
import { numberOf, readText, recordOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { puff } from '../effects/motion'
import type { Game } from '../game'
import { readFields } from '../records'
import type { Routes } from '../routes'

/** {title: "Club · Spring (3/24)"} is the set's name over "Deal 3/24". */
export function dealSource(dealset: unknown): Markup {
  // The numbers come from two places: the record's own fields, or a "(3/24)" at the end of its
  // title. With no title, count or total at all, the deals are announced as random.
  const { title, count, total, left } = recordOf(dealset)
  if (!title && !count && !total) return markup`{Randomboards}`
  // "Club · Spring (3/24)" gives the name "Club · Spring", nth "3" and of "24". The brackets are
  // optional, so a plain title is taken whole and leaves both numbers undefined.
  const [, name = '', nth, of] = /^(.*?)(?:\s*\(\s*(\d+)\s*\/\s*(\d+)\s*\))?\s*$/s.exec(readText(title)) ?? []
  const [all, remaining] = [numberOf(total), numberOf(left)]
  const deals = all ?? numberOf(of) ?? numberOf(count)
  // With total 24 and left 21 the current deal is 3. Both must be known, otherwise the number from
  // the title serves. A current of 0 or undefined shows only how many deals there are.
  const current = all !== undefined && remaining !== undefined ? all - remaining : numberOf(nth)
  // Without " · " nothing matches, so `group` stays undefined and `rest` falls back to the whole
  // name.
  const [, group, rest = name] = /^(.+?) · (.+)$/s.exec(name) ?? []
  return markup`<span>${group && markup`<span class="group">${group}</span> · `}${rest}</span>${
    !!deals &&
    markup`<span class="soft small">${current ? phraseWith('Dealno', `${current}/${deals}`) : `{Deals}: ${deals}`}</span>`
  }`
}

const RECORDS = { settings: recordOf, dealset: dealSource }

export class Conventions implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  private readonly box: HTMLElement
  private source = dealSource(undefined)
  private settings: ReturnType<typeof recordOf> = {}

  constructor(private readonly game: Game) {
    this.box = game.areas.gameBrief.querySelector('.settings')!
    // The handler sits on the box, since setContent replaces the button inside it at each drawing.
    this.box.onclick = ({ target }) => (target as Element).closest('.source') && game.kind.selectBoards?.()
  }

  /**
   * Draws the kept settings again, because `info.isbridge` decides whether there is a source
   * button.
   */
  route_game(): void {
    this.route_settings(this.settings)
  }

  /**
   * The right to choose deals decides whether the source button is enabled, so a change of rights
   * needs a new drawing.
   */
  onrightschanged(): void {
    this.route_settings(this.settings)
  }

  route_settings(settings: ReturnType<typeof recordOf>): void {
    this.settings = settings
    // A name in `boardset` takes precedence over the line made from the `dealset` record.
    const { name_enc, count } = readFields(settings.boardset) ?? {}
    const named =
      !!name_enc &&
      markup`<span>${!!count && markup`<span class="count">${readText(count)}</span> `}${asWritten(decoded(readText(name_enc)))}</span>`
    const timer = 'timer' in settings && markup`<div>⏱ ${readText(settings.timer) || '{Notimecontrol}'}</div>`
    const hasSource = 'boardset' in settings && this.game.info.isbridge
    const source =
      hasSource &&
      markup`<button class="source control"${!this.game.roles.choosesDeals && markup` disabled`} data-help="table.dealsource">${named || this.source}</button>`
    setContent(this.box, markup`${timer}${source}`)
  }

  route_dealset(source: Markup): void {
    // Must compare before `this.source` is replaced. An unchanged source gives null and so no
    // puff; a new one is kept even while no button is shown, for the next route_settings to draw.
    const line = source.html === this.source.html ? null : this.box.querySelector('.source')
    this.source = source
    if (!line) return
    setContent(line, source)
    puff(line, { scale: 1.15 })
  }
}

export default function conventions(game: Game): void {
  game.attachObject(new Conventions(game))
}
