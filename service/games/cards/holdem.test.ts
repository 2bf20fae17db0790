import { expect, it } from 'vitest'
import { winnings } from './holdem-deal'

it('gives an all-in winner no more than each has matched, and the side pot to the next best', () => {
  const seat = (paid: number, ...cards: string[]) => ({
    paid,
    cards,
    stack: 0,
    bet: 0,
    hasActed: true,
    action: '',
    pre: '',
    sitsOut: false,
  })
  const seats = [seat(100, 'sa', 'ha'), seat(300, 'sk', 'hk'), seat(500, 'sq', 'hq'), seat(20)]
  expect(winnings({ seats, board: ['c2', 'd7', 'c9', 'dj', 's3'], turn: -1, leastRaise: 20 })).toEqual([
    320, 400, 200, 0,
  ])
})
