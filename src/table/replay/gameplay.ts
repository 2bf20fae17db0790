import type { End } from '../../base/scope'
import { flagOf } from '../../gate/read'
import { animate } from '../../runtime/animation/animate'
import { leaveSoloPage, setHash } from '../../runtime/history'
import { makeVisible } from '../../runtime/kit/elements'
import { isShortcut } from '../../runtime/kit/shortcuts'
import { toast } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import type { ReplayParams } from '../parts/replay'
import { Vgame } from '../vgame'
import { MoveLog } from './move-log'
import { ReplayPanel } from './panel'

/** Records by name, or a line for each: "state play". */
type Records = string | Readonly<Record<string, unknown>>

export interface Frame {
  name?: string | undefined
  /** What changes from the frame before. */
  play?: Records | undefined
  /** All records of the position; "make" takes them from the table. A frame that is played gets them by itself. */
  snapshot?: Records | undefined
  /** The pause after it while the replay runs, ms. */
  duration?: number | undefined
}

const FRAME_MS = 1000
const STILL_MS = 200
const BACK_LOCK_MS = 500

/** Shows a finished game frame by frame, by feeding its records to an ordinary table. */
export default class Gameplay {
  readonly frames: Frame[] = []
  /** -1 before the first. */
  currentFrame = -1
  private targetFrame: number | undefined
  private nextFrameTimer: End | undefined
  /** Until then a key jumps instead of animating: the user is hurrying through. */
  private animationLockUntil = 0
  private endStillness: End | undefined
  private readonly log = new MoveLog(frame => this.goFrame(frame))
  private readonly panel = new ReplayPanel(
    {
      playpause: () => this.playPause(),
      backward: () => this.prevLog(true),
      framename: () => this.game.panels.toggleLittle('log'),
      forward: () => this.goFrame(this.currentFrame + 1),
    },
    frame => {
      this.stop()
      this.goFrame(frame)
    },
  )

  constructor(private readonly game: Game) {
    void cssInject('replay')
    game.areas.controlZone.append(this.panel.holder)
    game.scope.listen<KeyboardEvent>(window, 'keydown', event => this.keyDown(event))
    game.attachObject({ onplacechanged: () => this.placechanged() })
    this.placechanged()
  }

  get lastFrame(): Frame | undefined {
    return this.frames.at(-1)
  }

  /** A viewer who is at the last frame follows to the new one. */
  addFrame(frame: Frame): void {
    const index = this.frames.push(frame) - 1
    if (this.currentFrame === index - 1 && !this.nextFrameTimer) this.playNext()
    else this.checkSlider()
    if (frame.snapshot === 'make') this.checkSnapshot(frame)
  }

  /** The frames added since the last call were a move of this seat. */
  addLog(column: number, content: string | Node = this.lastFrame?.name ?? ''): void {
    const { seats, panels } = this.game
    if (!this.log.holder.firstChild) panels.installLittle('log', this.log)
    this.log.add(this.frames.length - 1, column, Math.max(1, seats.maxPlayers), content)
    this.checkSlider()
  }

  /** The next frame is played, any other jumped to. `mode` true plays on up to the frame, "no" always jumps. */
  goFrame(index: number | undefined, mode?: true | 'no'): void {
    if (index === undefined || !this.frames[index] || index === this.currentFrame) return
    if (mode !== 'no' && (index === this.currentFrame + 1 || (mode && index > this.currentFrame))) {
      this.targetFrame = index
      if (!this.nextFrameTimer) this.playNext(true)
      return
    }
    const base = this.frames.findLastIndex(({ snapshot }, at) => at <= index && snapshot && snapshot !== 'make')
    if (base < 0) return
    if (index !== this.currentFrame - 1) this.keepStill()
    this.game.vgame.route(this.frames[base]!.snapshot)
    for (const frame of this.frames.slice(base + 1, index + 1)) this.playFrame(frame)
    this.currentFrame = index
    this.checkSlider()
    this.stop()
    if (this.game.isActive) setHash(`frame_${index}`)
  }

  goLast(): void {
    this.goFrame(this.frames.length - 1, 'no')
    animate.flush(this.game)
    this.game.vgame.route({ inforecommend: 'log' })
  }

  /** One frame on, after the last one the first; `isPlaying` goes on from there. */
  playNext(isPlaying = false): void {
    const { frames, targetFrame, game } = this
    if (frames.length === 0) return
    this.stop()
    this.currentFrame = (this.currentFrame + 1) % frames.length
    const frame = frames[this.currentFrame]!
    this.playFrame(frame)
    this.checkSlider()
    if (!isPlaying || this.currentFrame >= (targetFrame ?? frames.length - 1)) return
    this.targetFrame = targetFrame
    this.nextFrameTimer = game.scope.after(game.clock, frame.duration ?? FRAME_MS, () => this.playNext(true))
    this.panel.showPlaying(true)
  }

  playPause(): void {
    if (this.nextFrameTimer) this.stop()
    else this.playNext(true)
  }

  stop(): void {
    this.nextFrameTimer?.()
    this.nextFrameTimer = this.targetFrame = undefined
    this.panel.showPlaying(false)
  }

  /** To the end of the next move; `isByFrame`: one frame on. */
  nextLog(isByFrame = false): void {
    const mode = this.checkAnimationAction()
    const { targetFrame, currentFrame } = this
    if (isByFrame) this.playNext()
    else if (targetFrame !== undefined) this.goFrame(this.log.after(targetFrame) ?? targetFrame, 'no')
    else this.goFrame(this.log.after(currentFrame) ?? currentFrame + 1, mode)
  }

  prevLog(isByFrame = false): void {
    this.checkAnimationAction(BACK_LOCK_MS)
    const hasLog = this.log.after(-1) !== undefined
    this.goFrame(isByFrame || !hasLog ? this.currentFrame - 1 : this.log.before(this.currentFrame))
  }

  private upLog(): void {
    this.checkAnimationAction(BACK_LOCK_MS)
    this.goFrame(this.log.inColumn(-1))
  }

  private checkAnimationAction(lockMs = FRAME_MS): true | 'no' {
    const now = this.game.clock.now()
    const mode = now < this.animationLockUntil ? 'no' : true
    this.animationLockUntil = now + lockMs
    return mode
  }

  private keyDown(event: KeyboardEvent): void {
    const { key } = event
    const isByFrame = event.ctrlKey || event.metaKey
    const actions: Record<string, () => void> = {
      ArrowRight: () => this.nextLog(isByFrame),
      ArrowLeft: () => this.prevLog(isByFrame),
      ArrowUp: () => this.upLog(),
      ArrowDown: () => this.goFrame(this.log.inColumn(1)),
      ' ': () => this.playPause(),
    }
    if (event.altKey || !actions[key] || !this.ownsKey(event)) return
    event.preventDefault()
    actions[key]()
  }

  private ownsKey(event: KeyboardEvent): boolean {
    const { isActive, areas, holder } = this.game
    if (!isActive && !(areas.inWindowReplay && holder.checkVisibility())) return false
    // The slider goes by moves, not by frames.
    return event.target === this.panel.slider || isShortcut(event, holder)
  }

  private playFrame(frame: Frame): void {
    if (frame.play) this.game.vgame.route(frame.play)
    else if (frame.snapshot !== 'make') this.game.vgame.route(frame.snapshot)
    this.checkSnapshot(frame)
  }

  private checkSnapshot(frame: Frame): void {
    if (frame.snapshot && frame.snapshot !== 'make') return
    const cube = this.game.get('cube')
    const records = cube === undefined ? {} : { cube }
    this.game.kind.makeSnapshot?.(records)
    frame.snapshot = records
  }

  private checkSlider(): void {
    const { frames, currentFrame } = this
    this.panel.showFrame(currentFrame, frames.length, frames[currentFrame]?.name ?? '')
    this.log.mark(currentFrame)
    this.game.idle(this.log.scrollToMark)
  }

  /** Nothing glides across the table during a jump. */
  private keepStill(): void {
    const { holder, scope, clock } = this.game
    holder.classList.add('still')
    this.endStillness?.()
    this.endStillness = scope.after(clock, STILL_MS, () => holder.classList.remove('still'))
  }

  private placechanged(): void {
    void makeVisible(this.panel.holder, this.game.isSolo || !this.game.seats.isRealPlayer)
  }
}

/** Opens the replay that the parameters of a link describe, in place of the one before. */
export function makeProtogame(given: ReplayParams | URLSearchParams): Vgame {
  const params = given instanceof URLSearchParams ? Object.fromEntries(given) : given
  Vgame.find('game_proto')?.release()
  const vgame = new Vgame({
    id: 'game_proto',
    game: params.game,
    replay: true,
    nosubscription: true,
    autoshow: true,
    bigwindow: !(given instanceof URLSearchParams) && flagOf(given.bigwindow),
    setproto: params,
  })
  // A kind that nobody knows: no record will name another.
  if (!vgame.type) {
    leaveSoloPage()
    toast('{Gamenotfound}')
    vgame.release()
  }
  return vgame
}
