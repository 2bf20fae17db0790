/*
 * Checks PlaceOrder on plain maps of id to place: first the ranks of a whole list, then which
 * single changes give a new order.
 */
import { expect, test } from 'vitest'
import { PlaceOrder } from './place-order'

const LOBBY = { text: 'In the lobby' }
const PLAYS = { text: 'Bridge', location: 'g/5', score: { a: 1, b: 0 } }

test('who plays comes first, then tournaments, then tables', () => {
  const places = new Map<string, unknown>([
    ['1', LOBBY],
    ['2', { text: 'Watches', location: '/g/7' }],
    ['3', PLAYS],
    ['4', { text: 'Cup', location: 'tour_5' }],
    ['5', undefined],
  ])
  expect([...new PlaceOrder().orderAll(places)]).toEqual([
    ['1', 3],
    ['2', 2],
    ['3', 0],
    ['4', 1],
    ['5', 3],
  ])
})

test('once all places are known, only somebody who starts to play moves, to the top', () => {
  const order = new PlaceOrder()
  const places = new Map<string, unknown>([['1', PLAYS]])
  places.set('2', LOBBY)
  const change = (id: string, where: unknown) => {
    places.set(id, where)
    return [...order.placeChanged(id, places)]
  }
  // Until both ids have reported, each change returns the whole list, the last awaited one
  // included. After that a new player gets the next number below zero: first -1, then -2.
  expect(change('1', PLAYS)).toHaveLength(2)
  expect(change('2', LOBBY)).toHaveLength(2)
  expect(change('2', { text: 'Belote' })).toEqual([])
  expect(change('2', PLAYS)).toEqual([['2', -1]])
  expect(change('1', LOBBY)).toEqual([])
  expect(change('1', PLAYS)).toEqual([['1', -2]])
})
