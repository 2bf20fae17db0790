// A stand-in until tables can be played: it shows who sits at the table and the way back.
import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import type { GameItem, GameItems, OpenGame } from '../../core/game-items'
import { setBack } from '../../core/places/back'
import { setLocation } from '../../core/places/location'
import { User } from '../../core/users/user'
import { recordOf, textOf } from '../../gate/read'
import type { Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { localizePlain, setContent } from '../../lang/phrases'
import { refreshGateProgress } from '../../runtime/connection/start'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import type { Page } from '../../runtime/shell/page'
import { swiper } from '../../runtime/shell/swiper'
import { readSeat, type SeatEntry } from '../tables/seat-string'
import { withDemo } from '../tables/titles'
import '../../people/person'

/**
 * Callers pass 'game_12' as well as '12'; both become '12', which is the key in `open` and the
 * last part of the location.
 */
const bare = (item: string) => item.replace('game_', '')
/**
 * The constructor adds a page and `release` takes it out, so an item found here has not been
 * released yet.
 */
const open = new Map<string, TablePage>()

class TablePage implements GameItem, OpenGame {
  readonly holder: Page = construct('.tablepage.playarea')
  readonly whenReady: Promise<OpenGame | undefined> = Promise.resolve(this)
  /**
   * `Tables.leaveWatched` looks for a page whose game has this false, and so lets go of this one
   * when the user asks for another table.
   */
  readonly isPlayer = false
  obsolete = false
  private readonly title = construct('h1.title.skeleton')
  private readonly felt = construct('.felt')
  private readonly topic: Subscription | undefined

  /**
   * For a known item the field initialisers have already made a new holder, which is dropped. The
   * check must stay ahead of the registration and the subscription, or one item would get two of
   * each.
   */
  constructor({ id }: { id: string }) {
    const known = open.get(bare(id))
    // biome-ignore lint/correctness/noConstructorReturn: there is one object for each item, whoever asks for it
    if (known) return known
    open.set(bare(id), this)
    const item = `game_${bare(id)}`
    const back = construct('button.control', () => this.leave())
    back.ariaLabel = localizePlain('{Back}')
    setContent(back, icon('back'))
    const bar = construct('.bar', this.holder)
    bar.append(back, this.title)
    construct('span.track_disconnected_text', construct('.track_disconnected.display_none', bar))
    this.holder.append(this.felt)
    // `tellPlace`, `end` and `release` read the item back from here, so it must be set before any
    // of them can run.
    this.holder.dataset.swipeid = item
    this.holder.classGame = this.holder.gameObject = this
    // Back action and location are set anew each time the page comes to the front, since another
    // page may have changed them meanwhile.
    this.holder.onSwiperChange = on => {
      if (!on) return
      this.tellPlace()
      refreshGateProgress()
    }
    // Relocating releases the table without 'bobup': whoever calls it chooses what is shown next,
    // whereas `leave` asks for the lobby.
    Object.assign(this.holder, { onRelocate: () => this.release() })
    this.topic = wsGate.subscribe(item, (value, record, { type }) => {
      // The type is tested first, so a 'done' ends the table whatever its record is.
      if (type === 'done') this.end(value)
      else if (record === 'game') this.setTitle(textOf(recordOf(value).title) ?? '')
      else if (record === 'players') this.seat((textOf(value) ?? '').split(',').map(readSeat))
    })
  }

  get game(): OpenGame {
    return this
  }

  private setTitle(title: string): void {
    this.title.classList.remove('skeleton')
    setContent(this.title, withDemo(title))
    // A title can arrive while another page is in front, whose location must not be overwritten.
    if (swiper().current === this.holder) this.tellPlace()
  }

  private tellPlace(): void {
    setBack(() => this.leave())
    setLocation(`g/${bare(this.holder.dataset.swipeid ?? '')}`, this.title.textContent)
  }

  private seat(seats: readonly SeatEntry[]): void {
    this.felt.dataset.seats = String(seats.length)
    this.felt.replaceChildren(...seats.map((seat, place) => drawSeat(seat, place, seats.length)))
  }

  private end(event: unknown): void {
    log(`${this.holder.dataset.swipeid} ended: ${event}`)
    toast(event === 'DONE' ? '{Gameover}' : '{Gamenotfound}')
    this.leave()
  }

  private leave(): void {
    this.release()
    Bus.fire('bobup', { p: '', reason: 'vgame release' })
  }

  /**
   * Once `obsolete` is set, `findGame` in open-tables hides this game by default; once the key is
   * gone, `set` builds a new page for the same item instead of returning this one.
   */
  private release(): void {
    this.obsolete = true
    open.delete(bare(this.holder.dataset.swipeid ?? ''))
    this.topic?.release()
    void swiper().removePage(this.holder)
  }

  static find(item: string): TablePage | undefined {
    return open.get(bare(item))
  }

  static findGame(item: string): TablePage | undefined {
    return TablePage.find(item)
  }

  static all(): readonly TablePage[] {
    return [...open.values()]
  }

  /**
   * Gives the page that is open already if there is one, because the constructor returns it.
   */
  static set(item: string): TablePage {
    return new TablePage({ id: item })
  }
}

/** The places stand around the felt, the first one below. */
function drawSeat(seat: SeatEntry, place: number, count: number): HTMLElement {
  const element = construct(`.place.${seat.kind}`)
  // With four places the angles are 0, 90, 180 and 270 degrees. Place 0 gets across 0 and down 1,
  // place 1 across -1 and down 0, so the seats run from the bottom to the left, the top and the
  // right.
  const angle = (place / count) * 2 * Math.PI
  element.style.setProperty('--across', (-Math.sin(angle)).toFixed(3))
  element.style.setProperty('--down', Math.cos(angle).toFixed(3))
  // False for other kinds of seat. A person for whom `User.set` gives nothing falls through to the
  // plain face with an empty name.
  const user = seat.kind === 'person' && User.set(seat.person, { nopicture: true })
  if (user) {
    const person = document.createElement('ozu-person')
    Object.assign(person.dataset, { id: user.id, size: '64', noinfo: '1' })
    element.append(person)
  } else if (seat.kind !== 'none') {
    setContent(construct('.face', element), icon(seat.kind === 'free' ? 'seat' : 'person'))
    construct('.name', element).textContent = seat.kind === 'guest' ? seat.name : ''
  }
  return element
}

export const Vgame: GameItems = TablePage
