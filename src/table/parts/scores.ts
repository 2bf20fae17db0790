/*
 * Takes the score records of a table and decides whether they appear on the badge, at the seats or
 * both. The latest values are kept in fields, so that changes of players, layout or place can draw
 * them again without a new record. On the badge a result in the field goes before a title, and a
 * title before the plain score. Gains are animated separately, and pool results go to the hand
 * record if there is one, otherwise to the badge. The badge exists only after start.
 */
import { markup } from '../../base/markup'
import type { End } from '../../base/scope'
import { isTestAudience } from '../../base/test-audience'
import { phraseWith, signed } from '../../base/text'
import { gamesCatalog } from '../../core/catalog'
import { numberOf, readText, recordOf } from '../../gate/read'
import { formatNumber } from '../../lang/region'
import { rollNumber } from '../../runtime/animation/roll-number'
import { construct } from '../../runtime/kit/elements'
import { prefersStillness } from '../../runtime/kit/visibility'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { ended } from '../effects/motion'
import type { Game } from '../game'
import { LARGEST_TABLE, readBySeat, readFields, readRaw } from '../records'
import type { Routes } from '../routes'
import { type DealFrames, ScoreBadge, type ScoreText } from './score-badge'

/** The protocols of the table's deals, where a game keeps them. */
export interface DealProtocols {
  openDealView(): void
  fieldScore?(value: unknown): void
}

function readPoolResult(raw: unknown) {
  const fields = readFields(raw)
  if (!fields) return undefined
  const { dealno, result, proto, rating } = fields
  return { dealno: readText(dealno), result: numberOf(result), proto: readText(proto), rating: numberOf(rating) }
}
type PoolResult = NonNullable<ReturnType<typeof readPoolResult>>

const RECORDS = {
  score: readBySeat,
  // Whatever is not a number counts as 0, and so as no gain, in route_scoreupdate.
  scoreupdate: (raw: unknown) => readBySeat(raw).map(change => Number(change) || 0),
  fieldscore: readRaw,
  titlescore: readText,
  matchscore: readText,
  poolresult: readPoolResult,
}

/**
 * With 250 ms between them, the tries give the hand record up to 1.5 seconds to appear before the
 * result is shown without it.
 */
const POOL_TRIES = 6
const POOL_WAIT_MS = 250

const tenths = (value: number): number => Math.round(value * 10) / 10
const percentText = (value: number): string => `${formatNumber(tenths(value))}%`
const inImps = (value: number) => markup`${signed(value)}<span class="scoreunit">IMP</span>`
/**
 * Seats 0 and 2 must agree, and 1 and 3: "10, 5, 10, 5" are two sides. The entries are compared as
 * text.
 */
const arePairs = (score: readonly string[]) => score.length === 4 && score[0] === score[2] && score[1] === score[3]
/** At king or hearts the players opposite each other have the same score by chance. */
const isForFourAlone = (id: string): boolean => {
  const { players, pairs } = gamesCatalog.get(id) ?? {}
  return players === 4 && !pairs
}

/** The score of the game: at the seats, or on the badge. */
export class Scores implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  /** By seat. */
  score: readonly string[] = []
  /** The badge shows the two sides, and the seats nothing. */
  pairScoreOn = false
  /** The card table has put the two sides one above the other. */
  scoreColumn = false
  poolProto = ''
  protos: DealProtocols | undefined
  private field: unknown
  private title = ''
  /** The badge shows the title, until the next `score`. */
  private hasTitle = false
  /**
   * The last deal whose pool result was handled; further results for it are ignored.
   */
  private poolDeal: string | undefined
  private stopPoolWait: End | undefined
  private isTested = false
  private badge!: ScoreBadge

  constructor(private readonly game: Game) {}

  start(): void {
    const { around, areas } = this.game
    this.badge = new ScoreBadge(this.game)
    areas.scoreBadge.onclick = around.openDealView = () => void this.openDealView()
    around.hasPoolProto = () => this.poolProto !== ''
    void isTestAudience(0).then(isIn => {
      // Until the answer comes the table is drawn as for everybody else, so a score already there
      // has to be drawn again.
      this.isTested = isIn
      this.refreshAvtScore()
    })
  }

  private async openDealView(): Promise<void> {
    const { game } = this
    // The module is fetched only when the protocols are first wanted, and not again once they are
    // set.
    if (game.info.isbridge && !game.isSolo && !this.protos) (await loadModule('mods/protos'))?.dealProtos(game)
    this.protos?.openDealView()
  }

  get getMyScore(): string {
    return this.score[this.game.seats.myPlace] ?? ''
  }

  get scoreShown(): boolean {
    return this.badge.hasScore
  }

  /** "MP", "IMP", or empty. */
  get fieldScoring(): string {
    return readText(recordOf(this.field).scoring)
  }

  setScore(text: ScoreText | null): void {
    this.badge.setScore(text ?? '')
  }

  showLastDeal(key: string | number, content: ScoreText, frames?: DealFrames): void {
    // A key of 0 becomes empty, and the badge shows nothing for an empty key.
    this.badge.showLastDeal(String(key || ''), content, frames)
  }

  setScoreColumn(on: boolean): void {
    if (on === this.scoreColumn) return
    this.scoreColumn = on
    this.refreshAvtScore()
  }

  /** With `on` the badge looks like the score at a seat. */
  scoreWood(on: boolean): void {
    const { dataset } = this.game.areas.scoreBadge
    if (on) dataset.wood = '1'
    else delete dataset.wood
  }

  formatFieldValue(given: unknown): ScoreText | null {
    const value = numberOf(given)
    // Null means that there is no usable value, and lets the title or the plain score have the
    // badge.
    if (value === undefined) return null
    if (this.fieldScoring === 'MP') return percentText(value)
    return this.fieldScoring === 'IMP' ? inImps(value) : signed(value)
  }

  /** How the side that the user looks from stands in the field; it goes before every other score. */
  private get fieldText(): ScoreText | null {
    // An odd point of view looks from east or west, an even one from north or south.
    const { ns, ew } = recordOf(this.field)
    return this.field ? this.formatFieldValue(this.game.view.getpov % 2 ? ew : ns) : null
  }

  // ---- The score

  route_score(score: readonly string[]): void {
    this.score = score
    // A fresh score ends the title's hold on the badge; without this, draw would leave the title
    // standing.
    this.hasTitle = false
    this.draw()
  }

  route_fieldscore(value: unknown): void {
    this.field = value
    this.protos?.fieldScore?.(value)
    this.drawField()
  }

  private drawField(): void {
    const { fieldText } = this
    // Without a result in the field the badge stays as it is, so turning the table does not wipe a
    // title or a score.
    if (fieldText !== null) this.setScore(fieldText)
  }

  route_titlescore(text: string): void {
    this.title = text
    this.hasTitle = text !== ''
    if (this.fieldText === null) this.setScore(text)
    // An empty title has just cleared the badge, so the score kept from before is drawn again.
    if (!text) this.refreshAvtScore()
  }

  route_matchscore(text: string): void {
    const { areas, seats } = this.game
    areas.playArea.classList.toggle('match', text !== '')
    const parts = text.split(':', LARGEST_TABLE)
    // "3:1" gives seat 0 the 3 and seat 1 the 1. An empty text goes through the seated players
    // instead, so that their former scores are cleared.
    for (const seat of text ? parts.keys() : seats.players.keys()) seats.checkPlayer(seat).setMatchScore(parts[seat])
  }

  // Whose score comes first, and where it stands, depends on these.
  route_game = () => this.refreshAvtScore()
  route_players = () => this.refreshAvtScore()
  watch_panelserve = () => this.refreshAvtScore()
  watch_scoreplace = () => this.refreshAvtScore()
  // Whoever turns the table looks from the other side.
  onlayout = () => this.drawField()

  refreshAvtScore(): void {
    // Before the first score there is nothing to draw, and the many callers need not check for
    // that.
    if (this.score.length > 0) this.draw()
  }

  private get isRolling(): boolean {
    const { module, seats, areas } = this.game
    return this.isTested && module === 'cards' && seats.maxPlayers === 2 && !areas.panelServed && !this.isBarOnTop
  }

  private get isBarOnTop(): boolean {
    const { statusBar, commandZone } = this.game.areas
    return statusBar.offsetTop < commandZone.offsetTop
  }

  private draw(): void {
    const { info, seats, kind, module, newLayout } = this.game
    if (info.isbridge || info.gameInfo.type === 'pref') {
      // What was written while the kind of the game was not known goes, from the badge and the seats.
      if (info.isbridge) this.drawBridge()
      else if (this.fieldText === null) this.setScore(this.title)
      this.setPairScore(false)
      for (const player of seats.all) if (player.score) player.setScore('')
      return
    }
    const { score, isRolling } = this
    // True while all entries are empty or "0", and for an empty list too: a game that has just
    // begun shows no score at all.
    const isBlank = score.every(entry => !Number(entry) && (entry === '' || entry === '0'))
    const isDuel = seats.maxPlayers === 2 && !info.ispoker && info.gameInfo.type !== 'chio' && !kind.nickScoreOn
    // Equal scores across the table are not enough, because in a game without pairs they may agree
    // by accident.
    const haveSides = seats.maxPlayers === 4 && arePairs(score) && !isForFourAlone(info.gameInfo.id)
    const isPair = !isBlank && newLayout && module === 'cards' && (isDuel || haveSides)
    if (this.fieldText === null && !this.hasTitle) {
      // A watcher has no place and sees the scores from seat 0.
      const me = Math.max(0, seats.myPlace)
      // The user's score comes first. With 10, 20, 10, 20 and the user at seat 1, the turned line
      // is 20, 10, 20, 10, and two sides need only its first half: 20, 10.
      const line = [...score.slice(me), ...score.slice(0, me)].slice(0, arePairs(score) ? 2 : undefined)
      if (isPair && line.length === 2) this.badge.setPair(line, this.scoreColumn)
      else this.setScore(!isBlank && (isPair || isRolling) ? line.join(' : ') : '')
    }
    // Stands outside the condition above, because the seats give up their scores to the pair even
    // while a field result or title holds the badge.
    this.setPairScore(isPair)
    for (const player of seats.all) {
      const old = String(player.score || '')
      // A seat stays empty when the badge has taken over its score or when nobody has scored yet.
      const text = isRolling || isBlank || isPair ? '' : (score[player.place] ?? '')
      player.setScore(text)
      // Rolls only from one visible score to another; a first score simply appears.
      if (kind.nickScoreOn && old && text) rollNumber(player.elscore, text, old)
    }
  }

  private setPairScore(on: boolean): void {
    if (on === this.pairScoreOn) return
    this.pairScoreOn = on
    // Asked for only on a real change, since draw runs on many occasions that leave the layout
    // alone.
    this.game.watcher.call('layout:request', 'pairscore')
  }

  private drawBridge(): void {
    if (this.fieldText !== null || this.hasTitle) return
    const { info, seats } = this.game
    const entry = this.score[Math.max(0, seats.myPlace)] ?? ''
    // An entry that is not a number stays undefined here and is shown as it came; at IMP scoring
    // 12.4 becomes 12 with its unit.
    const imps = info.dealInfo.scoring === 'IMP' ? numberOf(entry) : undefined
    this.setScore(imps === undefined ? entry : inImps(Math.round(imps)))
  }

  route_deal(): void {
    // How a bridge score is written depends on the scoring of the deal, which may differ from the
    // one before.
    if (this.game.info.isbridge) this.refreshAvtScore()
  }

  // ---- Gains

  route_scoreupdate(changes: readonly number[]): void {
    const { info, seats, kind, newLayout } = this.game
    if (info.ispref) {
      const mine = changes[seats.myPlace] ?? 0
      // Only the user's own change is shown. 21 counts as good and -31 as bad, while 20 and -30
      // are still neutral, and 0 shows nothing.
      if (mine) seats.getPlayer(seats.myPlace)?.updateScore(signed(mine), mine > 20 ? 'good' : mine < -30 ? 'bad' : '')
      return
    }
    // Here the seats are empty and the badge carries the line, so the badge moves in their stead.
    if (this.isRolling && changes.some(Boolean)) {
      this.badge.roll()
      return
    }
    changes.forEach((change, seat) => {
      const element = change ? seats.getPlayer(seat)?.elscore : undefined
      // A kind that returns true has shown the gain in its own way. It is asked only in the new
      // layout and only for seats with a score element.
      if (!element || (newLayout && kind.scoreGain?.(seat, change))) return
      // An element without width is not in view, and whoever prefers stillness gets no movement.
      if (!element.offsetWidth || prefersStillness()) return
      if (newLayout) echo(element)
      else element.animate({ scale: [2.5, 1] }, 1000)
    })
  }

  // ---- Tables whose deals are compared with a pool of others

  route_poolresult(result: PoolResult | undefined): void {
    // The deal is marked as handled only when it is shown, so a repeat during the wait starts the
    // tries afresh with the newer data.
    if (result && result.dealno !== this.poolDeal) this.awaitHandRecord(result, POOL_TRIES)
  }

  private awaitHandRecord(result: PoolResult, tries: number): void {
    const { ext, scope, clock } = this.game
    // One wait runs at a time; a newer result takes the place of one still waiting.
    this.stopPoolWait?.()
    if (ext.lastdeal || tries === 0) this.showPoolResult(result)
    else this.stopPoolWait = scope.after(clock, POOL_WAIT_MS, () => this.awaitHandRecord(result, tries - 1))
  }

  private showPoolResult({ dealno, result, proto, rating }: PoolResult): void {
    this.poolDeal = dealno
    if (result === undefined) return
    this.poolProto = proto
    const percent = tenths(result)
    // Judged after rounding, so that colour and text agree: 49.96 reads as 50 and counts as good.
    const isGood = percent >= 50
    const record = this.game.ext.lastdeal
    if (record?.setMyResText) {
      Object.assign(record, { myval: percent, mypercent: true })
      record.setMyResText(percentText(result), isGood)
    } else {
      const delta = markup`<span class="goodbad dealframe" data-textstyle="${isGood ? 'good' : 'bad'}">{Deal}: ${percentText(result)}</span>`
      // The prefix keeps this key apart from a plain deal number, which would otherwise pass for
      // the same deal on the badge.
      this.showLastDeal(`pool:${dealno}`, markup`<span class="dealno">${dealno}.</span> ${delta}`, { delta })
    }
    // The message is for tables whose badge holds no score, and not for results that arrive just
    // after opening.
    if (this.scoreShown || this.badge.isQuiet) return
    toast(
      `${phraseWith('Dealno', dealno)}: ${percentText(result)}${rating === undefined ? '' : `. {Rating}: ${formatNumber(tenths(rating))}`}`,
    )
  }
}

/** A copy of the element's text swells over it and fades. */
function echo(element: HTMLElement): void {
  const { left, top, width, height } = element.getBoundingClientRect()
  const { font, color, textShadow } = getComputedStyle(element)
  // Put in the body, so that redrawing the seat cannot cut the movement short; font, colour and
  // position are therefore copied by hand.
  const copy = construct('.scoreecho', document.body)
  copy.textContent = element.textContent
  Object.assign(copy.style, {
    font,
    color,
    textShadow,
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  })
  void ended(copy.animate({ scale: [1, 2.6], opacity: [1, 0] }, { duration: 900, easing: 'ease-out' })).then(() =>
    copy.remove(),
  )
}
