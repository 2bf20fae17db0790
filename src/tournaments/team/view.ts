/*
 * Draws one team as a row of seats and a reserve, either on a single line or as a full block with
 * captions. The constructor builds the fixed elements once and lays them out by form; each `draw`
 * reads the roster afresh and fills them. Player elements are kept in a map by uin, so whoever
 * moves between seat and reserve takes the same element along. That lets `draw` measure the
 * elements before it rearranges them and leave the difference to `glide`.
 */
import { asWritten, markup } from '../../base/markup'
import { session } from '../../gate/session'
import { localDecimals } from '../../lang/region'
import { icon } from '../../runtime/icons'
import { construct, prefersStillness } from '../../runtime/kit/elements'
import { arrange, iconButton, person, put } from '../drawing'
import { captionOf, type Roster, reserveCaption, type Score, warningOf } from './roster'

export interface BarForm {
  /** One line; the full bar stands in a window. */
  isSimple: boolean
  hasName: boolean
  /**
   * Without it the bar gets no close button.
   */
  close: (() => void) | undefined
}

const GLIDE = 300

/** Draws a team: each player has one element, which moves from place to place. */
export class TeamView {
  readonly warning = construct('.warning.hideempty')
  readonly caption = construct('button.control.caption.hideempty[type=button]')
  readonly invite = construct('button.invite[type=button] {Invite}')
  private readonly total = construct('.total.hideempty')
  private readonly seats = construct('.places.seats')
  private readonly reserveCaption = construct('.soft.hideempty')
  private readonly reserve = construct('.places.reserve')
  private readonly more = construct('span.more.hideempty')
  /**
   * Keyed by uin. `draw` removes whoever has left the roster, and `drawPlayer` adds whoever is
   * new.
   */
  private readonly players = new Map<string, HTMLElement>()

  constructor(
    root: HTMLElement,
    private readonly roster: Roster,
    private readonly form: BarForm,
  ) {
    const { warning, caption, total, seats, reserveCaption, reserve, invite, more } = this
    const line = construct('.line')
    if (form.isSimple) line.append(total, seats, reserve, more, invite)
    if (form.close) line.append(iconButton('close', '{Close}', 'close', form.close))
    root.replaceChildren(
      ...(form.isSimple ? [warning, line] : [caption, seats, reserveCaption, reserve, invite, warning]),
    )
  }

  draw(): void {
    const { roster, form } = this
    const { seats, reserve, emptyPlaces } = roster
    // The old positions have to be read before anything below moves an element.
    const before = this.measure()
    // A single line has room for the reserve only while a seat is free or there are no seats. With
    // all seats taken and three in reserve, the reserve is hidden and "+3" stands in its place.
    const showsReserve = !form.isSimple || emptyPlaces > 0 || seats.length === 0
    for (const uin of this.players.keys()) if (!seats.includes(uin) && !reserve.includes(uin)) this.players.delete(uin)
    arrange(
      this.seats,
      seats.map((uin, index) => this.drawPlace(uin, index)),
    )
    arrange(
      this.reserve,
      reserve.map(uin => this.drawPlayer(uin)),
    )
    this.seats.hidden = seats.length === 0
    this.reserve.hidden = !showsReserve || reserve.length === 0
    put(this.more, showsReserve || reserve.length === 0 ? '' : `+${reserve.length}`)
    put(this.warning, warningOf(roster, session.uid))
    this.warning.classList.toggle('mild', roster.problems.get(session.uid ?? '') === '$')
    put(this.caption, captionOf(roster))
    put(this.reserveCaption, reserveCaption(roster))
    const name =
      form.hasName &&
      markup`<b class="ellipsis">${roster.name === undefined ? '{Loading}' : asWritten(roster.name)}</b>`
    put(this.total, markup`${name}${roster.mode === 'score' && scoreOf(roster.total)}`)
    const needsMore = emptyPlaces > 0 || reserve.length === 0
    // The full form keeps the button in view. On one line it needs a free seat or an empty
    // reserve, the right to invite, and an entry for the user in `problems`, whatever its value.
    this.invite.hidden = form.isSimple && !(needsMore && roster.mayInvite && roster.problems.has(session.uid ?? ''))
    // This comes last, because `glide` measures the final layout.
    this.glide(before)
  }

  private drawPlace(uin: string, index: number): Element {
    const { roster } = this
    const place = this.seats.children[index] ?? makePlace(index)
    // The order is the one in which `makePlace` adds them: spot, then result.
    const [spot, score] = place.children
    arrange(spot!, uin ? [this.drawPlayer(uin)] : [emptyMark()])
    // In pairs the two partners share one score, shown at the even index: seats 0 and 2 have it, 1
    // and 3 stay blank.
    const hasScore = roster.mode === 'score' && !(roster.isPairs && index % 2 === 1)
    put(score!, hasScore ? scoreOf(roster.scores[index]) : '')
    return place
  }

  private drawPlayer(uin: string): HTMLElement {
    const { roster, form } = this
    const player = this.players.get(uin) ?? construct('.player')
    this.players.set(uin, player)
    const problem = roster.problems.get(uin)
    player.draggable = roster.canDrag(uin)
    // Seats count from 0, so the first one gives "0"; a player in reserve gets an empty text.
    Object.assign(player.dataset, { uin, scoreplace: roster.isSeated(uin) ? roster.seats.indexOf(uin) : '' })
    if (problem) player.dataset.denyattr = problem
    else delete player.dataset.denyattr
    put(player, person(uin, form.isSimple ? { size: 48, caption: 'none' } : { size: 64, caption: 'first' }))
    return player
  }

  private measure(): Map<HTMLElement, DOMRect> {
    return new Map([...this.players.values()].map(player => [player, player.getBoundingClientRect()]))
  }

  private glide(before: ReadonlyMap<HTMLElement, DOMRect>): void {
    if (prefersStillness()) return
    for (const [player, to] of this.measure()) {
      const from = before.get(player)
      // A new player has no earlier position, and an element that is not displayed has no width;
      // neither can glide.
      if (!from?.width || !to.width || (from.x === to.x && from.y === to.y)) continue
      player.animate(
        { translate: [`${from.x - to.x}px ${from.y - to.y}px`, '0 0'] },
        { duration: GLIDE, easing: 'ease-out' },
      )
    }
  }
}

const scoreOf = (score: Score | undefined) =>
  markup`${score?.text && markup`<span class="score ${score.mark}">${asWritten(localDecimals(score.text))}</span>`}`

function makePlace(index: number): HTMLElement {
  const place = construct('.place')
  place.dataset.place = String(index)
  construct('.spot', place)
  construct('.result.hideempty', place)
  return place
}

function emptyMark(): HTMLElement {
  const mark = construct('span.freeslot')
  put(mark, icon('seat'))
  return mark
}
