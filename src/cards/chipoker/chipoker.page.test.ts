/*
 * Drives a whole Chipoker table in a page by feeding it records and moves, then reads the lines,
 * boxes, markers and buttons back. The user is 103 in the second place, so seat 0 stands for the
 * opponent and `areas[1]` for the user's own cards. What `t.reply` holds is the answer to the
 * moves sent next, which lets a test refuse a move or leave it unanswered. The style sheets are
 * needed because the row test measures real boxes.
 */
import { expect, it } from 'vitest'
import { makeTable } from '../../table/table.fixture'
import { Chipoker } from './chipoker'
import '../../styles/cards.css'
import '../../styles/chipoker.css'

const GAME = { id: 'CHIO_PINE', type: 'chio', group: 'chipoker', sides: 2 }
const bonuses = ({ areas }: Chipoker) => areas[0]!.lines.map(({ holder }) => holder.textContent)

it('keeps early records for the lines, shows bonuses, and clears all for another game', async () => {
  const t = await makeTable({ uid: '103', records: { players: '101:Ann,103:Me' } })
  const chio = new Chipoker(t.game)
  // Neither record can be applied yet, since the number of lines is known only from the game's id;
  // both wait until the next feed.
  await t.feed({ chiohand_0: 'd2d4d7d9dj;h2h4h7h9hj;s6c6ca', chiomarkers: '(2),(3)' })
  await t.feed({ game: GAME })
  // A flush is worth 4 in the first line and double in the second, and a pair of sixes gives 6 - 5
  // = 1 in the last.
  expect(bonuses(chio)).toEqual(['+4', '+8', '+1'])
  // The opponent's bracketed marker is blanked, while the user's own is shown.
  expect(chio.areas.map(({ marker }) => marker.textContent)).toEqual(['', '(3)', '', ''])
  // Two pairs earn nothing, an empty line shows nothing, and three aces in the last line give 14 +
  // 8 = 22.
  await t.feed({ chiohand_0: 's2c2s3c3;;sahada' })
  expect(bonuses(chio)).toEqual(['', '', '+22'])
  // The `_4` in the id asks for four lines; the one that was last with 3 cards now takes 5.
  await t.feed({ game: { ...GAME, id: 'CHIO_4PINE' } })
  expect(chio.areas[0]!.lines.map(line => [line.count, line.options.maxVisible]).join(' ')).toBe('0,5 0,5 0,5 0,3')
})

it('pins a card only while it lies in a line', async () => {
  const t = await makeTable({ uid: '103', records: { game: GAME, players: '101:Ann,103:Me' } })
  const chio = new Chipoker(t.game)
  const pinned = () => [...chio.pack.allSet].filter(card => card.matches('.pinned')).map(card => card.str)
  await t.feed({ game: GAME, chiohand_0: 'd2;h2;' })
  expect(pinned()).toEqual(['d2', 'h2'])
  await t.feed({ chiohand_0: 'd2;;' })
  expect(pinned()).toEqual(['d2'])
})

// With three cards and `keep: 1`, Done opens only when exactly one card is left in the box.
it('lets a move be confirmed when enough is placed, and takes back what is refused', async () => {
  const t = await makeTable({ uid: '103', records: { game: GAME, players: '101:Ann,103:Me' } })
  const chio = new Chipoker(t.game)
  await t.feed({ move: { on: { hand: 1, cards: 'sa,hk,dq', keep: 1 } } }, 1)
  await expect.poll(() => t.game.input.dragInfo?.active).toBe(true)
  const { lines, moveBox } = chio.areas[1]!
  const done = chio.panel.querySelector<HTMLButtonElement>('[name=domove]')!
  const place = async (code: string) => {
    t.game.input.dragInfo!.doMove(chio.pack.getCard(code)!, lines[0]!.holder)
    await t.settle()
    return [moveBox.count, done.disabled]
  }
  expect(await place('sa')).toEqual([2, true])
  t.reply = { ok: false }
  // The refused king goes back to the box, so the count stays at 2.
  expect(await place('hk')).toEqual([2, true])
  t.reply = { ok: true }
  expect(await place('dq')).toEqual([1, false])
  expect(t.sent.at(-1)).toContain('dq%3A1_0')
  t.reply = { ok: false }
  // A refused Cancel must put both cards back into the line they came from.
  chio.panel.querySelector<HTMLElement>('[name=docancel]')!.click()
  await t.settle()
  expect([moveBox.str, lines[0]!.count]).toEqual(['hk', 2])
  // A refused Done opens the same offer again, and the two cards in the line are not drawn back
  // into the box.
  done.click()
  await t.settle()
  expect([moveBox.str, lines[0]!.count, done.disabled]).toEqual(['hk', 2, false])
})

it('leaves a card where it was put while older lines are told, and follows them with the next offer', async () => {
  const t = await makeTable({ uid: '103', records: { game: GAME, players: '101:Ann,103:Me' } })
  const area = new Chipoker(t.game).areas[1]!
  const offer = (cards: string) => t.feed({ move: { on: { hand: 1, cards, keep: 1 } } }, 1)
  await offer('sa,hk,dq')
  await expect.poll(() => t.game.input.dragInfo?.active).toBe(true)
  // This answer never comes, so the ace counts as on its way until another offer arrives.
  t.reply = new Promise(() => {})
  t.game.input.dragInfo!.doMove(area.moveBox.find('sa')!, area.lines[0]!.holder)
  await t.settle()
  const lie = () => [...area.lines, area.moveBox].map(holder => holder.cards.map(({ str }) => str).join(' '))
  await t.feed({ chiohand_1: ';c5;' }, 1)
  await offer('sa,hk,dq')
  expect(lie()).toEqual(['sa', 'c5', '', 'hk dq'])
  // The clock has placed the cards.
  await t.feed({ chiohand_1: 'hk;c5sa;' }, 1)
  // A different offer drops the unanswered move, so the ace now lies in the second line, where the
  // service told it.
  await offer('h2,h3,h4')
  expect(lie()).toEqual(['hk', 'sa c5', '', 'h2 h3 h4'])
})

// Six cards still fit one row; fourteen are split into two rows of seven.
it.each([
  ['sa,sk,sq,sj,h2,h3', 1],
  ['sa,sk,sq,sj,h2,h3,h4,h5,d7,d8,d9,c2,c3,ct', 2],
])('lays the dealt cards %s in %d rows inside their box', async (cards, rows) => {
  const t = await makeTable({ uid: '103', records: { game: GAME, players: '101:Ann,103:Me' } })
  const { moveBox } = new Chipoker(t.game).areas[1]!
  await t.feed({ game: GAME })
  await t.feed({ move: { on: { hand: 1, cards, keep: 1 } } }, 1)
  const countRows = async () => {
    await t.settle()
    const box = moveBox.holder.getBoundingClientRect()
    const placed = moveBox.cards.map(card => card.getBoundingClientRect())
    // One pixel of tolerance absorbs rounding. A card outside the box makes the result false, so
    // the poll goes on until the layout has settled.
    const isInside = placed.every(({ top, bottom }) => top >= box.top - 1 && bottom <= box.bottom + 1)
    return isInside && new Set(placed.map(({ top }) => Math.round(top))).size
  }
  await expect.poll(countRows).toBe(rows)
})

it('keeps its own deck through a damaged record of the game, and takes the box away with the offer', async () => {
  const t = await makeTable({ uid: '103', records: { game: GAME, players: '101:Ann,103:Me' } })
  const { moveBox } = new Chipoker(t.game).areas[1]!
  await t.feed({ game: { ...GAME, type: 7 } })
  await t.feed({ move: { on: { hand: 1, cards: 'sa,hk', keep: 1 } } }, 1)
  expect(moveBox.cards.map(card => card.deck)).toEqual(['backcolor', 'backcolor'])
  // While the offer stands the empty `chiomove` spares the user's box; it is the empty offer that
  // hides it.
  await t.feed({ chiomove: '' })
  await t.feed({ move: '' }, 1)
  expect([moveBox.count, moveBox.holder.matches('.visible')]).toEqual([0, false])
})
