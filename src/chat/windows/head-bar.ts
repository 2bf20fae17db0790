/*
 * Builds the head of a chat window and carries out what its menu offers. The chat's constructor
 * creates it, places its elements in the window, and calls for a new check whenever sign-in, mutes
 * or visibility may have changed. Muting is a flag in the chat's head, while blocking concerns the
 * person and goes through the service's command line first. Steps that destroy something wait for
 * a confirmation and for the service's consent before lines vanish here.
 */
import { Bus } from '../../base/bus'
import { asWritten, markup } from '../../base/markup'
import { hasHostedSignIn } from '../../base/params'
import { phraseWith } from '../../base/text'
import { API } from '../../core/commands/api'
import { isFriend, mute } from '../../core/core'
import { fillMine } from '../../core/me/owner'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { commandLine } from '../../gate/protocol/command-line'
import { isRefusal } from '../../gate/reply'
import { wsGate } from '../../gate/ws-gate'
import { setContent, setLabel } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { askConfirm } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { canClear, keepsLines, tellMute } from './archive'
import type { Chat } from './chat'

const MENU: [value: string, text: string][] = [
  ['mute', '🔇 {Mutebells}'],
  ['unmute', '🔈 {Notifications}'],
  ['clear', '🧹 {Clearhistory}'],
  ['delete', '🗑️ {Delete}'],
  ['block!', '🚫 {Block}'],
]

/** The top of a window: whose chat it is, its menu, and the way out. */
export class HeadBar {
  readonly element = construct('.chat_head')
  /**
   * Made without a parent: the chat puts it below the input line, outside the head.
   */
  readonly unblockButton = construct('button.chat_unblock[type=button] {Unblock}', () => this.unmute())
  private readonly title = construct('.title', this.element)
  private isWarned = false
  private readonly menuButton = construct('button.control[type=button][data-action=menu]')

  /**
   * Runs in the middle of the chat's own constructor, when its id, game and params are set but its
   * typing is not. Only the former may be read here; handlers may use the rest later.
   */
  constructor(private readonly chat: Chat) {
    const { element, menuButton } = this
    const { title, notitle, size = 40 } = chat.params
    construct('.title_chat {Chat}', element).hidden = true
    element.append(menuButton)
    const close = construct('button.control[type=button][data-action=close]', element, () => chat.close())
    setContent(close, icon('close'))
    setLabel(close, '{Close}', 'aria-label')
    setLabel(menuButton, '{Chatsettings}', 'aria-label')
    menuButton.hidden = !chat.isPrivateOrTeam
    menuButton.onclick = () => void this.openMenu()
    element.hidden = Boolean(chat.game && notitle)
    this.unblockButton.hidden = true
    // Persons and clubs show their player record even if a title is given. Any other chat does so
    // only with neither title nor notitle; otherwise the title stands there, or the general word
    // for a chat.
    const user = chat.isPrivateOrTeam || (!notitle && !title) ? User.set(chat.id) : undefined
    setContent(
      this.title,
      user ? fillPlayerHTML(user, { size, nofio: true, nozoom: true, noinfo: true }) : (title ?? '{Chat}'),
    )
    if (!chat.isPrivate) return
    this.title.classList.add('control')
    this.title.onclick = () => void loadModule('mods/userinfo').then(cards => cards?.show(`user_${chat.id}`))
  }

  check(): void {
    const { isBlocked, isMuted } = this.chat
    // Blocked is tested first because a blocked person also counts as muted: the other way round,
    // the lock would never appear.
    setContent(this.menuButton, icon(isBlocked ? 'lock' : isMuted ? 'bellOff' : 'settings'))
    this.unblockButton.hidden = !isBlocked
    this.chat.holder.classList.toggle('blocked', isBlocked)
  }

  /** Whoever writes to somebody who is away must know that the line is lost. */
  async warn(): Promise<void> {
    const { chat, element } = this
    // The flag is read again after the wait. If the window is shown twice before the answer comes,
    // both calls pass the first test, and the second test stops the later one from adding another
    // warning.
    if (!chat.isPrivate || chat.isSystem || this.isWarned || (await keepsLines()) || this.isWarned) return
    this.isWarned = true
    element.after(construct('p.chat_warning {Onlyonline}'))
  }

  async unmute(): Promise<void> {
    const { id, isMuted, isBlocked } = this.chat
    if (!isMuted) return
    // Only a block needs the service's command. When it is refused, the person stays blocked and
    // nothing changes here.
    if (isBlocked && isRefusal(await wsGate.sendCommand(commandLine('unmute', { data: id })))) return
    fillMine('myMutes', new Map([...core.myMutes].filter(([person]) => person !== id)))
    // Lifting a block also clears the chat's own mute, so its notifications return as well.
    this.setMute(false)
  }

  private setMute(on: boolean): void {
    const { chat } = this
    tellMute(chat.head, on)
    chat.head.mute = on
    chat.history.storeHead()
    this.check()
  }

  private async openMenu(): Promise<void> {
    const { chat } = this
    // For an unmuted private chat with a stranger, where clearing is possible, this gives "clear
    // block! mute delete". A blocked person gets "unmute" instead of "mute", and that choice lifts
    // the block.
    const visible = [
      canClear() && 'clear',
      chat.isPrivate && !chat.isBlocked && 'block!',
      chat.isMuted ? 'unmute' : 'mute',
      !isFriend(chat.id) && 'delete',
    ]
    const tools = await loadModule('mods/tools')
    const choice = await tools?.askMenu(
      { id: 'muteparams', title: '{Chatsettings}', items: MENU },
      { visible: visible.filter(Boolean).join(' ') },
    )
    // Deleting only takes the chat out of the list until it has news, whereas clearing removes its
    // stored lines.
    const name = User.get(chat.id)?.getShowName ?? chat.id
    if (choice === 'mute') this.setMute(true)
    else if (choice === 'unmute') await this.unmute()
    else if (choice === 'clear' && (await askConfirm('{Clearhistory}?'))) {
      if (await this.order('/chat_clear', { lastno: -1 })) this.empty()
    } else if (choice === 'delete' && (await askConfirm(markup`${asWritten(name)}. {Delete}?`))) chat.delete()
    else if (choice === 'block!' && (await askConfirm(`🚫 ${phraseWith('Clearchatandblockuser', name)}`)))
      await this.block()
  }

  private async block(): Promise<void> {
    const { chat } = this
    if (isRefusal(await wsGate.sendCommand(commandLine('mute', { data: chat.id })))) return
    mute(chat.id)
    this.check()
    // If this fails, the block stands, but the lines and the window stay.
    if (!(await this.order('/chat_block'))) return
    this.empty()
    chat.delete()
  }

  /** Takes the lines away here and wherever else the page shows them. */
  private empty(): void {
    // The head keeps its message numbers, so what was read still counts as read.
    this.chat.removeMessages()
    Bus.fire('chatcleared', this.chat.id)
  }

  /** Whether it was done; otherwise the user has been told. Where there is no such API, chats are kept here only. */
  private async order(path: string, fields?: object): Promise<boolean> {
    if (hasHostedSignIn()) return true
    const reply = await API(path, { chatid: this.chat.id, ...fields })
    // No reply at all counts as a failure, just like an error.
    return reply !== undefined && !reply.error
  }
}
