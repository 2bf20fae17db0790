import { expect, test } from 'vitest'
import { type EventSolo, goEvent } from './viewer'

const protocol = (players: number[], contract: string, score: number, mscore: number) => ({
  players,
  contract,
  score,
  mscore,
})
/**
 * The leading null is dropped on reading. Players 5 to 12 have no entry here and so appear as ids,
 * and without `scoring` the results count as per cent.
 */
const EVENT = {
  strid: 'spring',
  players: { 1: { name: 'Ann' }, 2: 'Bob', 3: '<b>Cy', 4: 'Di' },
  boards: [
    null,
    {
      boardno: 1,
      protocols: [
        protocol([5, 6, 7, 8], 'E2H', -50, 0),
        protocol([1, 2, 3, 4], 'N4S', 420, 75),
        protocol([9, 10, 11, 12], 'S4S', 420, 75),
      ],
    },
    { boardno: 2, protocols: [protocol([2, 1, 4, 3], 'W3NTX', 200, 30)] },
  ],
}

async function open(hash: string) {
  // One list takes the calls of all three methods, so their order is checked too.
  const shown: Readonly<Record<string, unknown>>[] = []
  const icon = () => document.createElement('button')
  const solo: EventSolo = {
    icons: { prevBoard: icon(), nextBoard: icon(), score: icon() },
    game: undefined,
    init: record => shown.push(record),
    setProtocol: record => shown.push(record),
    setLocation: location => shown.push({ location }),
  }
  const viewer = await goEvent({ ...EVENT, solo }, '', hash)
  const act = (action: string) =>
    viewer.onclick({ target: Object.assign(icon(), { closest: () => ({ dataset: { action } }) }) })
  return { viewer, shown, act }
}
const rowsOf = (id: string) => [...document.querySelectorAll<HTMLElement>(`#${id} .eventsheet > *`)]

// Player 3 sits South on board 1 and West on board 2; the place keeps "w3" because he is found on
// both.
test('a link leads to a board and a player, who is followed to the next board', async () => {
  const { shown, act } = await open('#b1w3')
  act('nextboard')
  expect(shown).toMatchObject([
    { boardno: 1, contract: '4S', declarer: 'N', players: ['Ann', 'Bob', '<b>Cy', 'Di'], location: '?q=spring#b1w3' },
    { boardno: 2, declarer: 'W', location: '?q=spring#b2w3' },
  ])
})

test('cards that the user has changed stay so when their board is shown again', async () => {
  const { viewer, shown, act } = await open('1')
  expect(viewer.keepHands({ n: 'a...' })).toBe(0)
  act('nextboard')
  act('prevboard')
  expect(shown.map(({ n }) => n)).toEqual([undefined, undefined, 'a...'])
})

test('equal scores share a row, and a row shows its protocol; an unknown player is his id', async () => {
  const { shown, act } = await open('1')
  act('score')
  expect(rowsOf('board_protocols')[0]?.textContent).toMatch(/^2x↕4♠.*\+42075%$/)
  rowsOf('board_protocols')[1]?.click()
  // The -50 was listed first, but sorting by score puts it third, hence p2.
  expect(shown.slice(1)).toMatchObject([{ players: ['5', '6', '7', '8'] }, { location: '?q=spring#b1p2' }])
})

test("a pair's scoreboard counts from their side", async () => {
  void (await open('b1w1')).viewer.roseClick()
  // Player 1 sits East here, so 200 becomes -200 and 30% becomes 70%. The leading 2 is the board
  // number.
  await expect.poll(() => rowsOf('scoreboard_protocols')[1]?.textContent).toBe('23NT❌-20070%')
  expect(document.querySelector('#scoreboard_protocols .title')?.textContent).toBe('Ann - <b>Cy')
})
