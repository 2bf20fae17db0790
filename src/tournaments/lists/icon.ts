/*
 * Puts one button per tournament into a panel and keeps it in step with that tournament's topic.
 * The constructor subscribes, and the records then drive the button: "full" gives the caption,
 * "phase" and "DONE" decide whether it is seen. A click only fires "goroom" on the Bus.
 */
import { Bus } from '../../base/bus'
import { asWritten, markup } from '../../base/markup'
import { readPhase } from '../../core/entering'
import { wsGate } from '../../gate/ws-gate'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { cssInject } from '../../runtime/styles'
import { put } from '../drawing'
import { readTour } from '../topic/records'

/** The way to a tournament that the user directs, until it is over. */
export class Touricon {
  readonly id: string
  readonly holder = construct('button.touricon[type=button][hidden]', () => this.click())
  readonly remove: () => void

  constructor(key: string, parent: HTMLElement) {
    void cssInject('touritem')
    // Drops everything up to the last "event_", so "x_event_77" gives "77"; a key without it is
    // kept whole.
    this.id = key.replace(/^.*event_/, '')
    // The id serves as caption until "full" brings a title. The button itself stays hidden until a
    // phase arrives.
    this.name(this.id)
    parent.append(this.holder)
    const topic = wsGate.subscribe(`event_${this.id}`, {
      full: value => this.name(readTour(value).title || this.id),
      phase: value => this.show(!['finished', 'cancelled'].includes(readPhase(value))),
      DONE: () => this.show(false),
    })
    this.remove = () => {
      topic.release()
      this.holder.remove()
    }
  }

  click(): void {
    Bus.fire('goroom', `event_${this.id}`)
  }

  private name(title: string): void {
    put(this.holder, markup`${icon('shield')}<span class="title ellipsis">${asWritten(title)}</span>`)
  }

  private show(on: boolean): void {
    this.holder.hidden = !on
    // The panel shows only while something in it does.
    Bus.fire('checkmygame', undefined)
  }
}

/**
 * Only adds. A key already in the map gets no second button, even if its icon was removed, so
 * whoever calls remove() must also delete the entry for the button to return.
 */
export function checkIcons(keys: Iterable<string>, icons: Map<string, { remove?(): void }>, parent: HTMLElement): void {
  for (const key of keys) if (!icons.has(key)) icons.set(key, new Touricon(key, parent))
}
