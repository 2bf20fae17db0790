/*
 * Extends the card table with a chain of bones and joins its parts to the game: the tails, the
 * chain, the backs, the effects, the play and the field. Records reach four of these parts through
 * attachObject, while drags, drops and targets come in through the overridden methods and go on to
 * the tails and the play. Layout steps and the layout's text take in the field and the chain as
 * well.
 */
import { env } from '../../base/env'
import type { Card } from '../../cards/deck/card'
import { deckChoice } from '../../cards/deck/choice'
import { Cards, ready as cardsReady } from '../../cards/tricks/cards'
import { cssInject } from '../../runtime/styles'
import type { Draginfo } from '../../table/drag/draginfo'
import type { Game } from '../../table/game'
import { Backs } from './backs'
import { Chain } from './chain'
import { Effects } from './effects'
import { Field } from './field'
import { Play } from './play'
import { DOMINO_RECORDS } from './records'
import { Tails } from './tails'

export const ready = (): Promise<unknown> => Promise.all([cardsReady(), cssInject('domino')])

/** A card table whose cards are bones, and whose middle is the chain. */
export default class Domino extends Cards {
  /**
   * Passed as a function, so the deck is looked up when the tails ask for it and not fixed when
   * the table is made.
   */
  readonly tails: Tails = new Tails(() => deckChoice().deck.domino)
  readonly chain: Chain = new Chain(this)
  readonly backs: Backs = new Backs(this)
  readonly effects: Effects = new Effects(this)
  readonly play: Play = new Play(this)
  readonly field: Field = new Field(this)

  constructor(game: Game) {
    super(game)
    const { tails, play, effects, backs, field, chain } = this
    this.panel.prepend(tails.tailHolder)
    game.areas.playArea.classList.add('dominoarea')
    // The card table has heard the records already, before these parts were made.
    game.attachObject({ records: DOMINO_RECORDS, parts: [play, effects, backs, field] }, 'domino')
    if (!env.DEBUG) return
    const feed = (record: string) => (value: unknown) => game.vgame.route({ [record]: value })
    // Checks changes this object in place, so the one put on the window stays current.
    const { dominoChainInfo } = chain.checks
    Object.assign(window, {
      domino: feed('dominotails'),
      dominomove: feed('dominomove'),
      route_move: feed('move'),
      dominoChainInfo,
    })
  }

  /** The only targets are the tails, by their numbers. */
  override findHolder(id: string): HTMLElement | undefined {
    // Any other id, such as '4' or '12', finds nothing.
    return /^[0-3]$/.test(id) ? this.tails.target(Number(id)).holder : undefined
  }

  override findMoveHolders(text: string): HTMLElement[] | undefined {
    const targets = super.findMoveHolders(text)
    for (const { dataset } of targets ?? []) this.tails.offerTarget(Number(dataset.tailno))
    // The offered tails need a place in the chain, so a new drawing is requested here.
    this.chain.renderSoon()
    return targets
  }

  override dragInitMove(drag: Draginfo): void {
    drag.noGoalClick = false
    // The other callbacks of the drag are kept. The targets are hidden below, and the preview
    // shows the bone at the goal instead.
    drag.cb = { ...drag.cb, dragSetOnlyGoal: (goal, card) => this.tails.preview(goal as HTMLElement, card.str ?? '') }
    this.tails.hideTargets()
  }

  override onDrop(card: Card, target: unknown): void {
    this.play.drop(card, Number((target as HTMLElement).dataset.tailno))
  }

  /**
   * Tells the caller whether the points are shown here. A gain of zero, the older layout or the
   * lack of a fresh bone gives false.
   */
  scoreGain(_seat: number, gain: number): boolean {
    const bone = this.game.newLayout && gain > 0 && this.panel.isConnected && this.play.freshBone
    if (bone) this.effects.showGain(bone, gain)
    return !!bone
  }

  override layoutStep(reason: string): void {
    const { field } = this
    // Must be reset even when the step throws, or the field would ignore all later requests for a
    // layout.
    field.isInStep = true
    try {
      super.layoutStep(reason)
    } finally {
      field.isInStep = false
    }
  }

  override layoutRects(): string {
    // The card table asks while it is being made, too.
    if (!this.field?.isConnector) return super.layoutRects()
    // These values are added so that the text also changes when the field, the backs or the chain
    // do, not just the parts of the card table.
    const { dominoBackScale, dominoSideBackScale = 0, dominoBoneW = 0 } = this.hooks
    const own = [
      this.field.inset,
      dominoBackScale,
      dominoSideBackScale,
      dominoBoneW,
      this.chain.laid,
      this.chain.checks.centre,
    ]
    return `${super.layoutRects()}|dom:${own.join(':')}`
  }
}
