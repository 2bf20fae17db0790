/*
 * Shows the analysis on the table: it fills the popover of makeable tricks, writes marks into the
 * data of cards, and puts the expected result at the declarer's plate. Each new solution or
 * next-play record first wipes the marks and the prognosis of the one before. Results depend on
 * the contract, so what comes before it is kept as callbacks and told again by `route_contract`.
 * `start` must run once to put the popover and the spinner on the panel.
 */
import { markup } from '../../../base/markup'
import { setContent } from '../../../lang/phrases'
import { construct } from '../../../runtime/kit/construct'
import { hide, makeVisible } from '../../../runtime/kit/visibility'
import type { Card } from '../../deck/card'
import type { Cards } from '../cards'
import type { CardRoutes, MakeableTricks, NextPlay, Solution } from '../records'
import { makeableTable, playResults, solutionMarks } from './dd-marks'

/** Draws what an analysis with open cards says: makeable tricks, good and bad cards, the contract's result. */
export class DoubleDummy implements CardRoutes {
  /** Stands at the declarer's plate. */
  readonly prognosis = construct('.prognosis.display_none.hideinpreview')
  /** The table of makeable tricks. */
  readonly ddSolution = construct('.ddsolution[popover=auto][data-onlyonevisible=center]')
  readonly icon = construct('button.ddicon.chip[title={Makeabletricks}]')
  private readonly spinner = construct('.dd_wait.dd_spinner.display_none')
  /**
   * The cards that now carry marks; `dropSolutions` needs them to take the marks off again.
   */
  private solvedCards: Card[] = []
  /** Tells again what says nothing without the contract, which may come later. */
  private awaiting: (() => void)[] = []

  constructor(private readonly view: Pick<Cards, 'game' | 'panel' | 'holders'>) {}

  start(): void {
    this.view.panel.append(this.spinner, this.ddSolution)
    // The browser then opens and closes the popover by itself when the icon is pressed.
    this.icon.popoverTargetElement = this.ddSolution
  }

  route_ddsolution(table: MakeableTricks | undefined): void {
    const { areas, isSolo } = this.view.game
    if (table) {
      setContent(this.ddSolution, makeableTable(table))
      setContent(this.icon, table.waiting ? markup`<span class="dd_wait"></span>` : 'DD')
      // Among the tools, which stay within reach when the right panel hides the status bar.
      areas.addActivityIcon(this.icon)
    } else if (!isSolo) {
      // It was for watchers. At the solo table the next analysis takes its place.
      this.ddSolution.hidePopover()
      // The content goes with the icon, so no old table is left behind it.
      this.ddSolution.replaceChildren()
      areas.removeActivityIcon(this.icon)
    }
  }

  route_solution(solution: Solution | undefined): void {
    this.dropSolutions()
    if (!solution) return
    this.solvedCards = this.view.holders.getCards(solution.cards)
    const marks = solutionMarks(solution, this.solvedCards.length)
    for (const [index, card] of this.solvedCards.entries()) card.dataset.solution = marks[index]
  }

  route_ddnextplay(value: NextPlay | undefined): void {
    const { game, holders } = this.view
    const { contract } = game.contracts
    // This also empties `awaiting`, so it has to come before the push below; the other order would
    // throw away the record just queued.
    this.dropSolutions()
    if (!value) return
    if (!contract) return void this.awaiting.push(() => this.route_ddnextplay(value))
    // Without plays the analysis is still at work: the prognosis shows what is known, and the
    // spinner stands while a next seat is named.
    if (!value.plays) {
      this.setPrognosisAll(value.prognosis)
      makeVisible(this.spinner, value.next !== undefined)
      return
    }
    // The hand's count is the fallback for `inhand`, needed to turn a defender's score into the
    // declarer's tricks.
    const results = playResults(value, contract.declarer, holders.hand(value.next)?.count ?? 0)
    for (const { cards, result, isBest } of results) {
      for (const card of holders.getCards(cards)) {
        // A best card gets an empty `solution`, so it carries its result but no "?".
        Object.assign(card.dataset, { ddstricks: result, solution: isBest ? '' : '?' })
        this.solvedCards.push(card)
      }
    }
    // The best play's result becomes the prognosis; a misere leaves it empty, as the wipe above
    // made it.
    if (!value.misere) this.setPrognosisAll(results.find(({ isBest }) => isBest)?.result ?? '')
  }

  route_ddprognosis(text: string): void {
    if (this.view.game.contracts.contract) this.setPrognosisAll(text)
    else this.awaiting.push(() => this.route_ddprognosis(text))
  }

  route_contract(): void {
    // `splice` empties the list before the first callback runs. A callback may itself reset
    // `awaiting`, and the loop still goes through the ones taken out.
    if (this.view.game.contracts.contract) for (const tell of this.awaiting.splice(0)) tell()
  }

  ondealend(): void {
    this.dropSolutions()
  }

  dropSolutions(): void {
    for (const { dataset } of this.solvedCards.splice(0)) {
      delete dataset.solution
      delete dataset.ddstricks
    }
    // Whatever waited for a contract belonged to the analysis now dropped.
    this.awaiting = []
    this.setPrognosisAll('')
    hide(this.spinner)
  }

  /** "=", "+1" or "-2"; "?" while it is worked out, "??" to keep what shows meanwhile. */
  setPrognosisAll(text: string): void {
    const { game } = this.view
    // Without a contract the index is -1, which finds no player, so the prognosis stays hidden.
    const declarer = game.seats.players[game.contracts.contract?.declarer ?? -1]
    if (text && declarer && this.prognosis.parentElement !== declarer.elbox) declarer.elbox.append(this.prognosis)
    // The play area may hold further prognosis elements, and may hold this one too once it is
    // attached; the set keeps it from being written twice.
    for (const element of new Set([
      this.prognosis,
      ...game.areas.playArea.querySelectorAll<HTMLElement>('.prognosis'),
    ])) {
      if (text === '??' && element.textContent) continue
      element.textContent = text.startsWith('?') ? '' : text
      // "+1" is read as the number 1 and counts as made, "-2" as down. An empty text also falls to
      // "down", but the next line hides it.
      element.dataset.result = text.startsWith('?') ? 'waiting' : text === '=' || Number(text) > 0 ? 'made' : 'down'
      makeVisible(element, text && declarer)
    }
  }
}
