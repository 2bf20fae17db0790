import { log } from '../../base/log'
import { stored } from '../../base/storage'
import { recordOf, textOf } from '../../gate/read'
import type { Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import type { Room } from './room'

declare module '../../base/storage' {
  interface StoredKeys {
    /** Lists the rooms of the hall, and who is there, over the page. */
    debugHallSub: string
  }
}

/** A room of the hall, as the hall's topic tells: `room_20 {"name":"{Prefgame}"}`, `room_20_c 17`. */
interface HallRoom {
  name?: string
  count?: string
}

/** Tells the service where the user is: by following the topics of the hall, the room and its games. */
export class Presence {
  private hall = ''
  private hallSub: Subscription | undefined
  private marker: Subscription | undefined
  private readonly games = new Map<string, Subscription>()
  private readonly rooms = new Map<string, HallRoom>()
  private overlay: HTMLElement | undefined

  setHall(hall = ''): void {
    if (hall === this.hall && (this.hallSub || !hall)) {
      if (hall) log(`room: hallSub reused for '${hall}' — same hall, no resubscribe`)
      return
    }
    if (hall !== this.hall) this.rooms.clear()
    this.leaveHall()
    this.hall = hall
    if (hall) this.hallSub = wsGate.subscribe(`hall_${hall}`, (value, record) => this.take(record, value))
    this.renderHallDebug()
  }

  leaveHall(): void {
    this.hallSub?.release()
    this.hallSub = undefined
  }

  /** The room itself, and the games that it names in `ingame`: "chess go-19". */
  enter(room: Room): void {
    this.followGames(room)
    const topic = room.type === 'room' && room.postfix ? `marker_${room.postfix}` : undefined
    if (topic === this.marker?.topic) return
    this.marker?.release()
    this.marker = topic ? wsGate.subscribe(topic, () => {}) : undefined
  }

  followGames({ type, full }: Room): void {
    const words = type === 'room' ? (full.ingame ?? '').split(/\s+/).filter(Boolean) : []
    const wanted = new Set(words.map(word => `ingame_${word.toLowerCase().replace(/[^a-z\d]+/g, '_')}`))
    for (const [topic, subscription] of this.games) {
      if (wanted.has(topic)) continue
      subscription.release()
      this.games.delete(topic)
    }
    for (const topic of wanted)
      if (!this.games.has(topic))
        this.games.set(
          topic,
          wsGate.subscribe(topic, () => {}),
        )
  }

  private take(record: string | null, value: unknown): void {
    const [, id, isCount] = /^(room_\d+)(_c)?$/.exec(record ?? '') ?? []
    if (!id) return
    const room = this.rooms.get(id) ?? {}
    if (isCount) room.count = textOf(value) ?? ''
    else if (value) room.name = textOf(recordOf(value).name) ?? ''
    if (!value && !isCount) this.rooms.delete(id)
    else this.rooms.set(id, room)
    this.renderHallDebug()
  }

  /** For whoever looks after the service. */
  private renderHallDebug(): void {
    if (!stored.get('debugHallSub') || !this.hall || this.rooms.size === 0) {
      this.overlay?.remove()
      return
    }
    this.overlay ??= Object.assign(document.createElement('pre'), { className: 'halldebug' })
    const lines = Array.from(this.rooms, ([id, { name, count }]) => `  ${id}: ${name || '…'} (${count || '…'})`)
    this.overlay.textContent = [`hall_${this.hall}`, ...lines].join('\n')
    document.body.append(this.overlay)
  }
}
