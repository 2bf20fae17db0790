import { env } from '../../base/env'
import { log, logWarn } from '../../base/log'
import type { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { readText } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { playSound } from '../../runtime/sounds'
import { usedOf } from './dice'
import type Gammon from './gammon'
import { courseOf } from './geometry'
import { GammonLogic } from './logic'
import { letterOf, parsePos, writePos } from './position'
import type { GammonRoutes, MoveRecord } from './records'
import { parseTree } from './server-tree'
import { lazyTree, type MoveNode } from './tree'
import { Walk } from './walk'

const THROW_MS = 500
/** A turn that goes by itself leaves time to read its dice, here and at the other side. */
const READ_MS = 1000

const keyOf = ({ plno, dices, pos }: MoveRecord) => `${plno}|${dices}|${pos}`
const descending = (digits: string) => [...digits].sort().reverse().join('')

/** Taking turns: the roll, the steps of a move, and what the service hears of them. */
export class Play implements GammonRoutes {
  movenow: MoveRecord | undefined
  walk: Walk | undefined
  myMoveNow = false
  /** The record outlives its answer, for a refusal brings it back. */
  private kept: MoveRecord | undefined
  /** The board as the service told it last. */
  bgpos = ''
  /** A later position has come: the steps of this tree no longer move checkers. */
  private isOvertaken = false
  private hadTree = false
  private notreeSaid = ''
  /** Steps on their way. What the service reports meanwhile is older than what the board shows. */
  private unanswered = 0
  private sentSteps = ''
  /** The timers of the current record. */
  private turn: Scope

  constructor(private readonly table: Gammon) {
    this.turn = table.game.scope.child()
  }

  /** The walk, while it is the user's to make. */
  get myWalk(): Walk | undefined {
    return this.myMoveNow ? this.walk : undefined
  }

  get isMyRoll(): boolean {
    return !!this.movenow?.waitdrop && this.movenow.plno === this.table.game.seats.myPlace
  }

  /** A move under way with these dice shows them itself, in its own order and as far as they are played. */
  isOfRoll(text: string): boolean {
    const { walk } = this
    const dice = descending(text.replace(/\D/g, ''))
    return !!walk && text[0] === letterOf(walk.colour) && dice === walk.root.dices?.slice(0, 2)
  }

  get canSwap(): boolean {
    const walk = this.myWalk
    return !!walk && walk.isAtRoot && walk.root.dices?.length === 2
  }

  route_move(record: MoveRecord | undefined): void {
    if (!env.KOBRINA || !record) {
      this.handle(record)
      return
    }
    const key = record.pos ? keyOf(record) : record.mtree
    if (record.mtree && record.plno === this.table.game.seats.myPlace && key !== this.notreeSaid) {
      this.notreeSaid = key
      void this.table.game.commands.send('move', 'notree')
    }
    if (record.waitdrop || !this.isOpen(record)) this.handle({ ...record, mtree: '' })
  }

  route_openmove(record: MoveRecord | undefined): void {
    if (!env.KOBRINA) return
    if (!record && this.movenow?.openmove) this.handle(undefined)
    if (!record?.pos || this.isOpen(record)) return
    const family = ['short', 'hyper', 'nack', 'tapa'].includes(record.rules) ? 'short' : 'long'
    this.handle({ ...record, openmove: true, bgtype: record.bgtype || family })
  }

  route_bgpos(text: string): void {
    const { walk, movenow } = this
    this.bgpos = text
    if (!walk || walk.isAtRoot) return
    this.isOvertaken = writePos(parsePos(text)) !== writePos(parsePos(movenow?.pos ?? ''))
    if (this.isOvertaken) return
    walk.restart()
    walk.goTo(this.steps)
    this.refresh()
  }

  route_bgcurrent(id: string): void {
    const { walk } = this
    if (!walk || this.isOvertaken || this.unanswered > 0) return
    if (id === walk.id) logWarn('Hit position')
    else walk.goTo(id)
    this.refresh()
  }

  ongameend(): void {
    this.handle(undefined)
    this.table.dice.showText('')
  }

  route_gaveup(): void {
    this.handle(undefined)
  }

  onplacechanged(): void {
    if (this.movenow) this.handle(this.movenow)
  }

  /** The user plays down to a node; steps that then leave no choice follow by themselves. */
  move(node: MoveNode): void {
    this.act(node)
    this.forceAutoMoves()
    this.refresh()
    if (this.goesByItself) this.confirm()
  }

  stepBack(): void {
    if (!this.myWalk?.stepUp()) return
    this.refresh()
    void this.sendSteps()
  }

  swapDice(): void {
    if (!this.canSwap) return
    this.walk?.diceSorted.reverse()
    this.table.dice.holder.classList.toggle('switch')
    this.refresh()
  }

  confirm(): void {
    if (!this.myWalk?.isComplete) return
    this.reset()
    this.table.game.banner.myMoveDone()
    void this.send('domove')
  }

  doDrop(): void {
    if (!this.isMyRoll) return
    this.reset()
    void this.send(env.KOBRINA ? 'dropit notree' : 'dropit')
  }

  /** A roll that cannot be played waits for its OK all the same. */
  private get goesByItself(): boolean {
    return !!this.myWalk && !this.myWalk.current.moves && this.table.controls.isNoConfirm
  }

  /** The steps of the move so far. After a lost connection those that are on their way are written again. */
  private get steps(): string {
    return this.unanswered > 0 ? this.sentSteps : readText(this.table.game.get('bgcurrent'))
  }

  private isOpen(record: MoveRecord): boolean {
    return !!this.movenow?.openmove && keyOf(this.movenow) === keyOf(record)
  }

  /** After a refusal nothing goes by itself: it would be refused again, and again. */
  private handle(record: MoveRecord | undefined, isRefused = false): void {
    const { table } = this
    const { dice, controls, game } = table
    const isSame = JSON.stringify(record) === JSON.stringify(this.kept)
    this.reset()
    if (record?.bgtype) table.setType(record.bgtype)
    // Told again, it is still the one that a step on its way belongs to.
    this.movenow = this.kept = isSame ? this.kept : record
    if (!record) return
    if (record.plno === game.seats.myPlace) game.turn.offered()
    const roll = descending(record.dices || record.mtree.slice(1, 3))
    table.placeDice(record.plno)
    if (roll) dice.setFaces(letterOf(record.plno), roll)
    if (record.waitdrop) {
      dice.show(false)
      if (this.isMyRoll && controls.isAutoroll && !isRefused) this.doDrop()
      else controls.offerRoll(this.isMyRoll, record.nocube)
    } else if (!record.mtree && !record.openmove) {
      dice.setUsed([100, 100])
      dice.show(!!roll)
    } else if (table.bgtype || game.get('game')) this.begin(record, roll, isSame, isRefused)
    else log('gammon: move before .game — waiting for bgtype')
  }

  private begin(record: MoveRecord, roll: string, isSame: boolean, isRefused: boolean): void {
    const { dice, surface, controls, game } = this.table
    const isNew = this.hadTree && !isSame
    const walk = (this.walk = new Walk(this.treeOf(record, roll), record.plno, surface))
    this.hadTree = true
    this.myMoveNow = record.plno === game.seats.myPlace
    surface.setPosition(record.pos || (isSame ? this.bgpos : ''))
    dice.holder.classList.remove('switch')
    if (isNew) void playSound(roll[0] === roll[1] ? 'roll1' : 'roll')
    else walk.goTo(this.steps)
    const isThrown = isNew && !this.myMoveNow
    dice.show(!isThrown)
    if (isThrown) {
      controls.showThrow()
      this.turn.after(game.clock, THROW_MS, () => {
        controls.hideRoll()
        dice.show(true)
      })
    }
    if (!isRefused) this.forceAutoMoves()
    this.refresh()
    // Steps that were chosen before a reload or a lost connection wait for their OK as before.
    if (!isRefused && (walk.wasForced || this.goesByItself)) {
      this.turn.after(game.clock, READ_MS, () => this.confirm())
    }
  }

  private treeOf(record: MoveRecord, roll: string): MoveNode {
    const { mtree, rules, pos, plno, dices, all, fromhead } = record
    const rolled = roll[0] === roll[1] ? roll + roll : roll
    if (!record.openmove) {
      const report = () => slot('bugReport')?.(`Failed to parse tree ${mtree}`)
      return parseTree(mtree, rolled, courseOf(this.table.isshort, plno), report)
    }
    const logic = new GammonLogic(rules, record)
    logic.start(pos, plno, dices, all, fromhead)
    return lazyTree(logic, descending(all.replace(/\D/g, '')) || rolled)
  }

  private act(node: MoveNode): void {
    this.walk?.doMove(node)
    void this.sendSteps()
  }

  private forceAutoMoves(): void {
    const node = this.myWalk?.forced
    if (node) this.act(node)
  }

  private refresh(): void {
    const { dice, controls, marks } = this.table
    if (this.walk) dice.setUsed(usedOf(this.walk.root.dices ?? '', this.walk.current.dices ?? ''))
    dice.holder.classList.toggle('clickable', this.canSwap)
    controls.showMove(this.myWalk)
    marks.prepareMove()
  }

  private reset(): void {
    this.turn.end()
    this.turn = this.table.game.scope.child()
    this.movenow = this.walk = undefined
    this.myMoveNow = this.isOvertaken = false
    this.table.controls.hideRoll()
    this.refresh()
  }

  private async sendSteps(): Promise<void> {
    this.unanswered++
    this.sentSteps = this.walk?.id ?? ''
    await this.send(`movenode ${this.sentSteps}`, () => this.unanswered--)
  }

  private async send(text: string, onAnswer?: () => void): Promise<void> {
    const { game, surface } = this.table
    const { kept } = this
    const reply = await game.commands.send('move', text)
    onAnswer?.()
    if (!isRefusal(reply) || game.DONE) return
    if (kept === this.kept) this.handle(kept, true)
    // The turn is over, perhaps the game: nobody else takes the refused step off the board.
    else if (!this.walk) surface.setPosition(this.bgpos)
  }
}
