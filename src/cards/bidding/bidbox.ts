/*
 * Draws the service's offer for this user and sends back the chosen call. `parse` reads a record,
 * draws buttons and panels from it and calls `show`; a press leads to `confirm` or straight to
 * `bid`, which closes the box, sends the move and opens the box again if it was refused. `offer`
 * and `text` are the state that ties these together: later steps compare `text` to see whether the
 * question is still the same one. Other parts of the table follow through the `bidbox` events, and
 * `checkLift` keeps the box clear of the hands.
 */
import { log } from '../../base/log'
import { bridge } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { textOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { type Content, setContent } from '../../lang/phrases'
import { construct, isVisible, makeVisible } from '../../runtime/kit/elements'
import { hasModule } from '../../runtime/modules/loader'
import { cssInject, cssMustWait } from '../../runtime/styles'
import type { Game } from '../../table/game'
import { loadOptional } from '../../table/optional'
import type { ContractWriter } from '../../table/parts/plate'
import { readBySeat } from '../../table/records'
import { moved } from '../layout/rects'
import { cardsKind } from '../tricks/cards-kind'
import { Bazar } from './bazar'
import { bidButton, enabledIf, wordButton } from './buttons'
import { Confirmation } from './confirmation'
import { LevelGrid } from './grid'
import { King } from './king'
import { liftOf } from './lift'
import {
  bidLines,
  type Fields,
  hasFlag,
  hasGrid,
  isSingleLevel,
  numberChoices,
  type Offer,
  offersCall,
  readOffer,
  spokenBid,
} from './offer'
import { Pale } from './pale'

declare module '../../table/watcher' {
  interface TableEvents {
    /** The box came or went, read a record, or changed its size. */
    bidbox: 'showing' | 'parse' | 'lines'
  }
}

const NUMBERS_ACROSS = 5

/** The part of the box for a game whose bids are no plain contracts. */
export interface BidPanel {
  readonly holder: HTMLElement
  parse(record: Fields): void
}
type PanelClass = new (bidbox: Bidbox) => BidPanel

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    /** Not ours: a deployment that offers coinche brings it. */
    'mods/coinche': { default: PanelClass; contractHtml: ContractWriter }
  }
}

/**
 * Each class is instantiated on the first offer of its type and then kept in `panels` for the
 * later ones.
 */
const OWN_PANELS = new Map<string, PanelClass>([
  ['king', King],
  ['bazar', Bazar],
])
/**
 * `draw` filters this list, so its order is the order on the screen, and a name missing here gets
 * no button.
 */
const EXTRAS = ['miser', 'miserbp', 'remiz', 'redeal', 'double', 'redouble', 'pass', 'doreturn']
/** An operator bids for seat after seat: the auction need not move in between. */
const OPERATOR_HIDE_MS = 500

/**
 * Shared by every box on the page, so the bug report goes out once until the page is loaded again.
 */
let hasReportedNull = false

/** The bidding box of every game that has bids. It draws what the service offers and knows no rules. */
export default class Bidbox {
  readonly container = construct('.bidbox.display_none[role=group][aria-label={Auction}]')
  readonly holder = construct('.bidwindow', this.container)
  offer: Offer | undefined
  private readonly notice = construct('.nowidow[hidden] {Attention}! {pref_attention9}', this.holder)
  private readonly choices = construct('.bidchoices', this.holder)
  private readonly bigBids = construct('.bidrow.bigbids.hideempty', this.choices)
  private readonly lines = construct('.bidlines.hideempty', this.choices)
  private readonly numbers = construct('.bidnumbers.hideempty', this.choices)
  private readonly panelPlace = construct('.bidpanel.hideempty', this.choices)
  private readonly extras = construct('.bidrow.extras.hideempty', this.choices)
  private readonly confirmation: Confirmation
  private readonly pale: Pale
  private readonly panels = new Map<string, BidPanel>()
  private grid: LevelGrid | undefined
  /** The text of the record, until the service or the table withdraws it. */
  private text = ''
  private showAllLines = false
  /**
   * What was last asked for. It differs from what is visible while the stylesheet is still
   * loading.
   */
  private isWanted = false
  /**
   * How many pixels the box is now raised above its own place.
   */
  private lift = 0

  constructor(readonly game: Game) {
    this.confirmation = new Confirmation(game)
    this.pale = new Pale(game)
    this.holder.append(this.confirmation.holder)
    game.areas.addMoveElement(this.container)
    game.scope.add(game.watcher.watch('layout:after', () => this.checkLift()))
    // Beside a keyboard the table is not laid out anew.
    game.scope.add(game.sizing.addResizeListener(() => this.checkLift()))
    void cssInject('bidding')
  }

  /** Whether the box offers a call of bridge: "s2", "double". */
  offers(code: string): boolean {
    return this.offer !== undefined && offersCall(this.offer, code)
  }

  get bazar(): Bazar | undefined {
    return this.panels.get('bazar') as Bazar | undefined
  }

  parse(record: unknown, occasion?: string): void {
    const { game } = this
    const offer = readOffer(record)
    if (!offer) this.pale.mark(undefined)
    if (!offer || !this.isForMe(offer)) return void this.hide()
    const text = JSON.stringify(record)
    // A line that was lost tells everything again, and must not take away what the user has chosen or typed.
    if (this.isWanted && text === this.text) return void this.show(true)
    this.showAllLines = false
    this.text = text
    // What reads the same another time is another question.
    game.moments.offer('bidbox', 'onebidbox').add(() => (this.text = ''))
    // Set before drawing, because `extra` and the confirmation read the offer from the field.
    this.offer = offer
    // An open question belonged to the former offer and would send a call that may no longer be
    // offered.
    this.closeQuestion()
    this.draw(offer)
    this.show(true)
    game.watcher.call('bidbox', 'parse')
    game.turn.offered()
    const talon = cardsKind(game)?.holders.talon
    // In the final round the talon is cleared unless its cards went to a hand, where they are
    // still needed.
    if (offer.subType === 'final' && !talon?.movedTo?.matches('.cardholder_hand')) talon?.clear()
    // A grid's only bid may go out at once, though not again after a refusal, and unasked only where nothing else is offered.
    const mayGo = occasion !== 'again' && (this.needsConfirmation() || isSingleLevel(offer))
    if (hasGrid(offer) && mayGo) this.grid?.confirmBareLevel()
  }

  hide(): void {
    // Forgetting the text has two effects: the same record can open the box anew, and a refusal
    // that arrives later does not bring it back.
    this.text = ''
    this.show(false)
  }

  show(on: boolean): void {
    const { game, offer } = this
    this.isWanted = on
    // Until the stylesheet is there the box stays as it is. The callback reads `isWanted` afresh,
    // so a hide that came meanwhile wins.
    if (on && cssMustWait('bidding', () => game.DONE || this.show(this.isWanted))) return
    // Onlookers and teachers see whose turn the offer is; a player gets a mark only when bidding
    // for another seat through `playfor`.
    if (on) this.pale.mark(offer?.playfor ?? (game.info.isvugraph || game.roles.isTeacher ? offer?.plno : undefined))
    // Listeners are told only of a real change, so a repeated record causes no new layout.
    if (on !== isVisible(this.container)) {
      void makeVisible(this.container, on)
      if (!on) {
        this.closeQuestion()
        this.pale.later(undefined)
      }
      game.watcher.call('layout:request', 'bidbox')
      const tell = () => game.watcher.call('bidbox', 'showing')
      // An operator's next offer usually comes within the delay, and the listeners then find the
      // box open again.
      if (!on && game.roles.canOperate) game.scope.after(game.clock, OPERATOR_HIDE_MS, tell)
      else tell()
      const { myPlace } = game.seats
      if ((offer?.plno ?? myPlace) === myPlace) game.turn.checkArrow(myPlace)
      game.ext.auction_center?.checkPosition?.()
    }
    // Outside the branch above on purpose: a new offer can arrive while the box is already open.
    if (on) game.dialogs.checkMyBubbleAndBid()
  }

  /** Asks before the bid goes out, where anybody is there to be told or misled. */
  confirm(shown: string, { code = shown, text }: { code?: string; text?: Content } = {}): void {
    if (!this.needsConfirmation()) return void this.bid(code, 'direct')
    this.choices.hidden = true
    this.confirmation.ask({
      shown,
      text,
      canExplain: this.offer?.type === 'bridge',
      // An alerted "s1" with the comment "five spades" becomes "!s1 five spades". An empty comment
      // adds nothing, not even the space.
      onYes: ({ isAlert, comment }) =>
        void this.bid(`${isAlert ? '!' : ''}${code}${comment && ` ${comment}`}`, 'confirm'),
      onNo: () => {
        this.closeQuestion()
        // The grid keeps its selection while the question is open, so a "no" has to take it back.
        this.grid?.deselect()
        this.tellResized()
      },
    })
    this.tellResized()
  }

  /** Sends "s1", or "!s1 five spades" for one that is alerted and explained. */
  async bid(said: string, source = ''): Promise<void> {
    // Offer and text are taken before the wait, since a new record may replace the fields before
    // the answer comes.
    const { game, offer, text } = this
    if (!said) return
    if (said === 'null') return this.reportNull(source)
    // `show(false)` and not `hide`, which would empty the text that the last step compares.
    this.show(false)
    const player = offer?.plno === undefined ? undefined : game.seats.getPlayer(offer.plno)
    player?.hideArrow()
    // The bid appears at the seat before the service has answered; a refusal puts back what the
    // service has.
    player?.setBid(spokenBid(said))
    // Clears the strain and level, so that the next auction does not start from them.
    this.bazar?.parse({})
    const within = game.moments.offer('bidbox', 'onebidbox')
    if (!isRefusal(await game.commands.send('move', `bid ${said}`, { within })) || game.DONE) return
    // The clock may have bid for the user meanwhile.
    player?.setBid(readBySeat(game.get('bids'))[player.place])
    // The service does not repeat a record that has not changed.
    if (offer && text && this.text === text) this.parse(offer.params, 'again')
  }

  private isForMe({ plno }: Offer): boolean {
    const { seats, roles } = this.game
    // An offer without a seat is for everybody; an operator answers for all seats.
    return plno === undefined || plno === seats.myPlace || roles.isOperator
  }

  private needsConfirmation(): boolean {
    const { roles, info, seats, view } = this.game
    const { offer } = this
    if (!offer || hasFlag(offer, 'skipexplain') || roles.isTeacher || info.isvugraph) return false
    const isRobot = (seat: number | undefined) => seat !== undefined && seats.getPlayer(seat)?.isRobot
    // Between two robots nobody needs an explanation, so the bid goes at once. An empty or unknown
    // seat does not count as a robot, and 'pref' asks in any company.
    return offer.type === 'pref' || !isRobot(view.bypos.left) || !isRobot(view.bypos.right)
  }

  private closeQuestion(): void {
    this.confirmation.close()
    this.choices.hidden = false
  }

  private tellResized(): void {
    this.checkLift()
    this.game.watcher.call('bidbox', 'lines')
  }

  private draw(offer: Offer): void {
    const { game } = this
    const isSmall = offer.type === 'pref' && offer.subType === 'auction'
    game.areas.playArea.setAttribute('bidboxsize', isSmall ? 'small' : 'big')
    this.holder.dataset.type = offer.type
    // Must come before the big bids are made, as `bigBid` reads this to decide on its extra label.
    this.notice.hidden = !hasFlag(offer, 'nowidow')
    this.bigBids.replaceChildren(...offer.bigBids.map(code => this.bigBid(code)))
    const numbers = numberChoices(offer)
    // Even rows: no number stands alone in the last one.
    const rows = Math.ceil(numbers.length / NUMBERS_ACROSS) || 1
    // Six numbers need two rows and get three across, 3 + 3 instead of 5 + 1; eleven get four
    // across, 4 + 4 + 3. The `|| 1` above avoids dividing by zero when there are none.
    this.numbers.style.setProperty('--across', String(Math.ceil(numbers.length / rows)))
    this.numbers.replaceChildren(
      ...numbers.map(({ code, isEnabled }) =>
        enabledIf(
          isEnabled,
          wordButton(code, code, () => void this.bid(code, 'number')),
        ),
      ),
    )
    // The coinche panel is not ours. Without it the user can still pass or double, and the game goes on.
    const extras =
      offer.type === 'coinche' && !hasModule('mods/coinche') ? [...offer.extras, 'double', 'pass'] : offer.extras
    this.extras.replaceChildren(...EXTRAS.filter(name => extras.includes(name)).map(name => this.extra(name)))
    // Must follow the extras: it may put the button for more lines in front of them, and filling
    // them afterwards would remove it.
    this.fillLines(offer)
    this.showPanel(offer)
  }

  private bigBid(code: string): HTMLElement {
    const button = bidButton(this.game, code, () => void this.bid(code, 'big'), 'compact')
    if (!this.notice.hidden && /^[scdhn]9$/.test(code)) construct('small.nw {nw}', button)
    return button
  }

  private extra(name: string): HTMLElement {
    const text = textOf(this.offer?.params[name])
    const isHarmless = name === 'pass' || name === 'doreturn'
    // Pass and 'doreturn' go out without a question; the other extras go through `confirm` with
    // the service's own text, if it gave one.
    const onClick = () => (isHarmless ? void this.bid(name, 'extra') : this.confirm(name, { text }))
    const button = bidButton(this.game, name, onClick)
    if (text) setContent(button, text)
    return button
  }

  private fillLines(offer: Offer): void {
    // For other games the empty object gives no cells, which clears the lines of an earlier bridge
    // offer.
    const { cells = [], hasMore = false } = offer.type === 'bridge' ? bidLines(offer, this.showAllLines) : {}
    this.lines.replaceChildren(
      ...cells.map(({ code, isEnabled }) =>
        enabledIf(
          isEnabled,
          bidButton(this.game, code, () => this.confirm(code)),
        ),
      ),
    )
    if (!hasMore) return
    const more = construct('button.morelines[title={Morebids}][aria-label={Morebids}] ↓ ↓ ↓', () => {
      more.remove()
      // The flag lasts until `parse` draws a new offer, so filling the lines again keeps them all.
      this.showAllLines = true
      this.fillLines(offer)
      this.tellResized()
    })
    this.extras.prepend(more)
  }

  private showPanel(offer: Offer): void {
    const { type } = offer
    const Own = OWN_PANELS.get(type)
    if (Own && !this.panels.has(type)) this.panels.set(type, new Own(this))
    const panel = this.panels.get(type)
    panel?.parse(offer.params)
    // The grid goes before a panel of the same type. It is made once and reused, and each offer is
    // read into it before it is put in place.
    const shown = hasGrid(offer) ? (this.grid ??= new LevelGrid(this)) : panel
    if (hasGrid(offer)) this.grid?.parse(offer)
    this.panelPlace.replaceChildren(...(shown ? [shown.holder] : []))
    if (!panel && (type === 'prefa' || type === 'coinche')) void this.loadPanel(type)
  }

  private async loadPanel(type: 'prefa' | 'coinche'): Promise<void> {
    const module = await loadOptional(`mods/${type}`)
    // During the loading the game may have ended, or a second offer may have loaded the same panel
    // first.
    if (!module || this.game.DONE || this.panels.has(type)) return
    this.panels.set(type, new module.default(this))
    // The panel is kept for later offers, but drawn now only if the present one is still of its
    // type.
    if (this.offer?.type !== type) return
    this.showPanel(this.offer)
    this.tellResized()
  }

  private checkLift(): void {
    const { game, container } = this
    const hands = cardsKind(game)?.holders.cardHolder ?? []
    const mine = hands[game.view.bypos.bottom ?? game.view.getpov]
    // A hidden box, or a table without the user's hand, has no lift, so an earlier one is taken
    // back.
    let lift = 0
    if (mine && isVisible(container)) {
      const others = hands.filter(hand => hand !== mine).map(hand => hand.holder.getBoundingClientRect())
      // The measured box is already raised, so the present lift is added back first: a top at 300
      // with a lift of 40 counts as 340. Otherwise the outcome would depend on the last one and
      // the box would jump to and fro.
      const box = moved(container.getBoundingClientRect(), 0, this.lift)
      lift = liftOf(box, mine.holder.getBoundingClientRect(), game.areas.playArea.getBoundingClientRect().top, others)
    }
    // A difference of up to one pixel is left alone, so rounding in the measurements does not keep
    // moving the box.
    if (Math.abs(lift - this.lift) <= 1) return
    log(`bidbox lift: ${this.lift} -> ${lift}`)
    this.lift = lift
    container.style.translate = lift ? `0 ${-lift}px` : ''
    game.ext.auction_center?.checkPosition?.()
  }

  /**
   * Nothing is sent and the box stays open, so the user can still choose a real call.
   */
  private reportNull(source: string): void {
    if (!bridge()) log(`bidbox: bid null in ${this.game.info.gameInfo.id} from ${source}`)
    if (!hasReportedNull) slot('bugReport')?.('Bid null')
    hasReportedNull = true
  }
}
