/*
 * Turns clicks and keys at a table into actions, and builds the menu whose entries name them. A
 * click on a control with a known `data-action` runs through `buttons`; other clicks are handed to
 * the operator's panel. Menu entries mostly carry `data-gameaction`, and `externalAction` carries
 * those out: it handles a few words itself, looks the others up in `actions` and passes them to a
 * solo game as well. Both key listeners act only while the game is active.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { type Markup, markup } from '../../base/markup'
import { API } from '../../core/commands/api'
import { commandLine } from '../../gate/protocol/command-line'
import { textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { cleanMarkup } from '../../lang/clean'
import { type IconName, icon } from '../../runtime/icons'
import { dropDownMenu } from '../../runtime/kit/dropdown'
import { isShortcut } from '../../runtime/kit/shortcuts'
import { askConfirm, toast } from '../../runtime/kit/windows'
import type { Game } from '../game'
import { markHandled } from '../handled'

type Act = (element: HTMLElement, event: MouseEvent) => unknown

const entry = (action: string, picture: IconName, text: string, style = ''): Markup =>
  markup`<span class="${style}" data-gameaction="${action}">${icon(picture)}${text}</span>`

/** The table's menu, and what its entries and the table's own buttons do. */
export class Menu {
  /** By `data-action`. */
  private readonly buttons: Readonly<Record<string, Act>> = {
    sitrobots: button => this.sitRobots(button as HTMLButtonElement),
    startgame: () => this.game.commands.send('start'),
    playmore: () => this.playMore(),
    say: ({ dataset }) => this.game.around.say?.(dataset.saycode ?? ''),
    goback: (_, event) => this.game.leaving.goBack(event),
    // The entries are built at the click, so they follow the roles, seats and pin of that moment.
    menu: (button, event) => dropDownMenu(this.entries(), event, { target: button, origin: this.game.item }),
  }

  /** By `data-gameaction`. */
  private readonly actions: Readonly<Record<string, () => unknown>> = {
    abandon: () => this.abandon(),
    myrobot: () => window.ozuRobots?.chooseRobot?.(),
    pooldeal: () => this.game.around.openDealView?.(),
    aboutgame: () => window.ozuGameIntro?.show?.(window.ozuGameIntro.kindOf?.(this.game), true),
    pin: () => this.game.commands.send(this.game.info.gameInfo.pinned ? 'unpin' : 'pin'),
    invite: () => this.game.around.invite?.(),
    video: () => this.game.video.openMediaControl(),
  }

  constructor(private readonly game: Game) {}

  start(): void {
    const { scope, holder } = this.game
    scope.listen<MouseEvent>(holder, 'click', event => this.onClick(event))
    scope.listen<KeyboardEvent>(window, 'keydown', event => this.game.isActive && this.onKey(event))
    // Before the chat takes the letter for the beginning of a line.
    scope.listen<KeyboardEvent>(window, 'keydown', event => this.game.isActive && this.shareByKey(event), {
      capture: true,
    })
  }

  private onClick(event: MouseEvent): void {
    // The nearest enclosing control counts, so a click on the icon within a button still finds the
    // button.
    const button = (event.target as Element).closest<HTMLElement>('[data-action]')
    const action = button?.dataset.action ?? ''
    // Only the record's own keys are accepted; an inherited name such as `toString` would
    // otherwise pass for an action.
    if (!button || !Object.hasOwn(this.buttons, action)) {
      this.game.around.operator?.onclick(event)
      return
    }
    markHandled(event)
    this.buttons[action]?.(button, event)
  }

  private onKey(event: KeyboardEvent): void {
    const { around, sitting } = this.game
    if (!this.isMine(event)) return
    if (event.key === 'Escape') {
      // The key keeps its usual effect unless a little panel was really closed.
      if (around.closeLittle?.('key')) event.preventDefault()
    } else if (event.key === 'Enter') {
      // Enter takes a seat only when no control has the focus and the chat line is empty, so that
      // it does not seat somebody who is sending a line. A table without the chat hook counts as
      // empty.
      if (event.target === document.body && (around.isChatEmpty?.() ?? true)) sitting.sitAny()
    }
  }

  private shareByKey(event: KeyboardEvent): void {
    const { solo, holder } = this.game
    // `code` names the physical key, so the shortcut works under a keyboard layout where that key
    // gives another letter.
    if (event.code !== 'KeyS' || !solo || !this.isMine(event) || holder.classList.contains('preview')) return
    solo.externalAction?.('share')
    // Keeps the key from the listeners that follow, `onKey` on the same window included.
    event.stopImmediatePropagation()
  }

  /** Keys with a modifier are the browser's. */
  private isMine(event: KeyboardEvent): boolean {
    return !(event.ctrlKey || event.metaKey || event.altKey) && isShortcut(event, this.game.holder)
  }

  private entries(): Markup {
    const { game } = this
    const { solo, isSolo, info, roles, seats, areas, around } = game
    const { tour, reger, pinned } = info.gameInfo
    // Tables of a tournament, of a `reger` or of a vugraph are not pinned, even by their founder.
    const mayPin = roles.isFounder && !tour && !reger && !info.isvugraph
    const intro = window.ozuGameIntro?.menuItem?.(game)
    // The order here is the order in the menu. A condition that fails leaves false or undefined in
    // its place instead of an entry.
    return markup`${[
      solo?.fillMenu?.(),
      markup`<span data-action="showsettings">${icon('settings')}{Settings}</span>`,
      (info.isgammon || info.isboard || !seats.isRealPlayer) && entry('rotate', 'refresh', '{Rotate}'),
      areas.navi.notation && entry('notation', 'rooms', '{Notation}'),
      mayPin && entry('pin', 'star', pinned ? '{Unpin}' : '{Pin}'),
      intro && markup`<span data-gameaction="aboutgame">${icon('info')}${cleanMarkup(intro)}</span>`,
      info.isPoolTable && entry('myrobot', 'robot', '{Myrobot}'),
      around.hasPoolProto?.() && entry('pooldeal', 'history', '{Protocol}'),
      info.isteaching && roles.isTeacher && !isSolo && entry('invite', 'personAdd', '{Invite}'),
      roles.isAdmin && !isSolo && entry('abandon', 'delete', '{Delete}', 'tablemenu_danger'),
      around.mediaMenu?.(),
      env.DEBUG &&
        !isSolo &&
        markup`<span class="tablemenu_report" data-execute="bugreport.callbydropdown">${icon('bug')}{Bugreport}</span>`,
    ]}`
  }

  /** Carries out what a control names in `data-gameaction`: "pin", "send dialog pass". */
  externalAction(action: string, event?: Event): void {
    const { commands, around, view, areas, solo } = this.game
    // "send dialog pass" gives the word "send", the name "dialog" and the rest "pass". For a
    // single word such as "pin" the name is empty and the rest is an empty list.
    const [word = '', name = '', ...words] = action.split(' ')
    if (word === 'send') void commands.send(name, words.join(' '), { toService: true })
    else if (word === 'operator') around.operator?.operate(name, words.join(' '))
    else if (word === 'rotate') view.rotate()
    else if (word === 'notation') areas.navi.notation?.click()
    else {
      // Both lines run: at a solo table the game gets the whole action even when the word was
      // found in `actions`.
      if (Object.hasOwn(this.actions, word)) this.actions[word]?.()
      solo?.externalAction?.(action, event)
    }
  }

  private async sitRobots(button: HTMLButtonElement): Promise<void> {
    // Disabled until the reply, so that a second click cannot send the command again.
    button.disabled = true
    const reply = await this.game.commands.send('sitrobots')
    button.disabled = false
    // Only an explicit false is a refusal; a missing reply, or one without `ok`, shows no message.
    if (reply?.ok !== false) return
    // Both prefixes are optional: "REPLY error: sitrobots: no seats" and "sitrobots: no seats"
    // both leave "no seats". If nothing is left, the toast falls back to a general phrase.
    const reason = (textOf(reply.error) ?? '').replace(/^(REPLY error:\s*)?(sitrobots:\s*)?/i, '')
    log(`game: sitrobots refused — ${reason || 'no reason'}`)
    toast(`{Robots}: ${reason || '{Table_refused}'}`)
  }

  private playMore(): void {
    const { isSolo, info, commands } = this.game
    const { reger } = info.gameInfo
    // A solo game is tried first, then registration through `reger`; a table with neither goes to
    // the `dialog` command.
    if (isSolo) commands.soloMove('playmore')
    else if (reger) void this.registerAgain(reger)
    else void commands.send('dialog', 'start')
  }

  private registerAgain(reger: string): Promise<unknown> {
    return wsGate.sendCommand(commandLine('register', { reger, on: session.isReged(reger) ? false : undefined }))
  }

  private async abandon(): Promise<void> {
    const { roles, info, commands } = this.game
    const tourid = info.getTourid
    // Checked here as well as in the menu, since `externalAction` accepts the word "abandon" from
    // other callers too.
    if (!roles.isAdmin) return
    // With a tournament id it is the tournament that is deleted, not just this table, so the
    // question names the id. Both ways ask before anything is sent.
    if (!tourid) {
      if (await askConfirm('{Deletetable_question}', this.game.scope)) await commands.send('deletetable_confirmed')
    } else if (
      await askConfirm(`🔥 ${info.isvugraph ? '{Vugraph}. ' : ''}{Tournament_removal}: ${tourid}`, this.game.scope)
    ) {
      await API('/tourdelete', { tourid })
    }
  }
}
