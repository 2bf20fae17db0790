import { markup } from '../../base/markup'
import { bridge } from '../../base/phone-app'
import { setContent } from '../../lang/phrases'
import { toast } from '../kit/toast'

let bar: HTMLElement | undefined

/** Tells that a part of the client cannot be loaded, and offers to reload the page. */
export function showProblemBar(): void {
  toast('{Internalerror}')
  if (bridge()) return
  bar ??= makeBar()
  bar.hidden = false
}

export function hideProblemBar(): void {
  if (bar) bar.hidden = true
}

function makeBar(): HTMLElement {
  const made = document.createElement('div')
  made.className = 'problem-bar'
  made.setAttribute('role', 'alert')
  setContent(
    made,
    markup`<span>🚫 {Internalerror}.</span><button type="button">{Reloadthepage}</button>
      <button type="button" name="close" aria-label="{Close}">✕</button>`,
  )
  made.addEventListener('click', event => {
    if ((event.target as Element).closest('[name=close]')) hideProblemBar()
    else location.reload()
  })
  document.body.append(made)
  return made
}
