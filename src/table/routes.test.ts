/*
 * Tests the order and the reading of collected handlers, the refusal of a handler without a
 * reader, and what a late watcher hears.
 */
import { expect, test } from 'vitest'
import type { Change } from '../gate/types'
import { collectRoutes, type RouteTable } from './routes'
import { Watcher } from './watcher'

/**
 * Each call makes one Change object and hands it to all handlers; a reader runs again only when
 * that object is another one.
 */
function tell(table: RouteTable, record: string, value: unknown): void {
  const change: Change = { type: 'set', minor: record, value }
  for (const handler of [table[record] ?? []].flat()) handler(value, record, change)
}

test('prime handlers come first, then owner and parts in their order; all get one reading of the record', () => {
  const heard: string[] = []
  let readings = 0
  class Base {
    route_move(move: string) {
      heard.push(`base ${move}`)
    }
  }
  class Kind extends Base {
    /**
     * The counter shows repeated readings: a second one would give "sa2".
     */
    records = { move: (raw: unknown) => `${raw}${++readings}` }
    /**
     * Rows get the raw value, hence "sa" without a number.
     */
    _route = { move: (raw: unknown) => heard.push(`row ${raw}`) }
    parts = [
      { route_move: (move: string) => heard.push(`first ${move}`) },
      { primeroute_move: (move: string) => heard.push(`prime ${move}`) },
    ]
    override route_move(move: string) {
      heard.push(`kind ${move}`)
    }
  }
  tell(collectRoutes(new Kind()), 'move', 'sa')
  // The prime handler is collected last but put in front. Kind's method overrides that of Base,
  // and its name counts once although both prototypes have it, so "base" is not heard.
  expect(heard).toEqual(['prime sa1', 'row sa', 'kind sa1', 'first sa1'])
})

test('a handler without a reader is refused', () => {
  expect(() => collectRoutes({ parts: [{ route_unheardof() {} }] })).toThrow('route_unheardof')
})

test('an object that joins the watcher late hears the last value, and nothing after it has left', () => {
  // Tasks run at once here, so "third" is heard before leave().
  const watcher = new Watcher(task => task())
  const heard: string[] = []
  watcher.call('title', 'first')
  watcher.call('title', 'second')
  const leave = watcher.add({ watch_title: (title: string) => heard.push(title) })
  watcher.delay('title', 'third')
  leave()
  watcher.call('title', 'fourth')
  expect(heard).toEqual(['second', 'third'])
})
