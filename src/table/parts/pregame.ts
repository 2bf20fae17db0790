/*
 * Draws the sheet before a game and decides which of its buttons show. Most records and events
 * only call `request`, which leaves the drawing to an idle moment; a new state runs `check` at
 * once. `check` reads everything afresh from the game, so the handlers need not say what has
 * changed. It also refreshes the sheet after the game and moves the question areas on or off this
 * sheet.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { phraseWith } from '../../base/text'
import { flagOf, numberOf, readText } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { withDemo } from '../../lobby/tables/titles'
import { makeVisible } from '../../runtime/kit/elements'
import { markButton } from '../../runtime/kit/made-button'
import { importTry } from '../../runtime/modules/loader'
import type { Game } from '../game'
import { markHandled } from '../handled'
import type { Companies } from '../hosting/companies'
import { loadOptional } from '../optional'
import { readFields } from '../records'
import type { Routes } from '../routes'

const RECORDS = { conventions: readText, settings: readFields }

const importCompanies = () => import('../hosting/companies')

type Settings = ReturnType<typeof readFields>

/** "⏱ 30s/move +5s · up to 21 · 8 deals", less what the conventions tell already. */
export function settingsSummary(settings: Settings, conventions: string): string {
  // A missing, unreadable or negative number becomes 0, and a 0 drops its part from the line.
  const [movetime, addon, target, deals] = ['movetime', 'addon', 'target', 'deals'].map(name =>
    Math.max(0, numberOf(settings?.[name]) ?? 0),
  )
  // With conventions "up to 21", a target of 21 is left out while 8 deals are still told. The move
  // time is not compared; it yields only to a `time` setting.
  const told = new Set(conventions.match(/\d+/g)?.map(Number))
  return [
    !settings?.time && movetime && `⏱ ${movetime}{sec}/{move}${addon ? ` +${addon}{sec}` : ''}`,
    target && !told.has(target) && phraseWith('topoints', target),
    deals && !told.has(deals) && `${deals} {deal_num:${deals}}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/** The sheet before a game: what is played here, and the one thing to do now. */
export class Pregame implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  conventions = ''
  tableSettings: Settings
  /**
   * Set by the first settings record, so later ones do not load the block again.
   */
  private settingsBlock: Promise<unknown> | undefined
  /** The seats get their places only when the kind and its sheet have come. */
  private readonly faces = new ResizeObserver(() => this.game.idle(this.game.sizing.fitBrief))
  /**
   * Keeps the promise and not the object, so calls made during the import share one instance.
   */
  private companies: Promise<Companies> | undefined

  constructor(private readonly game: Game) {}

  start(): void {
    const { areas, around, scope, invitations } = this.game
    this.part('.invite').onclick = () => void invitations.invite()
    this.part('.conventions').onclick = event => void this.convClick(event)
    around.scoreClick = this.request
    scope.listen(areas.tableName, 'click', this.request)
    scope.add(Bus.on('loggedin', this.request))
    scope.add(() => this.faces.disconnect())
  }

  route_conventions(text: string): void {
    this.conventions = withDemo(text)
    this.request()
  }

  route_settings(settings: Settings): void {
    const { game } = this
    this.tableSettings = settings
    this.request()
    // The table may have been closed while the module was loading, hence the look at `DONE`.
    this.settingsBlock ??= loadOptional('mods/conventions').then(module => game.DONE || module?.default(game))
  }

  /** Many records bear on the sheet and come together: it is drawn once, after them. */
  readonly request = (): void => this.game.idle(this.check)
  /**
   * Fields are set in order, so `request` must stand above these or they would be undefined. It
   * reads `check` only when called, so that one may stand below.
   */
  route_game = this.request
  route_players = this.request
  onplacechanged = this.request
  watch_rent = this.request

  route_state(): void {
    this.check()
  }

  readonly check = (): void => {
    const { areas, info, roles, seats, phase, invitations, postgame, isSolo } = this.game
    // The sheet after the game also depends on seats and game info, but has no handler of its own
    // for those records.
    postgame.check()
    const hasText = this.drawConventions()
    const isOzvenaBridge = env.OZVENA && info.isbridge
    const isLesson = env.OZVENA && info.isteaching && !isSolo
    const isTeaching = isLesson && roles.isTeacher
    const free = seats.countEmptyPlaces
    const runsIt = roles.isTeacher || roles.canOperate
    const isLawgiver = isOzvenaBridge && roles.isFounder && flagOf(info.gameInfo.raw.founderlaw)
    // Decides whether the start button is seen; `mayStart` decides whether it can be pressed. With
    // one place free, a founder who sees it only through `isLawgiver` finds it disabled, while a
    // teacher or operator can press it. A reserved seat disables it for both.
    const wantsStart = !isSolo && phase.gameState === 'notstarted' && !isLesson && (runsIt || isLawgiver)
    const mayStart = (runsIt || free === 0) && !seats.all.some(({ reserved }) => reserved)
    const mayInvite = invitations.canInvite && !phase.inprogress && free > 0
    const offersInvite = mayInvite && !isTeaching
    // Text alone is enough to show the sheet, even for somebody who can neither invite nor start.
    const isShown = !phase.isfinished && !phase.inprogress && (mayInvite || wantsStart || isTeaching || hasText)
    void makeVisible(areas.gameBrief, isShown)
    this.holdQuestions(isShown && this.game.module !== 'match')

    const [invite, start] = [this.part('.invite'), this.part('.startgame') as HTMLButtonElement]
    void makeVisible(invite, offersInvite)
    void makeVisible(this.part('.sitrobots'), offersInvite && isOzvenaBridge)
    void makeVisible(start, wantsStart)
    start.disabled = !mayStart
    start.classList.toggle('default', wantsStart && mayStart)
    // One of the two is marked as default: start when it can be pressed, otherwise invite.
    invite.classList.toggle('default', !(wantsStart && mayStart))
    // At a table for four this needs at least three free places.
    this.showCompanies(offersInvite && env.OZVENA && !info.isteaching && free >= seats.maxPlayers - 1)
    // Starts over each time, so avatars replaced since are dropped, and none is watched while the
    // sheet is hidden. A newly observed element with a size reports once by itself, so the sheet
    // is also fitted after a check that shows it.
    this.faces.disconnect()
    if (isShown) for (const { elavatar } of seats.all) this.faces.observe(elavatar)
  }

  /** Questions are asked in the middle of the table too: while the sheet lies there, they stand on it. */
  private holdQuestions(on: boolean): void {
    const { gameBrief, moveControls, dialog, inquiry } = this.game.areas
    // Where `dialog` lies is the only record of the state. Leaving early avoids moving the nodes
    // at each check, which could take the focus from a field in them.
    if (on === gameBrief.contains(dialog)) return
    if (on) gameBrief.append(dialog, inquiry)
    else moveControls.prepend(dialog, inquiry)
  }

  /**
   * The selector must exist in the sheet: a missing part is not caught here and fails at the
   * caller.
   */
  private part(selector: string): HTMLElement {
    return this.game.areas.gameBrief.querySelector(selector)!
  }

  /** Whether there is anything to tell. */
  private drawConventions(): boolean {
    const { conventions, game } = this
    // A point inside a number ("0.5") or a phrase's braces ends nothing.
    const pieces = conventions.match(/(?:\{[^}]*\}|\d\.\d|[^;.])+/g)?.map(piece => piece.trim()) ?? []
    // "Score 0.5; {a.b} x" gives the two lines "Score 0.5" and "{a.b} x"; the settings follow as
    // one more. Blank pieces and an empty summary fall out.
    const lines = [...pieces, settingsSummary(this.tableSettings, conventions)].filter(Boolean)
    // Without conventions the first line is the settings summary, which does not get the class.
    const content = markup`${lines.map((line, at) => markup`<span class="${at === 0 && pieces.length > 0 && 'first'}">${line}</span>`)}${game.stakes.rentLine()}`
    const block = this.part('.conventions')
    setContent(block, content)
    // Set at each drawing, because the right to change ends when the game begins.
    block.classList.toggle('clickable', this.mayChange)
    markButton(block, this.mayChange)
    // The rent line counts too, so rent alone can bring up the sheet.
    return content.html !== ''
  }

  private get mayChange(): boolean {
    const { phase, info, roles } = this.game
    return !phase.inprogress && roles.isFounder && flagOf(info.gameInfo.raw.founderconv)
  }

  private async convClick(event: MouseEvent): Promise<void> {
    markHandled(event)
    // Rent is looked at first, so its click works also for those who may not change the
    // conventions.
    if ((event.target as Element).closest('[data-convname="rent"]')) this.game.stakes.rentClick()
    else if (this.mayChange) log(`game: convchange ${JSON.stringify(await this.game.commands.send('convchange'))}`)
  }

  private showCompanies(on: boolean): void {
    const holder = this.part('.companies')
    if (on)
      this.companies ??= importTry(importCompanies, 'companies').then(
        ({ Companies }) => new Companies(this.game, holder),
      )
    // Hiding before anything was loaded does nothing. Calls made during the import run in the
    // order they were made, so the last one decides.
    void this.companies?.then(companies => companies.show(on))
  }
}
