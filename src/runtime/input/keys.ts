import { env } from '../../base/env'
import { log } from '../../base/log'
import { tourEditor } from '../actions/features'
import { getTopBigWindow } from '../kit/closing'
import { isVisible } from '../kit/shown'
import { loadModule } from '../modules/loader'
import { find, findAll } from '../queries'

/** Keys that mean something wherever the focus is. Open windows hear Escape from the platform. */
export function onKey(event: KeyboardEvent): void {
  // A browser that fills in a form sends events without a key.
  const { key = '', ctrlKey, metaKey, altKey } = event
  if (key === 'Escape') closeMenu(event)
  else if (ctrlKey && key === 't') void startTournament()
  // A blank begins no message: it presses what has the focus, or scrolls.
  else if (key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey && !isInField()) chatInput()?.focus()
}

function closeMenu(event: KeyboardEvent): void {
  const menu = findAll('.dropdown').find(isVisible)
  if (!menu) return
  log('Closing dropdown menu')
  menu.hidePopover()
  event.stopPropagation()
  // A window below the menu stays.
  event.preventDefault()
}

async function startTournament(): Promise<void> {
  if (!env.AUTH) return
  const game = await (await loadModule('mods/tools'))?.selectgame()
  if (game) await (await loadModule(tourEditor()))?.create(game)
}

const isInField = () => document.activeElement?.matches('input, textarea, select, [contenteditable]') ?? false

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
