import { Bus } from '../../base/bus'
import { asWritten, markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { checkMS } from '../../base/time'
import { listOf, readText, recordOf } from '../../gate/read'
import { session } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { setSpinner } from '../../runtime/waiting'
import { daysAgoText } from '../days-ago'

/** People with whom the user sat at a table lately. */
export interface Gathering {
  ids: readonly string[]
  at: number
  record: Readonly<Record<string, unknown>>
}

export interface RecentOptions {
  /** The list in the session's record, and the field of its entries that names the people. */
  game: string
  list: 'companies' | 'teaching'
  field: 'players' | 'pupils'
  most: number
  label(ids: readonly string[]): Promise<string>
  isUseful?(ids: readonly string[]): boolean
  invite(gathering: Gathering): void
}

/** A button for each of the latest gatherings, which calls the same people again. */
export class RecentButtons {
  private drawn = ''
  private isOn = false

  constructor(
    private readonly holder: HTMLElement,
    scope: Scope,
    private readonly options: RecentOptions,
  ) {
    scope.add(Bus.on('recent', () => this.show(this.isOn)))
  }

  show(on: boolean): void {
    this.isOn = on
    const gatherings = on ? this.latest() : []
    const key = JSON.stringify(gatherings)
    if (key !== this.drawn) this.holder.replaceChildren(...gatherings.map(gathering => this.button(gathering)))
    this.drawn = key
  }

  private latest(): Gathering[] {
    const { game, list, field, most } = this.options
    const entries = recordOf(recordOf(recordOf(session.recent).server)[game])[list]
    return Object.values(recordOf(entries))
      .map(recordOf)
      .map(record => {
        const at = typeof record.at === 'number' ? checkMS(record.at) : Date.parse(readText(record.at))
        return { record, at, ids: listOf(record[field]).map(readText) }
      })
      .filter(({ ids }) => ids.length > 0)
      .sort((one, other) => (other.at || 0) - (one.at || 0))
      .slice(0, most)
  }

  private button(gathering: Gathering): HTMLElement {
    const { label, isUseful, invite } = this.options
    const button = construct('button.gathering', () => invite(gathering))
    setSpinner(button, true)
    button.disabled = true
    void label(gathering.ids).then(names => {
      const day = daysAgoText(gathering.at / 1000)
      setSpinner(button, false)
      setContent(button, markup`${day && `${day}: `}${names ? asWritten(names) : '{Continue}'}`)
      button.disabled = isUseful?.(gathering.ids) === false
    })
    return button
  }
}
