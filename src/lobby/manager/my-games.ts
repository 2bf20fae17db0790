import { Bus } from '../../base/bus'
import { log, reportFailure } from '../../base/log'
import { flagOf, mapOf, recordOf, textOf } from '../../gate/read'
import { playsOf, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import { loadItems } from './open-tables'

/** The tile of one of the user's running games; a click on it opens the game. */
export interface MyTable {
  readonly holder: HTMLElement
  readonly id: string
  module: string
  setItem(item: string, subscribe: boolean): void
  release(): void
}

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/table': { Table: new () => MyTable }
    /** The tournaments that the user directs: adds an icon to `parent` for each id that `known` lacks. */
    'mods/touricon': {
      checkIcons(ids: Iterable<string>, known: Map<string, { remove?(): void }>, parent: HTMLElement): void
    }
  }
}
declare module '../../base/bus' {
  interface BusEvents {
    /** The user's tables have changed. */
    checkmygame: unknown
  }
}

/** The user's own running tables and the tournaments that the user directs, above the rooms. */
export class MyGames {
  readonly element = construct('#mygamespanel.invitations.display_none')
  private readonly tables = new Map<string, MyTable>()
  private readonly directed = new Map<string, { remove?(): void }>()
  /** The last records, for whoever finishes loading a feature for an earlier one. */
  private plays: Readonly<Record<string, unknown>> = {}
  private viewedRoom: string | undefined

  constructor(private readonly lobby: HTMLElement) {
    wsGate.subscribePrivate('plays', value => void this.take(playsOf(value)))
    wsGate.subscribePrivate('td', value => void this.direct(mapOf(value)))
    Bus.on('checkmygame', () => this.check())
    Bus.on('roomviewed', id => {
      this.viewedRoom = id.slice(id.indexOf('_') + 1)
      this.check()
    })
    Bus.on('loggedout', () => this.empty())
  }

  private check(): void {
    // The room in view lists its own tables.
    for (const { holder } of this.tables.values()) holder.hidden = holder.dataset.room === this.viewedRoom
    const hasGames = this.element.querySelector(':scope > :not([hidden])') !== null
    void makeVisible(this.element, hasGames)
    this.lobby.classList.toggle('mygames', hasGames)
  }

  private async take(plays: Readonly<Record<string, unknown>>): Promise<void> {
    this.plays = plays
    if (Object.keys(plays).length > 0) void loadItems()
    const Table = (await loadModule('mods/table'))?.Table
    if (this.plays !== plays) return
    for (const [item, entry] of Object.entries(plays)) {
      const { module, room, withrobots } = recordOf(entry)
      if (!Table || this.tables.has(item) || flagOf(withrobots)) continue
      log(`Mytable ${item}`)
      const table = new Table()
      table.module = textOf(module) || 'game'
      table.holder.classList.add('mytable')
      Object.assign(table.holder.dataset, { game: item, room: textOf(room) ?? '' })
      table.setItem(item, true)
      this.tables.set(item, table)
      this.element.append(table.holder)
    }
    for (const item of this.tables.keys()) if (!Object.hasOwn(plays, item)) this.release(item)
    this.check()
  }

  private release(item: string): void {
    const table = this.tables.get(item)
    try {
      table?.release()
    } catch (failure) {
      log(`Table [${item}/${this.tables.size}]: id=${table?.id}`)
      reportFailure(failure, `tablerelease: ${item}`)
    }
    this.tables.delete(item)
  }

  private async direct(tournaments: ReadonlyMap<string, string>): Promise<void> {
    if (tournaments.size === 0) return
    const icons = await loadModule('mods/touricon')
    icons?.checkIcons(tournaments.keys(), this.directed, this.element)
    this.check()
  }

  /** Whoever signs in next starts with an empty panel, and gets the tiles that are theirs. */
  private empty(): void {
    this.plays = {}
    for (const item of this.tables.keys()) this.release(item)
    for (const icon of this.directed.values()) icon.remove?.()
    this.directed.clear()
    this.element.replaceChildren()
    Bus.fire('checkmygame', undefined)
    Bus.fire('friendsblinked')
    // On a change of user the new one's records may have come before the word that the former one left.
    void this.take(playsOf(session.dynamic.plays))
    void this.direct(mapOf(session.dynamic.td))
  }
}
