/*
 * Checks functions that turn service records and form values into halls, fees, captions, board
 * strings and command lines. The cases call them directly and compare what they return, with no
 * service set up here. Placeholders such as {sec} stay untranslated in the expected texts, and
 * whole commands are compared exactly, so the order and quoting of fields count.
 */
import { describe, expect, test } from 'vitest'
import { commandLine, type Fields, nested } from '../../gate/protocol/command-line'
import { isFeeDue, readDefinition } from './definition'
import { ugolkiPreview } from './previews'
import { adjustCount, waitCaption, waitEstimate } from './queue-texts'
import { rentLine } from './rent'
import { ugolki } from './schemas'
import { companyExtra, friendgameCommand } from './table-command'

describe('queues', () => {
  // A hallid is not taken as it stands: checkers becomes draughts, and poker with a chio game
  // becomes chipoker. Plain objects inherit the name constructor, which must still find no hall.
  test.each<[object, string | undefined]>([
    [{ game: 'cards.PREF.SKAK' }, 'pref'],
    [{ game: 'ch100' }, 'draughts'],
    [{ game: 'skak' }, 'pref'],
    [{ game: 'x', hallid: 'checkers' }, 'draughts'],
    [{ game: 'chio.CHIO.PINE', hallid: 'poker' }, 'chipoker'],
    [{ game: 'constructor' }, undefined],
  ])('%j stands in the hall %s', (record, hall) => expect(readDefinition(record)?.hallid).toBe(hall))

  // A leading ? frees whoever pays for the hall; without it they owe the price too. A balance
  // equal to forstart is enough, while a bare ? without forstart is due even at 1000.
  test.each<[object, boolean, number, boolean]>([
    [{ bet: '?50' }, true, 0, false],
    [{ bet: '?50' }, false, 49, true],
    [{ rent: '50' }, true, 49, true],
    [{ fbet: '?', forstart: 20 }, false, 20, false],
    [{ fbet: '?' }, false, 1000, true],
    [{ bet: '0' }, false, 0, false],
  ])('the fee %j (hall paid: %s, balance %i) is due: %s', (record, isPayer, balance, isDue) => {
    const { fee } = readDefinition({ game: 'pref', ...record })!
    expect(!!fee && isFeeDue(fee, isPayer, balance)).toBe(isDue)
  })

  test('the counter moves before the service has answered', () => {
    expect(['', '3', '3+1'].map(count => adjustCount(count, true))).toEqual(['1', '3+1', '3+2'])
    expect(['', '1', '3', '3+1'].map(count => adjustCount(count, false))).toEqual(['', '', '2', '3+0'])
  })

  test('waits are told roughly, each kind of user their own', () => {
    // 7.5 is as near to 10 as to 5, and the earlier entry wins the tie. 74 gives floor(89 / 30) =
    // 2 halves, 75 gives 3; 105 reaches 4, where whole minutes take over: floor(135 / 60) = 2.
    expect([7.5, 52, 53, 74, 75, 104, 105].map(waitCaption).join(' ')).toBe(
      '5{sec} 45{sec} 1{min} 1{min} 1.5{min} 1.5{min} 2{min}',
    )
    expect(waitEstimate({ premium: 20 }, 'all')).toBe('{Waiting} ~20{sec}')
    expect(waitEstimate({ club: 30, all: 100 }, 'premium')).toBe('{Waiting} ~30{sec}')
    expect(waitEstimate({ all: -1 }, 'club')).toBe('')
  })
})

describe('a new table', () => {
  test('typed text cannot leave its field', () => {
    // Quotes and the line break vanish and % becomes %25, so the value cannot close its own
    // quotes.
    const values = { title: `a' x='1" y="2\n100%`, submit: 'ok' }
    expect(friendgameCommand({ game: 'PREF', room: 'room_9', values, params: 'mp=2' })).toBe(
      `type=friendgame data="game=PREF room=room_9 title='a x=1 y=2100%25' submit='ok' mp=2"`,
    )
  })

  // Only b can compete with dealset_next: a has no real date, and c, the latest, names no set.
  const recent = (chosenAt: string) => ({
    server: {
      bridge: {
        dealset_next: { set: 'next', at: chosenAt },
        replay: { a: { set: 'A', at: 'never' }, b: { set: 'B', pos: 4, at: '2026-02-01' }, c: { at: '2026-09-01' } },
      },
    },
  })
  const recentKeys = { dealset: 'server.bridge.dealset_next' }

  test.each([
    ['2026-01-01', undefined, "dealset='B' path='b' pos='4'"],
    ['2026-03-01', undefined, "dealset='next'"],
    ['2026-03-01', { invite: '1' }, 'invite=1'],
  ])('with a set chosen on %s and the company %s, bridge goes on with %s', (at, extra, rest) => {
    expect(friendgameCommand({ game: 'BRIDGE', room: '', recent: recent(at), recentKeys, extra })).toBe(
      `type=friendgame data="game=BRIDGE room= ${rest}"`,
    )
  })

  test('a company brings its people and its deals', () => {
    const company = { players: ['17', null, '19'], path: 'b' }
    const line = (extra: Fields) => commandLine('friendgame', { data: nested(extra) })
    // The null player leaves a gap between the commas, so 19 stays third.
    expect(line(companyExtra(company, recent(''), true))).toContain(`"invite='17,,19' dealset='B' path='b' pos='4'"`)
    expect(line(companyExtra({ dealset: 'S' }, undefined, false))).toContain(`"dealset='S'"`)
  })

  test('board and moves of ugolki make its game', () => {
    // On board 10 the standing comes from standing10, and 3x3 is dropped.
    const values = { board: '10', moves: 'diag', standing: '3x3', standing10: 'triangle', submit: 'ok' }
    expect(ugolki.variant?.(values)).toEqual({ game: 'UGOLKI10_DIAG', result: { standing: 'triangle', submit: 'ok' } })
    expect(ugolkiPreview({ standing: 'triangle' }).position).toBe(
      'SSSS....SSS.....SS......S..............s......ss.....sss....ssss',
    )
  })

  // A waived rent reads 0, yet its base and multiplier still show.
  test.each<[object, string | undefined]>([
    [{ rent: '?30', mult: 3, base: '?10' }, '{Rent}: 0 ({premium}) (10 × 3)'],
    [{ rent: '30' }, '{Rent}: 30'],
    [{ clubrent: '?4', dealrent: 1 }, '{Rent}: 🟡{Club}: 4/{brboard} /👤'],
    [{ ok: true }, undefined],
  ])('to a premium user the rent %j reads %s', (reply, text) => {
    expect(rentLine(reply, true)?.html.replace(/<[^>]*>/g, '')).toBe(text)
  })
})
