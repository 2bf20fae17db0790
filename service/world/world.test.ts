/*
 * Runs a simulated evening and checks its tables and people, then checks that the rooms' pictures
 * and doors fit together. The test controls both the clock and the random seed, so thirty minutes
 * pass without real waiting and two runs can be compared.
 */
import { expect, it } from 'vitest'
import { ManualClock, seededRandom } from '../../src/base/clock'
import { drawIcon } from '../pictures/icons'
import { drawPlayIcon } from '../pictures/play-icons'
import { Topics } from '../topics'
import { Evening } from './evening'
import { ROOMS } from './rooms'
import { World } from './world'

async function spendEvening(minutes: number) {
  const clock = new ManualClock()
  const world = new World(new Topics(), clock, seededRandom(7))
  new Evening(world).begin()
  // Taken before the clock moves, so that tables opened later can be told by their ids.
  const opened = [...world.tables.keys()]
  await clock.advance(minutes * 60_000)
  return { world, opened }
}

it('keeps the house full while tables come and go, the same way each time', async () => {
  const { world, opened } = await spendEvening(30)
  const tables = [...world.tables.values()]
  expect(tables).toHaveLength(opened.length)
  expect(tables.filter(({ id }) => !opened.includes(id)).length).toBeGreaterThan(5)
  const people = tables.flatMap(table => table.people).filter(person => !person.isRobot)
  expect(people.length).toBeGreaterThan(50)
  expect(new Set(people).size).toBe(people.length)
  // Each world makes its own people and tables, so the two runs are compared by their seat
  // strings.
  const again = await spendEvening(30)
  expect([...again.world.tables.values()].map(table => table.players)).toEqual(tables.map(table => table.players))
})

it('has a picture for every room, and a door to it in the room behind it', () => {
  for (const { id, location, icon, back } of ROOMS) {
    expect(drawIcon(icon) ?? drawPlayIcon(icon), location).toBeDefined()
    // The sandbox rooms lead back home, but home shows no door to them.
    if (back && !location.startsWith('sandbox')) {
      expect(ROOMS.find(room => room.location === back)?.doors, location).toContain(id)
    }
  }
})
