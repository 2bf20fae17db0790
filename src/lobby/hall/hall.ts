/*
 * Defines the `ozu-hall` element, which is steered from two sides: its data attributes and the
 * live records of one room. Attributes go through `apply`, which hands them on to the datasets of
 * the child elements. Records come in through `take`, which keeps them and redraws the part they
 * concern. `follow` ties the element to the room in `data-id`, and `forget` must clear the former
 * room's state before the next one is followed.
 */
import { type Markup, markup } from '../../base/markup'
import { flagOf, listOf, recordOf, textOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { LiveComponent } from '../../people/live-component'
import { construct } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import { type Door, DoorsCache, doorAddress, readDoors } from './doors'
import './hall-buttons'
import '../tables/list'

export { companyLabel, firstName, groupLabel } from './companies'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/hall': unknown
    /** Games that people may try without an account: shows the offers of a hall, or takes them away. */
    'mods/trial': { renderTrial(hall: HTMLElement, games: readonly unknown[], room: string): unknown }
  }
}
declare global {
  interface HTMLElementTagNameMap {
    'ozu-hall': OzuHall
  }
}

/** Kinds of halls in which anybody may open a table. */
const PLAYED = ['friends', 'teaching', 'game', 'play']

/**
 * What a hall shows below its header: ways into a game, doors, tables, tournaments. <ozu-hall data-id="room_20"></ozu-hall>
 * `data-tables` names another room whose tables it shows, or "none".
 */
export class OzuHall extends LiveComponent {
  static readonly observedAttributes = [
    'data-id',
    'data-tables',
    'data-room',
    'data-help',
    'data-continue',
    'data-newgame-kind',
    'data-events',
    'data-modes',
    'data-poolgroupid',
  ]
  /** Draws a door instead of the plain link. */
  static doorTile: ((door: Door) => Markup) | undefined

  private readonly cache = new DoorsCache()
  private readonly buttons = document.createElement('ozu-hallbuttons')
  private readonly doorsHolder = construct('.halldoors[hidden]')
  private readonly tables = document.createElement('ozu-list')
  private readonly events = document.createElement('ozu-list')
  /**
   * The latest value of each record of the followed room, by record name. The drawing methods read
   * from here, so it has to be set before they are called.
   */
  private records: Readonly<Record<string, unknown>> = {}
  /**
   * The id of the room subscribed to, empty when there is none. It is also the key under which
   * arriving doors are cached.
   */
  private followed = ''
  /**
   * The HTML of the doors drawn last, compared to avoid drawing the same doors again.
   */
  private doorsShown = ''
  /**
   * Whether offers were handed to the trial module last time, so that an empty list is still sent
   * once to take them away.
   */
  private hasTrial = false

  protected override build(): void {
    Object.assign(this.tables.dataset, {
      item: 'ozu-tableitem',
      itemtopic: 'gbrief_*',
      itemtopicByvalue: '1',
      tiles: 'tiles',
      empty: '{Notables}',
    })
    Object.assign(this.events.dataset, { item: 'ozu-touritem', itemtopic: 'event_*' })
    this.events.className = 'events'
    this.append(this.buttons, this.doorsHolder, this.tables, this.events)
  }

  protected override onLive(): void {
    this.apply()
    this.follow()
  }

  /**
   * Emptying `followed` matters here: with the old id left in it, `follow` would return early when
   * the element comes back to the page, and the records would stay empty.
   */
  protected override onDead(): void {
    this.forget()
  }

  /**
   * Changes before the build can be skipped because `onLive` applies all attributes. A new id on
   * an element outside the page also waits for `onLive`.
   */
  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (!this.isBuilt || before === after) return
    this.apply()
    if (name === 'data-id' && this.isConnected) this.follow()
  }

  private apply(): void {
    const { id = '', tables = '', room, events = '', help: given } = this.dataset
    const help = given || 'hall'
    // The number is what follows the last underscore: id "room_9" with tables "room_12" gives "12"
    // and the topic "games_12.list". With "none" the number still comes from the id, so
    // `hasTables` has to test for that word itself.
    const number = (tables.startsWith('room_') ? tables : id).split('_').at(-1) ?? ''
    const hasTables = number !== '' && tables !== 'none'
    const { continue: recent = '1', modes = '', poolgroupid = '' } = this.dataset
    Object.assign(this.buttons.dataset, { room: room || id, help, continue: recent, modes, poolgroupid })
    // Called here because `data-newgame-kind` may have changed, which has a say when the room's
    // record names no kind.
    this.showNewGame()
    Object.assign(this.tables.dataset, {
      prefix: hasTables ? number : '',
      topic: hasTables ? `games_${number}.list` : '',
      help: `${help}.tables`,
    })
    this.tables.hidden = !hasTables
    Object.assign(this.events.dataset, { topic: events, help: `${help}.events` })
    this.events.hidden = events === ''
  }

  // ---- The hall's topic

  private follow(): void {
    const { id = '' } = this.dataset
    if (id === this.followed) return
    this.unsub('topic')
    this.forget()
    if (!id) return
    this.followed = id
    const doors = this.cache.get(id)
    // Remembered doors stand in as if they were a record, so they are visible before the room
    // answers. The subscription comes last, so that a record delivered at once replaces them and
    // is not wiped by the steps above.
    if (doors) this.records = { doors }
    this.showDoors(!!doors)
    this.sub('topic', () =>
      wsGate.subscribe(id, (value, record, { type }) => {
        // An unknown room leaves the remembered doors as they are, since its answer never reaches
        // `take`.
        if (type !== 'done' && value !== 'NOTFOUND') this.take(record, value)
      }),
    )
  }

  private forget(): void {
    this.followed = ''
    this.records = {}
    this.showNewGame()
    this.showDoors()
    this.showTrial('')
  }

  private take(record: string | null, value: unknown): void {
    this.records = { ...this.records, ...(record === null ? recordOf(value) : { [record]: value }) }
    if (record === 'doors') {
      // A value that is no list leaves the cache alone, while an empty list is stored, so a hall
      // that lost its doors opens without them next time.
      if (Array.isArray(value)) this.cache.set(this.followed, readDoors(value))
      this.showDoors()
    } else if (record === 'full') this.showNewGame()
    else if (record === 'trial') this.showTrial(this.followed.replace(/^room_/, ''))
  }

  private showNewGame(): void {
    const { kind, autotables, mayplay, games, game, hall } = recordOf(this.records.full)
    // A named kind settles it: "tournament" with `mayplay` 1 is closed, "play" without any flag is
    // open. The flags count when there is no kind.
    const isOpen = kind ? PLAYED.includes(String(kind)) : flagOf(autotables) || flagOf(mayplay)
    const isTeaching = (kind || this.dataset.newgameKind) === 'teaching'
    Object.assign(this.buttons.dataset, {
      games: [games, game, hall].map(textOf).find(Boolean) ?? '',
      newgameKind: isTeaching ? 'teaching' : '',
      newgame: isOpen ? '1' : '',
    })
  }

  private showDoors(fromCache = false): void {
    const doors = readDoors(this.records.doors)
    const html = markup`${doors.map(OzuHall.doorTile ?? plainDoor)}`
    // Toggled before the comparison below, because live doors equal to the cached ones are not
    // redrawn but must still lose the mark.
    this.doorsHolder.classList.toggle('fromcache', fromCache)
    if (html.html === this.doorsShown) return
    this.doorsShown = html.html
    setContent(this.doorsHolder, html)
    this.doorsHolder.hidden = !html.html
  }

  private showTrial(room: string): void {
    const offers = listOf(this.records.trial)
    // With nothing to show and nothing shown, the trial module is not even loaded.
    if (offers.length === 0 && !this.hasTrial) return
    this.hasTrial = offers.length > 0
    void loadModule('mods/trial').then(trial => trial?.renderTrial(this, offers, room))
  }
}

const plainDoor = ({ href, title }: Door): Markup =>
  markup`<a class="halldoor" href="${doorAddress(href)}">${title || href}</a>`

// Registration stays at the end: it upgrades any hall already in the page at once, and drawing its
// doors reads `plainDoor`, a constant that must be set by then.
customElements.define('ozu-hall', OzuHall)
