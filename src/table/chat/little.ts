/*
 * Wraps an `ozu-chat` element in a panel that a table can show, hide or keep open. The constructor
 * gives the element its key, filter and badge button before it joins the holder, then registers
 * the panel with the game. After that, opening waits for the style sheet, then for the holder, and
 * only then asks the chat for its last line.
 */
import { markup } from '../../base/markup'
import type { OzuChat } from '../../chat/element/element'
import { icon } from '../../runtime/icons'
import { construct, html, makeVisible, show, toggleVisible } from '../../runtime/kit/elements'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'

/** The table's chat where the chat service carries it: the chat element finds its lines by itself. */
export class TableChatLittle {
  /** Not faded out: a chat that keeps its place counts as seen, and its lines as read. */
  readonly holder = construct('.chat_area.table_chat.display_none')
  readonly icon = html(
    markup`<button class="chatbutton chat_icon" title="{Chat}" aria-label="{Chat}">${icon('chat')}</button>`,
  )!
  /**
   * The import above is of the type alone and brings no code; `makeChat` loads 'custom/chat'
   * before it constructs this class.
   */
  private readonly chat = document.createElement('ozu-chat') as OzuChat

  constructor(
    private readonly game: Game,
    readOnly: boolean,
  ) {
    const { holder, chat } = this
    const { item } = game
    holder.dataset.chatid = item
    holder.classList.toggle('readonly', readOnly)
    // A dataset stores strings, so `readOnly` becomes "0" or "1"; a plain `false` would be stored
    // as the non-empty text "false".
    Object.assign(chat.dataset, {
      key: `table:${item}`,
      id: `table_${item}`,
      nodays: 1,
      keeponlogout: 1,
      readonly: Number(readOnly),
    })
    chat.messageFilter = message => game.chat.chatVisible(message)
    chat.badgeIcon = this.icon
    holder.append(chat)
    game.panels.installLittle('chat', this, true)
    if (game.screen.chatAlways) this.checkAlwaysVisible()
  }

  get isEmpty(): boolean {
    return !this.chat.input.value
  }

  /** `key` is what the user has begun to type. */
  async show({ key = '' }: { key?: string } = {}): Promise<void> {
    await cssInject('chat')
    await show(this.holder)
    this.chat.showLastLine()
    // A draft already in the input is neither overwritten nor focused.
    if (!key.trim() || !this.isEmpty) return
    this.chat.input.value = key
    this.chat.input.focus()
  }

  async toggle(): Promise<void> {
    await cssInject('chat')
    await toggleVisible(this.holder)
    this.chat.showLastLine()
  }

  checkAlwaysVisible(): void {
    const { holder, game } = this
    const { chatAlways } = game.screen
    holder.classList.toggle('always', chatAlways)
    this.icon.hidden = chatAlways
    // Without `chatAlways` the panel stays open only while the focus is inside it, so somebody
    // typing does not lose it.
    if (!game.chat.chatBottom) void makeVisible(holder, chatAlways || holder.contains(document.activeElement))
  }

  checkLines(): void {
    this.chat.checkLines()
  }

  onMaximize(): void {
    this.chat.showLastLine()
  }

  remove(): void {
    this.holder.remove()
  }
}
