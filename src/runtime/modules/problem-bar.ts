import { Bus } from '../../base/bus'
import { markup } from '../../base/markup'
import { setContent } from '../../lang/phrases'
import { toast } from '../kit/toast'

const bar: { element?: HTMLElement; isOutdated?: boolean } = {}

/** Tells that a part of the client cannot be loaded, and offers to reload the page. */
export function showProblemBar(): void {
  toast('{Internalerror}')
  show('🚫 {Internalerror}.')
}

/** What could not be loaded is there. A build that was replaced does not come back. */
export function hideProblemBar(): void {
  if (bar.element && !bar.isOutdated) bar.element.hidden = true
}

/** The page needs a file of the build that a newer one has replaced, and does not reload by itself. */
export const followVersion = () =>
  Bus.on('outdated', () => {
    bar.isOutdated = true
    show('{Refreshtab}')
  })

function show(text: string): void {
  bar.element ??= makeBar()
  setContent(bar.element.firstElementChild!, text)
  bar.element.hidden = false
}

function makeBar(): HTMLElement {
  const made = document.createElement('div')
  made.className = 'problem-bar'
  made.setAttribute('role', 'alert')
  setContent(
    made,
    markup`<span></span><button type="button">{Reloadthepage}</button>
      <button type="button" name="close" aria-label="{Close}">✕</button>`,
  )
  made.addEventListener('click', event => {
    if ((event.target as Element).closest('[name=close]')) made.hidden = true
    else location.reload()
  })
  document.body.append(made)
  return made
}
