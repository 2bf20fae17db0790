import { Bus } from '../../base/bus'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { media } from '../../base/read-env'
import { stored } from '../../base/storage'
import { mayReview } from '../../core/me/sign-in'
import { listOf, recordOf } from '../../gate/read'
import { isGuest } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { type ChatLine, rightpanel } from '../../panel/rightpanel'
import { construct, isVisible, makeVisible } from '../../runtime/kit/elements'
import { importTry } from '../../runtime/modules/loader'
import { isChatVisible } from '../chat/filter'
import type { Game } from '../game'
import { readRaw } from '../records'
import type { Routes } from '../routes'
import type { Little } from './panels'

declare module '../../base/storage' {
  interface StoredKeys {
    /** The user has closed the chat under the table. */
    bottomchathidden: string
  }
}

const importChat = () => import('../chat/make')

/** A chat window, or the chat element in a little panel. */
export interface ChatView extends Little {
  readonly isEmpty: boolean
  readonly lastMessage?: unknown
  parse_message?(message: unknown, quiet: boolean): unknown
  /** Joins the chat of the table's room. */
  subscribeItem?(topic: string): void
  checkInit?(): void
  onMaximize(): void
  /** The user reads from another seat. */
  checkLines(): void
  remove(): void
}

const RECORDS = { chat: readRaw, allchat: listOf }
const TALL_PORTRAIT = '(max-aspect-ratio: 6/10) and (min-height: 1000px)'

/** The table's chat: who may read a line, and where the chat stands. */
export class TableChat implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  view: ChatView | undefined
  /** It stands under the table, on a screen that has the height to spare. */
  chatBottom = false
  private serviceChannel: string | undefined
  /** Lines that came before the view. */
  private chatMessages: unknown[] | undefined
  /** On a small phone the chat and the keyboard cover the board. */
  private readonly turnSign = construct('p.turnsign[role=status]')

  constructor(private readonly game: Game) {}

  start(): void {
    const { game } = this
    const { around, scope, areas } = game
    around.isChatEmpty = () => this.view?.isEmpty ?? true
    if ('NOCHAT' in window && window.NOCHAT) return
    if (game.isSolo || areas.inWindowReplay) return
    this.chatMessages = []
    scope.add(Bus.on(['loggedin', 'loggedout'], () => this.checkGuest()))
    scope.add(Bus.on('afterfromserver', this.drawTurnSign))
    scope.listen(
      media('mediaWideChat'),
      'change',
      () => this.view?.isEmpty && this.view.holder.querySelector('input')?.blur(),
    )
    game.idle(() => void this.make().catch(failure => log(`game: no chat: ${messageOf(failure)}`)))
  }

  /** The record of the table's lines, as the side panel follows it. */
  get channel(): string {
    return this.serviceChannel ?? `${this.game.vgame.item}.chat`
  }

  chatVisible(message: unknown): boolean {
    return isChatVisible(message, this.game.seats)
  }

  playerChat(seat: number, text: string): void {
    this.game.seats.getPlayer(seat)?.showChat(text)
  }

  chatMessage(message: unknown, quiet = false): void {
    const { view } = this
    if (!message || (recordOf(message).type === 'kibi' && this.game.seats.isPlayer)) return
    if (!view) return void this.chatMessages?.push(message)
    const before = view.lastMessage
    view.parse_message?.(message, quiet)
    // While the panel serves the table it hears the record itself.
    const isNews = !quiet && view.lastMessage !== before && !this.game.areas.panelServed
    if (isNews) rightpanel()?.pushEther(view.lastMessage as ChatLine)
  }

  toggleAtBottom(): void {
    const { view } = this
    if (!view) return
    if (isVisible(view.holder)) stored.set('bottomchathidden', '1')
    else stored.remove('bottomchathidden')
    view.toggle?.()
  }

  route_state = (): void => this.drawTurnSign()

  route_chat(message: unknown): void {
    this.chatMessage(message)
  }

  route_allchat(messages: readonly unknown[]): void {
    for (const message of messages) this.chatMessage(message, true)
  }

  route_game(): void {
    const { roomchatchannel, roomchatid } = this.game.info.gameInfo
    if (roomchatchannel || roomchatid) this.view?.subscribeItem?.(roomchatchannel || roomchatid)
    this.view?.checkInit?.()
    this.place()
  }

  onplacechanged(): void {
    this.view?.checkLines()
    this.game.panels.updateChat()
  }

  watch_portrait(): void {
    this.place()
    this.game.say.needCheckObjects()
  }

  watch_active(isActive: boolean): void {
    if (isActive) this.view?.onMaximize()
  }

  private async make(): Promise<void> {
    const { game } = this
    const { makeChat, serviceChannel } = await importTry(importChat, 'table chat')
    const view = (this.view = await makeChat(game))
    if (!view) return
    game.scope.add(() => view.remove())
    view.holder.append(this.turnSign)
    for (const message of this.chatMessages?.splice(0) ?? []) this.chatMessage(message, true)
    this.route_game()
    this.checkGuest()
    this.serviceChannel = await serviceChannel(game)
    if (this.serviceChannel) game.panels.updateChat()
  }

  /** Before a game and after it the table may wait for the user too: that is no move. */
  private readonly drawTurnSign = () => {
    const { waitAction, phase } = this.game
    setContent(this.turnSign, waitAction && phase.inprogress ? '{Yourmove}' : '')
  }

  private place(): void {
    const { view } = this
    const { info, areas, panels } = this.game
    const isRoomy = matchMedia(TALL_PORTRAIT).matches && (info.isgammon || info.iscards)
    const atBottom = isRoomy && !info.gameInfo.withrobots && !mayReview()
    if (!view || atBottom === this.chatBottom) return
    this.chatBottom = false
    panels.littleHideIfShowed('chat')
    this.chatBottom = atBottom
    if (atBottom) areas.playArea.append(view.holder)
    else areas.chatParent.prepend(view.holder)
    if (atBottom && !stored.get('bottomchathidden')) view.show?.()
    else void makeVisible(view.holder, !atBottom && this.game.screen.chatAlways)
  }

  private checkGuest(): void {
    for (const element of [this.view?.icon, this.view?.holder]) element?.classList.toggle('nodisplay', isGuest())
  }
}
