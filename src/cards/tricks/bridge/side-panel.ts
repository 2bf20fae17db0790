/*
 * Runs the column beside a bridge table, from deciding whether there is room for it to filling its
 * parts. `checkSidePanel` compares the wanted state with the present one and, on a change,
 * attaches or removes the element, refreshes it and tells the table's watchers. The refresh
 * methods return early while the panel is hidden, so showing it must be followed by a full
 * refresh, which `checkSidePanel` does. The inner content is built the first time the panel is
 * shown and kept afterwards.
 */
import { log } from '../../../base/log'
import { markup } from '../../../base/markup'
import { media } from '../../../base/read-env'
import { setContent } from '../../../lang/phrases'
import { icon } from '../../../runtime/icons'
import { construct } from '../../../runtime/kit/construct'
import { isVisible } from '../../../runtime/kit/shown'
import { makeVisible } from '../../../runtime/kit/visibility'
import { sideMode, toggleSideMode, track } from '../../../runtime/settings'
import { rollTo } from '../../../table/effects/roll'
import type { Cardholder } from '../../holder/cardholder'
import type { Cards } from '../cards'
import { lastTrickPlaces } from '../holders'
import type { CardRoutes } from '../records'
import { isSidePanelAllowed } from '../switches'
import { textOf } from '../trick'
import { scoringUnit } from './captions'

/**
 * Adds the event to the watcher's own interface, so that `watcher.call` accepts its name and a
 * boolean.
 */
declare module '../../../table/watcher' {
  interface TableEvents {
    /** Whether the side panel shows; told again when its place for video comes or goes. */
    sidepanel: boolean
  }
}

/**
 * Besides the least size, the area must be clearly wider than high: 800 by 600 passes, since 780
 * is enough, and 800 by 620 fails, since it needs 806.
 */
const hasRoomForSidePanel = ({ width, height }: { width: number; height: number }): boolean =>
  width >= 640 && height >= 450 && width >= 1.3 * height

/** The column beside a wide bridge table: score, compass, contract, tricks, last trick, teacher and video. */
export class SidePanel implements CardRoutes {
  readonly element = construct('.table_sidepanel.use_bg')
  /** Takes the score badge. */
  readonly board = construct('.sp_board', this.element)
  /**
   * Read by the refresh methods as their guard; `checkSidePanel` is the one place that changes it.
   */
  isShown = false
  private readonly unit = construct('.sp_unit', this.board)
  private readonly contract = construct('.sp_contract.display_none', event => this.onContractClick(event), this.element)
  private readonly line = construct('.sp_line', this.contract)
  private readonly bid = construct('span.bid.suitcode', this.line)
  private readonly who = construct('span.who', this.line)
  private readonly tricks = construct('.sp_tricks', this.contract)
  private readonly our = construct('.sp_our', this.tricks)
  private readonly their = construct('.sp_their', this.tricks)
  private readonly lastTrick = construct('.sp_lasttrick.card_tricklast.display_none', this.element)
  private readonly bottom = construct('.sp_bottom', this.element)
  private readonly teacher = construct('.sp_teacher.display_none', this.bottom)
  private readonly teacherMedia = construct('button.sp_tmedia.display_none[title={Videochat}]', () => this.openMedia())
  private readonly video = construct(
    '.sp_video.display_none[title={Videochat}]',
    event => this.onVideoClick(event),
    this.bottom,
  )
  /**
   * Made without a parent; `build` puts it into the video box after that box's content is set,
   * which would otherwise replace it.
   */
  private readonly videoIcon = construct('span.sp_vicon')
  /**
   * The holders of the last trick, by seat; undefined until the panel has been shown once.
   */
  private places: Cardholder[] | undefined
  /**
   * False until the answer in `start` has come, so the panel cannot show before that.
   */
  private isAllowed = false

  constructor(private readonly view: Pick<Cards, 'game' | 'table' | 'holders' | 'counters' | 'layout'>) {}

  start(): void {
    void isSidePanelAllowed().then(isAllowed => {
      this.isAllowed = isAllowed
      // The permission may come after the table was laid out, so a new layout is asked for.
      if (isAllowed) this.view.layout.request('sidepanel')
    })
  }

  route_game(): void {
    this.refreshSidePanel()
  }

  route_deal(): void {
    this.refreshSidePanel()
  }

  route_contract(): void {
    this.refreshSidePanel()
  }

  sidePanelWanted(): boolean {
    const { isbridge, playArea } = this.view.table
    if (!isbridge || !this.isAllowed || media('mediaPortrait').matches) return false
    // Measured anew at each call, as the area changes with the window.
    return hasRoomForSidePanel(playArea.getBoundingClientRect())
  }

  checkSidePanel(): void {
    const isWanted = this.sidePanelWanted()
    if (isWanted === this.isShown) return
    const { game, table, counters } = this.view
    // Set before the refreshes below, which would do nothing while it is still false.
    this.isShown = isWanted
    if (isWanted) {
      this.places ??= this.build()
      game.areas.commandZone.prepend(this.element)
    } else this.element.remove()
    table.playArea.classList.toggle('withsidepanel', isWanted)
    this.refreshSidePanel()
    // Needed on hiding as well: the texts are then empty, and the places are cleared.
    this.syncSideLastTrick()
    counters.drawTrickCounters()
    log(`cards: side panel ${isWanted ? 'on' : 'off'}`)
    game.watcher.call('sidepanel', isWanted)
  }

  refreshSidePanel(): void {
    if (!this.isShown) return
    const { game } = this.view
    const { dealInfo: deal, gameInfo } = game.info
    const dealset = game.get('dealset') as { scoring?: string } | undefined
    // The first scoring that is given wins, so the order matters: the scores' own field, then the
    // deal, then its undertitle, and the deal set last.
    setContent(this.unit, scoringUnit(game.scores.fieldScoring, deal.scoring, deal.undertitle, dealset?.scoring))
    const teacher = game.info.isteaching && gameInfo.teacher
    makeVisible(this.teacher, teacher)
    if (teacher) this.teacher.querySelector('ozu-person')?.setAttribute('data-id', teacher)
    const { contract } = game.contracts
    makeVisible(this.contract, contract?.bid)
    // A contract record without a bid keeps the box hidden, and its former content stays
    // unwritten.
    if (contract?.bid) {
      game.contracts.setContract(this.bid, contract.bid)
      game.contracts.writeSide(this.who, contract.declarer)
      this.who.dataset.mode = sideMode()
    }
    this.refreshSideTricks()
    this.refreshSideMedia()
  }

  refreshSideTricks(): void {
    if (!this.isShown) return
    const { game, counters } = this.view
    // Partners have seats of equal parity, so the remainder names the side. A viewer at seat 3 is
    // on side 1 and reads `trickCounts[1]` as ours and `trickCounts[0]` as theirs.
    const side = game.view.getpov % 2
    const { declarer = -1, level = 0 } = game.contracts.contract ?? {}
    // A count that is absent or not a number shows as 0.
    const [ours = 0, theirs = 0] = [side, 1 - side].map(index => Number(counters.trickCounts[index]) || 0)
    showCount(this.our, ours)
    showCount(this.their, theirs)
    // Without a contract the declarer is -1, whose remainder is -1 and equals neither side, so
    // nothing is marked as made. `level` is compared with tricks directly.
    this.our.classList.toggle('made', declarer % 2 === side && level > 0 && ours >= level)
  }

  refreshSideMedia(): void {
    if (!this.isShown) return
    const { game } = this.view
    const isOffered = game.video.mediaShown
    const isRunning = game.video.hasMedia
    const isTeacher = game.info.isteaching && game.roles.isTeacher
    makeVisible(this.teacherMedia, isOffered && isTeacher)
    this.video.classList.toggle('running', isRunning)
    // A node can stand in one place only, so each holder asks for its own clone of the icon.
    for (const holder of [this.teacherMedia, this.videoIcon]) holder.replaceChildren(game.video.mediaIconClone() ?? '')
    // A teacher has the button beside the teacher's name and gets the video box only once media is
    // running; others see the box as soon as video is offered.
    const hasSlot = isOffered && (isRunning || !isTeacher)
    // Stops here unless the slot changes, so watchers are not told again at each refresh.
    if (hasSlot === isVisible(this.video)) return
    makeVisible(this.video, hasSlot)
    game.watcher.call('sidepanel', true)
  }

  teacherVideo(on: boolean): void {
    this.teacher.classList.toggle('sp_tvideo', on)
  }

  /** Where the table's video goes. */
  mediaSlot(): HTMLElement | undefined {
    return this.isShown && isVisible(this.video) ? this.video : undefined
  }

  syncSideLastTrick(): void {
    // A hidden panel gives empty texts for all seats, which also hides the box.
    const texts = this.view.holders.lastMove.map(place => (this.isShown ? textOf(place) : ''))
    makeVisible(this.lastTrick, texts.some(Boolean))
    // Before the first build there are no places, and the loop has nothing to do.
    for (const [seat, place] of this.places?.entries() ?? []) place.setStr(texts[seat] ?? '')
  }

  private build(): Cardholder[] {
    const { game, table } = this.view
    track(this.element, 'bg')
    setContent(
      this.teacher,
      markup`<small>{Teacher}</small><ozu-person data-size="64" data-caption="full"></ozu-person>`,
    )
    // Appended after `setContent`, which writes the content of the teacher's box.
    this.teacher.append(this.teacherMedia)
    setContent(
      this.video,
      markup`<span class="sp_vcap">{Videochat}</span>
        <button class="sp_vgear" title="{Settings}">${icon('settings')}</button>`,
    )
    this.video.prepend(this.videoIcon)
    const places = lastTrickPlaces(table, this.lastTrick, 'sidemove', 'side_')
    // Ties each place to its seat in the view's layout, so that it can be laid out from the
    // viewer's side.
    for (const [seat, place] of places.entries()) game.view.requireLayout(seat, place)
    return places
  }

  private onContractClick({ target }: MouseEvent): void {
    // A click on the declarer's name changes how sides are written; elsewhere in the box it goes
    // to the auction, if that extension is there and handles it.
    if (target === this.who) toggleSideMode()
    else this.view.game.ext.auction_center?.contractClick?.()
  }

  private onVideoClick({ target }: MouseEvent): void {
    // While video runs, a click on the picture does nothing and the gear alone opens the control;
    // before that the whole box does.
    if (!this.video.classList.contains('running') || (target as Element).closest('.sp_vgear')) this.openMedia()
  }

  private openMedia(): void {
    this.view.game.video.openMediaControl()
  }
}

/** A count that grows rolls over. */
function showCount(plate: HTMLElement, count: number): void {
  // Undefined on the first call. That becomes NaN, no count is greater than it, and so the first
  // count appears without rolling.
  const former = plate.dataset.count
  if (former === String(count)) return
  // Stored before the roll starts, because `show` reads it from here when the plate turns.
  plate.dataset.count = String(count)
  // A later count may have come by the time the plate has turned.
  const show = () => plate.replaceChildren(plate.dataset.count ?? '')
  if (count > Number(former)) void rollTo(plate, show)
  else show()
}
