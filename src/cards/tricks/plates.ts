import type { End, Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { avatarStep } from '../../people/avatar'
import { construct } from '../../runtime/kit/construct'
import type { Player } from '../../table/seats/player'
import type { Cardholder } from '../holder/cardholder'
import { isSide } from '../layout/measures'
import { setStyles } from '../layout/write'
import type { Cards } from './cards'

declare module '../../table/watcher' {
  interface TableEvents {
    /** The scores have come to the plates, or left them. */
    scoreplace: undefined
  }
}

const HOMELESS_FOR = 1500
const AVATAR = 48

type View = Pick<Cards, 'game' | 'table' | 'clock' | 'panel' | 'holders' | 'hooks' | 'layout'>

/** The seats' plates: where each one lives, and how it is dressed. */
export class Plates {
  /** The scores stand on the plates, under the names. */
  nickScoreOn = false
  private handsLaunched = false
  private readonly boxHomeTimers = new Map<Player, End>()
  private readonly seats: { player: Player; hand: Cardholder }[] = []

  constructor(
    private readonly view: View,
    private readonly scope: Scope,
  ) {}

  start(): void {
    const { game, table, panel, holders } = this.view
    const arrowLayer = construct('.card_arrows', panel)
    const messageLayer = table.newLayout ? construct('.card_msgs', panel) : undefined
    for (const [seat, hand] of holders.cardHolder.entries()) {
      const player = game.seats.checkPlayer(seat)
      const { elbox } = player
      player.putAllTo(elbox, elbox)
      elbox.append(player.elavatar, player.elnick, player.elsitin)
      arrowLayer.append(player.elarrow)
      ;(messageLayer ?? elbox).append(player.elmsg)
      panel.append(elbox)
      this.seats.push({ player, hand })
      for (const placed of [elbox, hand, holders.cardMove[seat], holders.lastMove[seat]]) {
        if (placed) game.view.requireLayout(seat, placed)
      }
    }
  }

  /** The first hand has come: from now on a plate goes with its hand. */
  launch(): void {
    this.handsLaunched = true
    this.view.table.playArea.dataset.launched = '1'
  }

  rehomeBoxes(): void {
    for (const { player, hand } of this.seats) this.rehome(player, hand)
  }

  /** Before a layout pass measures. */
  check(): void {
    const { table } = this.view
    for (const { player, hand } of this.seats) {
      const isAbsent = player.place >= table.maxPlayers
      hand.holder.classList.toggle('noplayer', isAbsent)
      player.elbox.classList.toggle('noplayer', isAbsent)
      if (hand.isInvisible) this.rehome(player, hand)
      else this.checkBoxHome(player, hand)
      const showsRobotsHand = table.newLayout && isSide(hand.position) && player.isRobot && hand.isOpened(1)
      player.elbox.toggleAttribute('data-robothid', showsRobotsHand)
    }
    this.fitToMeasures()
  }

  /** Also after every measuring: no further pass need come, and the plates would keep the look for a size that is gone. */
  fitToMeasures(): void {
    if (!this.view.table.isdomino) return
    for (const { player, hand } of this.seats) this.checkAvatarPill(player, hand)
    this.checkNickScore()
  }

  private rehome({ elbox }: Player, hand: Cardholder): void {
    const home = this.homeOf(hand)
    if (elbox.parentElement === home) return
    home.append(elbox)
    this.view.layout.request('boxhome')
  }

  private homeOf(hand: Cardholder): HTMLElement {
    return this.handsLaunched && !hand.isInvisible ? hand.holder : this.view.panel
  }

  /** A plate that somebody else has moved is reported, and brought home. */
  private checkBoxHome(player: Player, hand: Cardholder): void {
    const isAway = () => this.homeOf(hand) === hand.holder && player.elbox.parentElement !== hand.holder
    if (!isAway() || this.boxHomeTimers.has(player)) return
    const check = () => {
      this.boxHomeTimers.delete(player)
      if (!isAway()) return
      const { panel, table } = this.view
      const parent = player.elbox.parentElement
      const facts = `mine=${parent === panel} panels=${document.querySelectorAll('.cardspanel').length} players=${table.seatCount}/${table.maxPlayers}`
      slot('bugReport')?.(
        `cards check: box ${player.place} in ${parent?.classList[0] ?? '-'}, hand ${hand.str}; ${facts}`,
      )
      this.rehomeBoxes()
    }
    this.boxHomeTimers.set(player, this.scope.after(this.view.clock, HOMELESS_FOR, check))
  }

  /** Over a row of closed tiles the plate lies on the tiles, which saves its room. */
  private checkAvatarPill({ elbox }: Player, hand: Cardholder): void {
    const { table, hooks, layout } = this.view
    const height = (hand.position && layout.measures?.hands[hand.position]?.box.height) || 0
    const size = avatarStep(Math.min(AVATAR, height / 2))
    const isRowOfBacks = hand.countClosed > 0 && !isSide(hand.position) && (hooks.dominoBackScale ?? 1) > 0
    const isPill = table.newLayout && isRowOfBacks && height >= 24 && size + 4 <= 0.7 * height
    hand.holder.toggleAttribute('data-boxon', isPill)
    setStyles(elbox, { '--avatar-size': isPill && size < AVATAR ? `${size}px` : '' })
  }

  private checkNickScore(): void {
    const { game, table, hooks, layout } = this.view
    const { width = 0, height = 0 } = layout.measures?.panel ?? {}
    // A plate's size is its own, or that of all plates on a low screen.
    const isCramped = () =>
      this.seats.some(
        ({ player: { place, elbox } }) =>
          place < table.maxPlayers &&
          Number.parseFloat(getComputedStyle(elbox).getPropertyValue('--avatar-size')) <= 24,
      )
    const on = hooks.nickScore && table.maxPlayers === 2 && table.newLayout && width > height && !isCramped()
    if (on === this.nickScoreOn) return
    this.nickScoreOn = on
    for (const { player } of this.seats) player.elbox.toggleAttribute('data-nickscore', on)
    game.watcher.call('scoreplace')
  }
}
