import { visibilityObserver } from '../runtime/in-view'

/** Something that an element opened. It is released when the element leaves the page. */
export interface Held {
  release?(): void
}

/** An element's listener as something to hold: sub('size', () => listening(window, 'resize', redraw)). */
export function listening(target: EventTarget, type: string, listener: (event: Event) => void): Held {
  target.addEventListener(type, listener)
  return { release: () => target.removeEventListener(type, listener) }
}

/**
 * A custom element that holds live things: topics, listeners, observers. It is built once, and holds them only while
 * it stands in the page. Subclasses fill in the hooks.
 */
export class LiveComponent extends HTMLElement {
  /** How long the element keeps its things after it has left the page: it may only be on its way to another place. */
  static deadGraceMs = 0
  /** Whether `onVisible` and `onHidden` are wanted. */
  static observeVisibility = false
  /** How long the element must be out of view before it counts as hidden. */
  static hiddenGraceMs = 1000

  private built = false
  private inView = false
  private releasing: ReturnType<typeof setTimeout> | undefined
  private hiding: ReturnType<typeof setTimeout> | undefined
  private readonly owned = new Set<Held>()
  private readonly subs = new Map<string, Held>()

  /** Makes the inside, once. */
  protected build?(): void
  /** Called whenever the element enters the page; it takes what it needs through `sub`. */
  protected onLive?(): void
  /** Everything was released. */
  protected onDead?(): void
  protected onVisible?(): void
  protected onHidden?(): void

  /** The thing held under the name; `open` makes it when there is none. */
  sub<T extends Held>(name: string, open: () => T | undefined): T | undefined {
    const held = this.subs.get(name) as T | undefined
    if (held) return held
    const opened = open()
    if (opened) this.subs.set(name, opened)
    return opened
  }

  unsub(name: string): void {
    const held = this.subs.get(name)
    this.subs.delete(name)
    held?.release?.()
  }

  own<T extends Held | undefined>(held: T): T {
    if (held) this.owned.add(held)
    return held
  }

  /** The element no longer cares for it; it stays open. */
  disown(held: Held): void {
    this.owned.delete(held)
  }

  /** The next time it enters the page, the element is built anew. */
  unbuild(): void {
    this.built = false
  }

  protected get isBuilt(): boolean {
    return this.built
  }

  connectedCallback(): void {
    clearTimeout(this.releasing)
    clearTimeout(this.hiding)
    if (!this.built) {
      this.built = true
      this.build?.()
    }
    this.onLive?.()
    if (this.settings.observeVisibility) visibilityObserver().observe(this)
  }

  disconnectedCallback(): void {
    clearTimeout(this.hiding)
    const { deadGraceMs } = this.settings
    clearTimeout(this.releasing)
    if (deadGraceMs === 0) this.release()
    else this.releasing = setTimeout(() => this.isConnected || this.release(), deadGraceMs)
  }

  /** With this, a move that keeps the element's state is neither a leaving nor an entering. */
  connectedMoveCallback(): void {}

  /** For the observer of all elements. */
  toggleVisibility(isInView: boolean): void {
    if (isInView === this.inView) return
    this.inView = isInView
    clearTimeout(this.hiding)
    if (isInView) this.onVisible?.()
    else {
      this.hiding = setTimeout(() => {
        if (this.isConnected && !this.inView) this.onHidden?.()
      }, this.settings.hiddenGraceMs)
    }
  }

  private release(): void {
    if (this.settings.observeVisibility) visibilityObserver().unobserve(this)
    this.inView = false
    const held = [...this.owned, ...this.subs.values()]
    this.owned.clear()
    this.subs.clear()
    for (const each of held) each.release?.()
    this.onDead?.()
  }

  private get settings(): typeof LiveComponent {
    return this.constructor as typeof LiveComponent
  }
}
