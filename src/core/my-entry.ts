import { Bus } from '../base/bus'
import type { End, Scope } from '../base/scope'
import { readText, recordOf } from '../gate/read'
import { session } from '../gate/session'
import type { Change } from '../gate/types'
import { wsGate } from '../gate/ws-gate'

/** The entry of whoever is here now in a tournament. The service tells of it in several places, by the tournament's kind. */
export class MyEntry {
  private readonly topic: string
  /** What their own topics have told last, and whose: it counts before what the mirror holds. */
  private told: { uid: string | undefined; entry: unknown } | undefined
  private followed: { id: string; release: End } | undefined

  constructor(
    private readonly tour: string,
    private readonly scope: Scope,
    private readonly changed: () => void,
  ) {
    this.topic = `event_${tour}`
    scope.add(wsGate.on('change', ({ topic, change }) => this.hear(topic, change)))
    scope.add(Bus.on('sessionchanged', () => this.renew()))
    this.follow()
  }

  /** By this the standings know it; empty without one. */
  get id(): string {
    const key = readText(recordOf(wsGate.get(`${this.topic}.full`)).tour) || this.tour
    return wsGate.getMap(`user_${session.uid}.tours`)?.get(key) ?? ''
  }

  /** As the service wrote it: {"state":"reg","players":["17","18"]}; undefined without one. */
  get record(): Readonly<Record<string, unknown>> | undefined {
    const { topic, id, told } = this
    const { uid } = session
    if (!uid) return undefined
    const kept = () => [id && wsGate.get(`entry_${id}.full`), wsGate.getMy(topic), wsGate.get(`_me.${topic}`)]
    const entries = (told?.uid === uid ? [told.entry] : kept()).map(recordOf)
    const entry = entries.find(each => Object.keys(each).length > 0)
    return entry ?? (wsGate.getMap(`${topic}.p`)?.has(uid) ? { state: 'reg' } : undefined)
  }

  /** "reg", "play", "out", "deny", or "none" for a team that is only created; undefined without an entry. */
  get state(): string | undefined {
    return this.record && readText(this.record.state)
  }

  private hear(topic: string, { minor, value }: Change): void {
    const isOwn = topic === '_me' || topic === `user_${session.uid}`
    if (isOwn && minor === this.topic) this.told = { uid: session.uid, entry: value }
    if (isOwn ? minor === this.topic || minor === 'tours' : topic === this.topic && (minor === 'p' || minor === 'full'))
      this.renew()
  }

  private renew(): void {
    this.follow()
    this.changed()
  }

  /** Tournaments with a service of their own tell of each entry in a topic. */
  private follow(): void {
    const { id, followed, scope } = this
    if (id === (followed?.id ?? '')) return
    followed?.release()
    const heard = () => {
      this.told = undefined
      this.changed()
    }
    this.followed = id ? { id, release: scope.add(wsGate.subscribe(`entry_${id}.full`, heard).release) } : undefined
  }
}
