import { env } from '../../base/env'
import { log } from '../../base/log'
import { stored } from '../../base/storage'
import { isTestHost } from '../../base/test-audience'
import type { OzuList } from '../tables/list'
// The first thing that a visitor sees need not be looked for.
import '../tables/list'
import '../tables/table-item'
import type { Room } from './room'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1": halls show their tables by the hall body; "0": never. */
    ozuhall: string
  }
}

const HOME = 'room_9'
const MANY = 4
const TABLES = { item: 'ozu-tableitem', itemtopic: 'gbrief_*', empty: '{Notables}' }
const TOURNAMENTS = { item: 'ozu-touritem', itemtopic: 'event_*', empty: '{Notournaments}' }
const BODY_LIST = 'ozu-list[data-item="ozu-tableitem"]'

/** A place where people only play: neither home nor club nor tournament. */
function isPlainHall({ full, isKnown, subId, team, tid, tournament, club }: Room): boolean {
  if (!isKnown || !subId.startsWith('room_') || team || tid || club || tournament || full.bgurl || full.events)
    return false
  return subId !== HOME && full.location !== 'home'
}

function wantsHallBody(): boolean {
  if (env.OZVENA) return false
  const asked = env.GETparams.get('ozuhall')
  if (asked === '1' || asked === '0') stored.set('ozuhall', asked)
  const choice = stored.get('ozuhall')
  return choice === '1' || (choice !== '0' && isTestHost())
}

/** The live tables of the room in view: in the list, or in the body of the hall. */
export class TablesArea {
  readonly list = document.createElement('ozu-list') as OzuList
  private readonly hasHallBody = wantsHallBody()
  private body: HTMLElement | undefined
  private isMany: boolean | undefined

  constructor(private readonly holder: HTMLElement) {
    this.list.className = 'room_tables fade visible'
    Object.assign(this.list.dataset, TABLES, { tiles: 'tiles' })
  }

  /** The list in use. */
  get active(): OzuList {
    return (this.body?.parentElement && this.body.querySelector<OzuList>(BODY_LIST)) || this.list
  }

  get count(): number {
    return this.active.count ?? 0
  }

  /** Placeholders stand where the tables will be. */
  get isLoading(): boolean {
    return this.active.classList.contains('loading')
  }

  show(room: Room): void {
    // People have no tables of their own, and their numbers are other rooms' too.
    const prefix = room.full.room ?? (room.type ? room.postfix : '')
    const isInBody = this.showBody(room, prefix)
    const { dataset } = this.list
    dataset.numbervisible = room.tournament ? '1' : '0'
    const { events } = room.full
    Object.assign(dataset, events ? TOURNAMENTS : TABLES)
    this.list.toggleAttribute('data-itemtopic-byvalue', !events)
    dataset.prefix = events ? '' : prefix
    dataset.topic = events ?? (prefix && !isInBody ? `games_${prefix}.list` : '')
  }

  /** Tells the page how full the room is. */
  checkMany(room: Room): void {
    const isMany = this.count >= MANY || room.full.playroom === true
    if (isMany === this.isMany) return
    this.isMany = isMany
    this.holder.setAttribute('manytables', isMany ? '1' : '0')
  }

  /** What lies under an empty list can be clicked. */
  checkPointer(): void {
    this.active.style.pointerEvents = this.count === 0 ? 'none' : ''
  }

  private showBody(room: Room, prefix: string): boolean {
    if (!this.hasHallBody) return false
    if (!isPlainHall(room)) {
      this.body?.remove()
      return false
    }
    const body = (this.body ??= makeBody())
    body.dataset.id = room.subId
    if (prefix === room.postfix) delete body.dataset.tables
    else body.dataset.tables = `room_${prefix}`
    if (!body.parentElement) {
      log(`room: ozu-hall body for ${room.subId}`)
      this.list.after(body)
      void customElements.whenDefined('ozu-hall').then(() => this.dressBody(body))
    }
    return true
  }

  private dressBody(body: HTMLElement): void {
    body.querySelector(BODY_LIST)?.classList.add('room_tables')
    const buttons = body.querySelector<HTMLElement>('ozu-hallbuttons')
    if (buttons) buttons.hidden = true
  }
}

function makeBody(): HTMLElement {
  const body = document.createElement('ozu-hall')
  Object.assign(body.dataset, { continue: 'none', help: 'hall' })
  return body
}
