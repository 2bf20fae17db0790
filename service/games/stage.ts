import type { Topics } from '../topics'
import type { Records, Told } from './referee'

/** Records that ask a seat for something. The client closes the question when it answers, so a next one is told even if it reads the same. */
export const QUESTIONS = ['move', 'dialog', 'inquiry', 'bidbox', 'openmove', 'draw']

interface Manner {
  quiet?: readonly string[] | undefined
  /** Quiet records are told. */
  isFresh?: boolean | undefined
  /** The seat that has just answered. */
  mover?: number | undefined
}

/** The topics of one table: the public one and a private one for each seat. */
export class Stage {
  /** Names of the records on show, by topic. */
  private readonly shown = new Map<string, string[]>()

  constructor(
    private readonly topics: Topics,
    private readonly item: string,
  ) {}

  topicOf(seat?: number | 'kibi'): string {
    return seat === undefined ? this.item : `${this.item}#${seat}`
  }

  tell(...events: readonly Told[]): void {
    for (const [record, value, seat] of events) this.topics.send(this.topicOf(seat), record, value)
  }

  /** Shows these records in place of those shown before, for all or for one seat. */
  show(records: Records, seat: number | 'kibi' | undefined, { quiet = [], isFresh, mover }: Manner = {}): void {
    const topic = this.topicOf(seat)
    const gone = (this.shown.get(topic) ?? []).filter(name => !(name in records))
    this.shown.set(topic, Object.keys(records))
    const hasAnswered = mover !== undefined && (seat ?? mover) === mover
    for (const name of [...gone, ...Object.keys(records)]) {
      const value = records[name]
      if (quiet.includes(name) && !isFresh) this.topics.keep(topic, name, value)
      else if (quiet.includes(name) || (hasAnswered && value && QUESTIONS.includes(name)))
        this.topics.repeat(topic, name, value)
      else this.topics.set(topic, name, value)
    }
  }
}
