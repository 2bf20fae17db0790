import { log, reportFailure } from '../../base/log'
import { cleanMarkup, serviceContent } from '../../lang/clean'
import { setContent } from '../../lang/phrases'
import { safeAddress } from '../../runtime/actions/links'
import type { PageAction } from './api-reply'

/**
 * Makes the changes that a reply asks for, in order. "left": the page is being left, or an element went; whatever
 * follows means nothing any more.
 */
export function changePage(actions: readonly PageAction[], target?: Element): 'stays' | 'left' {
  if (actions.length > 0) log(`Make actions: ${JSON.stringify(actions)}`)
  for (const action of actions) {
    if (action.do === 'relocate') {
      relocate(action.address)
      return 'left'
    }
    for (const element of elementsOf(action.selector, target)) {
      if (action.action === 'remove') {
        element.remove()
        return 'left'
      }
      if (action.action) callMethod(element, action.action)
      if (action.html) setContent(element, cleanMarkup(action.html))
      else if (action.content) setContent(element, serviceContent(action.content))
      for (const [name, value] of action.data) setData(element, name, value)
    }
  }
  return 'stays'
}

function relocate(address: string): void {
  const url = safeAddress(address)
  if (!address) location.reload()
  else if (url) location.assign(url.href)
  else log(`Address refused: ${address}`)
}

function elementsOf(selector: string, target: Element | undefined): Element[] {
  if (selector === '*' || selector === 'mine') return target ? [target] : []
  try {
    return [...document.body.querySelectorAll(selector)]
  } catch (failure) {
    log(`Selector ${selector}: ${failure}`)
    return []
  }
}

/** The page kit's element methods are called by name: "hide", "show". */
function callMethod(element: Element, name: string): void {
  const method = (element as unknown as Record<string, unknown>)[name]
  if (typeof method !== 'function') return
  try {
    method.call(element)
  } catch (failure) {
    reportFailure(failure, `page action ${name}`)
  }
}

/** `name` as the page's own data record has it: "chatId" is the attribute data-chat-id. */
function setData(element: Element, name: string, value: string): void {
  if (!(element instanceof HTMLElement) && !(element instanceof SVGElement)) return
  try {
    element.dataset[name] = value
    log(`dataset[${name}]=${value}`)
  } catch (failure) {
    log(`dataset[${name}]: ${failure}`)
  }
}
