/*
 * Runs one stay in a video room from the request for devices to the end of the scope. Events of
 * the client, the game and the document arrive through listen; what they change in groups,
 * attention or silence is turned by allows into what reception lets through, and the tiles are
 * drawn again. The user's own devices go through one queue per kind, and the result is reported to
 * the game. Loss of the connection ends the scope, except when the same person has joined
 * elsewhere: then the room stays and can connect again.
 */
import { sleep } from '../../base/clock'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import type { Scope } from '../../base/scope'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import type { Game } from '../game'
import { groupOf, isInGroup, type Place } from './groups'
import type { Nearby } from './nearby/nearby'
import { isDenial, isMissing, loadMine, Permissions, saveMine } from './permissions'
import { Reception } from './reception'
import { DUPLICATE, KINDS, type Kind, type RoomClient } from './room-client'
import { Tiles } from './tiles'
import { isTokenExpired, isViewerToken } from './token'

/** The others learn in this time that my coming mute is no gesture of mine. */
const QUIET_NOTICE_MS = 150
/**
 * Time between the choice to hide a picture and the call that acts on its subscription.
 */
const BLUR_MS = 500
const DENIED = { video: '{Cameradenied}', audio: '{Microphonedenied}' } as const

/** One stay in a table's video room: my devices, and what I see and hear of the others. */
export class MediaRoom {
  readonly viewer: boolean
  /** The same person has joined from another window. */
  duplicate = false
  /** The participant beside whom this device was silenced. */
  nearbyMuted: { peer: string; name: string } | null = null
  /**
   * The game is not the active one; pictures of the others are then held back, but not their
   * sound.
   */
  isAway: boolean
  /** The server has let me in at least once. */
  hasConnected = false
  readonly reception: Reception
  /** Ends when the room is closed or lost. */
  readonly scope: Scope
  private readonly tiles: Tiles
  private readonly permissions: Permissions
  /**
   * Set when a device was refused, cleared when it opens. A missing device does not count as
   * refused.
   */
  private readonly denied = { video: false, audio: false }
  /**
   * The end of each kind's queue. If the user switches the camera on and then off while the
   * browser still asks, the off waits for the answer and the camera ends up off. Sound and picture
   * do not wait for each other.
   */
  private readonly switching = { video: Promise.resolve(), audio: Promise.resolve() }
  /**
   * In force while a neighbour's device is near: my microphone is off, and the others' sound is
   * held back too.
   */
  private isQuiet = false
  /** Waits for the user to allow a device. */
  private isLockedOut = false
  private nearby: Nearby | undefined

  constructor(
    readonly game: Game,
    readonly client: RoomClient,
    private readonly token: string,
    private readonly address: string,
  ) {
    // The order matters: reception and permissions need the scope, and listen needs reception and
    // tiles. Entering comes last, as a viewer begins to connect at once and no event may be
    // missed.
    this.scope = game.scope.child()
    this.viewer = isViewerToken(token)
    this.isAway = !game.isActive
    this.reception = new Reception(client, game.clock, this.scope, (identity, kind) => this.allows(identity, kind))
    this.tiles = new Tiles(this)
    this.permissions = new Permissions(this.scope, kind => this.onGranted(kind))
    this.listen()
    void this.enter()
  }

  get isConnected(): boolean {
    return this.client.isConnected
  }

  get myCamera(): boolean {
    return this.client.isSending('video')
  }

  get myMicrophone(): boolean {
    return this.client.isSending('audio')
  }

  get cameraDenied(): boolean {
    return this.denied.video
  }

  get micDenied(): boolean {
    return this.denied.audio
  }

  /** Takes the call over from another window; false when the token has expired. */
  useHere(): boolean {
    // Connecting again uses the same token, so it must still be valid.
    if (isTokenExpired(this.token, this.game.clock.now())) return false
    this.duplicate = false
    this.changed()
    void this.connectRoom()
    return true
  }

  disconnect(): Promise<void> {
    // Ending the scope first removes the listeners, so a departure of one's own is not passed to
    // mediaLost.
    this.scope.end()
    log(`video: room ${this.client.name} disconnected`)
    return this.client.disconnect()
  }

  // ---- Who is let through

  placeOf(identity: string): Place {
    const { roles, seats, info } = this.game
    const seat = seats.getPlace(identity)
    // A founder without a seat counts as teacher where the game has mediacontrol; once seated, the
    // founder is an ordinary player.
    const isHost = seat < 0 && identity === info.founder?.id && info.gameInfo.raw.mediacontrol
    return roles.checkTeacher(identity) || isHost ? 'teacher' : seat
  }

  inMyGroup(identity: string): boolean {
    const { video, roles, seats } = this.game
    // With the groups "13" and "24", somebody on seat 1 gets "13": seat 3 is let through, seat 2
    // is not. Teachers and people without a seat pass in both directions.
    return isInGroup(groupOf(video.mediaGroups, roles.isTeacher ? 'teacher' : seats.myPlace), this.placeOf(identity))
  }

  allows(identity: string, kind: Kind): boolean {
    return this.inMyGroup(identity) && !(kind === 'video' ? this.isAway : this.isQuiet)
  }

  /** After any change of groups, seats or attention. */
  regroup(): void {
    // Runs up to its first wait before the loop starts, so the loop already sees the new isQuiet.
    void this.applyQuiet()
    for (const peer of this.client.peers) for (const kind of KINDS) this.reception.applyAllowance(peer, kind)
    this.tiles.draw()
    this.tiles.updateLayout()
  }

  toggleRemote(identity: string, kind: Kind): void {
    const { reception, client, scope, game } = this
    if (!client.publication(identity, kind)) return
    const isWanted = !reception.isWanted(identity, kind)
    reception.choose(identity, kind, isWanted)
    // The choice is stored at once, but a hidden picture keeps its subscription for 500 ms;
    // showing one again does not wait.
    if (kind === 'video' && !isWanted) scope.after(game.clock, BLUR_MS, () => reception.subscribe(identity, kind))
    else reception.subscribe(identity, kind)
    this.tiles.draw()
  }

  // ---- My devices

  async setMyStream(kind: Kind, on: boolean): Promise<void> {
    // Only the user's own switch is a choice: neither the silence nor a refused device becomes one.
    saveMine({ ...loadMine(), [kind]: on })
    // Switching the microphone on by hand overrules the silence. If that stayed, the others' sound
    // would still be held back.
    if (kind === 'audio' && on && this.nearbyMuted) this.nearbyMute(false, this.nearbyMuted.peer)
    await this.setDevice(kind, on)
    this.reportPublishing()
  }

  nearbyMute(on: boolean, peer: string): void {
    // Must be set before applyQuiet, which derives the silence from it.
    this.nearbyMuted = on ? { peer, name: this.client.nameOf(peer) } : null
    if (on) toast('{Video_nearby}', 'long')
    else this.nearby?.forget(peer)
    void this.applyQuiet()
    this.changed()
  }

  /** A device may open slowly, or only after a question of the browser: the last word holds. */
  private setDevice(kind: Kind, on: boolean, cause?: 'byitself'): Promise<void> {
    // The queue survives a failed device, because switchDevice catches the failure.
    return (this.switching[kind] = this.switching[kind].then(() => this.switchDevice(kind, on, cause)))
  }

  private async switchDevice(kind: Kind, on: boolean, cause?: 'byitself'): Promise<void> {
    const { client, scope } = this
    // The room may have ended while this switch waited in the queue.
    if (scope.ended) return
    try {
      await client.setDevice(kind, on)
      if (!on || scope.ended || this.duplicate) return
      this.denied[kind] = false
      if (kind === 'video') this.tiles.attachTrack(client.identity, kind)
    } catch (failure) {
      log(`video: ${kind === 'video' ? 'camera' : 'microphone'} unavailable: ${messageOf(failure)}`)
      this.denied[kind] = isDenial(failure)
      // A connection that went meanwhile is no fault of the device, and who has no camera knows it.
      if (!scope.ended && !this.duplicate && !(cause && isMissing(failure)))
        toast(this.denied[kind] ? DENIED[kind] : '{Video_nodevice}', 'long')
    }
  }

  private reportPublishing(): void {
    if (this.scope.ended) return
    // Says what is really being sent, not what was chosen: "va" for both, "a" for the microphone
    // alone, nothing when both are off.
    void this.game.commands.send('livekit_publish', `${this.myCamera ? 'v' : ''}${this.myMicrophone ? 'a' : ''}`)
    this.changed()
  }

  private async applyQuiet(): Promise<void> {
    const { client, nearbyMuted: muted } = this
    // A neighbour of another group is behind the screen anyway.
    const isQuiet = muted !== null && (!client.peers.includes(muted.peer) || this.inMyGroup(muted.peer))
    // Callers need not know whether anything changed; regroup comes here often.
    if (isQuiet === this.isQuiet) return
    this.isQuiet = isQuiet
    client.send('quietmute', '1').catch(() => {})
    await sleep(QUIET_NOTICE_MS, this.game.clock)
    // The silence may have turned round during the wait. The later call then does the work and
    // this one gives up.
    if (isQuiet !== this.isQuiet || this.scope.ended) return
    // Silence closes the microphone in any case, but its end opens it only if the user's saved
    // choice is on.
    if (isQuiet || loadMine().audio) await this.setDevice('audio', !isQuiet)
    for (const peer of client.peers) this.reception.applyAllowance(peer, 'audio')
    this.reportPublishing()
  }

  // ---- The connection

  private async enter(): Promise<void> {
    // Viewers send nothing and are not asked for devices. A player without access does not connect
    // until onGranted finds that everything is allowed.
    if (this.viewer || (await this.permissions.check()) || this.scope.ended) return this.connectRoom()
    log('video: denied access, skip connecting')
    this.isLockedOut = true
    this.denied.video = this.denied.audio = true
    toast('{Video_noaccess}', 'long')
    this.changed()
  }

  private onGranted(kind: Kind): void {
    // Either the room was never entered and is joined now, or a single device was allowed later
    // and is opened, provided that the user wants it and no silence forbids it.
    if (this.isLockedOut && this.permissions.hasAll) {
      this.isLockedOut = false
      toast('📹 {Connecting}...')
      void this.connectRoom()
    } else if (
      this.isConnected &&
      loadMine()[kind] &&
      !this.client.isSending(kind) &&
      !(kind === 'audio' && this.isQuiet)
    ) {
      toast(kind === 'video' ? '{Video_cameragranted}' : '{Video_microphonegranted}')
      void this.setDevice(kind, true).then(() => this.reportPublishing())
    }
  }

  private async connectRoom(): Promise<void> {
    const { client, scope } = this
    if (scope.ended) return
    try {
      await client.connect(this.address, this.token)
    } catch (failure) {
      // The text of a failure may quote the address with the token.
      log(`video: connect error: ${messageOf(failure).replaceAll(this.token, '…')}`)
    }
    if (!scope.ended) for (const peer of client.peers) for (const kind of KINDS) this.reception.subscribe(peer, kind)
  }

  private listen(): void {
    const { client, scope, game, reception, tiles } = this
    const relayout = () => tiles.updateLayout()
    const ends = [
      client.on('connected', () => void this.onConnected()),
      client.on('disconnected', reason => this.onDisconnected(reason)),
      client.on('playback', () => void this.resumeSound()),
      client.on('changed', () => this.changed()),
      client.on('muted', () => this.changed()),
      client.on('left', identity => reception.forget(identity)),
      client.on('published', (identity, kind) => reception.subscribe(identity, kind)),
      client.on('subscribed', (identity, kind) => {
        tiles.attachTrack(identity, kind)
        reception.applyAllowance(identity, kind, true)
      }),
      game.attachObject({
        onplacechanged: () => this.regroup(),
        // It names the teacher, who sees and hears everybody.
        route_game: () => this.regroup(),
        watch_checkplayers: () => this.regroup(),
        watch_active: (isActive: boolean) => {
          // Set before regroup, because allows reads it.
          this.isAway = !isActive
          this.regroup()
        },
        onafterlayout: relayout,
        watch_sidepanel: relayout,
        'watch_layout:after': relayout,
      }),
      () => this.stopNearby(),
    ]
    // All of these are undone together when the scope ends, the nearby detector included.
    for (const end of ends) scope.add(end)
    scope.listen(document, 'visibilitychange', () => document.hidden || this.regroup())
    // A browser that holds sound back gives way only at a gesture.
    scope.listen(document, 'click', () => void this.resumeSound(), { capture: true })
  }

  private async resumeSound(): Promise<void> {
    // Called at every click, so it leaves at once when sound can play. A refused start is ignored,
    // and the next click tries again.
    if (this.client.canPlayAudio) return
    await this.client.startAudio().then(
      () => this.regroup(),
      () => {},
    )
  }

  private async onConnected(): Promise<void> {
    this.duplicate = false
    this.hasConnected = true
    this.changed()
    if (this.viewer) return
    // One device after the other, so that a single report afterwards covers both. A missing device
    // brings no message here, since nobody pressed a switch.
    for (const kind of KINDS) if (loadMine()[kind]) await this.setDevice(kind, true, 'byitself')
    this.reportPublishing()
    await this.startNearby().catch(failure => log(`video: nearby failed to start: ${messageOf(failure)}`))
  }

  private onDisconnected(reason: string): void {
    // A duplicate keeps its scope, which useHere needs to connect again; any other reason is final
    // for this room.
    this.duplicate = reason === DUPLICATE
    this.stopNearby()
    this.tiles.removeAllTiles()
    if (this.duplicate) {
      log('video: joined from another window')
      this.changed()
    } else {
      this.scope.end()
      this.game.video.mediaLost(this, reason)
    }
  }

  private async startNearby(): Promise<void> {
    if (!env.OZVENA && !env.KOBRINA) return
    const detection = await loadModule('mods/nearby')
    // The room may have gone while the module loaded. A detector that already runs is kept.
    if (this.isConnected && !this.scope.ended) this.nearby ??= detection?.startNearby(this, this.game.clock)
  }

  private stopNearby(): void {
    this.nearby?.stop()
    this.nearby = undefined
    this.nearbyMuted = null
    // Only the flags are reset and no device is touched; after a new connection the saved choice
    // decides about the microphone.
    this.isQuiet = false
  }

  private changed(): void {
    this.tiles.draw()
    this.game.video.mediaStateChanged()
  }
}
