/*
 * Checks the rules behind the auction without a table: reading calls, grid columns, when and where
 * the auction shows, and the turn of the arrow. The cases for showing and placing are small
 * changes to a common base, so a new base value changes what they mean.
 */
import { expect, test } from 'vitest'
import { rectAt } from '../../cards/layout/rects'
import { Calls, columnOf } from './calls'
import { freeSide, type Room, targetOf } from './placement'
import { shortestTurn } from './tray-rules'
import { isCenterShown, type Situation } from './visibility'

// Reading the longer text `3s1,pass,h2,` gives just `1h2`, since the two calls before it are
// known. `3s1,double` differs at the second call and so does not continue.
test('an auction text adds to the one before, in either form', () => {
  const calls = new Calls(4)
  const read = (text: string) => calls.read(text).map(({ plno, bid }) => plno + bid)
  expect([read('3'), read('3s1,pass,'), read('3s1,pass,h2,')]).toEqual([[], ['3s1', '0pass'], ['1h2']])
  expect([calls.waitBid, calls.rounds, calls.isContinuedBy('3s1,double')]).toEqual([true, 1, false])
  expect([read('!2sp?r'), calls.rounds]).toEqual([['2s2', '3pass', '0redouble'], 2])
  // What was told call by call may be told whole again, with or without the seats.
  const whole = '3s1,pass,h2,s2,pass,redouble'
  expect([calls.isContinuedBy(whole), read(whole), read(`${whole},1pass,2`), calls.bidPlr]).toEqual([
    true,
    [],
    ['1pass'],
    2,
  ])
})

// With the viewer at seat 2 of four, bridge has seat 3 in column 1 and the viewer in column 4.
test('the viewer stands last at bridge and first elsewhere', () => {
  expect([3, 0, 1, 2].map(seat => columnOf(seat, 2, 4, true))).toEqual([1, 2, 3, 4])
  expect([1, 2, 0].map(seat => columnOf(seat, 1, 3, false))).toEqual([1, 2, 3])
})

/**
 * Untouched, as in the first case, this base shows nothing.
 */
const BIDDING: Situation = {
  ...{ state: 'bidding', isBridge: true, isBelot: false, isVugraph: false, isLongAuction: true, isTight: false },
  ...{ hasTray: false, bids: 0, rounds: 0, isSecondCallDue: false, hasPlayBegun: false, isAuctionDone: false },
  ...{ openHands: 1, mostCards: 13, manual: undefined, isWhistAsked: false },
}
const PLAY = { state: 'cardplay', bids: 6, hasPlayBegun: true, openHands: 2 }
const PREFERANS = { isBridge: false, isLongAuction: false, bids: 3, rounds: 1 }

test.each<[Partial<Situation>, boolean]>([
  [{}, false],
  [{ hasTray: true, mostCards: 0 }, true],
  [{ bids: 1 }, true],
  [PREFERANS, false],
  [{ ...PREFERANS, isSecondCallDue: true }, true],
  [PLAY, false],
  [{ ...PLAY, manual: true }, true],
  [{ ...PLAY, openHands: 1, mostCards: 1 }, false],
  [{ bids: 5, rounds: 2, isBelot: true }, false],
  [{ state: 'finished', isWhistAsked: true }, true],
])('the centred auction at %o shows: %s', (now, isShown) => {
  expect(isCenterShown({ ...BIDDING, ...now })).toBe(isShown)
})

// The panel is 500 by 600 and the element 200 by 200. With the anchor at 305 and the top hand
// ending at 196, the room is 305 - 5 - 200 = 100, so the scale is 0.5. The plate that reaches to
// 150 leaves (175 - 154) / 200 beside it, about 0.1, so the auction goes above it at 0.75 instead.
test.each<[Partial<Room>, object]>([
  [{ anchor: rectAt(150, 500, 200, 50) }, { x: 150, y: 200, scale: 1 }],
  [
    { anchor: rectAt(150, 305, 200, 50), topHandBottom: 196 },
    { x: 150, y: 150, scale: 0.5 },
  ],
  [{ anchor: rectAt(150, 205, 200, 50), topHandBottom: 196 }, { scale: 0.3 }],
  [{ side: 'left' }, { x: -25, y: 200, scale: 0.75 }],
  [
    { side: 'left', plate: rectAt(0, 290, 46, 20) },
    { x: 12.5, scale: 0.625 },
  ],
  [
    { side: 'left', plate: rectAt(0, 290, 150, 20) },
    { x: -25, y: 110, scale: 0.75 },
  ],
  [{ contract: rectAt(0, 0, 40, 20) }, { x: -80, y: -90, scale: 0.1 }],
])('its place with %o', (room, target) => {
  expect(targetOf({ width: 200, height: 200 }, { panel: rectAt(0, 0, 500, 600), ...room })).toMatchObject(target)
})

// A turn from 720 to 270 goes back by 90 to 630, which points the same way as 270.
test('it keeps its side while that is free, and the arrow turns the short way', () => {
  expect([freeSide({}, 'right'), freeSide({ right: 1 }, 'right'), freeSide({ left: 3, right: 1 })]).toEqual([
    'right',
    'left',
    'topright',
  ])
  expect([shortestTurn(270, 0), shortestTurn(0, 180), shortestTurn(720, 270)]).toEqual([360, -180, 630])
})
