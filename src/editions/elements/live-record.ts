/*
 * Fills the placeholders in its own markup from a record of the page's store, and does so again
 * whenever the store hands over a new one. It is subscribed only while it is in view and has a
 * key; a change of either ends the old subscription before another begins.
 */
import type { End } from '../../base/scope'
import { visibilityObserver } from '../../runtime/in-view'
import { fillReactMap, render } from './placeholders'
import type { Row } from './rows'

declare global {
  interface Window {
    /** The store of records that the page around the client keeps. */
    ozuStore?: { subscribe(key: string, take: (record: Row) => void, options: { liveupdate: boolean }): End }
  }
}

/** Fills its own markup from a record: <ozu-liverecord data-bind="club:5"><b>{{name}}</b></ozu-liverecord>. */
export class LiveRecord extends HTMLElement {
  static readonly observedAttributes = ['data-bind']

  private isVisible = false
  private unsubscribe: End | undefined

  connectedCallback(): void {
    // Finds the places now, while the markup still holds its placeholders; the class marks their
    // texts until render() fills them.
    for (const { node } of fillReactMap(this)) {
      if (node instanceof Text && node.data.includes('{{')) node.parentElement?.classList.add('untranslated')
    }
    visibilityObserver().observe(this)
  }

  disconnectedCallback(): void {
    visibilityObserver().unobserve(this)
    this.toggleVisibility(false)
  }

  /**
   * Also runs for the attribute in the markup, before the element is in view; bind() then
   * subscribes to nothing.
   */
  attributeChangedCallback(_name: string, before: string | null, after: string | null): void {
    if (before !== after) this.bind()
  }

  toggleVisibility(on: boolean): void {
    if (on === this.isVisible) return
    this.isVisible = on
    this.bind()
  }

  private bind(): void {
    this.unsubscribe?.()
    const { bind, liveupdate } = this.dataset
    this.unsubscribe =
      this.isVisible && bind
        ? window.ozuStore?.subscribe(bind, record => render(this, record ?? {}), {
            liveupdate: liveupdate !== undefined,
          })
        : undefined
  }
}

customElements.define('ozu-liverecord', LiveRecord)
