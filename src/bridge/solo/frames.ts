import type { Gate } from '../../gate/gate'

/** Records in the order in which the table is to hear them; an empty text clears one. */
export type Records = Readonly<Record<string, string | number | object | undefined>>

/** Names and titles come from links and files: a line break in one would begin a line of its own. */
const oneLine = (text: string): string => text.replace(/[\p{Cc}\p{Zl}\p{Zp}]/gu, ' ')

/** Feeds the records of a local topic to the gate, as the service would send them. Nothing reaches the network. */
export class Frames {
  readonly topic: string
  private isMuted = false
  private isClosed = false
  private isAnnounced = false
  private readonly stopListening: () => void

  constructor(
    id: string,
    private readonly gate: Pick<Gate, 'feed' | 'on' | 'dropLocal'>,
  ) {
    // The id may come from a link too.
    this.topic = `_solo_${id.replace(/[^\w-]/g, character => `-${character.charCodeAt(0)}`)}`
    this.stopListening = gate.on('open', () => (this.isAnnounced = false))
  }

  /** One frame; a record without a value is left out. */
  set(records: Records): void {
    const given = Object.entries(records).filter(([, value]) => value !== undefined)
    const lines = given.map(([name, value]) => `.${name} ${typeof value === 'object' ? JSON.stringify(value) : value}`)
    this.send(lines.map(oneLine).join('\n'))
  }

  /** Lines such as ".tricks 2,1,0,0". Only those of this topic pass. */
  send(text: string): void {
    const own = `SET ${this.topic}`
    const lines = text
      .split('\n')
      .map(line => oneLine(line).trim())
      .filter(line => line.startsWith('.') || line.startsWith(`${own}.`))
    if (this.isMuted || this.isClosed || lines.length === 0) return
    if (!this.isAnnounced) this.gate.feed(`STATUS ${this.topic} SUBSCRIBED\n`)
    this.isAnnounced = true
    this.gate.feed(`${lines[0]?.startsWith('.') ? own : ''}${lines.join('\n')}\n`)
  }

  mute(): void {
    this.isMuted = true
  }

  unmute(): void {
    this.isMuted = false
  }

  close(): void {
    this.stopListening()
    this.gate.dropLocal(this.topic)
    this.isClosed = true
  }
}
