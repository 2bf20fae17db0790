import { Bus } from '../../base/bus'
import { setPageMarkup } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'

declare global {
  interface Window {
    /** The page that embeds the client may greet newcomers in place of the home room. */
    landHTML?: string
  }
}

/** The greeting of newcomers, made of the embedding page's markup. */
export class Landing {
  private element: HTMLElement | undefined

  constructor(private readonly holder: HTMLElement) {}

  /** Shows or hides it; tells whether it is shown. */
  check(wanted: boolean): boolean {
    const isShown = wanted && typeof window.landHTML === 'string' && window.landHTML !== ''
    if (isShown) this.element ??= this.build(window.landHTML!)
    if (!this.element) return false
    this.element.hidden = !isShown
    Bus.fire('landingscroll', undefined)
    return isShown
  }

  private build(html: string): HTMLElement {
    const element = construct('#land.land')
    setPageMarkup(element, html)
    element.addEventListener('click', ({ target }) => {
      void (target as Element).querySelector('video')?.play()
    })
    element.addEventListener('scroll', event => Bus.fire('landingscroll', event), { passive: true })
    this.holder.append(element)
    return element
  }
}
