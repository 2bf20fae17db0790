import { afterAll, afterEach, beforeAll, expect } from 'vitest'
import { type House, openHouse } from './harness'

/** One house for the tests of a file. A page's error fails its test; a fault that the service saw fails the file. */
export function houseOfTests(): House {
  const house = {} as House
  beforeAll(async () => {
    Object.assign(house, await openHouse())
  })
  afterEach(async () => {
    await Promise.all(house.browser.contexts().map(context => context.close()))
    expect(house.errors.splice(0)).toEqual([])
  })
  afterAll(async () => {
    expect((await house.service()).faults).toEqual([])
    await house.close()
  })
  return house
}
