/*
 * Plays at whole tables through the service, from sitting down to the result. The clock is moved
 * by hand and the random source is seeded, so that robots, pauses and time limits come in the same
 * order in each run. A test opens a table, follows it as one or more people, acts with `say` and
 * reads with `last` what each of them was told.
 */
import { afterEach, expect, it } from 'vitest'
import { ManualClock, seededRandom } from '../../src/base/clock'
import { Tables, type TableWish } from '../areas/tables'
import { Service } from '../service'
import { HOSTED_GAMES } from './all'
import type { Outcome } from './referee'

const ANNA = '17'
/**
 * Replaced by each `openTable` and ended after each test, so a test can have one table service at
 * a time.
 */
let service: Service
afterEach(() => service.end())

function openTable(wish: TableWish) {
  const clock = new ManualClock()
  service = new Service({ clock, random: seededRandom(3) })
  const outcomes: Outcome[] = []
  const host = service.area(Tables).make({ ...wish, onOutcome: outcome => outcomes.push(outcome) })
  const { item } = host.table
  /** Follows the table as somebody. */
  const follow = (uid: string) => {
    const lines: string[] = []
    // Following returns the records that stand now, and later ones arrive through `hear`; both end
    // up in the same list.
    lines.push(...service.topics.follow(item, { uid, hear: line => lines.push(line) }))
    // The newest value of a record, without the first two words of its line; undefined if this
    // person was never told it.
    const last = (record: string) =>
      lines
        .findLast(line => line.includes(`.${record} `))
        ?.split(' ')
        .slice(2)
        .join(' ')
    const say = (type: string, data = '') =>
      service.command({ verb: 'PLAY', type, fields: { item, data, focus: '0' } }, uid)
    return { lines, last, say }
  }
  return { clock, host, outcomes, follow }
}

/**
 * The same key each time, so calling this again gives the same guest and not a second one.
 */
const guest = () => service.accounts.guestOf('1f3a5b7c').uid

it.each(HOSTED_GAMES)('robots play $name to its end', async ({ name }) => {
  const { clock, host, outcomes, follow } = openTable({ game: name, hurry: true })
  const watcher = follow('')
  host.seatRobots()
  await clock.advance(1)
  expect(outcomes).toHaveLength(1)
  expect(watcher.last('state')).toBe('finished')
  // Lines for a single seat have a "#" after the table's number, and somebody who only watches
  // must not get any.
  expect(watcher.lines.filter(line => /^\S+ game_\d+#/.test(line))).toEqual([])
})

it('seats a guest, tells the moves to their seat alone, and keeps the position for late comers', async () => {
  const { clock, follow } = openTable({ game: 'chess' })
  const [player, watcher] = [follow(guest()), follow(ANNA)]
  expect(player.say('sit', '0')).toBe('')
  expect(watcher.say('sit', '0')).toMatchObject({ ok: false })
  // Sends back the value of the dialog on show as its answer.
  player.say('dialog', player.last('dialog'))
  await clock.advance(2000)
  expect(player.last('move')).toContain('12[20,28]')
  expect(watcher.last('move')).toBeUndefined()
  expect(service.refusal(`game_${service.world.tableOf(guest())!.id}#0`, ANNA)).toBe('DENIED')

  // The first move is illegal for the right player, the second legal but from somebody who does
  // not sit there.
  expect([player.say('move', '12-36'), watcher.say('move', '12-28')]).toMatchObject([{ ok: false }, { ok: false }])
  player.say('move', '12-28')
  expect([watcher.last('figmove'), watcher.last('waiting')]).toEqual(['12-28', '1'])
  expect(follow('').last('position')![28]).toBe('P')
  await clock.advance(2000)
  // Following again as the same guest brings back the private move, as after a lost connection.
  expect(follow(guest()).last('move')).toContain('"color":"w"')
})

it('keeps a table for whoever is on the way to it, and closes it when they have gone', async () => {
  const { clock, host } = openTable({ game: 'chess' })
  const isOpen = () => service.world.tables.has(host.table.id)
  // Five minutes with nobody there do not close the table; it closes within forty seconds after
  // its follower has gone.
  await clock.advance(300_000)
  const reader = { uid: ANNA, hear: () => {} }
  service.topics.follow(host.table.item, reader)
  await clock.advance(10_000)
  service.topics.forget(reader)
  expect(isOpen()).toBe(true)
  await clock.advance(40_000)
  expect(isOpen()).toBe(false)
})

it('hurries the robots, but nobody who plays with them', async () => {
  const { clock, follow } = openTable({ game: 'domino', seats: [ANNA, 'robot'], hurry: true })
  const anna = follow(ANNA)
  await clock.advance(10_000)
  expect(anna.last('move')).toContain('cards')
  // It is Anna's turn, and for five minutes nothing may be played or told in her place.
  const told = anna.lines.length
  await clock.advance(300_000)
  expect(anna.lines).toHaveLength(told)
})

it('closes the move of a resigned backgammon game, and leaves that of the next one open', async () => {
  const { clock, host, follow } = openTable({ game: 'backgammon', seats: [ANNA, 'robot'] })
  const anna = follow(ANNA)
  await clock.advance(1200)
  expect(anna.last('move')).toContain('plno')
  host.running!.resign(0)
  expect(anna.last('move')).not.toContain('plno')
  // The next game must not inherit the closed move of the one that was resigned.
  anna.say('dialog', 'start')
  await clock.advance(1200)
  expect(anna.last('move')).toContain('plno')
})

it('ends a game by a draw, by the clock and by leaving, and plays again when both want to', async () => {
  const { clock, host, outcomes, follow } = openTable({ game: 'chess', seats: [ANNA], hurry: true })
  const [anna, other] = [follow(ANNA), follow(guest())]
  // One wish is not enough: after twenty seconds the game is still finished and the other is still
  // being asked.
  const playAgain = async () => {
    anna.say('dialog', 'start')
    await clock.advance(20_000)
    expect([anna.last('state'), other.last('dialog')]).toEqual(['finished', 'onemore'])
    other.say('dialog', 'start')
    await clock.advance(1)
  }
  other.say('sitrandom')
  await clock.advance(1)
  anna.say('draw')
  expect(other.last('draw')).toBe('accept')
  other.say('draw', 'no')
  expect([anna.last('toast'), outcomes]).toEqual(['"{Game_drawdeclined}"', []])
  anna.say('draw')
  other.say('draw')
  expect(anna.last('lastgame')).toContain('"score":[0.5,0.5]')
  await playAgain()
  expect(anna.last('whiteside')).toBe('1')
  // Seat 1 has White now and lets its time run out, so seat 0 wins the second game.
  await clock.advance(600_000)
  await playAgain()
  anna.say('leave')
  // The draw, the win on time and the win because Anna left, in this order.
  expect(outcomes.map(({ winners }) => winners)).toEqual([[], [0], [1]])
  expect(host.table.players).toMatch(/^\*,-\d+/)
})
