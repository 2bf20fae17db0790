import type { End } from '../../base/scope'

export type Kind = 'audio' | 'video'
export const KINDS: readonly Kind[] = ['video', 'audio']

/** The side of the square that a camera sends, in pixels. */
export const CAMERA_SIZE = 320

/** The reason of a disconnection when the same person has joined from another window. */
export const DUPLICATE = 'DUPLICATE_IDENTITY'

/** Somebody's camera or microphone in the room. */
export interface Publication {
  readonly isMuted: boolean
  readonly isSubscribed: boolean
  readonly capture: MediaStreamTrack | undefined
}

/** Participants are named by their identity, which is the person's id. */
export interface RoomEvents {
  connected: []
  /** Also after an attempt to connect that failed. */
  disconnected: [reason: string]
  joined: [identity: string]
  left: [identity: string]
  /** Of the others only. */
  published: [identity: string, kind: Kind]
  subscribed: [identity: string, kind: Kind]
  muted: [identity: string, kind: Kind, isMuted: boolean]
  /** One of my own tracks came, anybody's went, or the client has mended the connection by itself. */
  changed: []
  speakers: [identities: readonly string[]]
  data: [identity: string, topic: string, text: string]
  /** The browser began or ceased to let sound play. */
  playback: []
}

/** What the table needs of a video room's client. Nothing is received before it is subscribed. */
export abstract class RoomClient {
  abstract readonly name: string
  abstract readonly identity: string
  abstract readonly isConnected: boolean
  abstract readonly canPlayAudio: boolean
  /** Everybody but me. */
  abstract readonly peers: readonly string[]
  private readonly listeners = new Set<{ event: string; listener: (...values: never) => void }>()

  abstract connect(address: string, token: string): Promise<void>
  /** Also releases camera and microphone, as every disconnection does. */
  abstract disconnect(): Promise<void>
  abstract startAudio(): Promise<void>
  abstract nameOf(identity: string): string
  abstract publication(identity: string, kind: Kind): Publication | undefined
  abstract attach(identity: string, kind: Kind, element: HTMLMediaElement): void
  abstract subscribe(identity: string, kind: Kind, on: boolean): void
  /** Pauses or resumes a subscribed track at the server. */
  abstract forward(identity: string, kind: Kind, on: boolean): void
  /** Publishes my device the first time, and mutes or unmutes it afterwards. */
  abstract setDevice(kind: Kind, on: boolean): Promise<void>
  /** Reliably, to one participant or to all. */
  abstract send(topic: string, text: string, to?: string): Promise<void>

  isSending(kind: Kind): boolean {
    return this.publication(this.identity, kind)?.isMuted === false
  }

  on<K extends keyof RoomEvents>(event: K, listener: (...values: RoomEvents[K]) => void): End {
    const entry = { event, listener }
    this.listeners.add(entry)
    return () => void this.listeners.delete(entry)
  }

  emit<K extends keyof RoomEvents>(event: K, ...values: RoomEvents[K]): void {
    for (const entry of [...this.listeners]) {
      if (entry.event === event) (entry.listener as (...values: RoomEvents[K]) => void)(...values)
    }
  }
}

export type RoomClientClass = new () => RoomClient
