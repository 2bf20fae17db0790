import { Bus } from '../../base/bus'
import type { OpenGame } from '../../core/game-items'
import { setContent, setLabel } from '../../lang/phrases'
import { getTopBigWindow } from '../../runtime/kit/closing'
import { construct, hide, makeVisible } from '../../runtime/kit/elements'
import { isAsked } from '../../runtime/kit/stack'
import { front } from '../../runtime/shell/front'
import { isCalling, type Page, type TableOnPage } from '../../runtime/shell/page'
import type { Sheets } from '../../runtime/shell/sheets'
import { allItems, countWaiting, loadItems, nextWaiting } from './open-tables'

/** Tells how many tables wait for the user elsewhere, or that the one under a window does; a click leads there. */
export class MoveNotifier {
  readonly element = construct('button.fade.movenotifier.flexline.center {Jumptonextmove}', () => this.jump())
  /** Its place in the lobby, once it has been away. */
  private home: Element | undefined
  private published: number | string | undefined
  /** The table in front, whose turn has come under a window that the user reads. */
  private covered: OpenGame | undefined
  /** The page in front, while its table waits for the user or asks them something. */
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
    if (!this.covered?.waitAction || this.covered.holder !== this.stack.current || !modalWindow())
      this.covered = undefined
    const told = this.covered ? '{Yourmove}' : countWaiting(allItems(), this.stack.current)
    if (told === this.published) return
    this.published = told
    setContent(this.element, told)
    setLabel(this.element, `{Jumptonextmove}: ${told}`, 'aria-label')
    void makeVisible(this.element, told !== 0)
  }

  /**
   * The way back from a table gives up its seat, so the way to the other tables must be there too. Under a window it could
   * not be pressed.
   */
  private followFront(): void {
    const { element } = this
    const place = modalWindow() ?? this.stack.current?.notifierPlace
    if (place) this.home ??= element.parentElement ?? undefined
    const parent = place ?? this.home
    if (parent && element.parentElement !== parent) parent.append(element)
  }

  /** Whoever is done at the table in front goes on where they are waited for, not where they have left a question. */
  private followTurn(): void {
    const { current } = this.stack
    const awaitedAt = isCalling(current?.gameObject) ? current : undefined
    const isDone = current && this.awaitedAt === current && !awaitedAt
    const next = isDone ? nextWaiting(allItems(), current) : undefined
    if (next?.waitAction) this.call(next)
    this.awaitedAt = awaitedAt
  }

  private call(game: TableOnPage): void {
    const holder = (game as OpenGame).holder as Page | undefined
    if (holder) front().wantsMove(game, () => this.stack.act(holder))
  }

  private async tableWaits(game: TableOnPage): Promise<void> {
    this.call(game)
    const { holder } = game as OpenGame
    // A question about the table is short, and must not move under the finger.
    if (holder === this.stack.current && modalWindow() && !isAsked()) this.covered = game as OpenGame
    await loadItems()
    this.check()
  }

  private jump(): void {
    const game = this.covered ?? nextWaiting(allItems(), this.stack.current)
    if (!game) return
    this.show(game)
    front().clearTable()
  }
}

function modalWindow(): HTMLElement | undefined {
  const window = getTopBigWindow()
  return window?.matches(':modal') ? window : undefined
}
