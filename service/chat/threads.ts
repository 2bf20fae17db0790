/** A line as the service keeps it. */
export interface Said {
  id: string
  /** The two names of its number: one for each way of chatting. */
  no: number
  seq: number
  time: number
  f: string
  text: string
  serverseed: string
  [field: string]: unknown
}

/** How one person stands with a chat. */
export interface Standing {
  lastreadno: number
  /** The person has cleared the lines up to this number. */
  cleared: number
  mute: boolean
  pinned?: boolean
}

const KEPT = 500

/** One chat, named by its key: "dm:17:19" (the smaller id first), "room:9", "team:12", "table:101", "event:77". */
export class Thread {
  readonly kind: string
  readonly id: string
  lines: Said[] = []
  count = 0
  private readonly standings = new Map<string, Standing>()

  constructor(readonly key: string) {
    const [kind = '', ...rest] = key.split(':')
    this.kind = kind
    this.id = rest.join(':')
  }

  add(line: Pick<Said, 'time' | 'f' | 'text'> & Record<string, unknown>): Said {
    const no = ++this.count
    const id = `${this.key}#${no}`
    const said = { ...line, id, no, seq: no, serverseed: `s-${id}` }
    this.lines = [...this.lines, said].slice(-KEPT)
    return said
  }

  standing(uid: string): Standing {
    let standing = this.standings.get(uid)
    if (!standing) this.standings.set(uid, (standing = { lastreadno: 0, cleared: 0, mute: false }))
    return standing
  }

  linesFor(uid: string): Said[] {
    return this.lines.filter(({ no }) => no > this.standing(uid).cleared)
  }

  /** What the game service calls the chat. */
  get chatid(): string {
    return this.kind === 'dm' ? this.id.replace(':', '-') : `${this.kind === 'table' ? 'game' : this.kind}_${this.id}`
  }
}

export const dmKey = (...pair: string[]): string =>
  `dm:${pair.sort((one, other) => Number(one) - Number(other) || one.localeCompare(other)).join(':')}`
