/*
 * Keeps the last played deal on view and hands a short form of it to the score badge. parse()
 * stores the deal and draws it; the records prevdealresmap and lastprot then add the user's result
 * and the table's protocol. Those two may come in either order, and their handlers change nothing
 * here until a deal is stored. setMyResText() renews both the icon's badge and the score badge
 * from myval and mypercent, so these must be set before it is called. DealProtos reads the panel's
 * fields when it shows the deal in its window.
 */
import { env } from '../../base/env'
import { log, petitionUrls } from '../../base/log'
import { asWritten, Markup, markup } from '../../base/markup'
import { slot } from '../../base/slots'
import { SEATS } from '../../cards/deal/cards'
import { mapOf, numberOf, recordOf } from '../../gate/read'
import { session } from '../../gate/session'
import { setContent, setLabel } from '../../lang/phrases'
import { localBrowser } from '../../runtime/client-pages'
import { icon } from '../../runtime/icons'
import { construct, show } from '../../runtime/kit/elements'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../../table/game'
import { writeData } from '../elements/common'
import '../elements/deal-diagram'
import { seenFrom } from '../elements/protocol-list'
import { parseInitial, seatIndex } from '../elements/seats'
import { type LastDeal, type Outcome, ownResult, readLastDeal, readOutcome } from './last-deal'
import { dealProtos } from './protos'

const NAME = 'handrecord'
/** Spades, clubs, diamonds, hearts. */
const PREFERANS_ORDER = '0321'

const styleOf = (isGood: boolean) => (isGood ? 'good' : 'bad')
/**
 * Only a leading minus means defeat: "=" and "+1" count as made, and so does an empty result.
 */
const isMade = ({ result }: Outcome) => !result.startsWith('-')

/** The little panel with the deal that was played last: its hands, its contract, and what it brought the user. */
export default class Handrecord {
  readonly holder = construct('.handrecord')
  readonly icon = construct('button.handrecord_icon[type=button]')
  /** There is nothing to read until a deal has been played. */
  readonly noauto = true
  data: LastDeal | undefined
  /** What is shown: the table's protocol row goes before the record of the deal. */
  outcome = readOutcome(undefined)
  /** The user's seat in that deal, or -1. */
  mypos = -1
  /**
   * protoid is valid only for the deal in protoNumber. parse() leaves both as they are, so a
   * reader must compare protoNumber with the present deal first, as DealProtos does.
   */
  protoid: number | undefined
  protoNumber: number | undefined
  mytext = ''
  /** The user's IMPs or per cent; a pool's result is written here by the table. */
  myval: number | undefined
  mypercent = false
  readonly _route = {
    prevdealresmap: () => this.checkResMap(),
    lastprot: (value: unknown) => this.takeProtocol(value),
    deal: (value: unknown) => dealProtos(this.game).noteNumber(value),
  }
  private readonly info = construct('span.dealinfo')
  private readonly contractLine = construct('button.control.contractline[type=button]', event => this.openProto(event))
  private readonly myResult = construct('span.goodbad.myresult')
  private readonly diagram = document.createElement('ozu-dealdiagram')

  constructor(readonly game: Game) {
    // For dominoes the panel is neither installed nor attached, and parse() has the same guard.
    if (game.info.isdomino) return
    void cssInject('deal')
    setContent(this.icon, icon('rooms'))
    setLabel(this.icon, '{Deal}', 'title')
    this.diagram.dataset.fit = ''
    construct('.handrecord_head', this.holder).append(this.info, this.contractLine, this.myResult)
    construct('.handrecord_deal', this.holder).append(this.diagram)
    game.panels.installLittle(NAME, this)
    game.attachObject(this, NAME)
  }

  show(): void {
    void show(this.holder)
  }

  parse(value: unknown): void {
    const { game } = this
    if (game.info.isdomino) return
    // Once a deal is stored the icon stays, even when an empty record follows; that record leaves
    // the stored deal alone.
    game.panels.showLittleIcon(NAME, Boolean(value || this.data))
    if (!value) return
    const data = readLastDeal(value)
    this.data = data
    this.outcome = data.outcome
    // Users that cannot be read are kept as '', so a missing uid must not be searched for: it
    // could match such a seat.
    this.mypos = session.uid ? data.users.indexOf(session.uid) : -1
    // The former deal's result must go before setMyResText() runs below, as that compares myval
    // with the average.
    this.myval = undefined
    this.mypercent = false
    game.panels.enableLittle(NAME, data.deal !== '')
    this.info.textContent = `${data.number}. ${data.initial}`.trim()
    if (data.url) petitionUrls.set('prevdeal', data.url)
    this.draw()
    // Clears the old text first, since checkResMap() returns early when there is no map and would
    // leave it standing.
    this.setMyResText('', true)
    this.checkResMap()
    // It may have come while this module was loading, or before the deal.
    this.takeProtocol(game.get('lastprot'))
  }

  onlayout(): void {
    // Only a watcher's seat follows the turn of the table; a player's own seat in the deal is
    // fixed.
    if (this.mypos >= 0 || !this.data) return
    this.draw()
    // Without an entry, a result that the table has written stays.
    if (this.mapEntry !== undefined) this.checkResMap()
  }

  /**
   * isGood colours the text in the panel, while the icon asks for more than the average. With 50%
   * the text is good but the badge is normal.
   */
  setMyResText(text: string, isGood: boolean): void {
    const { isbridge, ispref } = this.game.info
    log(`SetMyRes ${text} (${isGood})`)
    // mytext has to be stored before the two checks at the end, which both read it.
    this.mytext = this.myResult.textContent = text
    this.myResult.dataset.textstyle = styleOf(isGood)
    const isAhead = (this.myval ?? 0) > this.average
    if (isbridge || ispref) this.icon.dataset.badgestyle = isAhead ? 'good' : 'normal'
    this.checkBadgeDup()
    this.checkLastDeal()
  }

  /** The icon does not repeat what the table's score badge tells. */
  checkBadgeDup(): void {
    const { scores, info } = this.game
    this.icon.dataset.badge = scores.scoreShown ? '' : this.mytext
    this.icon.classList.toggle('doubled', info.isbridge && scores.scoreShown)
  }

  /** A watcher sees the deal from the side that the table is turned to. */
  get seat(): number {
    return this.mypos >= 0 ? this.mypos : this.game.view.getpov
  }

  /**
   * The break-even result: 50 for per cent, 0 for IMPs.
   */
  private get average(): number {
    return this.mypercent ? 50 : 0
  }

  private get mapEntry(): string | undefined {
    return mapOf(this.game.get('prevdealresmap')).get(String(this.data?.number))
  }

  /**
   * Looks up North-South's result for this deal and turns it to the seat's side. "55%" for seat 1
   * becomes 45 with mypercent set, and 45 is below 50, so the text "45%" is styled bad. A missing
   * entry reads as the text "undefined", which is no number, and so clears the result.
   */
  private checkResMap(): void {
    if (!this.data?.number || !(this.game.get('prevdealresmap') instanceof Map)) return
    const result = ownResult(String(this.mapEntry), this.seat)
    this.myval = result?.value
    this.mypercent = result?.isPercent ?? false
    this.setMyResText(result ? `${result.value}${result.isPercent ? '%' : ''}` : '', (this.myval ?? 0) >= this.average)
  }

  private takeProtocol(value: unknown): void {
    const { game, data } = this
    if (!value || !data) return
    const row = recordOf(value)
    const number = numberOf(row.number)
    const protos = dealProtos(game)
    // This comes before the number check because it may teach the check its number. If deal 5 has
    // the same outcome as a protocol numbered 17, 5 is noted as 17, and setNo(5) can then return
    // 17 at a table with a deal set. The comparison uses the deal's own outcome, which this method
    // never overwrites.
    protos.noteProtocol(data, readOutcome(value), number)
    // A protocol of another deal, such as one that came before this deal did, must not replace the
    // outcome.
    if (number !== protos.setNo(data.number)) return
    this.protoid = numberOf(row.proto)
    this.protoNumber = number
    // Remembers the deal set now, so that the field of this deal can still be asked for after the
    // table has moved to another set.
    protos.noteDealDealset(number)
    log(`handrecord: lastprot deal ${number} protocol id=${this.protoid}`)
    this.outcome = readOutcome(value)
    this.draw()
    this.checkLastDeal()
  }

  /**
   * Rebuilds the diagram and the contract line from the present fields, so it can be called again
   * after any change of outcome or seat.
   */
  private draw(): void {
    const { game, data, outcome } = this
    if (!data) return
    const { dealer, vul } = parseInitial(data.initial)
    writeData(this.diagram, {
      value: data.deal,
      players: String(game.seats.maxPlayers),
      dealer: 'nesw'[dealer ?? -1],
      vul,
      pov: String(this.seat),
      dealno: String(data.number),
      order: game.info.ispref ? PREFERANS_ORDER : '',
    })
    const declarer = seatIndex(outcome.declarer)
    // Tries the table's arrow, then the side's name, then the seat letter; without a declarer the
    // sign is false.
    const sign =
      declarer >= 0 && (game.view.arrowSymbol(declarer) || game.seats.sideNames?.[declarer] || SEATS[declarer])
    setContent(this.contractLine, markup`<span>${sign}</span>${this.contractPlate()}${this.resultText()}`)
    this.contractLine.hidden = outcome.contract === ''
  }

  private contractPlate(): Markup {
    // A detached element lets the table's own contract code do the writing; its HTML then serves
    // both the contract line and the score badge.
    const plate = construct('span.dealcontract.suitcode')
    this.game.contracts.setContract(plate, this.outcome.contract, true)
    // The table has written it from text, and no outside markup.
    return Markup.unchecked(plate.outerHTML)
  }

  private resultText(): Markup | '' {
    const { outcome } = this
    // An empty result gives '' and not an empty coloured span. The text comes from a record, so it
    // goes through asWritten() before it enters the markup.
    return (
      outcome.result &&
      markup`<span class="goodbad dealres" data-textstyle="${styleOf(isMade(outcome))}">${asWritten(outcome.result)}</span>`
    )
  }

  /** The user's result in the unit of the table's field. */
  private myDressed(): string | Markup {
    // Empty text, per cent and a text without a value stay as they are; only IMPs are formatted by
    // the table's scores.
    if (!this.mytext || this.mypercent || this.myval === undefined) return this.mytext
    return this.game.scores.formatFieldValue(this.myval) ?? this.mytext
  }

  /** Hands the score badge the deal in one line, and in two shorter steps. */
  private checkLastDeal(): void {
    const { data, outcome, mytext } = this
    // Without a contract there is nothing to tell yet; takeProtocol() calls again when one may
    // have come.
    if (!data?.number || !outcome.contract) return
    const played = markup`${this.contractPlate()} ${this.resultText()}`
    const mine = this.myDressed()
    // Undefined is kept apart from 0: with no score, the frame's colour comes from the result
    // instead. For seat 1 a score of 620 becomes -620.
    const points = outcome.score === undefined ? undefined : seenFrom(this.seat, outcome.score)
    const frame = (isGood: boolean, content: Markup) =>
      markup`<span class="goodbad dealframe" data-textstyle="${styleOf(isGood)}">${content}</span>`
    // Only a gain needs a sign added, as a negative number brings its own.
    const pointsText = points !== undefined && markup` <span class="dealpts">${points > 0 && '+'}${points}</span>`
    this.game.scores.showLastDeal(
      data.number,
      markup`<span class="dealno">${data.number}.</span> ${played}${mine && markup` <span class="dealmy">${mine}</span>`}`,
      {
        res: frame(points === undefined ? isMade(outcome) : points >= 0, markup`${played}${pointsText}`),
        delta: mytext && frame((this.myval ?? 0) >= this.average, markup`${this.mypercent && '{Deal} '}${mine}`),
      },
    )
  }

  private openProto(event: Event): void {
    const url = this.data?.url ?? ''
    log('[CLICK] openProto')
    event.stopPropagation()
    // Under OZVENA a link is only reported, and the deal view opens in its place.
    if (env.OZVENA && url) slot('bugReport')?.(`handrecord: the deal has an outside link ${url}`)
    // Accepts http, https or a path with one leading slash. "//host" and "/\host" are refused
    // because browsers take them for another host; these, like an empty url, lead to the deal
    // view.
    if (!env.OZVENA && /^(?:https?:\/\/|\/(?![/\\]))/i.test(url)) localBrowser(url)
    else void dealProtos(this.game).openDealView()
  }
}
