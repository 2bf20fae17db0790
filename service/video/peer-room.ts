/*
 * Joins a room by reading a lasting stream of JSON lines from the service and posting letters
 * back, while sound and picture travel over one RTCPeerConnection per other participant. `connect`
 * opens the stream, `follow` cuts it into lines and `hear` acts on them one at a time, handing
 * letters to `read`, which negotiates the connection and notes what a peer sends and wants. `feed`
 * then puts the own tracks on that peer's line, and `close` tears everything down before it
 * reports the disconnection.
 */
import { CAMERA_SIZE, KINDS, type Kind, type Publication, RoomClient } from '../../src/table/video/room-client'
import type { Letter, Member, News, Sending } from './wire'

const CAPTURE = { audio: { audio: true }, video: { video: { width: CAMERA_SIZE, height: CAMERA_SIZE } } } as const
const SPEAKERS_MS = 50
/** Somebody still counts as speaking in a pause of this length. */
const PAUSE_MS = 1000
const SPEAKING_LEVEL = 0.02

/**
 * The inherited `sending` is what the peer publishes; `subscribed` and `paused` are what this side
 * asks of it, and `wants` is what it asks of this side.
 */
interface Peer extends Member {
  readonly line: RTCPeerConnection
  readonly subscribed: Sending
  readonly paused: Sending
  wants: Sending
  spokeAt?: number
}

const channel = ({ line }: Peer, kind: Kind) => line.getTransceivers().find(each => each.receiver.track.kind === kind)

/** Stands in for a media server, and runs in the browser: each pair of browsers is connected directly. */
export class StandInRoom extends RoomClient {
  name = ''
  identity = ''
  isConnected = false
  canPlayAudio = true
  private readonly others = new Map<string, Peer>()
  /**
   * Muted tracks stay here with `enabled` false, so switching on again needs no new capture.
   */
  private readonly mine = new Map<Kind, MediaStreamTrack>()
  private readonly speakers = new Set<HTMLMediaElement>()
  private stay: AbortController | undefined
  private post: ((body: string) => Promise<unknown>) | undefined
  /** Letters arrive in the order in which they were written. */
  private outbox: Promise<unknown> = Promise.resolve()

  get peers(): string[] {
    return [...this.others.keys()]
  }

  connect(address: string, token: string): Promise<void> {
    const url = address.replace(/^ws/, 'http')
    const stay = (this.stay = new AbortController())
    const request = { headers: { Authorization: `Bearer ${token}` }, signal: stay.signal }
    this.post = body => fetch(url, { ...request, method: 'POST', body })
    const timer = setInterval(() => this.findSpeakers(), SPEAKERS_MS)
    return new Promise((resolve, reject) => {
      // The promise settles on the welcome; a stream that fails later can no longer reject it and
      // just closes the room.
      const stopWaiting = this.on('connected', resolve)
      void this.follow(fetch(url, request))
        .catch(reject)
        .finally(() => {
          stopWaiting()
          clearInterval(timer)
          // `close` aborts the signal, so a room already closed by `disconnect` or by the service
          // is not reported as disconnected twice.
          if (!stay.signal.aborted) this.close('SIGNAL_CLOSE')
        })
    })
  }

  async disconnect(): Promise<void> {
    this.close('CLIENT_INITIATED')
  }

  async startAudio(): Promise<void> {
    // `isConnected` is the element's own here: those taken out of the page are skipped.
    await Promise.all([...this.speakers].filter(each => each.isConnected).map(each => each.play()))
    this.canPlayAudio = true
  }

  nameOf(identity: string): string {
    return this.others.get(identity)?.name ?? ''
  }

  publication(identity: string, kind: Kind): Publication | undefined {
    const own = identity === this.identity && this.mine.get(kind)
    if (own) return { isMuted: !own.enabled, isSubscribed: true, capture: own }
    const peer = this.others.get(identity)
    // With `sending` of `{ audio: false }` the audio is published but muted, while the video is
    // not published at all.
    if (peer?.sending[kind] === undefined) return undefined
    const capture = peer.subscribed[kind] ? channel(peer, kind)?.receiver.track : undefined
    return { isMuted: !peer.sending[kind], isSubscribed: Boolean(capture), capture }
  }

  attach(identity: string, kind: Kind, element: HTMLMediaElement): void {
    const track = this.publication(identity, kind)?.capture
    if (!track) return
    element.srcObject = new MediaStream([track])
    if (kind === 'audio') this.speakers.add(element)
    element.play().catch((failure: Error) => {
      if (failure.name === 'NotAllowedError') this.canPlayAudio = false
    })
  }

  subscribe(identity: string, kind: Kind, on: boolean): void {
    const peer = this.others.get(identity)
    if (!peer) return
    peer.subscribed[kind] = on
    this.tellWishes(peer)
    if (on && channel(peer, kind)) this.emit('subscribed', identity, kind)
  }

  forward(identity: string, kind: Kind, on: boolean): void {
    const peer = this.others.get(identity)
    if (!peer) return
    // Pausing leaves the subscription and its capture in place; the peer is just asked to stop
    // sending.
    peer.paused[kind] = !on
    this.tellWishes(peer)
  }

  async setDevice(kind: Kind, on: boolean): Promise<void> {
    const known = this.mine.get(kind)
    if (known ? known.enabled === on : !on) return
    const track = known ?? (await navigator.mediaDevices.getUserMedia(CAPTURE[kind])).getTracks()[0]!
    // While the capture was awaited, the room may have closed or a parallel call may have stored
    // its track; the new one is then stopped, so that the device is released.
    if (!this.isConnected || (!known && this.mine.has(kind))) return track.stop()
    track.enabled = on
    this.mine.set(kind, track)
    for (const peer of this.others.values()) this.feed(peer)
    // Tells the state of both kinds, because `read` on the other side replaces the whole record.
    this.write({ sending: Object.fromEntries([...this.mine].map(([each, { enabled }]) => [each, enabled])) })
    if (known) this.emit('muted', this.identity, kind, !on)
    else this.emit('changed')
  }

  async send(topic: string, text: string, to?: string): Promise<void> {
    this.write({ data: { topic, text } }, to)
  }

  private async follow(asked: Promise<Response>): Promise<void> {
    const { ok, status, body } = await asked
    if (!ok || !body) throw new Error(`the room answered ${status}`)
    const reader = body.pipeThrough(new TextDecoderStream()).getReader()
    let rest = ''
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      // A chunk may end inside a line: the unfinished tail waits in `rest` for the next chunk.
      const lines = (rest + part.value).split('\n')
      rest = lines.pop() ?? ''
      // Awaiting each line keeps a candidate from overtaking the description that it belongs to.
      for (const line of lines) await this.hear(JSON.parse(line))
    }
  }

  private async hear(news: News): Promise<void> {
    if (news.type === 'closed') this.close(news.reason)
    else if (news.type === 'letter') await this.read(news.from, news.letter)
    else if (news.type === 'joined') this.emit('joined', this.meet(news.member).identity)
    else if (news.type === 'left') {
      this.others.get(news.identity)?.line.close()
      this.others.delete(news.identity)
      this.emit('left', news.identity)
    } else {
      Object.assign(this, { name: news.room, identity: news.identity, isConnected: true })
      // The newcomer calls the others.
      for (const peer of news.members.map(member => this.meet(member))) {
        // Both kinds are offered before any track exists, so that `replaceTrack` can later start
        // or stop sending without a new negotiation.
        for (const kind of KINDS) peer.line.addTransceiver(kind)
        await this.describe(peer)
      }
      this.emit('connected')
    }
  }

  private meet(member: Member): Peer {
    const peer: Peer = { ...member, line: new RTCPeerConnection(), subscribed: {}, paused: {}, wants: {} }
    peer.line.onicecandidate = ({ candidate }) =>
      candidate && this.write({ candidate: candidate.toJSON() }, peer.identity)
    this.others.set(peer.identity, peer)
    return peer
  }

  private async describe({ line, identity }: Peer): Promise<void> {
    // Transceivers that an offer creates on the answering side only receive; without this the
    // answerer could not send back.
    for (const each of line.getTransceivers()) each.direction = 'sendrecv'
    // Without an argument the browser makes an offer, or an answer when a remote offer is pending.
    await line.setLocalDescription()
    this.write({ description: line.localDescription!.toJSON() }, identity)
  }

  private async read(from: string, { sending, wants, description, candidate, data }: Letter): Promise<void> {
    const peer = this.others.get(from)
    if (!peer) return
    if (description) await peer.line.setRemoteDescription(description)
    if (description?.type === 'offer') await this.describe(peer)
    if (candidate) await peer.line.addIceCandidate(candidate).catch(() => {})
    if (data) this.emit('data', from, data.topic, data.text)
    if (wants) peer.wants = wants
    // A description also calls for feeding, since wishes may have come before the line had
    // channels to put tracks on.
    if (wants || description) this.feed(peer)
    const before = peer.sending
    peer.sending = sending ?? before
    for (const kind of KINDS.filter(each => peer.sending[each] !== before[each])) {
      // From `{}` to `{ audio: false }` gives `published`; from there to `{ audio: true }` gives
      // `muted` with false.
      if (before[kind] === undefined) this.emit('published', from, kind)
      else this.emit('muted', from, kind, !peer.sending[kind])
    }
  }

  private feed(peer: Peer): void {
    for (const kind of KINDS) {
      // Null takes the track off the sender, so an unwanted or missing kind sends nothing.
      const track = (peer.wants[kind] && this.mine.get(kind)) || null
      channel(peer, kind)
        ?.sender.replaceTrack(track)
        .catch(() => {})
    }
  }

  private tellWishes({ identity, subscribed, paused }: Peer): void {
    this.write({ wants: Object.fromEntries(KINDS.map(kind => [kind, subscribed[kind] && !paused[kind]])) }, identity)
  }

  private findSpeakers(): void {
    const isSpeaking = (peer: Peer) => {
      const [source] = channel(peer, 'audio')?.receiver.getSynchronizationSources() ?? []
      if ((source?.audioLevel ?? 0) > SPEAKING_LEVEL) peer.spokeAt = Date.now()
      // Someone last loud 900 ms ago still counts, at 1000 ms no more; muting ends it at once.
      return peer.sending.audio && Date.now() - (peer.spokeAt ?? 0) < PAUSE_MS
    }
    this.emit(
      'speakers',
      [...this.others.values()].filter(isSpeaking).map(peer => peer.identity),
    )
  }

  private write(letter: Letter, to?: string): void {
    const { post } = this
    // Each post waits for the one before it, and a failed one is swallowed so that later letters
    // still go out.
    this.outbox = this.outbox.then(() => post?.(JSON.stringify({ to, letter }))).catch(() => {})
  }

  private close(reason: string): void {
    // Aborting comes first, ending the stream and pending posts; listeners hear last, when the
    // room is already empty.
    this.stay?.abort()
    this.isConnected = false
    for (const { line } of this.others.values()) line.close()
    for (const track of this.mine.values()) track.stop()
    for (const all of [this.others, this.mine, this.speakers]) all.clear()
    this.emit('disconnected', reason)
  }
}
