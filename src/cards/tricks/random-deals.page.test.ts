/*
 * Plays random deals of several card games on a real page against a simulated service, and checks
 * after each step that the cards lie where the service's records say. Service keeps the referee's
 * state and turns it into lines on the fake socket. For each step happen picks one event, such as
 * a press, an undo or an outage, then pass lets clock and animations run and wrongCards compares.
 * One seeded generator drives both the deal and the events. The socket handler reads the module's
 * current service, so each test must set it before it opens a table.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { parseCommand } from '../../../service/command'
import { bridge } from '../../../service/games/cards/bridge'
import { durak, passingDurak } from '../../../service/games/cards/durak'
import { preferans } from '../../../service/games/cards/preferans'
import { CARD_SHOWS } from '../../../service/games/exhibitions/cards'
import { type HostedGame, type Referee, robotMove, type Step, type Told } from '../../../service/games/referee'
import { Bus } from '../../base/bus'
import { type Random, seededRandom } from '../../base/clock'
import { stored } from '../../base/storage'
import { acceptTopic, type FakePage, URL_A } from '../../gate/gate.fixture'
import { livePage } from '../../gate/page'
import { setUid } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { defineModules } from '../../runtime/modules/loader'
import { swiper } from '../../runtime/shell/swiper'
import { tableModules } from '../../table/modules'
import { picture, without } from '../../table/picture.fixture'
import { Vgame } from '../../table/vgame'
import { pretendSheet } from '../deck/table.fixture'
import { cardsModules } from '../modules'
import { Cards } from './cards'
import '../../styles/main.css'
import '../../styles/game.css'
import '../../styles/cards.css'

// Vitest lifts this call above the imports, so the factory has to import the fixture itself.
vi.mock('../../gate/page', async () => {
  const { FakePage } = await import('../../gate/gate.fixture')
  return { livePage: new FakePage() }
})

/** `DEAL_SEEDS=7,8,9 npx vitest run --project page random-deals` plays other deals, and more of each. */
const OTHER_SEEDS = String(import.meta.env.DEAL_SEEDS || '')
const SEEDS = OTHER_SEEDS ? OTHER_SEEDS.split(',').map(Number) : [1]
/**
 * The table is opened afresh at each multiple of 40 steps: once in a run of 40, and after steps
 * 40, 80 and 120 in a run of 150. Fewer than 40 steps would skip that comparison.
 */
const STEPS = OTHER_SEEDS ? 150 : 40
const ME = 0

const page = livePage as unknown as FakePage
/**
 * Records are compared and sent as this text. A missing one becomes the empty string, so a record
 * that is gone equals one that is empty.
 */
const textOf = (value: unknown = '') => (typeof value === 'string' ? value : JSON.stringify(value))
const idle = () => new Promise<void>(resolve => Bus.delay(() => resolve()))

type Records = Record<string, unknown>
type State = object
/** "early": the service says yes, tells the old hand again, and only then of the card. */
type Answer = 'take' | 'refuse' | 'silence' | 'early'

let lastId = 500

/** Holds a table of its own, whose truth is the referee's. */
class Service {
  readonly topic = `game_${++lastId}`
  state: State
  /** What became of the user's moves: the answer by their marks, for those that come again after an outage. */
  readonly done = new Map<string, string>()
  answer: Answer = 'take'
  /**
   * Collected by the service and added to each comparison. The list is not emptied, so one fault
   * is enough to fail the step.
   */
  readonly faults: string[] = []
  /** After a trick the service offers the next lead only when it has paused. */
  isPausing = false
  /** Somebody else sits in the user's seat. */
  isAway = false
  /** What it has yet to tell. */
  late: Told[] = []
  /**
   * The records as last told. Comparing them with the present ones gives tell its changes, and
   * tellHandsAgain repeats them even when the state has moved on.
   */
  private told: Records = {}
  private isOver = false
  private readonly referee: Referee<State>
  /**
   * Each entry holds the state before its move, so that undo can simply put it back.
   */
  private past: { state: State; seat: number; move: string }[] = []

  constructor(
    private readonly game: HostedGame,
    private readonly random: Random,
  ) {
    this.referee = game.referee as Referee<State>
    this.state = this.referee.start(this.seats, random, { round: 0 }).state
    // A deal of bridge may be passed out.
    while (this.records.state !== 'cardplay') {
      // Nobody to move in bridge before the card play means a new deal; in the other games, move
      // goes on with seat -1 and resumes the referee.
      if (this.turn < 0 && game === bridge) this.state = this.referee.start(this.seats, random, { round: 0 }).state
      else this.move(this.turn, undefined)
    }
    this.told = this.records
    this.past = []
  }

  get seats(): number {
    return this.game.seats ?? (this.game === bridge ? 4 : 3)
  }

  /** -1 when nobody is to move. */
  get turn(): number {
    // The lowest seat with a legal move wins if several have one, and findIndex gives the -1.
    return Array.from({ length: this.seats }, (_, seat) => seat).findIndex(
      seat => this.referee.legal(this.state, seat).length > 0,
    )
  }

  get records(): Records {
    const { game, state, seats, turn } = this
    const id = String(game.record?.id)
    const waiting = turn < 0 ? '' : String(turn)
    const names = [this.isAway ? '107:Sub' : '7:Me', '101:Ann', '102:Bob', '103:Cid'].slice(0, seats).join()
    const info = { type: id === 'PREF' ? 'pref' : 'durak', group: 'cards', chainid: `cards-${id}`, sides: seats }
    // Own records carry the seat in their name, as in "#0.move". With a substitute in the seat
    // there are none, so tell sends the old ones as empty. During a pause the move stays in the
    // list but is blank.
    const own = Object.entries(this.isAway ? {} : this.referee.records(state, ME)).map(([name, value]) => [
      `#${ME}.${name}`,
      name === 'move' && this.isPausing ? '' : value,
    ])
    return {
      game: { ...info, ...(game === bridge && { id: 'BRIDGE', type: 'bridge', pairs: 1 }), ...game.record },
      players: names,
      arrows: waiting,
      waiting,
      ...this.referee.records(state),
      ...Object.fromEntries(own),
    }
  }

  /** A robot moves for the seat, unless it is told what to do. */
  move(seat: number, move: string | undefined): readonly Told[] {
    const { referee, state, random } = this
    this.isPausing = false
    if (seat < 0) {
      this.past = []
      // A finished game starts a new deal and a halted one is resumed. Neither can be undone,
      // which is why the past is dropped first.
      return this.take(this.isOver ? referee.start(this.seats, random, { round: 0 }) : referee.resume!(state, random))
    }
    const choice = move ?? robotMove(referee, state, seat, random)
    const step = referee.apply(state, seat, choice, random)
    this.past.push({ state, seat, move: choice })
    return this.take(step)
  }

  private take({ state, events = [], pause }: Step<State>): readonly Told[] {
    this.state = state
    // The turn is worked out from the state, so the state has to be set before this line. Nobody
    // to move with a pause given means that the game goes on after it.
    this.isOver = this.turn < 0 && pause === undefined
    return events
  }

  /** The last card is taken back, and a trick that it ended returns. */
  undo(): readonly Told[] {
    this.isPausing = false
    const last = this.past.pop()
    // Events are kept under the state before the move, the same object that the past holds.
    const played = last && this.events.get(last.state)
    if (!last || !played) return []
    const [, card] = played.find(([name]) => name === 'cardmove')!
    const swept = played.find(([name]) => name === 'trickdone')
    // Read before the state is put back, because the older state has another last trick.
    const trick = textOf(this.records.tricklast)
    this.state = last.state
    const { plno } = (swept?.[1] ?? {}) as { plno?: number }
    return [...(swept ? [['unflop', { plno, cards: trick }] as const] : []), ['undocardmove', card]]
  }
  readonly events = new Map<State, readonly Told[]>()

  tell(events: readonly Told[]): void {
    const { records } = this
    const names = [...new Set([...Object.keys(this.told), ...Object.keys(records)])]
    const isQuiet = (name: string) => this.game.referee.quiet?.includes(name)
    // Names come from both the old and the new records, so one that has vanished is sent too, with
    // empty text.
    const changed = names.filter(name => !isQuiet(name) && textOf(this.told[name]) !== textOf(records[name]))
    this.told = records
    const heard = events.filter(([, , seat]) => seat === undefined || seat === ME)
    const lines = heard.map(([name, value]) => `SEND ${this.topic}.${name} ${textOf(value)}`)
    // Only events have an order. The one that empties the table comes first.
    const least = lines.findIndex(line => line.endsWith('newdeal')) + 1
    for (const name of changed) {
      // A changed record may land anywhere among the events, but not before "newdeal". With two
      // lines, the first of them "newdeal", least is 1; a draw of 0.1 gives floor(0.3) = 0, which
      // is raised to 1.
      const at = Math.max(least, Math.floor(this.random() * (lines.length + 1)))
      lines.splice(at, 0, this.line(name))
    }
    this.say(lines)
  }

  /** All that a new follower is told. */
  tellAll(): void {
    this.told = this.records
    const lines = Object.keys(this.told).filter(name => textOf(this.told[name]) !== '')
    this.say([`TOPIC ${this.topic} SUBSCRIBED`, ...lines.map(name => this.line(name))])
  }

  hear(line: string): void {
    if (line === `SUBSCRIBE ${this.topic}`) queueMicrotask(() => this.tellAll())
    else acceptTopic(page.socket, line)
    if (line.startsWith('LOGIN')) queueMicrotask(() => page.socket.receive('AUTH {"uid":"7"}'))
    // "CALL -tag=12 -idemp=5 x type=move" gives tag 12 and mark 5. Without -idemp the mark is the
    // empty string, and other lines leave the command undefined.
    const [, tag, mark = '', command] = /^CALL -tag=([1-9]\d*)(?: -idemp=(\d+))? \S+ (type=.*)$/.exec(line) ?? []
    if (!command) return
    const { type, fields } = parseCommand(command)
    const judge = () => (type === 'move' ? this.judge(fields.data!.replace(/^premoved /, '')) : '{"ok":true}')
    // A call that comes again under the same mark gets its first reply and is not judged again, so
    // its move is not played twice.
    const reply = this.done.get(mark) ?? judge()
    // Silence holds back only the reply: the move has been judged by now, and its result is stored
    // below.
    if (this.answer !== 'silence') queueMicrotask(() => page.socket.receive(`REPLY ${tag} ${reply}`))
    this.done.set(mark, reply)
  }

  private judge(move: string): string {
    // Comes before the referee is asked, so a refused move leaves the state as it is.
    if (this.answer === 'refuse') return '{"ok":false,"errcode":"busy"}'
    // A lead that comes in the pause is played after it.
    if (this.isPausing) return '{"ok":true}'
    if (!this.referee.legal(this.state, ME).includes(move)) {
      this.faults.push(`sent ${move}, which nobody offered`)
      return '{"ok":false,"errcode":"wrongmove"}'
    }
    const events = this.play(ME, move)
    // The state has moved on already; only the telling waits, until happen takes the events out of
    // late.
    if (this.answer === 'early') this.late = [...events]
    else this.tell(events)
    return '{"ok":true}'
  }

  /** Like `move`, and can be undone. */
  play(seat: number, move?: string): readonly Told[] {
    // Taken before the move, as undo looks the events up by this state.
    const { state } = this
    const events = this.move(seat, move)
    if (events.some(([name]) => name === 'cardmove')) this.events.set(state, events)
    else this.past = []
    const [, done] = (events.find(([name]) => name === 'trickdone') ?? []) as [string?, { next_real?: number }?]
    // A pause can follow only a trick that leaves the lead to the user, and then in about half the
    // cases. The draw is made only when the first condition holds.
    this.isPausing = done?.next_real === ME && this.random() < 0.5
    return this.isPausing
      ? events.map(([name, value]) => [name, value === done ? { ...done, pause: 1500 } : value])
      : events
  }

  /** Tells the hands once more, as they were told last. */
  tellHandsAgain(): void {
    // Fits names such as "hands" and "#0.1_cardhand".
    this.say(Object.keys(this.told).flatMap(name => (/hands?$/.test(name) ? this.line(name) : [])))
  }

  private line(name: string): string {
    // A seat's own record joins the topic without a dot, as in "game_501#0.move", while a public
    // one reads "game_501.hands".
    return `SET ${this.topic}${name.startsWith('#') ? '' : '.'}${name} ${textOf(this.told[name])}`
  }

  private say(lines: readonly string[]): void {
    // Lines told while the socket is not open are lost, though told has been updated. The page
    // catches up through tellAll when it subscribes again.
    if (page.socket.readyState === 1 && lines.length > 0) page.socket.receive(...lines)
  }
}

let service: Service

beforeAll(() => {
  vi.stubGlobal('requestIdleCallback', (run: () => void) => setTimeout(run))
  pretendSheet()
  defineModules({ ...tableModules, ...cardsModules })
  const stack = swiper()
  stack.setParent(document.body)
  Object.assign(stack.holder.style, { width: '1000px', height: '700px' })
  const openSocket = page.openSocket.bind(page)
  page.openSocket = (url, subprotocol) => {
    const socket = openSocket(url, subprotocol) as typeof page.socket
    socket.onLine = line => service.hear(line)
    // Opened in a microtask, so that the caller has the socket in hand before it opens. Sockets
    // made after an outage come through here as well.
    queueMicrotask(() => socket.open())
    return socket
  }
  setUid('7', 'test')
  stored.set('testaudience', '1')
})
afterAll(() => void vi.unstubAllGlobals())

async function pass(ms = 100): Promise<void> {
  await page.clock.advance(ms)
  // Calling finish on an animation without an end throws, so endless ones are left running.
  for (const motion of document.getAnimations())
    if (Number.isFinite(motion.effect?.getComputedTiming().endTime)) motion.finish()
  await idle()
  await new Promise(resolve => setTimeout(resolve))
}

/** What does not lie where the records tell. */
function wrongCards({ holders, battle, trick, input, game }: Cards): string[] {
  const { records } = service
  const sorted = (text: string) => holders.codesOf(text).filter(Boolean).sort().join(' ')
  const wrong: string[] = []
  const compare = (what: string, seen: string, told: string) => {
    if (seen !== told) wrong.push(`${what} shows "${seen}", is "${told}"`)
  }
  const open = textOf(records.hands).split(',')
  for (const [seat, hand] of holders.cardHolder.entries()) {
    const own = textOf(records[`#${ME}.${seat}_cardhand`] ?? records[`#${ME}.${seat}_hand`])
    // A hand that starts with "?" is hidden and counts as empty, so the page must show no known
    // cards there. The user's own record goes before the open one.
    const told = own || (open[seat]?.startsWith('?') ? '' : (open[seat] ?? ''))
    compare(
      `hand ${seat}`,
      hand.cards
        .map(card => card.str)
        .sort()
        .join(' '),
      sorted(told),
    )
  }
  if (records.battle) {
    const { lines } = records.battle as { lines: string[] }
    for (const [at, line] of lines.entries())
      compare(
        `line ${at}`,
        battle
          .line(at)!
          .cards.map(card => card.str)
          .join(' '),
        holders.codesOf(line).join(' '),
      )
  } else if (!trick.isShown) {
    // Skipped while a finished trick is still shown, since the page then differs from the records
    // on purpose. Cards are compared together with their seats, in any order.
    const played = holders.cardMove.flatMap((place, seat) => place.cards.map(card => seat + card.str))
    compare('trick', played.sort().join(), textOf(records.cardmoves).split(',').filter(Boolean).sort().join())
  }
  const strays = [...holders.cards.allSet].filter(card => card.isVisible && !card.owner?.has(card))
  if (strays.length > 0) wrong.push(`strays: ${strays.map(card => card.str)}`)
  const { on } = (records[`#${ME}.move`] || {}) as { on?: { cards?: string } }
  const offered = (on?.cards ?? '').split(',').flatMap(entry => holders.codesOf(entry.split(':')[0]!))
  // An entry may carry more after a colon, which was cut off above. Every card offered must be one
  // that can be dragged.
  const dead = offered.filter(code => !game.input.dragInfo?.drags.has(holders.cards.getCard(code!)!))
  if (dead.length > 0 || (offered.length > 0 && !input.onParams)) wrong.push(`offered, but cannot be pressed: ${dead}`)
  return wrong
}

/** The user plays a card that is offered, as if pressed. */
function press({ game }: Cards, random: Random): string {
  const { dragInfo } = game.input
  const cards = [...(dragInfo?.drags ?? [])]
  const card = cards[Math.floor(random() * cards.length)]
  // Plays through the drag's own doMove, to the first holder that would take the card.
  if (card) dragInfo!.doMove(card, card.dropHolders![0]!)
  return (card as { str?: string } | undefined)?.str ?? 'nothing'
}

async function lineReturns(): Promise<void> {
  // Waits at most 60 times 500 ms of the page's clock for the line, then 3 seconds more for what
  // follows.
  for (let round = 0; round < 60 && wsGate.connPhase.phase !== 'online'; round++) await pass(500)
  for (let round = 0; round < 6; round++) await pass(500)
}

/** A click on some card of the hand, which nobody offers yet: it is chosen for later, or led at once. */
function click({ holders, input }: Cards, seat: number, random: Random): string {
  const cards = holders.hand(seat)?.cards ?? []
  const card = cards[Math.floor(random() * cards.length)]
  if (card) input.handCardClick({ target: card } as unknown as MouseEvent)
  return card?.str ?? 'nothing'
}

/** The user has taken a trick, and may lead before the service asks for it. */
async function leadInPause(cards: Cards, random: Random): Promise<string> {
  const lot = random()
  const taker = Number(textOf(service.records.arrows))
  // Set before the click, which may send the lead at once. Below 0.2 the lead is refused, and from
  // 0.2 to 0.3 it is accepted but asked for again.
  if (lot < 0.2) service.answer = 'refuse'
  const code = click(cards, taker, random)
  const isLed = cards.holders.cardMove[taker]?.cards.some(card => card.str === code)
  if (random() < 0.5) await pass()
  service.answer = 'take'
  if (lot < 0.3) {
    // The service has forgotten the lead, and asks.
    service.isPausing = false
    service.tell([])
    return `led ${isLed && code}, asked all the same`
  }
  if (lot < 0.5) {
    page.socket.drop()
    if (isLed) service.play(ME, code)
    for (let moves = Math.floor(random() * 5); moves > 0; moves--) service.play(service.turn)
    service.isPausing = false
    await lineReturns()
    return `led ${isLed && code}, outage`
  }
  // From 0.9 on, the robot chooses the card even if the user has led one, so the page may have to
  // give up its lead.
  const events = service.play(ME, isLed && lot < 0.9 ? code : undefined)
  service.tell(events)
  return `led ${isLed && code}, played ${JSON.stringify(events)}`
}

/** One thing that can happen at a table. */
async function happen(cards: Cards, random: Random): Promise<string> {
  if (service.isPausing) return leadInPause(cards, random)
  const isMine = service.turn === ME && service.records.state === 'cardplay' && cards.input.onParams !== undefined
  const lot = random()
  // This click comes on top of what follows: with a draw of 0.9 on another's turn, the user clicks
  // a card and then that seat plays.
  if (!isMine && lot > 0.8) click(cards, ME, random)
  if (!isMine && lot < 0.08) {
    const undone = service.undo()
    service.tell(undone)
    return `undo ${JSON.stringify(undone)}`
  }
  if (lot < 0.18 && lot > 0.14) {
    service.isAway = true
    // No events, only changed records: the other name in the seat, and the user's own records now
    // empty.
    service.tell([])
    for (let moves = Math.floor(random() * 5); moves > 0; moves--) service.tell(service.play(service.turn))
    if (random() < 0.5) await pass(1000)
    service.isAway = false
    service.tell([])
    return 'a substitute came and went'
  }
  if (!isMine && lot < 0.14) {
    page.socket.drop()
    for (let moves = Math.floor(random() * 4); moves > 0; moves--) service.play(service.turn)
    await lineReturns()
    return 'outage'
  }
  if (!isMine) {
    const { turn } = service
    const events = service.play(turn)
    service.tell(events)
    return `seat ${turn}: ${JSON.stringify(events)}`
  }
  if (lot < 0.25) return `press ${press(cards, random)}`
  if (lot < 0.35) {
    service.answer = 'early'
    const code = press(cards, random)
    await pass()
    service.answer = 'take'
    // The old hands are sent although the referee has moved the card, because told is not renewed
    // until tell runs. The pressed card must not return to the hand.
    service.tellHandsAgain()
    await pass()
    if (cards.holders.cardHolder.some(hand => hand.cards.some(card => card.str === code)))
      service.faults.push(`${code} came back to the hand`)
    service.tell(service.late.splice(0))
    return `press ${code}, told late`
  }
  if (lot < 0.45) {
    service.answer = 'refuse'
    const code = press(cards, random)
    // The refusal has to stay in force until the call has arrived, so the page gets its time
    // before the answer changes back.
    await pass()
    service.answer = 'take'
    return `press ${code}, refused`
  }
  if (lot < 0.65) {
    // The clock has moved before the press arrives.
    service.answer = 'refuse'
    // The state moves first and its events are told only after the press, so the user presses on
    // an offer that has run out.
    const events = service.play(ME)
    const code = press(cards, random)
    service.tell(events)
    await pass(0)
    service.answer = 'take'
    return `press ${code}, too late for ${JSON.stringify(events)}`
  }
  if (lot < 0.8) {
    page.socket.drop()
    const code = press(cards, random)
    const moves = Math.floor(random() * 5)
    for (let each = 0; each < moves; each++) service.play(service.turn)
    await lineReturns()
    return `press ${code} without a line, ${moves} moves meanwhile`
  }
  if (lot < 0.92) {
    // The service has the move, and its answer is lost.
    service.answer = 'silence'
    const code = press(cards, random)
    // Dropped after the press, unlike the case above, where the line is gone before the card is
    // pressed.
    page.socket.drop()
    service.answer = 'take'
    for (let each = Math.floor(random() * 4); each > 0; each--) service.play(service.turn)
    await lineReturns()
    return `press ${code}, answer lost`
  }
  const events = service.play(ME)
  service.tell(events)
  return `clock: ${JSON.stringify(events)}`
}

const GAMES = [bridge, preferans, durak, passingDurak, ...CARD_SHOWS.filter(({ name }) => name !== 'prefa')]

async function open(): Promise<{ vgame: Vgame; cards: Cards }> {
  const vgame = new Vgame({ id: service.topic, type: 'game', clock: page.clock })
  onTestFinished(() => vgame.release())
  const table = (await vgame.whenReady)!
  table.floatme()
  const cards = await vi.waitUntil(() => table.kind instanceof Cards && table.kind)
  await lineReturns()
  return { vgame, cards }
}

test.each(GAMES.flatMap(game => SEEDS.map(seed => [game.name, seed, game] as const)))(
  'at %s every card lies where it is told, whatever crosses on the line (deal %i)',
  async (_, seed, game) => {
    const random = seededRandom(seed)
    service = new Service(game, random)
    // Only the first test logs in; the later ones go on with the same connection and a new topic.
    if (page.sockets.length === 0) wsGate.login('t').connect(URL_A)
    let { vgame, cards } = await open()
    const story: string[] = []
    for (let step = 1; step <= STEPS; step++) {
      story.push(await happen(cards, random))
      // Starts with one entry so that the loop runs at least once. The page has up to 25 rounds of
      // 100 ms to come right, since moves and repeats take time.
      let wrong = ['']
      for (let round = 0; round < 25 && wrong.length > 0; round++) {
        await pass()
        wrong = [...wrongCards(cards), ...service.faults]
      }
      // The last five events are added only on failure, so that the message tells how the table
      // got there.
      expect({ wrong, story: wrong.length > 0 ? story.slice(-5) : [] }).toEqual({ wrong: [], story: [] })
      if (step % 40 > 0) continue
      // Whoever opens the table now sees the same.
      cards.trick.sweepShownTrick()
      await lineReturns()
      const seen = picture()
      // The old table goes before the same topic is opened again, so the fresh picture comes from
      // what a new follower is told.
      vgame.release()
      ;({ vgame, cards } = await open())
      const fresh = picture()
      const differences = { tooMuch: without(seen, fresh), missing: without(fresh, seen) }
      expect(differences, story.slice(-5).join('; ')).toEqual({ tooMuch: [], missing: [] })
    }
  },
)
