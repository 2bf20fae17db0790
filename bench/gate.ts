/*
 * Measures the gate's engine in Node against a fake page, so that neither a network nor a browser
 * adds to the figures. Both measures connect an engine of their own and play the server's part by
 * handing lines to its socket. One compares two times, the other compares the memory before and
 * after.
 */
import { log } from '../src/base/log'
import { Engine } from '../src/gate/engine'
import { FakePage, URL_A } from '../src/gate/gate.fixture'
import { below, type Section } from './figure'
import { fastest, memory } from './measure'

const LINES = 20_000
const TOPICS = 10_000

export const gate: Section = function* () {
  yield below(3, 'Mirroring a message of 20,000 records, against parsing its values', reading(), 'times')
  // The smallest thing that could be kept of a topic is larger.
  yield below(8, 'Subscribing and releasing 10,000 topics leaves of each', leftovers(), 'bytes')
}

/** A gate with the session log, as the product has it. */
function connected() {
  const page = new FakePage()
  const engine = new Engine(page, { logging: log })
  engine.connect(URL_A, {})
  page.socket.open()
  return { engine, socket: page.socket }
}

/** What reading, mirroring and telling records costs beyond cutting the message and parsing its values. */
function reading(): number {
  const { engine, socket } = connected()
  let heard = 0
  for (let table = 0; table < 500; table++) {
    engine.subscriptions.subscribe(`game_${table}`, () => heard++)
    socket.receive(`TOPIC game_${table} SUBSCRIBED`)
  }
  // 40 records a topic spread the 20,000 lines over the 500 topics subscribed above: the last,
  // index 19,999, is `game_499.record39`.
  const message = Array.from({ length: LINES }, (_, index) => {
    const value = { id: index, name: `Player ${index}`, rating: 1500 + (index % 700), seats: [1, 2, 3], isReady: true }
    return `SET game_${Math.floor(index / 40)}.record${index % 40} ${JSON.stringify(value)}\n`
  }).join('')
  const parse = () => {
    for (const line of message.split('\n')) if (line) JSON.parse(line.slice(line.indexOf('{')))
  }
  const read = () => socket.onmessage?.({ data: message } as never)
  // Both work on the same text, and the result is a ratio: 30 ms against 12 ms gives 2.5, which is
  // below 3.
  const [parsing = 0, mirroring = 0] = fastest(parse, read)
  // Records dropped on the way would make the mirroring look fast.
  if (heard < LINES) throw new Error('the records did not arrive')
  return mirroring / parsing
}

function leftovers(): number {
  const { engine, socket } = connected()
  const visit = () => {
    for (let id = 0; id < TOPICS; id++) {
      const handle = engine.subscriptions.subscribe(`game_${id}`, () => {})
      socket.receive(`TOPIC game_${id} SUBSCRIBED`, `SET game_${id}.full {"id":${id}}`)
      handle.release()
      socket.receive(`TOPIC game_${id} UNSUBSCRIBED`)
    }
    socket.news()
  }
  // The first round lets whatever grows once and is then kept reach its size; only the second is
  // weighed.
  visit()
  const before = memory()
  visit()
  // The factor turns megabytes into bytes: 0.05 MB left gives about 5.2 bytes a topic. Memory that
  // has shrunk counts as 0.
  const left = Math.max(0, memory() - before) * 2 ** 20
  return left / TOPICS
}
