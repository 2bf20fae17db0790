/*
 * Builds the square for one participant and keeps its picture, sound, buttons and position in step
 * with what its owner passes in. The owner calls setFrame to place it and draw to show a state;
 * draw compares that state with the last one and renews icons and marks only on a difference.
 * Somebody else's tile begins faded out and comes in through a short-lived scope of its own.
 * Ending the tile's scope takes the element off the page and lets go of the media.
 */
import type { Clock } from '../../base/clock'
import { markup } from '../../base/markup'
import type { End, Scope } from '../../base/scope'
import { setContent, setLabel } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/construct'
import { defaultFrame, type Frame, restrictScreen } from './frames'

const FIRST_FRAME_MS = 500
const BUTTONS_MS = 3000

/** What a tile shows of its participant. */
export interface TileState {
  isHidden: boolean
  isInGroup: boolean
  isHeard: boolean
  isVideoMuted: boolean
  isMicrophoneOff: boolean
  /** The user switched this picture off. */
  isBlurred: boolean
  /** None when there is no sound to switch. */
  audioSign: 'mic' | 'micOff' | 'sound' | 'soundOff' | undefined
}

/** One for all tables, above the page. */
export function videoLayer(): HTMLElement {
  const known = document.getElementById('videos')
  if (known) return known
  const layer = construct('#videos', document.body)
  layer.role = 'region'
  setLabel(layer, '{Videochat}', 'aria-label')
  // A manual popover is shown in the browser's top layer and is not closed by a click elsewhere;
  // without popover support the layer stays an ordinary element.
  if (typeof layer.showPopover === 'function') {
    layer.popover = 'manual'
    layer.showPopover()
  }
  return layer
}

/** The square in which one participant is seen and heard. */
export class Tile {
  readonly element = construct('.videoholder.premium_border.noswipe', videoLayer())
  readonly video = this.element.appendChild(document.createElement('video'))
  readonly audio = this.element.appendChild(document.createElement('audio'))
  frame: Frame = defaultFrame(restrictScreen())
  isUserPlaced = false
  private readonly redMark = construct('.redmicro', this.element)
  private readonly buttons = construct('.videobuttons', this.element)
  private readonly videoButton = construct('button[data-action=video][title={Camera}]', this.buttons)
  private readonly audioButton = construct('button[data-action=audio][title={Microphone}]', this.buttons)
  /**
   * The last drawn state as JSON, by which draw tells whether anything has changed.
   */
  private drawn = ''
  private fadeIn: Scope | undefined
  private cancelHiding: End | undefined

  constructor(
    readonly identity: string,
    readonly isMine: boolean,
    readonly scope: Scope,
    private readonly clock: Clock,
  ) {
    const { element, video, audio } = this
    for (const each of [element, video, audio]) each.dataset.id = identity
    video.playsInline = video.muted = video.autoplay = audio.autoplay = true
    setContent(this.redMark, markup`${icon('micOff')}`)
    element.classList.toggle('mine', isMine)
    // The own tile does not fade, so only the others start out.
    if (!isMine) element.dataset.out = '1'
    this.setFrame(this.frame)
    element.onpointerenter = ({ pointerType }) => pointerType === 'mouse' && this.showButtons()
    // The first placement does not glide.
    requestAnimationFrame(() => requestAnimationFrame(() => element.classList.add('glides')))
    scope.add(() => {
      video.srcObject = audio.srcObject = null
      element.remove()
    })
  }

  setFrame(frame: Frame, isUserPlaced = false): void {
    this.frame = frame
    this.isUserPlaced = isUserPlaced
    // In a window 800 high, a tile at y 401 is low and one at 400 is not.
    this.element.classList.toggle('low', frame.y > innerHeight / 2)
    Object.assign(this.element.style, { translate: `${frame.x}px ${frame.y}px`, width: `${frame.size}px` })
  }

  draw(state: TileState): void {
    const { element } = this
    // Attaching a track unmutes its element, so this is set every time.
    this.audio.muted = !state.isHeard
    // Called on every draw; a tile already shown, or still waiting for its picture, is left as it
    // is.
    if (!this.isMine) this.fade(state.isInGroup && !state.isHidden)
    if (this.drawn === JSON.stringify(state)) return
    this.drawn = JSON.stringify(state)
    element.hidden = state.isHidden
    element.dataset.vmuted = state.isVideoMuted ? '1' : ''
    element.classList.toggle('blurred', state.isBlurred)
    this.redMark.hidden = !state.isMicrophoneOff
    this.audioButton.hidden = !state.audioSign
    setContent(this.audioButton, state.audioSign ? icon(state.audioSign) : '')
    setContent(this.videoButton, icon(state.isBlurred || state.isVideoMuted ? 'videoOff' : 'video'))
  }

  toggleButtons(): void {
    if (this.buttons.classList.contains('visible') && !this.isPointedAt) this.buttons.classList.remove('visible')
    else this.showButtons()
  }

  showButtons(): void {
    this.buttons.classList.add('visible')
    // Each call starts the time anew, so the buttons go 3000 ms after the last one, or later while
    // the mouse rests on them.
    this.cancelHiding?.()
    this.cancelHiding = this.scope.after(this.clock, BUTTONS_MS, () => {
      if (this.isPointedAt) this.showButtons()
      else this.buttons.classList.remove('visible')
    })
  }

  /** After a touch the browser goes on saying that the place is hovered. */
  private get isPointedAt(): boolean {
    return navigator.maxTouchPoints === 0 && this.buttons.matches(':hover')
  }

  /** A tile comes back with its first fresh picture, not with the one at which it stopped. */
  private fade(isShown: boolean): void {
    const { element, video } = this
    if (!isShown) {
      this.fadeIn?.end()
      element.dataset.out = '1'
    } else if (element.dataset.out && (this.fadeIn?.ended ?? true)) {
      // The first fresh picture and the 500 ms timer race; whichever comes first ends this scope,
      // and hiding the tile meanwhile ends it too.
      const waiting = (this.fadeIn = this.scope.child())
      const show = () => {
        // The frame callback is not cancelled with the scope, so a late one must find it ended and
        // leave the tile faded out.
        if (!waiting.ended) delete element.dataset.out
        waiting.end()
      }
      waiting.after(this.clock, FIRST_FRAME_MS, show)
      video.requestVideoFrameCallback?.(show)
    }
  }
}
