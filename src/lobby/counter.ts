import { prefersStillness } from '../runtime/kit/visibility'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'custom/counter': unknown
  }
}

const SLIDE_MS = 150

/** `<ozu-counter>`: a greater value slides in from below, a smaller one from above. */
export class CounterElement extends HTMLElement {
  value = ''
  /** Both values lie in one cell, so the element is as wide as the longer one while they slide. */
  private readonly current = layer()
  private readonly leaving = layer()

  setContent(value: string | number | null | undefined): void {
    const text = String(value ?? '')
    if (text === this.value) return
    const { current, leaving } = this
    const [former, isSliding] = [this.value, leaving.isConnected]
    const way = Number(text) > Number(former) ? 100 : -100
    Object.assign(this.style, { display: 'inline-grid', overflow: 'hidden', verticalAlign: 'bottom' })
    this.value = current.textContent = text
    for (const slide of this.getAnimations({ subtree: true })) slide.cancel()
    this.replaceChildren(current)
    if (isSliding || !this.isConnected || prefersStillness()) return
    leaving.textContent = former
    leaving.ariaHidden = 'true'
    this.append(leaving)
    current.animate({ translate: [`0 ${way}%`, '0 0'] }, SLIDE_MS)
    leaving.animate({ translate: ['0 0', `0 ${-way}%`] }, { duration: SLIDE_MS, fill: 'forwards' }).onfinish = () =>
      leaving.remove()
  }
}

function layer(): HTMLElement {
  const span = document.createElement('span')
  span.style.gridArea = '1 / 1'
  return span
}

if (!customElements.get('ozu-counter')) customElements.define('ozu-counter', CounterElement)
