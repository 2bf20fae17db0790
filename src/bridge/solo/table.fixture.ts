import { ManualClock } from '../../base/clock'
import { DDSolver } from '../../dds/bridge/solver'
import { PreferansSolver } from '../../dds/preferans/solver'
import { recordOf } from '../../gate/read'
import type { Deal } from './deal'
import { Frames } from './frames'
import { Play } from './play'
import { Progress } from './progress'
import { Puzzle } from './puzzle'
import { Robots, type Thinkers } from './robots'
import { dealBoard } from './setup'
import { readStartData } from './start-data'

const bridge = await new DDSolver().load()
const ALL_CARDS = 3

const solvers: Thinkers = {
  async solve(game, question) {
    if (game === 'pref') return recordOf(new PreferansSolver().handle(question))
    return recordOf(bridge.nextPlays(question.board, question.trump, question.plays, ALL_CARDS))
  },
  askService: async (_, { legal }) => String(legal).slice(0, 2),
}

/** The rules of a solo table without a page: the real solvers, a manual clock, and every line that was fed. */
export class TestSolo {
  readonly lines: string[] = []
  readonly alerts: string[] = []
  readonly clock = new ManualClock()
  readonly frames = new Frames('t', {
    feed: text => void this.lines.push(...text.replace('SET _solo_t', '').trim().split('\n')),
    on: () => () => {},
    dropLocal() {},
  })
  readonly progress = new Progress(() => {}, this.clock)
  readonly play: Play = new Play(this)
  readonly puzzle: Puzzle = new Puzzle(this)
  readonly robots: Robots
  readonly deal: Deal
  hasSequel = false

  /** `board`: one that was read from a file, in place of the query. */
  constructor(query: string, thinkers: Partial<Thinkers> = {}, board?: object) {
    const { payload } = readStartData(board ?? Object.fromEntries(new URLSearchParams(query.replaceAll(' ', '&'))))
    this.robots = new Robots(this, { ...solvers, ...thinkers }, () => 0)
    this.deal = dealBoard(payload, payload.game === 'pref' ? 'pref' : 'bridge', this.frames, text =>
      this.alerts.push(text),
    )
  }

  startPhase(): void {
    this.play.startPhase()
  }
  positionChanged(): void {
    this.progress.keepState(this.deal)
  }
  showTexts(): void {}
  solved(): void {}

  /** The value that the record was given last. */
  last(record: string): string | undefined {
    const line = this.lines.findLast(line => line === `.${record}` || line.startsWith(`.${record} `))
    return line?.slice(record.length + 2)
  }

  /** Lets the robots think and play. */
  async wait(rounds = 8): Promise<void> {
    for (let round = 0; round < rounds; round++) {
      await new Promise(resolve => setImmediate(resolve))
      await this.clock.advance(600)
    }
  }

  /** Plays the user's cards, and lets the robots answer each. */
  async playCards(cards: string): Promise<void> {
    for (const card of cards.split(' ')) {
      await this.wait()
      this.play.tryCard(card)
    }
    await this.wait()
  }
}
