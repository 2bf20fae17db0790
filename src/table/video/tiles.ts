/*
 * Turns what the room's client reports into tiles on the page, and clicks on them into requests to
 * the room. A tile is made with the first track attached for an identity and goes when that
 * participant leaves or the room's scope ends. Each draw derives a fresh state from the client,
 * the room and the reception. Layout is left to the placement, which works on the same live map of
 * tiles and runs again when a watched element changes size or an animation in the table ends.
 */
import { log } from '../../base/log'
import { bridge } from '../../base/phone-app'
import type { End } from '../../base/scope'
import { puff, showBubble } from '../effects/motion'
import { bindTileGestures } from './gestures'
import type { MediaRoom } from './media-room'
import { Placement } from './placement'
import type { Kind } from './room-client'
import { watchSpeech } from './speech'
import { Tile, type TileState, videoLayer } from './tile'

const NO_BUBBLE_MS = 3000
const UNMUTE_SIGNS = ['🎤', '📢', '🔔']

/** The tiles of one room. They draw what the room's client says; they keep nothing of it themselves. */
export class Tiles {
  private readonly tiles = new Map<string, Tile>()
  private readonly placement: Placement
  /** Until when a participant's mutes are no gestures, and raise no bubble. */
  private readonly quietUntil = new Map<string, number>()
  private stopSpeechWatch: End | undefined

  constructor(private readonly room: MediaRoom) {
    const { client, scope, game } = room
    this.placement = new Placement(room, this.tiles)
    const sizes = new ResizeObserver(() => this.updateLayout())
    // Only the boxes that exist at this moment are observed.
    for (const each of [game.holder, ...game.holder.querySelectorAll('.play_box')]) sizes.observe(each)
    game.areas.playArea.classList.add('withvideo')
    const ends = [
      () => game.areas.playArea.classList.remove('withvideo'),
      client.on('joined', () => this.updateLayout()),
      client.on('left', identity => this.remove(identity)),
      client.on('published', () => this.draw()),
      client.on('muted', (identity, kind, isMuted) => kind === 'audio' && this.showMuteBubble(identity, isMuted)),
      client.on('speakers', speakers => {
        for (const [identity, { element }] of this.tiles)
          element.classList.toggle('isspeaking', speakers.includes(identity))
      }),
      client.on('data', (identity, topic) => {
        // A message at 10000 on the clock holds back that participant's bubbles until 13000.
        if (topic === 'quietmute') this.quietUntil.set(identity, game.clock.now() + NO_BUBBLE_MS)
      }),
      () => sizes.disconnect(),
      () => this.removeAllTiles(),
    ]
    // These run when the room's scope ends, so that listeners, observer and tiles do not outlive
    // the room.
    for (const end of ends) scope.add(end)
    // Pages slide and seats glide without changing their size.
    for (const type of ['transitionend', 'animationend'])
      scope.listen(game.holder, type, () => game.idle(this.updateLayout))
  }

  /**
   * An arrow function, because it is handed to game.idle without its object.
   */
  readonly updateLayout = (): void => this.placement.updateLayout()

  attachTrack(identity: string, kind: Kind): void {
    const tile = this.tiles.get(identity) ?? this.make(identity)
    // The kind doubles as the name of the tile's media element, video or audio.
    this.room.client.attach(identity, kind, tile[kind])
    this.draw()
  }

  draw(): void {
    for (const tile of this.tiles.values()) {
      const state = this.stateOf(tile)
      tile.draw(state)
      if (!tile.isMine) continue
      videoLayer().dataset.localvideo = state.isVideoMuted ? 'off' : ''
      // The reminder is for a microphone that is off, so the watch ends as soon as it is on.
      if (!state.isMicrophoneOff) this.stopSpeechWatch?.()
    }
    this.placement.updateTeacherVideo()
  }

  removeAllTiles(): void {
    for (const identity of this.tiles.keys()) this.remove(identity)
  }

  private stateOf({ identity, isMine }: Tile): TileState {
    const { room } = this
    const [video, audio] = [room.client.publication(identity, 'video'), room.client.publication(identity, 'audio')]
    // Without a publication the microphone counts as off.
    const isMicrophoneOff = audio?.isMuted ?? true
    // Stays undefined for somebody without an audio track, which hides the sound button.
    const theirSign = audio && (room.reception.isWanted(identity, 'audio') ? 'sound' : 'soundOff')
    return {
      isHidden: room.isAway && !isMine,
      isInGroup: room.inMyGroup(identity),
      isHeard: !isMine && room.allows(identity, 'audio'),
      isVideoMuted: video?.isMuted ?? true,
      isMicrophoneOff,
      isBlurred: !isMine && !room.reception.isWanted(identity, 'video'),
      audioSign: isMine ? (isMicrophoneOff ? 'micOff' : 'mic') : theirSign,
    }
  }

  private make(identity: string): Tile {
    const { client, scope, game } = this.room
    const { placement } = this
    const tile = new Tile(identity, identity === client.identity, scope.child(), game.clock)
    tile.element.dataset.livekitroomname = client.name
    // Entered in the map before it is arranged, since arranging also goes through the map to see
    // whether the teacher's picture shows.
    this.tiles.set(identity, tile)
    placement.arrange(tile)
    bindTileGestures(tile, {
      dropped: () => placement.dropped(tile),
      doubleClicked: () => tile.isUserPlaced && placement.reset(tile),
      clicked: target => this.clicked(tile, target),
    })
    return tile
  }

  private remove(identity: string): void {
    const tile = this.tiles.get(identity)
    tile?.scope.end()
    if (tile?.isMine) videoLayer().dataset.localvideo = ''
    this.tiles.delete(identity)
    this.placement.updateTeacherVideo()
    this.updateLayout()
  }

  private clicked(tile: Tile, target: Element): void {
    const { placement } = this
    const action = target.closest<HTMLElement>('[data-action]')?.dataset.action
    if (action === 'audio' || action === 'video') void this.toggleStream(tile, action)
    else if (tile.element.dataset.slot === 'me' && placement.hasTeacher) {
      // With the teacher there too, a click on the own tile in the slot switches its size instead
      // of showing the buttons.
      placement.isMineBig = !placement.isMineBig
      placement.arrange(tile, true)
    } else tile.toggleButtons()
  }

  private async toggleStream(tile: Tile, kind: Kind): Promise<void> {
    const { room } = this
    tile.showButtons()
    if (!tile.isMine) return room.toggleRemote(tile.identity, kind)
    // The wish is settled before the wait, since isSending may answer differently afterwards.
    const on = !room.client.isSending(kind)
    await room.setMyStream(kind, on)
    if (kind !== 'audio') return
    if (on) bridge()?.notifySuccess?.()
    else bridge()?.impact?.('light')
    // An earlier watch must end first, or two would remind at once.
    this.stopSpeechWatch?.()
    const microphone = room.client.publication(tile.identity, 'audio')
    // Goes on only for a muted microphone whose capture is at hand, as after switching it off.
    if (!microphone?.isMuted || !microphone.capture) return
    const remind = () => {
      log('video: Mic off, speech detected')
      puff(tile.element)
    }
    this.stopSpeechWatch = tile.scope.add(watchSpeech(microphone.capture, room.game.clock, remind))
  }

  private showMuteBubble(identity: string, isMuted: boolean): void {
    const tile = this.tiles.get(identity)
    if (!tile || this.room.game.clock.now() < (this.quietUntil.get(identity) ?? 0)) return
    void showBubble(tile.element, isMuted ? '🤫' : UNMUTE_SIGNS[Math.floor(Math.random() * UNMUTE_SIGNS.length)]!)
  }
}
