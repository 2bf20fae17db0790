/*
 * Puts a LiveKit room behind the interface of RoomClient. Events of the library are translated
 * into the client's own, with participants named by identity and tracks by kind, and calls go the
 * other way through two lookups of a publication. Nothing is received by itself: the connection is
 * made without automatic subscription, so each remote track needs a call of subscribe. Opening
 * one's own device for the first time takes a separate path, which lets go of the device if the
 * room ends meanwhile.
 */
import { ConnectionState, DisconnectReason, Room, RoomEvent, Track, type TrackPublication } from 'livekit-client'
import { CAMERA_SIZE, type Kind, type Publication, RoomClient } from './room-client'

/**
 * At most one track per kind is looked up, by its source; a shared screen would not be found.
 */
const SOURCES = { audio: Track.Source.Microphone, video: Track.Source.Camera } as const
const kindOf = ({ kind }: TrackPublication): Kind => (kind === Track.Kind.Audio ? 'audio' : 'video')

/** A room on a LiveKit server. */
export class LivekitRoom extends RoomClient {
  private readonly room = new Room({
    adaptiveStream: true,
    dynacast: true,
    webAudioMix: false,
    stopLocalTrackOnUnpublish: true,
    videoCaptureDefaults: { facingMode: 'user', resolution: { width: CAMERA_SIZE, height: CAMERA_SIZE } },
  })

  constructor() {
    super()
    this.room
      .on(RoomEvent.Connected, () => this.emit('connected'))
      .on(RoomEvent.Disconnected, (reason = 0) => this.emit('disconnected', DisconnectReason[reason] ?? String(reason)))
      .on(RoomEvent.ParticipantConnected, ({ identity }) => this.emit('joined', identity))
      .on(RoomEvent.ParticipantDisconnected, ({ identity }) => this.emit('left', identity))
      .on(RoomEvent.TrackPublished, (track, { identity }) => this.emit('published', identity, kindOf(track)))
      .on(RoomEvent.TrackSubscribed, (_, track, { identity }) => this.emit('subscribed', identity, kindOf(track)))
      .on(RoomEvent.TrackMuted, (track, { identity }) => this.emit('muted', identity, kindOf(track), true))
      .on(RoomEvent.TrackUnmuted, (track, { identity }) => this.emit('muted', identity, kindOf(track), false))
      .on(RoomEvent.LocalTrackPublished, () => this.emit('changed'))
      .on(RoomEvent.LocalTrackUnpublished, () => this.emit('changed'))
      .on(RoomEvent.TrackUnpublished, () => this.emit('changed'))
      .on(RoomEvent.Reconnected, () => this.emit('changed'))
      .on(RoomEvent.AudioPlaybackStatusChanged, () => this.emit('playback'))
      .on(RoomEvent.ActiveSpeakersChanged, speakers =>
        this.emit(
          'speakers',
          speakers.map(each => each.identity),
        ),
      )
      .on(RoomEvent.DataReceived, (bytes, sender, _, topic = '') => {
        // Data that comes without a participant, as from the server itself, is dropped.
        if (sender) this.emit('data', sender.identity, topic, new TextDecoder().decode(bytes))
      })
  }

  get name(): string {
    return this.room.name
  }

  get identity(): string {
    return this.room.localParticipant.identity
  }

  get isConnected(): boolean {
    return this.room.state === ConnectionState.Connected
  }

  get canPlayAudio(): boolean {
    return this.room.canPlaybackAudio
  }

  get peers(): string[] {
    return [...this.room.remoteParticipants.keys()]
  }

  async connect(address: string, token: string): Promise<void> {
    let hasEnded = false
    // Notes whether the library reported the end itself during this attempt, so that a failed
    // connection is not announced twice.
    const stopWatching = this.on('disconnected', () => {
      hasEnded = true
    })
    try {
      await this.room.connect(address, token, { autoSubscribe: false })
    } catch (failure) {
      // The library tells of no end when it has not even dialled: a browser without WebRTC, a malformed address.
      if (!hasEnded) this.emit('disconnected', 'JOIN_FAILURE')
      // The caller learns of the failure as well as the listeners of 'disconnected'.
      throw failure
    } finally {
      stopWatching()
    }
  }

  disconnect(): Promise<void> {
    return this.room.disconnect()
  }

  startAudio(): Promise<void> {
    return this.room.startAudio()
  }

  nameOf(identity: string): string {
    return this.room.getParticipantByIdentity(identity)?.name ?? ''
  }

  publication(identity: string, kind: Kind): Publication | undefined {
    const found = this.find(identity, kind)
    // A snapshot, not a live object: ask again after a change. The capture is undefined while the
    // publication has no track, as for a remote one not yet subscribed.
    return found && { isMuted: found.isMuted, isSubscribed: found.isSubscribed, capture: found.track?.mediaStreamTrack }
  }

  attach(identity: string, kind: Kind, element: HTMLMediaElement): void {
    // Does nothing before the track is there, so a remote track has to be attached after
    // 'subscribed'.
    this.find(identity, kind)?.track?.attach(element)
  }

  subscribe(identity: string, kind: Kind, on: boolean): void {
    this.remote(identity, kind)?.setSubscribed(on)
  }

  forward(identity: string, kind: Kind, on: boolean): void {
    // Pauses or resumes the data of a track while the subscription stays, unlike subscribe, which
    // gives the track up.
    this.remote(identity, kind)?.setEnabled(on)
  }

  async setDevice(kind: Kind, on: boolean): Promise<void> {
    const me = this.room.localParticipant
    // Only the first opening publishes; later switches go through the library, which mutes or
    // unmutes what is published.
    if (on && !me.getTrackPublication(SOURCES[kind])) return this.publish(kind)
    await (kind === 'audio' ? me.setMicrophoneEnabled(on) : me.setCameraEnabled(on))
  }

  /** The library would hold a device that opens after the end, and wait for the room to come back. */
  private async publish(kind: Kind): Promise<void> {
    const me = this.room.localParticipant
    const [track] = await me.createTracks({ [kind]: true })
    const stop = () => track?.stop()
    // The question of the browser may be answered after the room has gone; the device is then
    // released without an error.
    if (!track || this.room.state === ConnectionState.Disconnected) return stop()
    // Covers an end of the room while publishing is under way.
    const stopWatching = this.on('disconnected', stop)
    try {
      await me.publishTrack(track)
    } catch (failure) {
      stop()
      throw failure
    } finally {
      stopWatching()
    }
  }

  send(topic: string, text: string, to?: string): Promise<void> {
    // Without a recipient the message goes to everybody in the room.
    const options = { reliable: true, topic, ...(to && { destinationIdentities: [to] }) }
    return this.room.localParticipant.publishData(new TextEncoder().encode(text), options)
  }

  private find(identity: string, kind: Kind): TrackPublication | undefined {
    // Finds the local participant too, which remote does not: one can look up one's own track but
    // not subscribe to it.
    return this.room.getParticipantByIdentity(identity)?.getTrackPublication(SOURCES[kind])
  }

  private remote(identity: string, kind: Kind) {
    return this.room.remoteParticipants.get(identity)?.getTrackPublication(SOURCES[kind])
  }
}
