/*
 * Works out where tiles stand by measuring the card table's elements on the screen. A frame in the
 * slot comes first, then a stored position, then a place by the seat, and failing these the tile's
 * former frame. The outcome is kept on the tile, in its frame and in data attributes for place and
 * slot, which later calls read back to notice a change. Stored positions are keyed by place, not
 * by person, and are rewritten after a drop or a reset.
 */
import {
  aboveBar,
  besidePlate,
  besideSeat,
  clearOfHand,
  defaultFrame,
  type Frame,
  inSlot,
  keepInside,
  loadPositions,
  meets,
  onFace,
  restrictScreen,
  savePositions,
  teacherCorner,
} from './frames'
import { isDragged } from './gestures'
import type { Place } from './groups'
import type { MediaRoom } from './media-room'
import type { Tile } from './tile'

/** Where the tiles stand: in the card table's slot, where the user put them, or at their seats. */
export class Placement {
  /** The user wants the own tile to fill the slot, though the teacher is there. */
  isMineBig = false

  constructor(
    private readonly room: MediaRoom,
    private readonly tiles: ReadonlyMap<string, Tile>,
  ) {}

  /**
   * Asks only the others, so it is false when the user is the only teacher.
   */
  get hasTeacher(): boolean {
    return this.room.client.peers.some(peer => this.room.placeOf(peer) === 'teacher')
  }

  updateLayout(): void {
    // A table that is not in front has nothing to measure.
    if (this.room.isAway) return
    for (const tile of this.tiles.values()) {
      if (isDragged(tile)) continue
      const place = this.room.placeOf(tile.identity)
      // A tile that the user has placed is arranged anew only if a slot is open to it or its
      // participant's place has changed since the last arrangement.
      if (!tile.isUserPlaced || this.slotFrame(tile, place) || tile.element.dataset.place !== String(place)) {
        this.arrange(tile)
        continue
      }
      // Passing true keeps the tile marked as placed by the user; with the default it would go
      // back to its seat at the next update.
      tile.setFrame(keepInside(tile.frame, restrictScreen()), true)
      if (this.isInTheWay(tile, '.play_avatar, .bgboard, .board')) this.reset(tile)
    }
  }

  arrange(tile: Tile, force = false): void {
    const { dataset } = tile.element
    const place = this.room.placeOf(tile.identity)
    dataset.place = String(place)
    const slot = this.slotFrame(tile, place)
    if (slot) {
      dataset.slot = tile.isMine ? 'me' : 'main'
      tile.setFrame(slot)
    } else {
      // On leaving the slot the old frame still has the slot's measure, so the default frame
      // replaces it as the last resort.
      const former = dataset.slot ? defaultFrame(restrictScreen()) : tile.frame
      delete dataset.slot
      const stored = force ? undefined : loadPositions().get(String(place))
      // Only a stored position marks the tile as placed by the user, so the mark is there again on
      // a new tile for the same place.
      tile.setFrame(keepInside(stored ?? this.seatFrame(tile, place) ?? former, restrictScreen()), Boolean(stored))
    }
    this.updateTeacherVideo()
  }

  /** Back to its own place, for good. */
  reset(tile: Tile): void {
    this.arrange(tile, true)
    this.save()
  }

  dropped(tile: Tile): void {
    if (this.isInTheWay(tile, '.play_avatar')) this.reset(tile)
    else this.save()
  }

  updateTeacherVideo(): void {
    const isSeen = ({ element: { dataset } }: Tile) => dataset.slot === 'main' && !dataset.vmuted
    this.room.game.kind.teacherVideo?.([...this.tiles.values()].some(isSeen))
  }

  private save(): void {
    const frames = loadPositions()
    // Entries of places without a tile are kept. All deletions come before the first write, since
    // of two tiles with the same place the later would otherwise erase what the earlier had just
    // written.
    for (const { element } of this.tiles.values()) frames.delete(element.dataset.place ?? '')
    for (const { element, frame, isUserPlaced } of this.tiles.values()) {
      if (isUserPlaced) frames.set(element.dataset.place ?? '', frame)
    }
    savePositions(frames)
  }

  private slotFrame({ isMine }: Tile, place: Place): Frame | undefined {
    if (!isMine && place !== 'teacher') return undefined
    const slot = this.room.game.kind.mediaSlot?.()?.getBoundingClientRect()
    // A slot without width or height, as when it is not displayed, counts as none.
    if (!slot?.width || !slot.height) return undefined
    // The own tile gets true at once if nobody else is the teacher, and otherwise when isMineBig
    // is set.
    return inSlot(slot, place === 'teacher' || this.isMineBig || !this.hasTeacher)
  }

  private seatFrame({ identity }: Tile, place: Place): Frame | undefined {
    const { areas } = this.room.game
    const offHand = (frame: Frame) =>
      clearOfHand(
        keepInside(frame, restrictScreen()),
        this.find('.cardholder_hand[data-position=bottom]')[0]?.getBoundingClientRect(),
        areas.playZone.getBoundingClientRect(),
        place === 'teacher',
      )
    if (place === 'teacher') return offHand(this.teacherFrame())
    const box = this.find(`.boardplayer [data-plno="${place}"]`)[0]?.closest<HTMLElement>('.boardplayer')
    if (box?.parentElement) {
      const [seat, zone] = [box.getBoundingClientRect(), box.parentElement.getBoundingClientRect()]
      const board = this.find('.bgboard')[0]?.getBoundingClientRect()
      const beside = besideSeat(seat, box.dataset.pos === 'top', zone, board, restrictScreen())
      // On a phone the game's buttons stand in that very place.
      const controls = this.find('.boardcontrols').map(each => each.getBoundingClientRect())
      if (beside && !controls.some(each => meets(beside, each))) return beside
    }
    const avatar = this.find('.play_avatar').find(({ dataset }) => dataset.uin === identity)
    const face = avatar?.getBoundingClientRect()
    // An avatar that is not displayed measures zero wide, and then the name plate is tried.
    if (face?.width) return onFace(face)
    // Narrow card tables show only the name.
    const plate = avatar?.closest('.play_box')?.getBoundingClientRect()
    return plate?.width ? offHand(besidePlate(plate)) : undefined
  }

  /** The table's corner, unless buttons stand in it: then the teacher's face in the panel, or a place above them. */
  private teacherFrame(): Frame {
    const corner = teacherCorner(this.room.game.holder.getBoundingClientRect())
    const isCovered = (selector: string) =>
      this.find(selector).some(each => meets(corner, each.getBoundingClientRect()))
    const face = this.find('.teacherface')[0]?.getBoundingClientRect()
    if (face?.width && isCovered('.controlzone button, .teacherface, .statusline .chip')) return onFace(face)
    return isCovered('.statusline .chip') ? aboveBar(this.find('.statusline')[0]!.getBoundingClientRect()) : corner
  }

  private isInTheWay({ frame, identity }: Tile, obstacles: string): boolean {
    // A participant's own avatar is no obstacle to their tile.
    return this.find(obstacles).some(
      each => each.dataset.uin !== identity && meets(frame, each.getBoundingClientRect()),
    )
  }

  private find(selector: string): HTMLElement[] {
    return [...this.room.game.holder.querySelectorAll<HTMLElement>(selector)]
  }
}
