/*
 * Keeps the state of each seat at a table and works out from it which seat is the user's. The
 * route_ methods take in records: the list of people sets the table's size and gives each Player
 * its uid, and from that the user's own seat, the presence marks and the roles are worked out
 * again, in that order. Records by seat may arrive before the list of people, so timers, ratings,
 * presence and states are stored here and applied again when the seats or the user change. Player
 * objects are made on first need and hidden, not dropped, when the table shrinks.
 */
import { Bus } from '../../base/bus'
import { isTestAudience } from '../../base/test-audience'
import type { User } from '../../core/users/user'
import { readText } from '../../gate/read'
import { session } from '../../gate/session'
import type { Change } from '../../gate/types'
import { rankColors } from '../../runtime/badges/colors'
import { makeVisible } from '../../runtime/kit/elements'
import type { Game } from '../game'
import { type GameInfo, LARGEST_TABLE, type TableEvent } from '../records'
import type { Routes, RouteTable } from '../routes'
import { Player } from './player'
import { sideNamesOf } from './positions'

const MOST_SEATS = 10

/** The seats of a table, who is on them, and which of them is the user's. */
export class Seats implements Routes {
  /** By seat. */
  readonly players: Player[] = []
  /** 0 until it is known. */
  maxPlayers = 0
  sideNames = ''
  /** The seat that is kept for the user, or that they sit on; -1: none. */
  myreservation = -1
  /** Who plays white at a board. */
  whiteSide: number | undefined
  /** By seat: "a" away, "d" disconnected. */
  presence: readonly string[] = []
  /** People whom a robot stands in for. */
  robotPlays: readonly number[] = []
  /** A bit for each seat that sits out. */
  outs = 0
  nochat: readonly number[] = []
  /** There is no room for the bids at the seats. */
  tightly = false
  readonly _route: RouteTable = {}
  /** Undefined before the first look. */
  private mySeat: number | undefined
  /**
   * The last list of people, by seat. While it is undefined, a login or logout does not look for
   * the user's seat.
   */
  private strings: readonly string[] | undefined
  private areNamesHidden = false
  private timers: readonly string[] = []
  private ratings: readonly (readonly [number, string])[] = []
  /**
   * The states the service sent, by seat. A non-empty entry keeps showContract from writing over
   * it.
   */
  private states: string[] = []

  constructor(private readonly game: Game) {
    // Handlers exist for all ten seats from the start, because the table's size is not known yet
    // when they are made.
    for (let seat = 0; seat < MOST_SEATS; seat++) {
      this._route[`bubble${seat}`] = raw => this.checkPlayer(seat).setObject('bubble', readText(raw))
      this._route[`plrstate${seat}`] = raw => {
        // One leading "!" is dropped, so "!pass" is kept as "pass". It is stored before
        // showContract runs, since that reads it.
        this.states[seat] = readText(raw).replace(/^!/, '')
        this.checkPlayer(seat).setObject('state', this.states[seat])
        // When the service empties a state, this lets the contract come back in its place.
        this.showContract()
      }
    }
  }

  start(): void {
    const { scope } = this.game
    scope.add(Bus.on(['loggedin', 'loggedout'], () => this.strings && this.identify()))
    scope.add(Bus.on('mytdchanged', () => this.recheck()))
    scope.add(Bus.on('clockset', () => this.route_timers(this.timers)))
  }

  // ---- Who sits where

  /** The seats that have been made. */
  get all(): Player[] {
    // Seats can be made out of order, which leaves holes in the array; filter drops them. It also
    // returns a fresh array, so a caller may reverse it without disturbing the order by seat.
    return this.players.filter(Boolean)
  }

  /** The service has said who sits here. */
  get areTold(): boolean {
    return this.strings !== undefined
  }

  checkPlayer(seat: number): Player {
    return (this.players[seat] ??= new Player(this.game, seat))
  }

  /**
   * Unlike checkPlayer this makes nothing, so a seat of -1 or one not made yet gives undefined.
   */
  getPlayer(seat: number): Player | undefined {
    return this.players[seat]
  }

  getUser(seat: number): User | undefined {
    return this.players[seat]?.user
  }

  getUserName(seat: number): string | undefined {
    const player = this.players[seat]
    return player?.hiddenIdentity ? undefined : player?.user?.getShowName
  }

  setMaxPlayers(count: number | undefined): void {
    // Zero, fractions, negative counts and counts above the largest table leave the size as it is.
    // An empty list of people therefore empties the seats but does not shrink the table.
    if (!count || count === this.maxPlayers || !Number.isInteger(count) || count < 0 || count > LARGEST_TABLE) return
    const { areas, hands, view } = this.game
    areas.playArea.classList.remove(`players_${this.maxPlayers}`)
    // Runs while maxPlayers still holds the old size: going from 4 to 2 empties and hides seats 2
    // and 3 and clears their cards.
    for (let seat = count; seat < this.maxPlayers; seat++) {
      this.players[seat]?.setUid('-')
      this.players[seat]?.hide()
      hands.cardHolder[seat]?.clear()
    }
    this.maxPlayers = count
    areas.playArea.classList.add(`players_${count}`)
    hands.pack?.setDefaultSizes()
    this.sideNames = sideNamesOf(count)
    for (let seat = 0; seat < count; seat++) this.checkPlayer(seat).sidename = this.sideNames[seat] ?? ''
    view.requestLayout()
  }

  /** The seat of a person; -1 for none. One that is only kept for them counts with `reserved`. */
  getPlace(uid: string | undefined, reserved = false): number {
    if (!uid) return -1
    // A match on the secret id counts even for a reserved seat; a match on the uid counts there
    // only when the caller asks for reservations.
    const isTheirs = (player: Player) => player.secret === uid || (player.uid === uid && (reserved || !player.reserved))
    // If a person matches several seats, the highest one wins.
    return this.all.findLast(isTheirs)?.place ?? -1
  }

  getMyPlace(reserved = false): number {
    const seat = this.game.solo?.myplace ?? this.mySeat ?? -1
    return seat < 0 && reserved ? this.myreservation : seat
  }

  get myPlace(): number {
    return this.getMyPlace()
  }

  get isRealPlayer(): boolean {
    return this.myPlace >= 0
  }

  get isPlayer(): boolean {
    return this.isRealPlayer || this.game.isSolo
  }

  /** Seats that a person holds. */
  get realPlayers(): number {
    return this.all.filter(({ user }) => user).length
  }

  get countEmptyPlaces(): number {
    return this.all.filter(({ sitavail, reserved }) => sitavail && !reserved).length
  }

  /** Nobody is still to come. */
  get areAllHere(): boolean {
    return this.countEmptyPlaces === 0 && !this.all.some(({ reserved }) => reserved)
  }

  /** The user sits out. */
  get isout(): boolean {
    // With outs at 5, bits 0 and 2 are set, so seats 0 and 2 sit out. The check for a real seat
    // must come first, because shifting by -1 would test bit 31.
    return this.isRealPlayer && (this.outs & (1 << this.myPlace)) !== 0
  }

  // ---- Which faces show

  get noNames(): boolean {
    const { roles } = this.game
    // Without a single non-empty entry in the list, names are hidden from everyone but an operator
    // or the founder.
    return this.areNamesHidden || (!this.strings?.some(Boolean) && !roles.canOperate && !roles.isFounder)
  }

  setNoNames(on: boolean): void {
    if (on === this.areNamesHidden) return
    this.areNamesHidden = on
    this.game.areas.playArea.classList.toggle('nonames', on)
    for (const player of this.all) player.checkAvatarSize()
    this.game.watcher.delay('nonameschanged')
  }

  isShowingAvatar(seat: number): boolean {
    const { info, roles } = this.game
    if (info.ispoker || !(info.iscards || info.isdomino)) return true
    if (this.noNames) return false
    const player = this.players[seat]
    return roles.canOperate || Boolean(player?.user || player?.showName || player?.anon)
  }

  /** How many faces show, by where they are. */
  get sideStat(): { players: { side: number; center: number; total: number } } {
    const shown = this.all.filter(({ place, orientation }) => orientation && this.isShowingAvatar(place))
    const side = shown.filter(({ orientation }) => orientation === 'side').length
    return { players: { side, center: shown.length - side, total: shown.length } }
  }

  setTightly(on: boolean): void {
    if (on === this.tightly) return
    this.tightly = on
    const { info, ext, watcher } = this.game
    for (const { elbid } of this.all) elbid.classList.toggle(info.islongauction ? 'nodisplay' : 'hideinportrait', on)
    ext.auction_center?.checkShow?.()
    watcher.call('tightly', on)
  }

  /** Which clocks show is the kind's choice. */
  kindChanged(): void {
    for (const player of this.all) player.chooseClock()
  }

  // ---- Records

  route_game(info: GameInfo | undefined): void {
    if (!info) return
    this.setMaxPlayers(info.sides)
    // How names are written depends on the game.
    for (const player of this.all) player.refreshIdentity()
    this.showRatings()
    this.recheck()
  }

  route_players(strings: readonly string[]): void {
    this.strings = strings
    this.setMaxPlayers(strings.length)
    for (let seat = this.maxPlayers - 1; seat >= 0; seat--) this.checkPlayer(seat).setUid(strings[seat] ?? '')
    this.seated()
    this.game.kind.rehomeBoxes?.()
  }

  /** The service tells a player who is hidden from the others which seat is theirs. */
  route_secretplayer(id: string, _: string, { secret }: Change): void {
    // Only a single digit is taken as a seat, and the user's place is worked out again only if
    // setSecret reports true.
    if (secret && /^\d$/.test(secret) && this.checkPlayer(Number(secret)).setSecret(id)) this.seated()
  }

  private identify(): void {
    for (const player of this.all) player.refreshIdentity()
    this.seated()
  }

  private seated(): void {
    this.showRatings()
    // Must come before the presence, which looks up the user's own seat.
    this.checkMyPlace()
    this.route_presence(this.presence)
    this.recheck()
  }

  route_state(): void {
    if (this.game.phase.hasChanged) this.recheck()
  }

  recheck(): void {
    this.game.roles.check()
    for (const player of this.all.reverse()) player.check()
    this.game.watcher.delay('checkplayers')
  }

  private checkMyPlace(): void {
    const { game } = this
    const { solo, areas, view } = game
    const seat = solo?.myplace ?? this.getPlace(session.uid)
    const reservation = solo?.myplace ?? this.getPlace(session.uid, true)
    // mySeat starts undefined, so the first look gets past this even when the user has no seat.
    if (seat === this.mySeat && reservation === this.myreservation) return
    const old = this.mySeat
    this.mySeat = seat
    this.myreservation = reservation
    for (const player of this.all) player.setMine(player.place === seat)
    if (seat >= 0) areas.playArea.setAttribute('sit', String(seat))
    else areas.playArea.removeAttribute('sit')
    for (const element of areas.playArea.querySelectorAll<HTMLElement>('[data-visibleifplayer]')) {
      // "1" marks what players see and "0" what watchers see. isPlayer reads mySeat, so the new
      // seat has to be stored by now.
      void makeVisible(element, Boolean(Number(element.dataset.visibleifplayer)) === this.isPlayer)
    }
    // Forgets a chosen point of view, so the next layout starts from the user's own or reserved
    // seat if there is one.
    view.pov = undefined
    view.requestLayout()
    game.watcher.delay('checkbottom')
    Bus.fire('gameroles', game)
    Bus.fire('checkmygame', game)
    for (const owner of game.owners) owner.onplacechanged?.(old)
    // Finding the seat for the first time is not a change of place, so nothing is routed then.
    if (old !== undefined) game.idle(() => game.vgame.route({ placechanged: '' }))
  }

  route_timers(texts: readonly string[]): void {
    this.timers = texts
    for (const player of this.upTo(texts.length)) player.setTimer(texts[player.place])
  }

  onplacechanged(): void {
    this.route_timers(this.timers)
  }

  route_bids(bids: readonly string[]): void {
    for (const player of this.upTo(bids.length)) player.setBid(bids[player.place] ?? '')
  }

  /** The auction tells what each has said: during the bidding it counts where the service does not repeat it for the seats. */
  showCalls(calls: readonly (string | undefined)[]): void {
    const { game, all } = this
    // Where the service sends its own bids, those stand and the auction's are ignored.
    if (game.get('bids') !== undefined) return
    for (const player of all) player.setBid((game.phase.gameState === 'bidding' && calls[player.place]) || '')
  }

  /** A record by seat may come before the one that makes the seats. */
  private upTo(count: number): Player[] {
    // Four texts make seats 0 to 3 while the size is unknown, but only 0 and 1 at a table for two.
    for (let seat = 0; seat < Math.min(count, this.maxPlayers || MOST_SEATS); seat++) this.checkPlayer(seat)
    return this.all
  }

  route_whiteside(seat: number | undefined): void {
    if ((seat !== 0 && seat !== 1) || seat === this.whiteSide) return
    this.whiteSide = seat
    this.checkPlayer(seat).setAttribute('color', 'w')
    this.checkPlayer(1 - seat).setAttribute('color', 'b')
    this.game.watcher.delay('checkbottom')
  }

  route_ratings(ratings: readonly (readonly [number, string])[]): void {
    // Compared before the new list replaces the old one, so that seats missing from it lose their
    // rating.
    const gone = this.ratings.filter(([seat]) => !ratings.some(([other]) => other === seat))
    for (const [seat] of gone) this.players[seat]?.resetRating()
    this.ratings = ratings
    this.showRatings()
  }

  private showRatings(): void {
    const { all } = this
    // A rating for a seat not made yet is skipped, but stays stored for the next call.
    for (const [seat, rating] of this.ratings) this.players[seat]?.setRating(this.game.info.gameInfo.id, rating)
    if (!all.some(({ hiddenIdentity }) => hiddenIdentity)) return
    // Colours go by position in the list of made seats, not by seat number, so both passes must
    // use the same list.
    const colours = rankColors(all.map(({ ratingValue }) => ratingValue))
    all.forEach((player, index) => player.setSeatColor(colours[index]))
  }

  /** Whoever is disconnected themselves knows nothing of the others. */
  route_presence(presence: readonly string[]): void {
    // For a watcher the index is -1, which finds nothing, so the whole list is kept.
    this.presence = presence[this.myPlace] === 'd' ? [] : presence
    this.showPresence()
  }

  route_robotplays(seats: readonly number[]): void {
    this.robotPlays = seats
    this.showPresence()
  }

  route_outs(outs: number): void {
    this.outs = outs
    this.showPresence()
  }

  private showPresence(): void {
    for (const player of this.all) player.updatePresence()
    void makeVisible(this.game.areas.inButton, this.isout)
  }

  async route_nochat(seats: readonly number[]): Promise<void> {
    this.nochat = seats
    // The list is read again after the wait, so if two records overlap, the later one counts.
    if (await isTestAudience()) for (const player of this.all) player.setNoChat(this.nochat.includes(player.place))
  }

  route_event({ type }: TableEvent): void {
    if (type === 'clearstates') this.ondealend()
  }

  ondealend(): void {
    // Emptied first, so that showContract is free to fill the states again.
    this.states = []
    for (const player of this.all) player.setObject('state', '')
  }

  route_contract(): void {
    this.game.idle(this.showContract)
  }

  /** Bridge and preferans show the contract as the declarer's state, whether the service repeats it there or not. */
  private readonly showContract = (): void => {
    const { contracts, info } = this.game
    const { declarer, bid = '' } = contracts.contract ?? {}
    for (const player of this.all) {
      const contract = player.place === declarer ? bid.toLowerCase() : ''
      const state = info.isbridge || info.ispref ? contract : ''
      // If seat 2 declares "4S", it gets "4s" and the others an empty state, except where the
      // service has sent one.
      if (!this.states[player.place] && state !== (player.getValue('state') ?? '')) player.setObject('state', state)
      // Compares with the value now shown, so the class is also set when the service itself sent
      // the contract as the state.
      player.elstate.classList.toggle('contract', contract !== '' && contract === player.getValue('state'))
    }
  }
}
