/*
 * Runs the row of buttons beside the board: pass, change of colours, draw and resign. Records and
 * the offer for the current move decide which buttons carry the attribute `action`, while a single
 * click handler sends the choice on to `input` or to the service. The last draw state is kept in
 * `draw`, because it has to outlast the move it came with.
 */
import { markup } from '../../base/markup'
import { isRefusal } from '../../gate/reply'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { html } from '../../runtime/kit/elements'
import { askConfirm, toast } from '../../runtime/kit/windows'
import type { Routes } from '../../table/routes'
import type Board from './board'
import type { BOARD_RECORDS, Offer } from './records'

/**
 * Button names are the keys that `start` looks up, and classes are what `find` selects. Two
 * buttons share the name "draw", so offering a draw and accepting one send the same command.
 */
const bar = () => markup`<div class="boardcontrols skipdragmove">
  <button class="chip pass" name="pass"></button>
  <button class="chip revers" name="revers"></button>
  <button class="chip draw" name="draw" disabled><b>½</b>{Draw}</button>
  <div class="drawoffer" role="alert" data-asks>
    <span>{Draw_offered}</span>
    <button class="chip on" name="draw" title="{Yes} {draw}">{Yes}</button>
    <button class="chip" name="nodraw">{No}</button>
  </div>
  <button class="chip resign" name="resign">${icon('flag')}{Resign}</button>
</div>`

/** Pass, draw, resign and change of colours; each shows while it has the attribute `action`. */
export class Controls implements Routes<typeof BOARD_RECORDS> {
  readonly holder = html(bar())!
  private draw = ''

  /**
   * Only the reference is stored here, since the board has not yet set `surface` and `input` when
   * it creates this object.
   */
  constructor(private readonly board: Pick<Board, 'game' | 'input' | 'surface' | 'isOfType'>) {}

  start(): void {
    const { game, input } = this.board
    const actions: Record<string, () => unknown> = {
      pass: () => input.finish('pass'),
      revers: () => input.finish('revers'),
      draw: () => game.commands.send('draw', '', { within: game.moments.play }),
      nodraw: () => game.commands.send('draw', 'no', { within: game.moments.play }),
      resign: () => this.resign(),
    }
    this.holder.onclick = ({ target }) => actions[(target as Element).closest('button')?.name ?? '']?.()
  }

  /**
   * Losing the right to resign also removes `known`, so the pass and draw buttons stop keeping
   * their places.
   */
  route_resign(mayResign: boolean): void {
    this.setAction('.resign', mayResign)
    if (!mayResign) for (const button of this.holder.children) button.classList.remove('known')
  }

  /** The other side offers a draw. */
  get openOffer(): string | undefined {
    return this.draw === 'accept' && this.board.game.phase.inprogress ? this.draw : undefined
  }

  route_draw(action: string): void {
    this.draw = action
    this.showDraw(action)
    this.board.game.turn.follow()
  }

  /** The controls that belong to a move; without an offer, none. */
  offer(offer: Offer | undefined): void {
    // For example, with `draw` at 'accept' and no offer for a move, pass and revers go away but
    // the draw question stays. With another draw state, the draw button is disabled until the next
    // offer.
    const { surface, isOfType } = this.board
    setContent(this.find('.pass'), surface.type === 's' ? '✅' : '{Pass}')
    this.showInTurn('.pass', !!offer?.pass && isOfType('go', 'ugolki'))
    setContent(this.find('.revers'), `${offer?.canrevers === 'w' ? '⚪' : '⚫'}\uFE0F {Revers}`)
    this.setAction('.revers', !!offer?.canrevers)
    // The other side's offer stands until it is answered or withdrawn, whoever is to move.
    this.showDraw(offer || this.draw === 'accept' ? this.draw : '')
  }

  private showDraw(action: string): void {
    this.showInTurn('.draw', !!action)
    this.setAction('.drawoffer', action === 'accept')
  }

  /** Between the user's turns the button keeps its place, so that nothing jumps with every move. */
  private showInTurn(selector: string, isOn: boolean): void {
    const button = this.find(selector) as HTMLButtonElement
    button.disabled = !isOn
    // `known` is added here but not taken away when the button is switched off; `route_resign`
    // does that.
    if (isOn) button.classList.add('known')
    this.setAction(selector, isOn)
  }

  private async resign(): Promise<void> {
    const { game, input } = this.board
    // Taken before the question is asked, so that the confirmation and the command are tied to the
    // same moment of play.
    const within = game.moments.play
    if (!(await askConfirm('{Resign}?', within))) return
    // Input is closed before sending, so no move can be entered while the answer is awaited; a
    // refusal opens it again.
    input.endInput()
    if (isRefusal(await game.commands.send('resign', undefined, { within }))) input.open()
    else toast('{Resign}', { chat: true, duration: 'short', bottom: true })
  }

  private setAction(selector: string, isOn: boolean): void {
    this.find(selector).toggleAttribute('action', isOn)
  }

  private find(selector: string): HTMLElement {
    return this.holder.querySelector(selector)!
  }
}
