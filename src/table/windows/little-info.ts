/*
 * Keeps a little panel up to date with the conventions and with the people around the table. It
 * attaches itself to the game and is then driven by records and by layout changes. The ratings are
 * kept between calls, because the list of players is drawn from them together with the present
 * seats and view, any of which may change by itself.
 */
import { asWritten, markup } from '../../base/markup'
import { readText } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { withDemo } from '../../lobby/tables/titles'
import { icon } from '../../runtime/icons'
import { construct, html } from '../../runtime/kit/elements'
import { fillMagicIMG } from '../../runtime/pictures/images'
import type { Game } from '../game'
import type { TABLE_RECORDS } from '../records'
import type { Routes } from '../routes'

const POSITIONS = ['top', 'left', 'right', 'bottom'] as const

/** A little panel with the table's conventions, and its players with their ratings. */
export default class LittleInfo implements Routes {
  readonly records = { conventions: readText }
  readonly holder = construct('.littleinfo_box')
  readonly icon = html(
    markup`<button class="info_icon" title="{Players}" aria-label="{Players}">${icon('info')}</button>`,
  )!
  private readonly conventions = construct('.shortconventions.hideempty', this.holder)
  private readonly players = construct('.ratings_table', this.holder)
  private ratings: Map<number, string> | undefined
  private drawn = ''

  constructor(private readonly game: Game) {
    game.panels.installLittle('info', this)
    game.attachObject(this)
  }

  /** It hears its records itself. */
  parse(): void {}

  route_conventions(text: string): void {
    setContent(this.conventions, withDemo(text))
  }

  /**
   * Keeps its own Map of the ratings and draws at once, without waiting for the next layout.
   */
  route_ratings(ratings: ReturnType<typeof TABLE_RECORDS.ratings>): void {
    this.ratings = new Map(ratings)
    this.onafterlayout()
  }

  onafterlayout(): void {
    const { view, seats } = this.game
    // Until the first ratings have come, no players are drawn.
    if (!this.ratings) return
    // Rows follow the places on the screen, not the seat numbers, so a turned view changes their
    // order and the arrows.
    const rows = POSITIONS.map(position => {
      const player = seats.getPlayer(view.bypos[position] ?? -1)
      // A player with a hidden identity is treated as having no user, so neither name nor rating
      // gets out. Such a seat has a row only if `sitavail` is set, and that row reads as open.
      const user = player?.hiddenIdentity ? undefined : player?.user
      if (!player || !(user || player.sitavail)) return undefined
      // The rating is cut after its last colon: "x:1500" shows as "1500", and a text without a
      // colon stays whole.
      const who = user
        ? markup`${fillMagicIMG(user.getPicture, { size: 24, type: 'avatar' })}<span class="ellipsis">${asWritten(user.getShowName ?? '')}</span>
          <span class="rating">${this.ratings?.get(player.place)?.replace(/^.*:/, '')}</span>`
        : markup`<span class="soft free">{Seatopen}</span>`
      return markup`<span>${position === 'left' && '←'}</span>${who}<span>${position === 'right' && '→'}</span>`
    })
    const table = markup`${rows}`
    // Layout changes may come often, so the page is touched only when the markup differs from what
    // was drawn last.
    if (table.html !== this.drawn) setContent(this.players, table)
    this.drawn = table.html
  }
}
