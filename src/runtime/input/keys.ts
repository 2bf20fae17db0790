import { env } from '../../base/env'
import { log } from '../../base/log'
import { tourEditor } from '../actions/features'
import { getTopBigWindow, stepBack } from '../kit/closing'
import { pressMade } from '../kit/made-button'
import { isShortcut } from '../kit/shortcuts'
import { isVisible } from '../kit/shown'
import { swallow } from '../kit/swallow'
import { loadModule } from '../modules/loader'
import { find, findAll } from '../queries'
import { isTyping } from '../shell/mode'

/** Keys that mean something wherever the focus is. */
export function onKey(event: KeyboardEvent): void {
  // A browser that fills in a form sends events without a key.
  const { key = '', ctrlKey, metaKey, altKey } = event
  if (pressMade(event)) return
  if (key === 'Escape') closeTopmost(event)
  else if (ctrlKey && key === 't') void startTournament()
  // A blank begins no message: it presses what has the focus, or scrolls.
  else if (key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey) {
    const input = chatInput()
    if (input && isShortcut(event, input)) input.focus()
  }
}

/** A key that is held down presses once: whatever gets the focus meanwhile is not meant. */
export function onHeldKey(event: KeyboardEvent): void {
  if (event.repeat && event.key === 'Enter' && !isTyping(event.target as Element)) swallow(event)
}

/** Escape closes a menu, else the top window; the table behind does not hear of it. */
function closeTopmost(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.isComposing || isFilledSearch(event.target)) return
  const menu = findAll('.dropdown').find(isVisible)
  const window = getTopBigWindow()
  const dialog = event.target instanceof Element ? event.target.closest('dialog') : null
  // Dialogs that are no windows of ours hear the key from the platform.
  if (!menu && (!window?.matches(':modal') || (dialog && dialog !== window))) return
  event.stopPropagation()
  // The platform would close every window that has opened since the user's last press.
  event.preventDefault()
  if (!menu) stepBack()
  else {
    log('Closing dropdown menu')
    menu.hidePopover()
  }
}

/** The platform empties it first. */
const isFilledSearch = (target: EventTarget | null) =>
  target instanceof HTMLInputElement && target.type === 'search' && target.value !== ''

async function startTournament(): Promise<void> {
  if (!env.AUTH) return
  const game = await (await loadModule('mods/tools'))?.selectgame()
  if (game) await (await loadModule(tourEditor()))?.create(game)
}

/** Where typing goes when nothing has the focus: the chat of the top window, else of the page in front. */
function chatInput(): HTMLElement | null | undefined {
  const window = getTopBigWindow()
  if (window) {
    return find('.chat_area.visible .chat_input', window) ?? find('.display_none.visible input[default]', window)
  }
  // The chat element catches keys by itself.
  if (findAll('ozu-chat').some(isRendered)) return undefined
  const inFront = findAll('.mainarea[data-swipetop="true"] .chat_input').find(isRendered)
  return inFront ?? findAll('.chat_input').find(isRendered)
}

const isRendered = (element: Element) => element.checkVisibility()
