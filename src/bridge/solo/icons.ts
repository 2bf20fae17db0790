/*
 * Adds the extra buttons of a solo table to the table's areas and keeps what they show in step
 * with the solo. The buttons are built together with the instance and begin hidden; `install`
 * places them in the page, and `refresh` then decides from the solo's state which of them can be
 * seen. With an event attached, the arrows between boards are left to its `checkIcons`; without
 * one they follow the index of the board.
 */
import { type Markup, markup } from '../../base/markup'
import { cardsKind } from '../../cards/tricks/cards-kind'
import { recordOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { html, makeVisible } from '../../runtime/kit/elements'
import type { Game } from '../../table/game'
import type { Solo } from './solo'
import { optionOf } from './start-data'

const tool = (action: string, title: string, content: Markup | string, look = ''): HTMLElement =>
  html(
    markup`<button type="button" class="solotool chip display_none ${look}" data-action="${action}" title="${title}">${content}</button>`,
  )!

/** The tools that a solo table adds to the table's own. */
export class Icons {
  readonly prevBoard = tool('prevboard', '{Prevboard}', icon('left'), 'round')
  readonly dealNumber = tool('boardlist', '{Deallist}', '')
  readonly pbn = tool('showpbn', '{Export} PBN', 'PBN')
  readonly nextBoard = tool('nextboard', '{Nextboard}', icon('right'), 'round')
  readonly score = tool('score', '{Score}', '')
  readonly edit = tool('edit', '{Edit}', markup`${icon('check')}{Done}`, 'on')
  readonly layouts = tool('layouts', '{Layouts}', '')

  constructor(private readonly solo: Solo) {}

  install({ areas }: Game): void {
    const { prevBoard, dealNumber, pbn, nextBoard, score, edit, layouts } = this
    // Neither a phone's status line nor the corner of the felt has room for these.
    areas.naviIcons.before(prevBoard, dealNumber, nextBoard, score)
    for (const element of [pbn, edit, layouts]) areas.addActivityIcon(element)
  }

  refresh(game: Game): void {
    const { deal, editor, event, mayEdit, robots } = this.solo
    const live = deal.layouts.live.length
    // A solution that carries an error counts as none, so the icon hides then too.
    const hasTable = robots.ddSolution !== undefined && !robots.ddSolution.error
    cardsKind(game)?.dd.icon.classList.toggle('display_none', !hasTable)
    void makeVisible(this.edit, editor.isEditing)
    void makeVisible(this.pbn, deal.ispuzzle && mayEdit)
    // The deal's own layout is counted in `live`, so 1 leaves nothing to switch between.
    void makeVisible(this.layouts, live > 1 && !this.solo.isSolving)
    if (live > 1) setContent(this.layouts, markup`${icon('camera')}${live}`)
    game.areas.playArea.toggleAttribute('data-owncompass', event !== undefined)
    if (event) event.checkIcons(this.solo)
    else this.showBoardArrows()
    // Read after `checkIcons`, so a text that the event writes there during that call already
    // counts.
    void makeVisible(this.score, event && this.score.textContent)
    void makeVisible(this.dealNumber, this.solo.boards.length > 1)
  }

  private showBoardArrows(): void {
    const { boards, boardIndex, initData } = this.solo
    const { prev, next } = recordOf(optionOf(initData, 'navigation'))
    // A `prev` or `next` in the start data shows its arrow even at an end of the list. Without
    // them, index 0 of 3 boards hides the left arrow, shows the right one and reads "1 / 3".
    void makeVisible(this.prevBoard, Boolean(prev) || boardIndex > 0)
    void makeVisible(this.nextBoard, Boolean(next) || boardIndex + 1 < boards.length)
    this.dealNumber.textContent = `${boardIndex + 1} / ${boards.length}`
  }
}
