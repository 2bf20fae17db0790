/*
 * Builds the parts of a tile once and then changes them in place through setters, which may be
 * called in different orders. Picture, logo and teacher card are made only when first needed, and
 * the picture and the card are hidden rather than removed afterwards. The last watcher count and
 * line are kept here, so that a card made late starts with them. Whenever picture or teacher
 * changes, one method decides anew which ordinary parts stay visible.
 */
import { markup } from '../../base/markup'
import { setContent, setLabel } from '../../lang/phrases'
import { gameSign } from '../../runtime/game-signs'
import { type IconName, icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { setMagic } from '../../runtime/pictures/images'
import type { TableFlags } from './brief'
import { lookOfGame } from './game-kinds'
import { SeatsView } from './seats-view'
import { TeacherCard } from './teacher-card'

const PICTURE = 256

/** The parts of a table's tile: the game's sign, a caption, a line of small marks, the seats; or a picture, or a teacher. */
export class TableFace {
  readonly seats: SeatsView
  /**
   * Initializers run from top to bottom, so the caption and the foot must be declared before the
   * parts that are built inside them.
   */
  private readonly caption = construct('.caption')
  private readonly title = construct('b.title.ellipsis', this.caption)
  private readonly bet = construct('span.bet.hideempty', this.caption)
  private readonly foot = construct('.foot')
  private readonly kind = construct('span.gameicon')
  private readonly gameName = construct('span.gamename.ellipsis.hideempty', this.foot)
  private readonly flags = construct('span.flags.hideempty', this.foot)
  private readonly robots = construct('span.robots.hideempty', this.foot)
  private readonly watchers = construct('span.watchers.hideempty', this.foot)
  private picture: HTMLImageElement | undefined
  private image: HTMLImageElement | undefined
  private teacher: TeacherCard | undefined
  private watching = 0
  private line = ''

  /** Everything is made inside `holder`, whose content may be away from the page. */
  constructor(
    private readonly holder: ParentNode,
    game: string | undefined,
  ) {
    this.seats = new SeatsView(construct('.seats'), game)
    holder.append(this.kind, this.caption, this.foot, this.seats.element)
  }

  get name(): string {
    return this.title.textContent
  }

  /** The text goes through the phrase engine; whatever else it holds stays text. */
  setTitle(text: string): void {
    // The tooltip is read back from the element, so it holds the finished text and not the phrase
    // codes, and must be set second.
    setContent(this.title, text)
    this.title.title = this.title.textContent
  }

  setBet(text: string): void {
    this.bet.textContent = text
  }

  setNumber(number: number): void {
    construct('span.number', this.foot).textContent = `№ ${number}`
  }

  /**
   * The count is remembered even without a teacher card; zero empties the mark. With five watchers
   * the card is told four pupils.
   */
  setWatchers(count: number): void {
    this.watching = count
    setContent(this.watchers, count > 0 ? markup`${icon('eye')} ${count}` : '')
    setLabel(this.watchers, '{Watchers}', 'title')
    this.teacher?.setPupils(count - 1)
  }

  setRobots(on: boolean): void {
    setContent(this.robots, on ? icon('robot') : '')
    setLabel(this.robots, '{Withrobots}', 'title')
  }

  setKind(module: string, code: string): void {
    const isCards = module === 'cards'
    const gamegroup = isCards ? 'PREFGAME' : ''
    Object.assign(this.kind.dataset, { gameid: isCards ? 'PREF' : '', gamegroup, gamebase: module })
    // A code without a known look leaves both sign and name undefined.
    const [sign, name] = lookOfGame(code) ?? []
    setContent(this.kind, sign && gameSign(sign))
    setContent(this.gameName, name)
  }

  setFlags({ premium, video, freeKibi, tv }: TableFlags): void {
    const marks: [on: unknown, name: IconName, title: string][] = [
      [premium, 'gem', '{Premium}'],
      [video, 'video', '{Video}'],
      [freeKibi, 'sparkles', '{Anyonemaywatch}'],
      [tv, 'tv', '{Vugraph}'],
    ]
    const shown = marks
      .filter(([on]) => on)
      .map(([, name, title]) => markup`<span title="${title}">${icon(name)}</span>`)
    setContent(this.flags, markup`${shown}`)
  }

  /** A table may show a picture instead of its people. */
  setPicture(id: string | undefined): void {
    // The image element is made with the first id and reused for later ones; a tile that never
    // gets a picture has none. Without an id it is only hidden.
    if (id) setMagic((this.picture ??= this.addImage('picture')), id, { size: PICTURE })
    if (this.picture) this.picture.hidden = !id
    this.showParts()
  }

  setImage(id: string, origin?: string): void {
    setMagic((this.image ??= this.addImage('logo')), id, { size: PICTURE, ...(origin && { origin }) })
  }

  setTeacher(id: string): void {
    // The card is made once. Pupils and line are handed over at that moment, because their setters
    // may have run before it existed.
    if (id && !this.teacher) {
      this.teacher = new TeacherCard()
      this.teacher.setPupils(this.watching - 1)
      this.teacher.setLine(this.line)
      this.holder.append(this.teacher.element)
    }
    if (this.teacher) this.teacher.element.hidden = !id
    this.showParts()
    // Nothing waits for this call: the card is already visible and the other parts hidden when it
    // starts.
    if (id) void this.teacher?.setTeacher(id)
  }

  /** What the teacher works on. */
  setLine(text: string): void {
    this.line = text
    this.teacher?.setLine(text)
  }

  private showParts(): void {
    // Comparing with false tells a visible part from one that was never made, which gives
    // undefined. A picture replaces the caption and the seats; a teacher also replaces the sign
    // and the foot.
    const hasTeacher = this.teacher?.element.hidden === false
    this.caption.hidden = this.seats.element.hidden = hasTeacher || this.picture?.hidden === false
    this.kind.hidden = this.foot.hidden = hasTeacher
  }

  private addImage(name: string): HTMLImageElement {
    const image = document.createElement('img')
    image.className = name
    image.alt = ''
    image.width = PICTURE
    this.holder.append(image)
    return image
  }
}
