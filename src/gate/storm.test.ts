/*
 * Puts a gate through 200 random steps of connecting, breaking, falling silent, waking and
 * calling, then lets the line recover and compares books. The service's list of done commands must
 * match the list of sent ones, and each call must have had its reply. The seed drives the gate's
 * page as well as the test.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../base/clock'
import { type FakeSocket, makeGate, URL_A } from './gate.fixture'

/** A service that does each command once, whatever it hears how often, and remembers its replies. */
class Service {
  readonly done: string[] = []
  private readonly replies = new Map<string, string>()

  take(line: string): string | undefined {
    const [, tag, idemp, command] = line.match(/^CALL -tag=(\d+) -idemp=(\d+) (.*)$/) ?? []
    if (line.startsWith('LOGIN')) return 'AUTH {"uid":"17"}'
    if (idemp === undefined || command === undefined) return undefined
    // `push` gives the new length, so the first command is answered "1". A repeated `idemp` finds
    // that reply in the map and leaves `done` as it was.
    const reply = this.replies.get(idemp) ?? `${this.done.push(command)}`
    this.replies.set(idemp, reply)
    return `REPLY ${tag} ${reply}`
  }
}

test.each(Array.from({ length: 40 }, (_, seed) => seed))('no command is lost or done twice: storm %i', async seed => {
  const { gate, page, clock } = makeGate()
  const random = seededRandom(seed)
  const service = new Service()
  page.random = random

  /** Lines and answers take their time, in order; whatever is under way when the line breaks is lost. */
  const serve = (socket: FakeSocket) => {
    let arrival = 0
    const later = (act: () => void) => {
      // One `arrival` serves both directions: if a line is due at 700 and the next draws 300, the
      // next waits until 700 too.
      arrival = Math.max(arrival, clock.now() + random() * 800)
      clock.after(arrival - clock.now(), act)
    }
    socket.onLine = line => {
      later(() => {
        if (socket.readyState > 1) return
        const answer = service.take(line)
        // A break here loses only the answer: the command is already done, so a repeat must carry
        // the same `idemp`.
        if (answer) later(() => socket.readyState === 1 && socket.receive(answer))
      })
    }
    socket.open()
  }

  /** Nothing comes back any more, and nobody says that the line is dead. */
  const die = (socket: FakeSocket) => {
    socket.onLine = undefined
    socket.time = undefined
  }

  const commands: string[] = []
  const results: unknown[] = []
  gate.login('t').connect(URL_A)
  for (let step = 0; step < 200; step++) {
    const { socket } = page
    const lot = random()
    if (socket.readyState === 0 && lot < 0.6) serve(socket)
    else if (socket.readyState < 3 && lot < 0.2) socket.drop(lot < 0.05 ? 1001 : 1006)
    else if (lot < 0.21) die(socket)
    else if (lot > 0.97) page.wake()
    else if (lot > 0.5) {
      const command = `type=move number=${step}`
      commands.push(`${command} `)
      void gate.call(command, null, { retry: true, timeoutMs: 0 }).then(reply => results.push(reply))
    }
    await clock.advance(random() * 400)
  }
  // Twenty minutes in steps of a second, with no new faults: time for the gate to notice a silent
  // line by itself.
  for (let minutes = 0; minutes < 20 && results.length < commands.length; minutes += 1 / 60) {
    if (page.socket.readyState === 0) serve(page.socket)
    await clock.advance(1000)
  }
  expect(commands.length).toBeGreaterThan(20)
  // Sorted, because order is not promised; a command done twice would still make the list longer.
  expect([...service.done].sort()).toEqual([...commands].sort())
  expect(results).toHaveLength(commands.length)
})
