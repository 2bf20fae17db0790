/*
 * Opens a fixed number of tables in one sandbox room and keeps flipping random seats between empty
 * and taken by a robot, until the returned function stops the timer and closes the tables.
 */
import type { End } from '../../src/base/scope'
import { pick } from './random'
import { ROOMS } from './rooms'
import { seated, Table } from './table'
import { tableTitle } from './titles'
import type { World } from './world'

/** Fills the sandbox with tables, at which seats change so many times a second: to see how a client bears it. */
export function gatherCrowd(world: World, size: number, perSecond: number, isPlainList: boolean): End {
  const { random, clock } = world
  const room = ROOMS.find(({ location }) => location === (isPlainList ? 'sandbox2' : 'sandbox'))!
  const robots = [...world.people.values()].filter(person => person.isRobot)
  const tables = Array.from({ length: size }, () => {
    const code = pick(random, room.games)
    const table = world.open(id => new Table(id, room, code, tableTitle(random), { color: id % 5, flags: '' }, true))
    // `Evening` turns tables whose `next` has come, so infinity keeps it from playing at these.
    table.next = Number.POSITIVE_INFINITY
    return table
  })
  const change = () => {
    const table = pick(random, tables)
    const place = Math.floor(random() * table.seats.length)
    if (table.seats[place]) world.stand(table, place)
    else world.sit(table, place, seated(pick(random, robots)))
  }
  // With `perSecond` at 20 a seat changes every 50 ms.
  const stop = clock.every(1000 / perSecond, change)
  return () => {
    stop()
    for (const table of tables) world.close(table)
  }
}
