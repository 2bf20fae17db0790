/*
 * Stands in for the room's client in tests, with the publications in a map and the peers in a
 * plain array. A test acts through publish, connect and disconnect, which emit the events that the
 * code under test listens to. Requests about the others' tracks are only noted in asked and change
 * no publication, so a track still reads as subscribed after a drop.
 */
import { type Kind, type Publication, RoomClient } from './room-client'

/** A room in memory: the test says who is there, and reads what was asked of the server. */
export class FakeRoom extends RoomClient {
  name = 'test'
  isConnected = false
  canPlayAudio = true
  peers: string[] = []
  /** "take audio 8", "drop video 8", "pause video 8", "resume audio 8". */
  readonly asked: string[] = []
  onSend = (_topic: string, _text: string, _to?: string): void => {}
  private readonly tracks = new Map<string, Publication>()

  constructor(readonly identity = '7') {
    super()
  }

  publish(identity: string, kind: Kind, capture?: MediaStreamTrack): void {
    // The user's own identity must stay out of peers, which holds the others only.
    if (identity !== this.identity && !this.peers.includes(identity)) this.peers.push(identity)
    // Stored before the event goes out, so that a listener can already look the publication up.
    this.tracks.set(`${kind} ${identity}`, { isMuted: false, isSubscribed: true, capture })
    if (identity !== this.identity) this.emit('subscribed', identity, kind)
  }

  async connect(): Promise<void> {
    this.isConnected = true
    this.emit('connected')
  }

  async disconnect(reason = 'CLIENT_INITIATED'): Promise<void> {
    this.isConnected = false
    this.emit('disconnected', reason)
  }

  async startAudio(): Promise<void> {}
  attach(): void {}

  nameOf(identity: string): string {
    return `Player ${identity}`
  }

  publication(identity: string, kind: Kind): Publication | undefined {
    return this.tracks.get(`${kind} ${identity}`)
  }

  subscribe(identity: string, kind: Kind, on: boolean): void {
    this.asked.push(`${on ? 'take' : 'drop'} ${kind} ${identity}`)
  }

  forward(identity: string, kind: Kind, on: boolean): void {
    this.asked.push(`${on ? 'resume' : 'pause'} ${kind} ${identity}`)
  }

  async setDevice(kind: Kind, on: boolean): Promise<void> {
    // Switching off also leaves a publication, a muted one, and emits nothing.
    this.tracks.set(`${kind} ${this.identity}`, { isMuted: !on, isSubscribed: true, capture: undefined })
  }

  async send(topic: string, text: string, to?: string): Promise<void> {
    this.onSend(topic, text, to)
  }
}
