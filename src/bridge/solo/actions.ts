/*
 * Turns commands, menu choices and clicks at a solo table into calls on that table's play, deal
 * and editor. Commands and clicks each run through an ordered chain of tests in which the first
 * match wins, while menu and button names are looked up in two records of handlers. Calls that
 * would replace the auction or the contract first pass through one shared question. The only state
 * kept here is the pending end of a look at a layout.
 */
import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { type MarkupPart, markup } from '../../base/markup'
import type { End } from '../../base/scope'
import { cardsKind } from '../../cards/tricks/cards-kind'
import { recordOf, textOf } from '../../gate/read'
import { type IconName, icon } from '../../runtime/icons'
import { askConfirm, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { markHandled } from '../../table/handled'
import { problemView } from './share'
import { canSimulate, simulationMenu } from './simulation-menu'
import type { Solo } from './solo'
import { optionOf } from './start-data'
import { showBoardList, showPuzzleTexts } from './windows'

declare module '../../base/bus' {
  interface BusEvents {
    /** A link that the client is to open. */
    intent: string | object
  }
}

/**
 * Counted on the table's clock from the latest press; when it runs out, the hands close again.
 */
const LAYOUT_SHOWN = 5000

const entry = (action: string, picture: IconName, text: string) =>
  markup`<span class="icontext" data-gameaction="${action}">${icon(picture)}${text}</span>`

/** What the user's commands, clicks and menu choices do at a solo table. */
export class Actions {
  /**
   * Ends the wait that would close the layout on show. Each press replaces it, so an earlier press
   * cannot cut a later look short.
   */
  private stopLooking: End | undefined

  /** By `data-gameaction`. */
  private readonly menu: Readonly<Record<string, () => unknown>> = {
    newboard: () => this.solo.editor.newBoard(),
    share: () => this.share(),
    askexpert: () => this.share('move'),
    // Tested again here, because `externalAction` can call an entry that the menu did not offer.
    makepuzzle: () => this.canMakePuzzle && this.share('puzzle'),
    simulation: () => simulationMenu(this.solo),
    edit: () => this.solo.editor.start(),
    export: () => this.export(),
  }

  /** By `data-action`. */
  private readonly buttons: Readonly<Record<string, () => unknown>> = {
    setauction: () => this.setAuction(),
    layouts: () => this.showNextLayout(),
    showpbn: () => this.export(),
    boardlist: () => showBoardList(this.solo),
    // The same name starts the editing in the menu; as a button on the table it ends it.
    edit: () => this.solo.editor.end(),
  }

  constructor(private readonly solo: Solo) {}

  /**
   * The order of the tests matters: the texts "replay" and "continue" win over every command name
   * below them. What no test claims is taken as a card, so "bid 2N" makes the bid "2N", and
   * "premoved sa" tries the card "sa".
   */
  command(command: string, value: unknown): void {
    const { solo } = this
    const { play, sources } = solo
    // With an empty text only the command names can match, and no card is tried.
    const text = textOf(value) ?? ''
    log(`Solo move received: ${command} ${text}`)
    if (command === 'leave') void (solo.deal.isviewer || solo.shelf.showOffers())
    else if (text === 'replay') solo.replay()
    else if (text === 'continue' && sources.seria) void sources.goNextOfSeria(sources.seria)
    else if (text === 'continue') solo.switchBoard(solo.boardIndex + 1)
    else if (command === 'undo') play.undo()
    else if (command === 'undo_start') this.restart()
    else if (command === 'addexplain') play.addExplain(value)
    else if (command === 'setauction') void this.setAuction()
    else if (command === 'openhand') this.openHand()
    else if (text.startsWith('bid ')) play.makeBid(text.slice(4))
    else if (text) play.tryCard(text.replace(/^premoved /, ''))
  }

  fillMenu(): MarkupPart {
    const { deal, isSolving } = this.solo
    if (isSolving) return undefined
    // A puzzle at bridge therefore offers only the new deal, and preferans in the viewer only the
    // sharing.
    const isAnalysis = deal.isbridge && deal.isviewer
    return [
      deal.isbridge && entry('newboard', 'add', '{Newdeal}'),
      deal.isviewer && entry('share', 'share', '{Share}'),
      isAnalysis && this.canMakePuzzle && entry('makepuzzle', 'sparkles', '{Makepuzzle}'),
      isAnalysis && canSimulate(deal) && entry('simulation', 'dice', '{Simulation}'),
      isAnalysis && entry('edit', 'edit', '{Edit}'),
      isAnalysis && entry('export', 'copy', '{Export} PBN'),
    ]
  }

  externalAction(name: string): void {
    // Only own keys count, so a name such as "toString" does not reach an inherited method.
    if (Object.hasOwn(this.menu, name)) this.menu[name]?.()
  }

  /**
   * Named buttons come before the editor, so "edit" can end the editing, and the editor comes
   * before the turning of boards, so those buttons do not leave a deal that is being edited.
   */
  onclick(event: MouseEvent): void {
    const { solo } = this
    const target = event.target as Element
    const action = target.closest<HTMLElement>('[data-action]')?.dataset.action ?? ''
    if (target.closest('.tablename') && !solo.event) void showBoardList(solo)
    else if (target.matches('img.author')) void showPuzzleTexts(solo, true)
    else if (target.closest('.tablecompass')) solo.onroseclick()
    else if (action.startsWith('dd_')) void this.setContract(action.slice(3))
    else if (Object.hasOwn(this.buttons, action)) this.buttons[action]?.()
    else if (solo.editor.isEditing) solo.editor.click(event)
    else if (solo.event) return void solo.event.onclick(event)
    else if (action === 'prevboard' || action === 'nextboard') this.turnBoard(action === 'nextboard')
    else return
    // Clicks that nothing here wanted, and those passed to the event, have returned before this.
    markHandled(event)
  }

  /** Whoever analyses plays all seats, also the one whose hand the link has closed. */
  private openHand(): void {
    const { deal, play } = this.solo
    // False for a seat without a hand or one already open; then nothing is sent and the move does
    // not start again.
    if (!deal.setOpened(deal.next, true)) return
    deal.sendHands([deal.next])
    play.startmove()
  }

  private turnBoard(isForward: boolean): void {
    const { solo } = this
    // A link given with the table's start data takes precedence over the table's own boards.
    const link = textOf(recordOf(optionOf(solo.initData, 'navigation'))[isForward ? 'next' : 'prev'])
    if (link) Bus.fire('intent', link)
    else solo.switchBoard(solo.boardIndex + (isForward ? 1 : -1))
  }

  private restart(): void {
    log('Roll back to start')
    toast('{Restart}')
    const { boards, deal } = this.solo
    // A single puzzle begins with its texts.
    if (boards.length > 1 || !deal.ispuzzle) this.solo.replay(true)
    else void this.solo.init()
  }

  private async setAuction(): Promise<void> {
    const { auction } = this.solo.deal
    // With no calls made, the question appears only if cards have been played; otherwise `givesUp`
    // agrees without asking.
    if (await this.givesUp(auction.isEmpty ? '{Changecontract_question}' : '{Clearauction_question}')) {
      this.solo.play.setAuction()
    }
  }

  /** `code`: a cell of the table of tricks, "2N3". */
  private async setContract(code: string): Promise<void> {
    const { solo } = this
    if (solo.game) cardsKind(solo.game)?.dd.ddSolution.togglePopover(false)
    if (!(await this.givesUp('{Changecontract_question}'))) return
    solo.deal.contract.parse(code)
    solo.play.startContract()
  }

  /** Asks whoever has bid or played on this deal. */
  private async givesUp(question: string): Promise<boolean> {
    const { editor, game } = this.solo
    // It brings the play back that the editor has put aside.
    editor.end()
    // Read only after the editor has closed, since closing it can bring back a play that must
    // count here.
    const { trick, auction } = this.solo.deal
    return (trick.cardsplayed === 0 && auction.isEmpty) || (await askConfirm(question, game?.moments.deal))
  }

  /** Each press shows the next live layout with all hands open, and the last one ends the look. */
  private showNextLayout(): void {
    const { deal, clock, isSolving } = this.solo
    const { live, shown } = deal.layouts
    if (isSolving) return
    // Keeps the deal of the press: if the table has moved to another one when the time runs out,
    // nothing is touched.
    const show = (layout: typeof shown) => {
      if (this.solo.deal !== deal || deal.layouts.shown === layout) return
      // Set before the hands are sent, because the deal counts every seat as open while a layout
      // is shown.
      deal.layouts.shown = layout
      deal.sendHands()
      if (this.solo.play.phase === 'playing' && !this.solo.puzzle.result) this.solo.play.startmove()
    }
    // With two live layouts the presses give the first, the second, then index 2, which is
    // undefined and closes the hands. A layout that is no longer live gives -1 + 1 = 0, the first
    // again.
    show(live[shown ? live.indexOf(shown) + 1 : 0])
    this.stopLooking?.()
    this.stopLooking = this.solo.scope.after(clock, LAYOUT_SHOWN, () => show(undefined))
  }

  private get canMakePuzzle(): boolean {
    const { deal } = this.solo
    // The seat to move must still hold thirteen known cards, so its first card played ends the
    // offer.
    return deal.isbridge && deal.auction.isdone && deal.fullSeats.includes(deal.next)
  }

  private async share(mode?: 'puzzle' | 'move'): Promise<void> {
    const { solo } = this
    // The picture ends with all hands open.
    if (solo.isSolving) return
    // Comes before the view is taken, so that a play put aside by the editor is back on the table.
    solo.editor.end()
    const options = { ...problemView(solo.deal), vulnerable: solo.deal.vulnerable ?? '', scoring: solo.scoring, mode }
    ;(await loadModule('mods/problemcreator'))?.create(solo, options)
  }

  private async export(): Promise<void> {
    ;(await loadModule('mods/parser'))?.toPBN(this.solo)
  }
}
