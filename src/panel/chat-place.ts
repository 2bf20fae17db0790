import { log } from '../base/log'
import { media } from '../base/read-env'
import { afterTyping } from '../runtime/shell/after-typing'
import { moveNode } from '../runtime/tabs/move-node'
import { desc, type PanelFrame } from './frame'

const MIN_CHAT_HEIGHT = 160
const GAP = 5

/** The height that the lists keep above the chat: a square, and the bar of tabs. */
const infoHeight = (panelWidth: number): number => Math.round(panelWidth + 44)

/** Whether a panel of this size has room for the chat under its lists. */
export const isRoomy = (width: number, height: number): boolean => height - infoHeight(width) - GAP >= MIN_CHAT_HEIGHT

/** Puts the chat under the lists where there is room, and among the tabs where there is none. */
export class ChatPlace {
  /** Moving the chat would cost the reader the keyboard. */
  private readonly mustWait: () => boolean

  constructor(private readonly panel: PanelFrame) {
    this.mustWait = afterTyping(() => this.check(), { area: panel.chat })
    new ResizeObserver(() => this.check()).observe(panel.holder)
    media('mediaPanelSplit').addEventListener('change', () => this.check())
  }

  check(): void {
    const { chat, tabs, holder, shell } = this.panel
    if (!(shell.wide || shell.panelover)) return
    if (this.mustWait()) return
    const { clientWidth: width, clientHeight: height } = holder
    const isMeasured = width > 0 && height > 0
    const roomy = isMeasured ? isRoomy(width, height) : media('mediaPanelSplit').matches
    if (isMeasured && roomy) holder.style.setProperty('--rp-info-h', `${infoHeight(width)}px`)
    else if (isMeasured) holder.style.removeProperty('--rp-info-h')
    holder.classList.toggle('chatintabs', !roomy)
    const inHolder = chat.parentElement === holder
    if (roomy === inHolder) return
    if (roomy) {
      tabs.takeOut(chat)
      moveNode(holder, chat, tabs)
      chat.style.display = ''
    } else moveNode(tabs, chat)
    log(`rightpanel: checkChatMode moved chat -> ${roomy ? 'holder' : 'tabs'} (now ${desc(chat.parentElement)})`)
  }
}
