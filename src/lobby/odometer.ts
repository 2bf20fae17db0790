import { rollNumber } from '../runtime/animation/roll-number'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'custom/odometer': unknown
  }
}

/** 1234567 is "1,234,567"; what is no whole number stays as it is. */
function grouped(value: string | number | null | undefined): string {
  const text = String(value ?? '')
  return /^-?\d+$/.test(text) ? text.replace(/\B(?=(\d{3})+$)/g, ',') : text
}

/** `<ozu-odometer>1200</ozu-odometer>`: an amount that rolls to its next value. */
export class Odometer extends HTMLElement {
  connectedCallback(): void {
    if (this.childElementCount === 0) this.textContent = grouped(this.textContent?.trim())
  }

  update(value: string | number | undefined): void {
    rollNumber(this, grouped(value))
  }
}

if (!customElements.get('ozu-odometer')) customElements.define('ozu-odometer', Odometer)
