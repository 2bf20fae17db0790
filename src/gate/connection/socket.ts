import type { Clock } from '../../base/clock'
import type { Journal } from '../diagnostics/journal'
import { visibleControls } from '../protocol/values'

/** The part of the platform's websocket that the gate uses. */
export interface GateSocket {
  readonly readyState: number
  onopen: ((event: never) => void) | null
  onmessage: ((event: never) => void) | null
  onerror: ((event: never) => void) | null
  onclose: ((event: never) => void) | null
  send(text: string): void
  close(): void
}

/** The ready state of an open socket, as the platform numbers them; what is closing or closed has a greater one. */
export const OPEN = 1

/** The open socket and the lines that go through it. */
export class Wire {
  /** There from the moment it opens until its close is known. */
  socket: GateSocket | undefined
  openedAt = 0
  lastInboundAt = 0
  readonly traffic = { bytesSent: 0, bytesReceived: 0, messagesSent: 0, messagesReceived: 0 }

  constructor(
    private readonly journal: Journal,
    private readonly clock: Clock,
  ) {}

  get connected(): boolean {
    return this.socket !== undefined
  }

  /** Writes one line. What cannot be written is dropped: whoever needs an answer waits for it or writes again. */
  write(line: string): void {
    const frame = line.endsWith('\n') ? line : `${line}\n`
    const newlineAt = frame.indexOf('\n')
    if (newlineAt < frame.length - 1) {
      this.journal.anomaly('embedded-newline', 'an outgoing frame held an embedded line feed and was dropped', {
        frame: visibleControls(line.slice(0, 200)),
        newlineAt,
        lineLength: line.length,
        frameLength: frame.length,
      })
      return
    }
    if (!this.socket) {
      const detail = { frame: line.slice(0, 80), readyState: null }
      this.journal.anomaly('send-without-socket', 'a frame was written with no open socket — dropped', detail)
    } else if (this.socket.readyState > OPEN) {
      this.journal.note(`frame dropped, the socket is closing: ${line.slice(0, 80)}`)
    } else {
      this.socket.send(frame)
      this.traffic.bytesSent += frame.length
      this.traffic.messagesSent++
      if (frame.length > 1) this.journal.sent(frame.slice(0, -1))
    }
  }

  /** Counts a received message. */
  count(text: string): void {
    this.lastInboundAt = this.clock.now()
    this.traffic.bytesReceived += text.length
    this.traffic.messagesReceived++
  }
}
