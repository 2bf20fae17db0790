import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { isTestAudience } from '../../base/test-audience'
import { listOf, recordOf, textOf } from '../../gate/read'
import { isMe } from '../../gate/session'
import { icon } from '../../runtime/icons'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import type { Game } from '../game'
import type { Routes } from '../routes'
import { ControlView } from './control-view'
import type { MediaRoom } from './media-room'

const readTexts = (raw: unknown): readonly string[] => listOf(raw).flatMap(each => textOf(each) ?? [])
const readPublishers = (raw: unknown) => ({
  video: readTexts(recordOf(raw).video),
  audio: readTexts(recordOf(raw).audio),
})
const RECORDS = { mediagroups: readTexts, mediapublished: readPublishers }

const RECONNECT_MS = 2000
const LOSS_WINDOW_MS = 60_000
const MOST_LOSSES = 5
const MOST_EXPIRED = 2

/** Decides when the table joins its video room, waits for it, and leaves it. */
export class VideoControl implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  mediaRoom: MediaRoom | undefined
  /** The seats that see and hear each other: ["02", "13"]. */
  mediaGroups: readonly string[] = []
  mediaPublishers = readPublishers(undefined)
  /** The video icon is shown. */
  mediaShown = false
  /** The card table's own column holds the video and leads to its controls. */
  mediaLeft = false
  private view: ControlView | undefined
  private isAudience: boolean | undefined
  private hadMedia = false
  private isStandby = false
  private isRunning = false
  private rerun: { force: boolean } | undefined
  /** Grows when video is switched off: what was asked for before is dropped. */
  private generation = 0
  private expired: string[] = []
  private losses: number[] = []
  private hasGivenUp = false
  private hasToldRefusal = false
  private joinedAsPlayer = false

  constructor(private readonly game: Game) {}

  start(): void {
    const { around, scope } = this.game
    around.mediaOf = uid =>
      this.mediaRoom?.isConnected
        ? undefined
        : (['video', 'audio'] as const).find(kind => this.mediaPublishers[kind].includes(uid))
    around.mediaMenu = () => this.mediaRoom && markup`<span data-gameaction="video">${icon('video')}{Video}</span>`
    scope.listen(document, 'visibilitychange', () => this.isStandby && !document.hidden && void this.connectMedia())
    scope.add(() => this.dropRoom())
    // The room knows whoever joined it, by the token of that time.
    scope.add(Bus.on('loggedout', () => this.leave()))
    scope.add(Bus.on('loggedin', this.connectSoon))
  }

  get hasMedia(): boolean {
    return Boolean(this.game.info.gameInfo.raw.media)
  }

  /** The room in which I may be seen and heard. */
  get myRoom(): MediaRoom | undefined {
    const room = this.mediaRoom
    return this.hasMedia && room?.isConnected && !room.viewer ? room : undefined
  }

  get isElsewhere(): boolean {
    if (!this.hasMedia || this.myRoom) return false
    return Boolean(this.mediaRoom?.duplicate) || (this.isStandby && this.isInCallElsewhere)
  }

  get hasFounderControl(): boolean {
    return Boolean(env.OZVENA && this.game.info.gameInfo.raw.mediacontrol) && this.game.roles.isFounder
  }

  private get isInCallElsewhere(): boolean {
    const { video, audio } = this.mediaPublishers
    return !this.mediaRoom?.isConnected && [...video, ...audio].some(id => isMe(id))
  }

  route_game(): void {
    // Once the records that came with this one are there: they tell my seat, and whether I am in the call already.
    if (this.hasMedia) this.game.idle(this.connectSoon)
    else if (this.hadMedia) this.switchOff()
    this.hadMedia = this.hasMedia
    this.mediaStateChanged()
  }

  route_mediagroups(groups: readonly string[]): void {
    this.mediaGroups = groups
    this.mediaRoom?.regroup()
  }

  route_mediapublished(publishers: ReturnType<typeof readPublishers>): void {
    this.mediaPublishers = publishers
    if (this.isStandby && !document.hidden && !this.isInCallElsewhere) void this.connectMedia()
    this.mediaStateChanged()
  }

  watch_sidepanel(isShown: boolean): void {
    this.mediaLeft = isShown
    this.view?.draw()
  }

  onplacechanged(): void {
    if (this.hasMedia) this.game.idle(this.connectSoon)
  }

  private readonly connectSoon = (): void => void this.connectMedia()

  async connectMedia(force = false): Promise<void> {
    if (!this.hasMedia || this.game.DONE || this.hasGivenUp) return
    if (this.mediaRoom && this.isOutdated(this.mediaRoom)) this.dropRoom()
    const mustWait = !this.mediaRoom && !force && (document.hidden || this.isInCallElsewhere)
    if (mustWait && !this.isStandby)
      log(`game: video standby: ${document.hidden ? 'tab hidden' : 'my account is in the call from another window'}`)
    this.isStandby = mustWait
    this.mediaStateChanged()
    if (mustWait) return
    if (this.isRunning) {
      this.rerun = { force: force || Boolean(this.rerun?.force) }
      return
    }
    if (this.mediaRoom) return
    this.isRunning = true
    try {
      await this.join(force)
    } catch (failure) {
      log(`game: video failed: ${messageOf(failure)}`)
      toast('{Video_unavailable}')
    }
    const { rerun } = this
    this.isRunning = false
    this.rerun = undefined
    this.mediaStateChanged()
    if (rerun) await this.connectMedia(rerun.force)
  }

  mediaLost(room: MediaRoom, reason: string): void {
    if (room !== this.mediaRoom) return
    const { clock, scope } = this.game
    this.mediaRoom = undefined
    this.losses = [...this.losses.filter(time => clock.now() - time < LOSS_WINDOW_MS), clock.now()]
    this.mediaStateChanged()
    if (this.losses.length > MOST_LOSSES) {
      this.giveUp(`video lost (${reason}) too often — not reconnecting`)
      return
    }
    log(`game: video lost (${reason}) — reconnecting in 2s`)
    if (this.losses.length === 1) toast(room.hasConnected ? '{Video_lost}' : '{Video_noconnection}')
    scope.after(clock, RECONNECT_MS, this.connectSoon)
  }

  useHere(): void {
    if (this.mediaRoom?.useHere()) return
    this.dropRoom()
    void this.connectMedia(true)
  }

  openMediaControl(): void {
    void this.view?.open()
  }

  /** A copy of the icon's drawing, with the state of camera and microphone. */
  mediaIconClone(): Node | undefined {
    return this.view?.cloneIcon()
  }

  mediaStateChanged(): void {
    const { game } = this
    if (game.DONE) return
    const isWanted = this.hasFounderControl || Boolean(this.mediaRoom) || this.isStandby
    if (isWanted && this.isAudience === undefined) void this.askAudience()
    this.mediaShown = isWanted && Boolean(this.isAudience)
    // Outside the audience there is no icon, but the menu's entry leads to the controls.
    if (isWanted) this.view ??= new ControlView(game, this)
    this.view?.draw()
    for (const player of game.seats.all) player.checkMediaIcon()
    game.kind.mediaChanged?.()
  }

  private async askAudience(): Promise<void> {
    this.isAudience = false
    this.isAudience = await isTestAudience(0)
    this.mediaStateChanged()
  }

  /** Whoever sits down or gets up needs a token that says so: a watcher is not to be heard at the table. */
  private isOutdated({ viewer }: MediaRoom): boolean {
    return this.game.isPlayer ? viewer : this.joinedAsPlayer
  }

  private async join(force: boolean): Promise<void> {
    const { game, generation } = this
    this.joinedAsPlayer = game.isPlayer
    const isLate = () => generation !== this.generation || game.DONE
    const token = textOf((await game.commands.send('livekit_gettoken'))?.token)
    if (isLate()) return
    if (!token) {
      // Whoever only looks on has not asked for it.
      if (game.isPlayer && !this.hasToldRefusal) toast('{Video_refused}')
      this.hasToldRefusal = game.isPlayer
      return
    }
    const rooms = await loadModule('mods/livekit')
    const Client = await rooms?.loadClient()
    if (!rooms || !Client || isLate()) return
    this.mediaRoom = rooms.joinGame(game, token, Client)
    if (this.mediaRoom) {
      this.expired = []
      this.hasToldRefusal = false
    } else if (this.expired.at(-1) === token || this.expired.length >= MOST_EXPIRED) {
      this.giveUp('server keeps returning an expired video token — giving up until media is toggled')
    } else {
      this.expired.push(token)
      this.rerun = { force: force || Boolean(this.rerun?.force) }
    }
  }

  private giveUp(why: string): void {
    log(`game: ${why}`)
    this.hasGivenUp = true
    toast('{Video_unavailable}', 'long')
  }

  private leave(): void {
    this.dropRoom()
    this.generation++
    this.mediaStateChanged()
  }

  private switchOff(): void {
    this.leave()
    this.expired = []
    this.isStandby = this.hasGivenUp = this.hasToldRefusal = false
  }

  private dropRoom(): void {
    const room = this.mediaRoom
    this.mediaRoom = undefined
    room?.disconnect().catch(failure => log(`game: video disconnect failed: ${messageOf(failure)}`))
  }
}
