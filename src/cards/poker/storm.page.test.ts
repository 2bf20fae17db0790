/*
 * Plays random poker games over a line that is slow, splits its news and is often dropped, and
 * checks that the client never answers a question the user did not see. A referee holds the true
 * game; `Service` passes its records on through a fake clock and notes each decision with the
 * question told by then. The test presses buttons, drops the line and lets others act, then waits
 * for quiet and compares screen and referee. One seeded generator drives delays, order and
 * presses, so a game can be repeated by its number.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { seededRandom } from '../../base/clock'
import { acceptTopic, type FakePage, type FakeSocket, URL_A } from '../../gate/gate.fixture'
import { livePage } from '../../gate/page'
import { setUid } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { defineModules } from '../../runtime/modules/loader'
import { swiper } from '../../runtime/shell/swiper'
import { tableModules } from '../../table/modules'
import { Vgame } from '../../table/vgame'
import { cardsModules } from '../modules'
import type { Poker } from './poker'
import { Referee } from './referee.fixture'
import '../../styles/main.css'
import '../../styles/game.css'
import '../../styles/cards.css'
import '../../styles/poker.css'

// Vitest lifts this call above the imports, so the factory has to import the fixture itself.
vi.mock('../../gate/page', async () => {
  const { FakePage } = await import('../../gate/gate.fixture')
  return { livePage: new FakePage() }
})

const page = livePage as unknown as FakePage
const { clock } = page
const idle = () => new Promise<void>(resolve => Bus.delay(() => resolve()))
/**
 * One lot is drawn for each item before sorting. A comparator that drew at random would contradict
 * itself and use up an unpredictable share of the seeded numbers.
 */
const shuffled = <T>(items: readonly T[], random: () => number) =>
  items
    .map(item => ({ item, lot: random() }))
    .sort((a, b) => a.lot - b.lot)
    .map(({ item }) => item)

/**
 * Tested on the command as it stands on the line. A "pre" command counts only when it ends in 1;
 * one that ends in 0 takes the choice back and decides nothing.
 */
const DECISION = /^(?:call|bet|pre.*1$)/

/** A line on which everything takes its time, in order, and all that is under way is lost with it. */
class Service {
  readonly topic: string
  readonly referee: Referee
  /** What the user's decisions answer, as far as the client has been told; empty while it hears the half of it. */
  told = ''
  /** The commands that reached the line, each with what was told by then. */
  readonly written: { command: string; question: string }[] = []
  /** The question for which the seat has a decision ready. */
  ready = ''
  /**
   * The records as of the last telling, against which `tellNews` finds the changes.
   */
  private sent = new Map<string, unknown>()
  private readonly answers = new Map<string, string>()
  /**
   * The latest arrival time given out so far; nothing scheduled afterwards may arrive earlier.
   */
  private arrival = 0
  underWay = 0

  constructor(
    id: number,
    private readonly random: () => number,
  ) {
    this.topic = `game_${id}`
    this.referee = new Referee(random)
  }

  serve(socket: FakeSocket): void {
    socket.onLine = line => {
      if (line.startsWith('LOGIN')) this.later(socket, () => socket.receive('AUTH {"uid":"7"}'))
      if (line === `SUBSCRIBE ${this.topic}`) this.later(socket, () => this.tellAll(socket))
      else acceptTopic(socket, line)
      const [, tag = '', idemp = '', command] =
        /^CALL -tag=(\d+)(?: -idemp=(\d+))? .*type=move .*data="(.*?)"/.exec(line) ?? []
      if (command === undefined) return
      // Noted at once, before the delay, because the decision has to be judged by what the client
      // knew when it sent it.
      if (DECISION.test(command)) this.written.push({ command: decodeURIComponent(command), question: this.told })
      this.later(socket, () => {
        // A call repeated with the same -idemp gets the stored answer and is not carried out
        // twice. This matters when the line drops after the move was made but before its reply
        // arrived.
        const answer = this.answers.get(idemp) ?? JSON.stringify({ ok: this.take(decodeURIComponent(command)) })
        this.answers.set(idemp, answer)
        this.tellNews(socket)
        // Scheduled after the two halves of the news, so the reply never overtakes the changes
        // that the move has caused.
        this.later(socket, () => socket.receive(`REPLY ${tag} ${answer}`))
      })
    }
    socket.open()
  }

  /** The changes, in any order and in one message or two. */
  tellNews(socket: FakeSocket): void {
    // The question is read here together with the records. The referee may have moved on by the
    // time the second half arrives, and `told` must name the question that this news belongs to.
    const { records, events, question } = this.referee
    const isNew = ([record, value]: [string, unknown]) =>
      record !== 'flops' && JSON.stringify(this.sent.get(record)) !== JSON.stringify(value)
    const lines = shuffled([...records].filter(isNew), this.random).map(([record, value]) =>
      this.line('SET', record, value),
    )
    // Events keep their order and go ahead of the shuffled records; `splice(0)` empties the
    // referee's list, so none is sent twice.
    const news = [...events.splice(0).map(([name, value]) => this.line('SEND', name, value)), ...lines]
    this.sent = records
    // With 5 lines and a draw of 0.5, two go in the first message and three in the second. The
    // first may be empty, the second only when there is no news.
    const half = Math.floor(this.random() * news.length)
    this.later(socket, () => {
      // Between the halves the client holds a mixture of old and new, so no question counts as
      // told.
      this.told = ''
      socket.receive(...news.slice(0, half))
    })
    this.later(socket, () => {
      socket.receive(...news.slice(half))
      this.told = question
    })
  }

  private take(command: string): boolean {
    // Seat 0 is the user. An advance choice does not reach the referee; it is kept in `ready`,
    // tied to the question that is open when it arrives.
    if (!command.startsWith('pre.')) return this.referee.act(0, command)
    this.ready = command.endsWith('1') ? this.referee.question : ''
    return true
  }

  private tellAll(socket: FakeSocket): void {
    const { records, question } = this.referee
    this.sent = records
    // The full set of records replaces pending events, which would otherwise be sent after a state
    // that already includes them.
    this.referee.events = []
    const lines = shuffled([...records], this.random).map(([record, value]) => this.line('SET', record, value))
    socket.receive(`TOPIC ${this.topic} SUBSCRIBED`, ...lines)
    this.told = question
  }

  private line(verb: string, record: string, value: unknown): string {
    const text = typeof value === 'string' ? value : JSON.stringify(value)
    // A record whose name starts with "#" follows the topic directly; others are joined by a dot.
    return `${verb} ${this.topic}${record.startsWith('#') ? '' : '.'}${record} ${text}`
  }

  private later(socket: FakeSocket, act: () => void): void {
    // At time 1000, with the last arrival at 1150 and a draw worth 40, the new arrival stays at
    // 1150 instead of 1040.
    this.arrival = Math.max(this.arrival, clock.now() + this.random() * 200)
    this.underWay++
    clock.after(this.arrival - clock.now(), () => {
      // Counted down even when the socket has closed meanwhile. The act is then lost, but `rest`
      // must not wait for it.
      this.underWay--
      if (socket.readyState === 1) act()
    })
  }
}

beforeAll(() => {
  vi.stubGlobal('requestIdleCallback', (run: () => void) => setTimeout(run))
  defineModules({ ...tableModules, ...cardsModules })
  const stack = swiper()
  stack.setParent(document.body)
  Object.assign(stack.holder.style, { width: '1000px', height: '700px' })
  setUid('7', 'test')
  wsGate.login('t').connect(URL_A)
})

let lastId = 500

test.each([1, 2, 3])('no decision at poker meets another question than the one on the screen: game %i', async seed => {
  const random = seededRandom(seed)
  // The number goes up for each game, so that no two games share a topic.
  const service = new Service(++lastId, random)
  const pass = async (ms: number) => {
    await clock.advance(ms)
    await idle()
  }
  const connect = () => page.socket.readyState === 0 && service.serve(page.socket)
  connect()
  // An open line may still belong to the service of the former game. Dropping it makes the client
  // open a new one, which `rest` hands to this service.
  if (page.socket.readyState === 1) page.socket.drop()
  const vgame = new Vgame({ id: service.topic, type: 'poker', clock })
  const game = (await vgame.whenReady)!
  game.floatme()
  const poker = game.kind as Poker
  const find = (selector: string) =>
    [...poker.panel.querySelectorAll<HTMLElement>(selector)].find(
      button => button.checkVisibility() && !button.matches(':disabled'),
    )
  /** What was pressed, by what was asked on the screen. */
  const pressed: { command: RegExp; question: string }[] = []

  const press = (selector: string, command?: RegExp) => {
    const button = find(selector)
    // Nothing is pressed while the client is between two halves of the news, as no single question
    // could be noted for it.
    if (!button || !service.told) return false
    if (command) pressed.push({ command, question: service.told })
    button.click()
    return true
  }
  /** The line is there, and nothing is on its way. */
  const rest = async () => {
    // At least four rounds pass, two seconds in all, so that a reconnection has time to begin.
    // After 100 rounds it gives up quietly and leaves the verdict to the comparison.
    for (let round = 0; round < 100; round++) {
      connect()
      await pass(500)
      if (page.socket.readyState === 1 && service.underWay === 0 && wsGate.connPhase.phase === 'online' && round > 2)
        return
    }
  }
  /** The question for which the user has picked "All-In". */
  let picked = ''
  const numberOn = (selector: string) => {
    const button = find(selector)
    // Reads the digits at the end of the label: "Call 40" gives 40, a label without digits 0, and
    // a missing button false.
    return !!button && Number(/\d*$/.exec(button.textContent))
  }
  const shown = () => ({
    flop: poker.centre.cards[0],
    hand: poker.seats.boxes[0]!.hand.cards.map(({ str }) => str).sort(),
    bets: [0, 1, 2].map(seat => Number(poker.seats.arrbets[seat]?.split(' ')[1] ?? 0)),
    cash: game.stakes.cash.map(Number),
    price: numberOn('[name=call]'),
    raise: picked !== service.told && numberOn('[name=bet_go]'),
  })
  const truth = () => {
    const { board, hand, bets, stacks, turn, leastRaise } = service.referee
    // Both sides are brought to one form: the hand is cut into two cards of two characters and
    // sorted, and the raise is left out once "All-In" was picked for this question.
    return {
      flop: board.join(''),
      hand: [hand.slice(0, 2), hand.slice(2)].sort(),
      bets,
      cash: stacks,
      price: turn === 0 && service.referee.price(0),
      raise: picked !== service.told && turn === 0 && leastRaise,
    }
  }

  const pressSomething = () => {
    const lot = random()
    // Picking "All-In" only sets the amount, so it is not noted as a decision. When that button
    // cannot be pressed, the same lot falls through to the bet.
    if (lot < 0.3 && press('[name=bet_fast]:last-child')) picked = service.told
    else if (lot < 0.5) press('[name=bet_go]', /^bet/)
    else press('[name=call]', /^call$/) || press('[name=pre_call]', /^pre/)
  }

  await rest()
  for (let step = 0; step < 30; step++) {
    pressSomething()
    if (random() < 0.6) page.socket.drop()
    await pass(random() * 300)
    pressSomething()
    for (let acts = Math.floor(random() * 6); acts > 0; acts--) {
      service.referee.somebodyActs()
      // Without an open line the changes are not sent; the next subscription tells everything.
      if (page.socket.readyState === 1) service.tellNews(page.socket)
      await pass(random() * 200)
    }
    await rest()
    expect(shown()).toEqual(truth())
    const { ready } = service
    // Only presses noted with /^pre/ match the word "pre", so a call or bet made on the same
    // question does not excuse an advance choice.
    const isMeant = pressed.some(({ command, question }) => command.test('pre') && question === ready)
    expect(ready !== service.referee.question || isMeant, `ready for ${ready}`).toBe(true)
  }
  for (const { command, question } of service.written) {
    expect(
      pressed.some(press => press.command.test(command) && press.question === question),
      `${command} at ${question}`,
    ).toBe(true)
  }
  // Guards against an empty success: with no decisions written, the loop above would check
  // nothing.
  expect(service.written.length).toBeGreaterThan(5)
  vgame.release()
})
