import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { localizePlain, setContent } from '../../lang/phrases'
import { type IconName, icon } from '../../runtime/icons'
import { setMagic } from '../../runtime/images'
import { construct } from '../../runtime/kit/elements'
import type { TableFlags } from './brief'
import { SeatsView } from './seats-view'

const KIND_ICONS: Readonly<Record<string, IconName>> = {
  cards: 'cards',
  board: 'chess',
  bg: 'dice',
  domino: 'domino',
  poker: 'spade',
  chipoker: 'spade',
  match: 'trophy',
}
const PICTURE = 256

/** The parts of a table's tile: a caption, the seats, and a line of small marks below. */
export class TableFace {
  readonly seats: SeatsView
  private readonly caption = construct('.caption')
  private readonly title = construct('b.title.ellipsis', this.caption)
  private readonly bet = construct('span.bet.hideempty', this.caption)
  private readonly foot = construct('.foot')
  private readonly kind = construct('span.gameicon.hideempty', this.foot)
  private readonly flags = construct('span.flags.hideempty', this.foot)
  private readonly robots = construct('span.robots.hideempty', this.foot)
  private readonly watchers = construct('span.watchers.hideempty', this.foot)
  private picture: HTMLImageElement | undefined
  private image: HTMLImageElement | undefined

  constructor(
    private readonly tile: HTMLElement,
    game: string | undefined,
  ) {
    this.seats = new SeatsView(construct('.seats'), game)
    tile.append(this.caption, this.seats.element, this.foot)
  }

  /** The text goes through the phrase engine; whatever else it holds stays text. */
  setTitle(text: string): void {
    setContent(this.title, text)
    this.title.title = this.title.textContent
  }

  setBet(text: string): void {
    this.bet.textContent = text
  }

  setNumber(number: number): void {
    construct('span.number', this.foot).textContent = `№ ${number}`
  }

  setWatchers(count: number): void {
    setContent(this.watchers, count > 0 ? markup`${icon('eye')} ${count}` : '')
    this.watchers.title = localizePlain('{Watchers}')
  }

  setKind(module: string): void {
    const isCards = module === 'cards'
    const { dataset } = this.kind
    dataset.gameid = isCards ? 'PREF' : ''
    dataset.gamegroup = isCards ? 'PREFGAME' : ''
    if (dataset.gamebase === module) return
    dataset.gamebase = module
    const name = KIND_ICONS[module]
    setContent(this.kind, name && icon(name))
  }

  setFlags({ premium, video, freeKibi, tv }: TableFlags): void {
    const marks: [on: unknown, name: IconName, title: string][] = [
      [premium, 'gem', '{Premium}'],
      [video, 'video', '{Video}'],
      [freeKibi, 'sparkles', '{Anyonemaywatch}'],
      [tv, 'tv', '{Vugraph}'],
    ]
    const shown = marks.filter(([on]) => on)
    setContent(
      this.flags,
      markup`${shown.map(([, name, title]) => markup`<span title="${title}">${icon(name)}</span>`)}`,
    )
  }

  setRobots(on: boolean): void {
    setContent(this.robots, on ? icon('robot') : '')
    this.robots.title = localizePlain('{Withrobots}')
  }

  /** A table may show a picture instead of its people. */
  setPicture(id: string | undefined): void {
    if (id) {
      this.picture ??= this.addImage('picture')
      setMagic(this.picture, id, { size: PICTURE })
    }
    if (this.picture) this.picture.hidden = !id
    this.caption.hidden = this.seats.element.hidden = !!id
  }

  setImage(id: string, origin?: string): void {
    this.image ??= this.addImage('logo')
    setMagic(this.image, id, { size: PICTURE, ...(origin && { origin }) })
  }

  /** Makes room for a card of its own kind, or takes the room back. */
  hide(on: boolean): void {
    this.caption.hidden = this.seats.element.hidden = this.foot.hidden = on
  }

  private addImage(name: string): HTMLImageElement {
    const image = construct(`img.${name}`, this.tile) as HTMLImageElement
    image.alt = ''
    image.width = PICTURE
    return image
  }
}

export const showsNumbers = (tile: Element): boolean =>
  env.LOCALTEST || tile.parentElement?.dataset.numbervisible === '1'
