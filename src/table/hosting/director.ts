import { env } from '../../base/env'
import { hasApi } from '../../base/params'
import { Scope } from '../../base/scope'
import { emoSuits, phraseWith } from '../../base/text'
import { API } from '../../core/commands/api'
import { innerFields, quoted } from '../../gate/protocol/command-line'
import { readText } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { construct, hide, makeVisible, show } from '../../runtime/kit/elements'
import { askConfirm, toast } from '../../runtime/kit/windows'
import type { Game } from '../game'
import type { TableContract } from '../parts/contracts'
import type { Routes } from '../routes'

/** "4♠️xxN": how a result begins, for the director to complete. `book` are the tricks that a bid does not count. */
export function contractText({ level, suit, doubled, redoubled, declarer }: TableContract, book: number): string {
  return `${level - book}${emoSuits[suit] ?? suit}${redoubled ? 'xx' : doubled ? 'x' : ''}${'NESW'[declarer] ?? ''}`
}

/** The director of a tournament skips a board, or gives it a result by hand. */
export class Director implements Routes {
  private readonly input: HTMLInputElement
  private readonly caption = construct('span')
  /** The board at the table, and its moment. */
  private board = ''
  private play = new Scope()
  /** What the result is typed for; the table may play the next board by then. `adj` is the result that is being checked. */
  private adjusted = { board: '', protuuid: '', adj: '' }

  constructor(private readonly game: Game) {
    this.input = game.areas.adjustPanel.querySelector('input')!
  }

  start(): void {
    const { areas } = this.game
    this.input.before(this.caption)
    this.input.onkeydown = ({ key }) => void (key === 'Enter' && this.doAdjust())
    areas.find('.tdpanel > .skipboard').onclick = () => void this.skip()
    areas.find('.tdpanel > .adjust').onclick = () => this.adjust()
    areas.find('.adjustpanel > .doadjust').onclick = () => void this.doAdjust()
    areas.find('.adjustpanel > .cancel').onclick = () => {
      this.adjusted.adj = ''
      void hide(areas.adjustPanel)
    }
    this.check()
  }

  private readonly check = (): void => {
    const { areas, operating, roles, phase, info, undo } = this.game
    const mayAct = roles.canOperate && !env.SOLO
    void makeVisible(areas.tdPanel, operating.isDirector)
    areas.find('.tdpanel > .skipboard').hidden = !mayAct || !phase.inprogress
    areas.find('.tdpanel > .adjust').hidden = !mayAct || Object.keys(info.dealInfo.raw).length === 0
    undo.check()
  }
  route_game = this.check
  route_state = this.check
  onrightschanged = this.check

  route_deal(): void {
    const { raw, number } = this.game.info.dealInfo
    const board = readText(raw.tournumber) || String(number)
    if (board !== this.board) {
      this.play.end()
      this.play = this.game.scope.child()
    }
    this.board = board
    this.check()
  }

  private async skip(): Promise<void> {
    const within = this.play
    if (await askConfirm(phraseWith('Skipboard_question', this.board), within))
      await this.game.commands.send('operator', 'skipboard', { within })
  }

  private adjust(): void {
    const { areas, contracts, info } = this.game
    this.adjusted = { board: this.board, protuuid: readText(info.dealInfo.raw.protuuid), adj: '' }
    setContent(this.caption, phraseWith('Adjustmentofboard', this.board))
    this.input.value = contracts.contract ? contractText(contracts.contract, info.isbridge ? 6 : 0) : ''
    void show(areas.adjustPanel).then(() => this.input.focus())
  }

  private async doAdjust(): Promise<void> {
    const { areas, info, commands } = this.game
    const { adjusted } = this
    const { board, protuuid } = adjusted
    const adj = this.input.value.replaceAll('"', '').trim()
    if (!adj || adj === adjusted.adj) return
    adjusted.adj = adj
    // The API only tells beforehand what is wrong with the result.
    const check = { tourid: info.getTourid, board, adj, check: true, ...(protuuid && { protuuid }) }
    const reply = hasApi() ? await API('/adjust', check, 'internal') : {}
    // It was cancelled or corrected meanwhile.
    if (adjusted.adj !== adj) return
    if (!reply || reply.error) {
      adjusted.adj = ''
      return toast(`{Adjustment_failed}: ${readText(reply?.error) || '{Internalerror}'}`)
    }
    if (this.adjusted === adjusted) void hide(areas.adjustPanel)
    await commands.send('adjust', innerFields({ board, adj: quoted(adj), protuuid: quoted(protuuid) }))
  }
}
