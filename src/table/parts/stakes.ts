/*
 * Works out what the user's seat costs, shows it, and offers to buy crells when the balance falls
 * short. Records arrive through the route methods; those that can alter the price end in
 * checkRent, which refreshes the sign, tells the watchers and schedules checkBuyRent. That check
 * may be put off while the balance is not real, or repeated while it seems to lag behind the
 * sign-in. Cash and rewards go straight to the seats. Where the game has a grandmaster, a
 * challenge window is loaded once and takes the place of the plain rent window.
 */
import { log } from '../../base/log'
import { type Markup, markup } from '../../base/markup'
import type { End } from '../../base/scope'
import { slot } from '../../base/slots'
import { canpayfor, isClubPayer } from '../../core/me/payments'
import { currencyOf } from '../../core/prices'
import { core } from '../../core/state'
import { flagOf, listOf, numberOf, readText, recordOf } from '../../gate/read'
import { isMe, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { setLabel } from '../../lang/phrases'
import { crells, currency, showBalance } from '../../runtime/badges/amounts'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import { loadOptional } from '../optional'
import { LARGEST_TABLE, readBySeat, readFields } from '../records'
import type { Routes } from '../routes'

/**
 * Merges the event into the watcher's own map, so that call('rent') type-checks without a value.
 */
declare module '../watcher' {
  interface TableEvents {
    /** What the user pays here may have changed. */
    rent: undefined
  }
}

/**
 * One reader for each record, under the name that its route method carries after "route_"; the
 * method's parameter is what the reader returns.
 */
const RECORDS = {
  // An amount that is no number counts as 0, so ["10", "x"] becomes [10, 0] and the seats keep
  // their positions.
  rent: (raw: unknown) => readBySeat(raw).map(amount => Number(amount) || 0),
  rentinfo: (raw: unknown) => ({ base: numberOf(recordOf(raw).base), mult: listOf(recordOf(raw).mult).map(numberOf) }),
  founderpaysrent: flagOf,
  cash: readBySeat,
  reward: readBySeat,
  waitinglist: readText,
}

const BALANCE_TRIES = 5
const BALANCE_WAIT_MS = 2000

/** What a seat costs, and the money on the table. */
export class Stakes implements Routes<typeof RECORDS> {
  /**
   * Pairs each record's reader with the route method that takes the result.
   */
  readonly records = RECORDS
  /** By seat; empty until the service tells. */
  rent: readonly number[] = []
  cash: readonly string[] = []
  founderPaysRent = false
  /**
   * True from the moment crells are offered until checkRent next works out the price.
   */
  rentNotenough = false
  private rentInfo: ReturnType<typeof RECORDS.rentinfo> | undefined
  /**
   * Once true it stays so: the user is offered crells at most once by this object, and not at all
   * after the waiting for a balance was given up.
   */
  private isBalanceChecked = false
  /**
   * Set when the last check met no real balance or no user; checkBalance then starts anew.
   */
  private wasPostponed = false
  /**
   * Not set back, so the tries are shared by all checks of this table.
   */
  private balanceTries = 0
  private stopBalanceCheck: End | undefined
  private sign: HTMLElement | undefined
  private challenge: Promise<{ open(): void } | undefined> | undefined
  private isChallengeOffered = false

  constructor(private readonly game: Game) {}

  start(): void {
    // The check waits for the real balance.
    const { release } = wsGate.subscribePrivate('crells', () => this.game.idle(this.checkBalance))
    this.game.scope.add(release)
  }

  /**
   * A new balance leads to another check only if the last one was postponed; otherwise each change
   * of crells would run it again.
   */
  private readonly checkBalance = (): void => {
    if (this.wasPostponed) this.checkRent()
  }

  /** The game record's rent, which may be a bare amount. */
  private get terms(): Readonly<Record<string, unknown>> {
    // A bare 20 becomes { value: 20 }; zero or nothing readable becomes an empty record, which
    // makes the later reads undefined.
    const { rent } = this.game.info.gameInfo.raw
    return readFields(rent) ?? (numberOf(rent) ? { value: rent } : {})
  }

  /** The grandmaster who takes on all comers here. */
  get gross(): Readonly<Record<string, unknown>> | undefined {
    return readFields(this.game.info.gameInfo.raw.gross)
  }

  /**
   * The price told for the user's seat wins, even when it is 0. Without one, the game's terms
   * decide: nothing for a payer under freemium, else "value", else "crells" unless that is waived.
   * So { crells: 20 } costs 20, but 0 for a club payer where "freeclub" is set, while { value: 5,
   * crells: 20 } costs 5.
   */
  get myRent(): number {
    const { seats, roles } = this.game
    const mine = this.rent[seats.myPlace]
    if (mine !== undefined) return mine
    const { value, crells, freemium, freeclub, payids } = this.terms
    if (flagOf(freemium) && roles.isPayer) return 0
    const isWaived = () =>
      (flagOf(freeclub) && isClubPayer()) || isMe(readText(this.gross?.uin)) || (payids && canpayfor(readText(payids)))
    return numberOf(value) ?? ((numberOf(crells) && !isWaived() && numberOf(crells)) || 0)
  }

  /** "10 × 3" for who pays several shares. */
  get rentMultText(): string {
    // With base 10 and mult [1, 3], the user at place 1 gets "10 × 3" and the one at place 0 gets
    // an empty text.
    const times = this.rentInfo?.mult[this.game.seats.myPlace] ?? 0
    return this.rentInfo?.base && times > 1 ? `${this.rentInfo.base} × ${times}` : ''
  }

  get currency(): string {
    return currency(this.game.info.gameInfo.currsymbol)
  }

  /** The line of the sheet before the game. */
  rentLine(): Markup | undefined {
    const { value, clubvalue, clubmoney } = this.terms
    const { myRent, rentMultText } = this
    const note = this.founderPaysRent ? '{youpayforall}' : rentMultText
    // That the founder pays for everyone is said before any multiple. Without either note, a price
    // that comes to 0 for this user is marked as theirs alone.
    const suffix = note ? ` (${note})` : flagOf(value) && myRent === 0 && ' {foryou}'
    if (flagOf(value)) {
      return markup`<button class="control subtitle" data-convname="rent"><span>{Rent}: ${crells(myRent)}${suffix}</span></button>`
    }
    if (!flagOf(clubvalue)) return undefined
    return markup`<span>{Rent}: ${showBalance(readText(clubvalue))} ${currencyOf(readText(clubmoney))}${suffix}</span>`
  }

  rentClick(): void {
    if (this.gross) void this.loadChallenge().then(challenge => challenge?.open())
    else void loadOptional('mods/rent').then(windows => windows?.showRentInfo(this.game))
  }

  showCash(seat: number, value: string | number | undefined): void {
    this.game.seats.checkPlayer(seat).setCash(value)
  }

  route_cash(cash: readonly string[]): void {
    this.cash = cash
    for (const seat of this.seatsOf(cash)) this.showCash(seat, cash[seat])
  }

  route_reward(rewards: readonly string[]): void {
    for (const seat of this.seatsOf(rewards)) this.game.seats.checkPlayer(seat).setReward(rewards[seat])
  }

  private seatsOf(bySeat: readonly string[]): number[] {
    // With two seats now but four known players, seats 0 to 3 are served. Before the number of
    // seats is known, the record's length stands in, capped at LARGEST_TABLE.
    const { maxPlayers, players } = this.game.seats
    // Seats that the table no longer has may come back.
    const length = Math.max(maxPlayers || Math.min(bySeat.length, LARGEST_TABLE), players.length)
    return Array.from({ length }, (_, seat) => seat)
  }

  route_rent(rent: readonly number[]): void {
    this.rent = rent
    this.checkRent()
  }

  route_rentinfo(info: ReturnType<typeof RECORDS.rentinfo>): void {
    this.rentInfo = info
    // The sum does not depend on this record, only its wording, so telling the watchers is enough.
    this.game.watcher.call('rent')
  }

  route_founderpaysrent(on: boolean): void {
    this.founderPaysRent = on
    this.game.watcher.call('rent')
  }

  /**
   * The list itself is not read here; its arrival is the sign that the challenge is needed.
   */
  route_waitinglist(): void {
    void this.loadChallenge()
  }

  route_game(): void {
    this.checkRent()
    if (this.gross) this.game.idle(this.checkFirstGrossInfo)
  }

  route_state = () => this.checkRent()
  onplacechanged = () => this.checkRent()

  checkRent(): void {
    const { seats, areas, watcher, scope, clock } = this.game
    // A seated user whose seat price has not been told yet gets no sign and no check from the
    // general terms; a sign that is already there is hidden if the price is 0.
    if (seats.isRealPlayer && this.rent.length === 0) {
      if (this.sign && !this.myRent) void makeVisible(this.sign, false)
      return
    }
    const amount = this.myRent
    this.rentNotenough = false
    this.stopBalanceCheck?.()
    // Each call cancels the pending check and sets a new one, so several records in a row lead to
    // a single check, after they have been taken in.
    if (amount && !this.isBalanceChecked) this.stopBalanceCheck = scope.after(clock, 0, this.checkBuyRent)
    // The sign is made at the first price above 0 and then kept; later it is only relabelled,
    // shown or hidden.
    if (amount > 0)
      this.sign ??= construct('button.chip.round.renticon.display_none 💰', areas.naviIcons, () => this.rentClick())
    if (this.sign) {
      setLabel(this.sign, `{Rent}: ${amount}`)
      void makeVisible(this.sign, amount > 0)
    }
    watcher.call('rent')
  }

  /** Offers crells to a user who could sit here but not pay. */
  readonly checkBuyRent = (): void => {
    const { seats, phase, info, place } = this.game
    const { value: balance, fiction } = core.mycrells
    const couldSit = seats.isRealPlayer || seats.all.some(({ sitavail }) => sitavail)
    // Whoever has just signed out has no balance yet.
    this.wasPostponed = fiction === true || !session.uid
    // The postponement is noted before this test, so that checkBalance learns of it even though
    // nothing else happens.
    if (this.wasPostponed || this.isBalanceChecked || phase.inprogress || !couldSit || balance >= this.myRent) return
    const atSignIn = numberOf(recordOf(core.auth.info).crells) ?? 0
    if (balance <= 0 && atSignIn > 0) {
      this.awaitBalance(atSignIn)
      return
    }
    // The flags are set only after this, so a check that stops here because the table is not in
    // front can still run later.
    if (!place.isInFront(this.checkBuyRent)) return
    this.isBalanceChecked = this.rentNotenough = true
    const question = {
      // The terms name the common price; the user's own may be a multiple of it.
      what: { ...readFields(info.gameInfo.raw.rent), crells: this.myRent },
      picture: info.gameInfo.icon,
      title: '{Rent}',
      descr: '{Rent_fullinfo}',
      reason: '{Neededtoplay}',
    }
    void loadOptional('mods/pay').then(pay => pay?.askBuy(question))
  }

  /** The sign-in told of crells that the gate does not know: its record may still be on its way. */
  private awaitBalance(atSignIn: number): void {
    const { scope, clock } = this.game
    // The count is compared before it rises, so 0 to 4 each wait two seconds; after about ten
    // seconds the next check gives up.
    if (this.balanceTries++ < BALANCE_TRIES) {
      this.stopBalanceCheck = scope.after(clock, BALANCE_WAIT_MS, this.checkBuyRent)
      return
    }
    // Giving up also ends the offers: a user whose balance is in doubt is not asked to buy.
    this.isBalanceChecked = true
    const record = JSON.stringify(wsGate.get(`user#${session.uid}.crells`))
    const text = `game: crells ${core.mycrells.value}, at sign-in ${atSignIn}, rent ${this.myRent}, record ${record}`
    log(text)
    // Reported only if no crells came later than the sign-in; two missing times count as 0 and are
    // reported too.
    if ((core.crellsTime ?? 0) <= (core.authTime ?? 0)) slot('bugReport')?.(text)
  }

  private readonly checkFirstGrossInfo = (): void => {
    const { seats, place } = this.game
    // Loaded for everyone, players and the grandmaster included; the window opens by itself only
    // for others, and once.
    void this.loadChallenge()
    if (this.isChallengeOffered || seats.isPlayer || isMe(readText(this.gross?.uin))) return
    if (!place.isInFront(this.checkFirstGrossInfo)) return
    this.isChallengeOffered = true
    this.rentClick()
  }

  private loadChallenge() {
    const { game } = this
    // The promise is kept, not its result, so calls during loading share one Challenge. A missing
    // module gives undefined, which is kept as well.
    return (this.challenge ??= Promise.all([loadOptional('mods/rent'), cssInject('tablewindows')]).then(([windows]) => {
      // The game may have ended while the module was loading, and then nothing must be attached to
      // it.
      const challenge = windows && !game.DONE ? new windows.Challenge(game) : undefined
      if (challenge) game.attachObject(challenge)
      return challenge
    }))
  }
}
