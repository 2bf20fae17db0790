/*
 * Feeds hand-made replies to the two planners and compares the lists of effects they return; no
 * effect is carried out, so no page is needed. Each table row pairs a reply with its complete
 * expected list in order, and a surplus effect fails a row just as a lost one does. Several
 * replies carry extra fields on purpose, to show which field wins.
 */
import { describe, expect, test } from 'vitest'
import type { Reply } from '../../gate/types'
import { planApiReply, readPageActions } from './api-reply'
import type { Effect } from './effects'
import { planReply } from './replies'

/**
 * The reader is user 17. That decides the two needfixfio rows: the number 17 equals '17' once
 * textOf has read it, while '5' is somebody else's and brings only the toast.
 */
const plan = (reply: Reply, quiet = false) => planReply(reply, { me: '17', quiet })

describe('a reply of the game service', () => {
  // The order of the checks in planReply shows here: the guest row returns before the jump is
  // read, so room_3 is lost, whereas a shop request comes after the jump and drops only the toast.
  // For a club the missing part is asked for: 50 needed less 20 available gives 30.
  test.each<[string, Reply, Effect[]]>([
    ['nothing to do', { ok: true, data: 5 }, []],
    [
      'an error and its notice',
      { error: '{Notfound}', toast: 'Sorry' },
      [
        { do: 'toast', text: '{Notfound}', long: true },
        { do: 'toast', text: 'Sorry' },
      ],
    ],
    [
      'a guest must sign in first',
      { error: 'No', errcode: 'guest', jump: 'room_3', toast: 'x' },
      [{ do: 'toast', text: 'No', long: true }, { do: 'signin' }],
    ],
    [
      'a jump, then the shop',
      { jump: 'room_3', needloots: 'a;b', payreason: 'Entry', toast: 'x' },
      [
        { do: 'jump', to: 'room_3' },
        { do: 'shop', request: { ids: 'a;b', reason: 'Entry' } },
      ],
    ],
    [
      'crells in short',
      { needcrells: 30 },
      [{ do: 'shop', request: { ids: 'crells', needcrells: 30, title: '{Necessary}: 30' } }],
    ],
    [
      'crells with a reason',
      { needcrells: '30', payreason: 'Entry' },
      [{ do: 'shop', request: { ids: 'crells', reason: 'Entry', needcrells: 30, title: 'Entry. {Necessary}: 30' } }],
    ],
    [
      'crells of a club',
      { crells: { need: 50, available: 20, forclub_id: 7 } },
      [{ do: 'deposit', club: '7', options: { value: 30 } }],
    ],
    ['premium', { paygame: 1, paycode: 'pref' }, [{ do: 'shop', request: { ids: 'premium', code: 'pref' } }]],
    [
      'a thing in the way',
      { badloots: [{ id: 2 }], alternatives: [], confirm: { title: '?' } },
      [{ do: 'things', things: [{ id: 2 }], alternatives: [] }],
    ],
    ['my own name', { needfixfio: { id: 17 }, toast: 'x' }, [{ do: 'fullname' }]],
    [
      "another person's name",
      { needfixfio: { id: '5' }, confirm: { title: '?' }, toast: 'x' },
      [{ do: 'toast', text: 'x' }],
    ],
    [
      "a club's money",
      { minmoney: 12, clubmoney: '7', confirm: { title: '?' }, petition: 1 },
      [
        { do: 'charge', club: '7', money: { need: 12, club: '7' } },
        { do: 'report', text: 'Badmove' },
      ],
    ],
    [
      'a question',
      { confirm: { title: '{Buy}?', action: 'type=buy id=2', toast: 'Ok' } },
      [{ do: 'confirm', title: '{Buy}?', action: 'type=buy id=2', toast: 'Ok' }],
    ],
  ])('%s', (_name, reply, effects) => {
    expect(plan(reply)).toEqual(effects)
  })

  test('quiet keeps only the error back', () => {
    // Without quiet a long toast 'No' would come before the jump.
    expect(plan({ error: 'No', jump: 'room_3' }, true)).toEqual([{ do: 'jump', to: 'room_3' }])
  })
})

describe('a reply of the HTTP API', () => {
  const read = (reply: Reply, internal = false) => planApiReply(reply, { internal })

  test.each<[string, Reply, boolean, Effect[]]>([
    ['the notice stands for the error', { toast: 'T', error: 'E' }, false, [{ do: 'toast', text: 'T' }]],
    ['a code is not shown', { error: '#code' }, false, []],
    ['nor is an error of an internal call', { error: 'E' }, true, []],
    ['the sign-in chain deals with a lost authorization', { error: 'notauthorized', toast: 'T' }, false, []],
    ['a window', { bigwindow: '<b>Hi</b>' }, false, [{ do: 'window', title: '{Information}', html: '<b>Hi</b>' }]],
  ])('%s', (_name, reply, internal, effects) => {
    // No row here sends the user elsewhere, so diverted stays false even where nothing is shown.
    expect(read(reply, internal)).toEqual({ effects, diverted: false })
  })

  test('what the user lacks sends him elsewhere', () => {
    // min2buy is what is still missing: 30 needed less 5 available gives 25.
    const shop = { ids: 'crells', title: '{Necessary}: 30', needcrells: 30, min2buy: 25 }
    expect(read({ needcrells: 30, crells_available: 5 })).toEqual({
      effects: [{ do: 'shop', request: shop }],
      diverted: true,
    })
    // With no available amount the whole 50 is to be deposited.
    expect(read({ crells: { need: 50, forclub_id: 7 }, payreason: 'Fee' }).effects).toEqual([
      { do: 'deposit', club: '7', options: { value: 50, title: 'Fee' } },
    ])
    expect(read({ badloots: 'x;y' }).effects).toEqual([{ do: 'shop', request: { ids: 'bad-x;y' } }])
  })

  test('page actions without a place are skipped', () => {
    // The first entry names no target and the 5 is no record, so both are dropped. An empty
    // location still counts as a place.
    expect(readPageActions([{ action: 'hide' }, { selector: 'mine', action: 'hide' }, { location: '' }, 5])).toEqual([
      { do: 'change', selector: 'mine', action: 'hide', data: [] },
      { do: 'relocate', address: '' },
    ])
  })
})
