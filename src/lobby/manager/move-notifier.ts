import { Bus } from '../../base/bus'
import type { OpenGame } from '../../core/game-items'
import { setContent, setLabel } from '../../lang/phrases'
import { getTopBigWindow } from '../../runtime/kit/closing'
import { construct, hide, makeVisible } from '../../runtime/kit/elements'
import { front } from '../../runtime/shell/front'
import { isWaiting, type Page, type TableOnPage } from '../../runtime/shell/page'
import type { Sheets } from '../../runtime/shell/sheets'
import { allItems, countWaiting, loadItems, nextWaiting } from './open-tables'

declare module '../../base/bus' {
  interface BusEvents {
    /** The service has told everything that happened at once. */
    afterfromserver: unknown
  }
}

/** Tells how many tables wait for the user elsewhere; a click leads to the next one. */
export class MoveNotifier {
  readonly element = construct('button.fade.movenotifier.flexline.center {Jumptonextmove}', () => this.jump())
  /** Its place in the lobby, once it has been away. */
  private home: Element | undefined
  private published: number | undefined
  /** The page in front, while its table waits for the user. */
  private awaitedAt: Page | undefined

  constructor(
    private readonly stack: Sheets,
    private readonly show: (game: OpenGame) => void,
  ) {
    setLabel(this.element, '{Jumptonextmove}', 'title')
    Bus.on('wantsaction', game => void this.tableWaits(game))
    Bus.on('afterfromserver', () => this.check())
    Bus.on('bigwindowclose', () => this.check())
    stack.shell.holder.addEventListener('swipechange', () => this.check())
    Bus.on('loggedout', () => {
      this.published = undefined
      void hide(this.element)
    })
  }

  check(): void {
    this.followFront()
    this.followTurn()
    const count = countWaiting(allItems(), this.stack.current)
    if (count === this.published) return
    this.published = count
    setContent(this.element, count)
    void makeVisible(this.element, count > 0)
  }

  /**
   * The way back from a table gives up its seat, so the way to the other tables must be there too. Under a window it could
   * not be pressed.
   */
  private followFront(): void {
    const { element } = this
    const window = getTopBigWindow()
    const place = window?.matches(':modal') ? window : this.stack.current?.notifierPlace
    if (place) this.home ??= element.parentElement ?? undefined
    const parent = place ?? this.home
    if (parent && element.parentElement !== parent) parent.append(element)
  }

  /** Whoever is done at the table in front goes on where they are waited for. */
  private followTurn(): void {
    const { current } = this.stack
    const awaitedAt = current && isWaiting(current) ? current : undefined
    if (this.awaitedAt && this.awaitedAt === current && !awaitedAt) this.call(nextWaiting(allItems(), current))
    this.awaitedAt = awaitedAt
  }

  private call(game: TableOnPage | undefined): void {
    const holder = (game as OpenGame | undefined)?.holder as Page | undefined
    if (game && holder && holder !== this.stack.current) front().wantsMove(game, () => this.stack.act(holder))
  }

  private async tableWaits(game: TableOnPage): Promise<void> {
    this.call(game)
    await loadItems()
    this.check()
  }

  private jump(): void {
    const game = nextWaiting(allItems(), this.stack.current)
    if (!game) return
    this.show(game)
    front().clearTable()
  }
}
