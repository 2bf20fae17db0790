import type { Kind } from '../../src/table/video/room-client'

/** What a participant publishes: true when it is on, false when muted. */
export type Sending = Partial<Record<Kind, boolean>>

/** What one browser tells another through the service. */
export interface Letter {
  sending?: Sending
  /** Which of the addressee's tracks the sender wants to get. */
  wants?: Sending
  description?: RTCSessionDescriptionInit
  candidate?: RTCIceCandidateInit
  data?: { topic: string; text: string }
}

export interface Member {
  identity: string
  name: string
  sending: Sending
}

/** A line of the stream that the service sends to each participant. */
export type News =
  | { type: 'welcome'; room: string; identity: string; members: Member[] }
  | { type: 'joined'; member: Member }
  | { type: 'left'; identity: string }
  | { type: 'letter'; from: string; letter: Letter }
  | { type: 'closed'; reason: string }
