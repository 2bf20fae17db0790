import { env } from '../../base/env'
import type { Scope } from '../../base/scope'
import { numberOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { setContent } from '../../lang/phrases'
import { hide, makeVisible } from '../../runtime/kit/elements'
import { askConfirm, toast } from '../../runtime/kit/windows'
import type { Game } from '../game'
import type { Routes } from '../routes'

/** The two ways out of a bad position: taking a move back, and giving up. */
export class Undo implements Routes {
  /** "*": everybody may undo; else a bit for each seat that may. */
  private rule: unknown
  private giveup: readonly string[] = []
  /** The price at which the user was asked whether they give up, for as long as it holds. */
  private asked: { cost: string; lasts: Scope } | undefined

  constructor(private readonly game: Game) {}

  start(): void {
    const { areas, commands } = this.game
    const { undo, oneaction } = areas.buttons
    undo.onclick = () => void this.askUndo()
    undo.oncontextmenu = event => {
      if (!this.game.solo) return
      event.preventDefault()
      commands.soloMove('undo_start')
    }
    oneaction.onclick = () => commands.soloMove(oneaction.dataset.soloaction ?? '')
    areas.giveupButton.onclick = () => void this.askGiveup()
  }

  /** What giving up would cost the user ("koks", "mars", any other word); empty when it is not possible. */
  get canGiveup(): string {
    return this.giveup[this.game.seats.myPlace] ?? ''
  }

  route_giveup(bySeat: readonly string[]): void {
    this.giveup = bySeat
    this.check()
  }

  route_undo(rule: unknown): void {
    this.rule = rule
    this.check()
  }

  route_strstate = () => this.check()
  route_state = () => this.check()
  route_game = () => this.check()
  onrightschanged = () => this.check()

  check(): void {
    const { areas, info, roles, solo, screen } = this.game
    const { undo, oneaction } = areas.buttons
    const offer = solo?.getUndo ?? this.mayUndo()
    const hasOwnUndo = env.OZVENA && info.isteaching && roles.isTeacher && !solo
    void makeVisible(undo, offer === true && !hasOwnUndo)
    void makeVisible(oneaction, typeof offer === 'object')
    if (typeof offer === 'object') {
      setContent(oneaction, offer.caption)
      oneaction.dataset.soloaction = offer.action
    }
    const cost = this.canGiveup
    if (cost && cost !== this.asked?.cost) this.asked?.lasts.end()
    void makeVisible(areas.giveupButton, cost)
    screen.placeClaim()
  }

  private mayUndo(): boolean {
    const { isSolo, vgame, roles, phase, seats } = this.game
    if (isSolo || vgame.isReplay) return Boolean(this.rule)
    if (roles.canOperate) return phase.inprogress && phase.strState !== 'waitopstartdeal'
    return this.rule === '*' || (seats.isRealPlayer && ((numberOf(this.rule) ?? 0) & (1 << seats.myPlace)) !== 0)
  }

  private async askUndo(): Promise<void> {
    const { phase, isSolo, roles, areas, moments } = this.game
    // What the next deal would lose was never meant, nor a result.
    const within = moments.deal.child()
    moments.play.add(() => within.end())
    if (!phase.inprogress) void hide(areas.buttons.undo)
    else if (isSolo || roles.canOperate || (await askConfirm('{Undo}?', within))) await this.takeBack()
  }

  /** However often it is pressed, one position is taken back once, and never a later one. */
  async takeBack(): Promise<void> {
    const { commands, moments } = this.game
    await commands.send('undo', undefined, { within: moments.position })
  }

  private async askGiveup(): Promise<void> {
    const cost = this.canGiveup
    if (!cost) return
    const text = cost === 'koks' || cost === 'mars' ? `{Resign} ({${cost}})` : '{Resign}'
    if (this.asked?.cost !== cost || this.asked.lasts.ended)
      this.asked = { cost, lasts: this.game.moments.play.child() }
    const within = this.asked.lasts
    if (await askConfirm(`${text}?`, within)) await this.doGiveup(text, within)
  }

  async doGiveup(text: string, within = this.game.moments.play): Promise<void> {
    const { game } = this
    if (isRefusal(await game.commands.send('resign', undefined, { within }))) return
    game.idle(() => game.vgame.route({ gaveup: '' }))
    toast(text, { chat: true, duration: 'short', bottom: true })
  }
}
