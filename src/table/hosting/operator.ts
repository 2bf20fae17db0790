/*
 * Lets an operator run a table from beside it. `watch_opsecret` stores what the service offers and
 * `check` turns it into a panel with a board list and a button; `act` sends the offer and puts it
 * back on refusal. Apart from the panel, a press on a seat asks the service what may be done
 * there, and a click on the table or contract can open a claim. Answers arrive late, so the steps
 * that wait check afterwards whether their deal, press or right still holds.
 */
import { markup } from '../../base/markup'
import { sum } from '../../base/numbers'
import { place } from '../../base/place'
import { Scope } from '../../base/scope'
import { capitalize, phraseWith } from '../../base/text'
import { shortid } from '../../core/users/id'
import { listOf, readText, recordOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { setContent } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { dropDownMenu } from '../../runtime/kit/dropdown'
import { construct, hide, makeVisible } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import type { OperatorPanel } from '../around'
import type { Game } from '../game'
import { loadOptional } from '../optional'
import type { OperatorSecret } from '../parts/operating'
import type { Routes } from '../routes'

/**
 * The claim as the service would offer it: the declarer's tricks so far, then a mark for each total that is still
 * possible, "." where it makes the contract and "?" where not. Bridge counts tricks by side.
 */
export function claimText(tricks: readonly number[], declarer: number, level: number, isBridge: boolean): string {
  // In bridge, seats 0 and 2 share entry 0, seats 1 and 3 entry 1; elsewhere each seat has its
  // own. A missing entry counts as 0.
  const own = tricks[isBridge ? declarer % 2 : declarer] ?? 0
  const left = isBridge ? 13 - own - (tricks[1 - (declarer % 2)] ?? 0) : 10 - sum(tricks)
  // There is one mark more than tricks left, since taking none of them is also possible. With
  // tricks [5, 3], declarer 2 and level 7 in bridge, 5 are left and the text is "5??....": totals
  // 5 and 6 fall short, 7 to 10 do not.
  return own + Array.from({ length: Math.min(left, 13) + 1 }, (_, more) => (own + more >= level ? '.' : '?')).join('')
}

/** Running a table from outside: starting deals, seating people, claiming for the declarer. */
export class Operator implements OperatorPanel, Routes {
  private readonly panel = construct('.operatorcenter.sheet.display_none')
  private readonly selector = construct('select.selectboard[aria-label={Brboard}]', this.panel)
  private readonly button = construct('button.default', this.panel, () => void this.act())
  private secret: OperatorSecret | undefined
  /** Lasts until the user presses another seat or goes elsewhere. */
  private pressed = new Scope()

  constructor(private readonly game: Game) {}

  start(): void {
    this.game.areas.playZone.append(this.panel)
    this.game.around.operator = this
    this.selector.onchange = () => this.check()
  }

  watch_opsecret(secret: OperatorSecret): void {
    if (this.game.operating.isLesson) return
    const { boardsavailable, nextdealno } = secret
    // The secret is asked for again and again: the board that the operator has picked meanwhile stays.
    const isSame = nextdealno === this.secret?.nextdealno && boardsavailable.includes(this.selector.value)
    // A new deal number, or a picked board that is no longer on offer, brings back the service's
    // own proposal.
    const chosen = isSame ? this.selector.value : nextdealno
    this.secret = secret
    this.selector.replaceChildren(...boardsavailable.map(board => new Option(board, board, false, board === chosen)))
    this.selector.hidden = boardsavailable.length === 0
    this.check()
  }

  route_players(): void {
    this.check()
  }

  check(): void {
    const { seats, banner } = this.game
    const { secret, selector, button } = this
    void makeVisible(this.panel, secret?.action)
    if (!secret?.action) return
    // With no boards the selector's value is empty, and the label falls back to the text of the
    // secret, then to its action.
    const label = selector.value
      ? phraseWith('Boardno', selector.value)
      : secret.text || `{${capitalize(secret.action)}}`
    button.disabled = seats.realPlayers < secret.needplayers
    setContent(button, button.disabled ? `{Table_needplayers}: ${secret.needplayers}` : label)
    banner.giveWay(true)
  }

  private async act(): Promise<void> {
    const { secret } = this
    if (!secret) return
    // Taken away before sending, so that a second press finds no secret and sends nothing.
    this.secret = undefined
    void hide(this.panel)
    const board = secret.action === 'dostartdeal' ? ` nextdealno=${this.selector.value}` : ''
    const { commands, moments } = this.game
    const within = moments.deal
    if (!isRefusal(await commands.send('opcmd', secret.action + board, { within })) || within.ended) return
    // A newer secret that came during the wait wins over the refused one.
    this.secret ??= secret
    this.check()
  }

  async clickplace(seat: number): Promise<void> {
    const { commands, seats, invitations, item } = this.game
    this.pressed.end()
    const pressed = (this.pressed = place().child())
    const player = seats.getPlayer(seat)
    // Taken before the wait: the menu and the later seating belong to whoever sat here at the
    // press, not to a successor. For an empty seat it is undefined and sets no limit.
    const stay = player?.stay
    const { sitout, fastsit, sitfromteam, actions } = recordOf(await commands.send('opcmd', `placeclick ${seat}`))
    if (pressed.ended || this.game.DONE) return
    const seating = `sitplayer ${seat}`
    if (Array.isArray(fastsit)) {
      const remove =
        !!sitout && markup`<span data-gameaction="send opcmd ${seating} out ${readText(sitout)}">❌ {Remove}</span>`
      const people = fastsit.map(recordOf).map(({ id, name }) => {
        const badge = fillPlayerHTML(readText(id), {
          noinfo: true,
          nofio: true,
          size: 32,
          name: readText(name) || undefined,
        })
        return markup`<span data-gameaction="send opcmd ${seating} ${readText(id)}">${badge}</span>`
      })
      dropDownMenu(markup`${remove}${people}`, null, { target: player?.elavatar, origin: item, within: stay })
    }
    if (sitfromteam) {
      const flows = await loadModule('mods/inv')
      const chosen = await flows?.selectTeamMembers(readText(sitfromteam), {
        apiOptions: { onlyids: true },
        byorigin: item,
      })
      // The choice may come as one id or as a list, of which the first counts; 'close' is no
      // choice.
      const id = typeof chosen === 'string' ? chosen : chosen?.[0]?.id
      // Somebody may sit there by now.
      if (id && id !== 'close' && !stay?.ended) await commands.send('opcmd', `${seating} ${shortid(id)}`)
    } else if (listOf(actions).includes('invite'))
      await invitations.invite(seat, { text: '{Chooseastudent}', heading: undefined })
  }

  onclick(event: MouseEvent): void {
    const { contracts, ext, info, roles, item, moments } = this.game
    const target = event.target as Element
    const isOnTable = target.matches('.toppanel, .cardholder') || target.closest('.contract')
    // A click made by a script has `isTrusted` false and opens no menu.
    if (!event.isTrusted || !isOnTable || !roles.canOperate) return
    const canClaim = info.isbridge || info.ispref
    if (!contracts.contract?.level || ext.claim?.isVisible || !canClaim) return
    event.stopPropagation()
    dropDownMenu(markup`<span data-gameaction="operator claim">{Claim}</span>`, event, {
      origin: item,
      within: moments.deal,
    })
  }

  operate(name: string): void {
    if (name === 'claim' && this.game.roles.canOperate) void this.claim()
  }

  private async claim(): Promise<void> {
    const { game } = this
    const { contract } = game.contracts
    const module = contract && (await loadOptional('mods/claim'))
    // Loading takes time, so the right to operate is checked again; the contract is the one from
    // before the load.
    if (!contract || !module || game.DONE || !game.roles.canOperate) return
    // The claim object stays on `ext`, so a later claim fills the same one anew.
    const claim = (game.ext.claim ??= new module.default(game))
    const tricks = game.turn.tricks?.map(count => Number(count) || 0) ?? []
    claim.parse(claimText(tricks, contract.declarer, contract.level, game.info.isbridge))
    claim.panelClaim?.()
  }
}
