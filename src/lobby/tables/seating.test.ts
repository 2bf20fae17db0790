/*
 * Checks how a `players` record becomes the four drawn seats and the facts beside them. The user
 * store is opened and the user set to 17 before each test, since reading a record passes its
 * people through `User.set`. The drawn seats are folded into one line of words, so a row states
 * both what is shown and in which order.
 */
import { beforeEach, expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { openUsers } from '../../core/users/user'
import { session } from '../../gate/session'
import { readSeating, type SeatingHost, type SeatView } from './seating'

beforeEach(() => {
  session.uid = '17'
  openUsers({
    clock: new ManualClock(),
    fetchHeads: async () => undefined,
    isHosted: () => false,
    faceAddress: id => id,
    page: { nextFrame: () => {}, refresh: () => {}, redrawPicture: () => {}, announce: () => {} },
  })
})

/** "Bob free:E anon" */
const words = (shown: readonly SeatView[]) =>
  shown
    .map(view => {
      if (view.kind === 'person') return view.isMe ? 'me' : view.user.firstname
      // A free seat adds its side after a colon when it has one, and "!" when the user may sit
      // there.
      if (view.kind === 'free') return `free${view.side && `:${view.side}`}${view.canSit ? '!' : ''}`
      if (view.kind === 'count') return view.text
      if (view.kind === 'guest') return view.name
      return view.kind === 'nothing' ? '-' : view.kind
    })
    .join(' ')

const onsit = () => {}

// With four places and no seat of the user's own, drawing starts at index 2 and runs 2, 3, 0, 1.
// With 17 at index 1 it runs 1, 2, 3, 0 instead.
test.each<[string, string, string, SeatingHost?]>([
  ['four places begin with the third', '5:Bob,6:Eva,*,7:Dan', 'free Dan Bob Eva'],
  ['the user sits first', '5:Bob,17:Anna,*,-', 'me free - Bob'],
  ['unless north stays up', '5:Bob,17:Anna,*,-', 'free:S - Bob me', { nordup: true, emptynames: 'sides' }],
  ['two places', '*,6:Eva', 'free:N Eva - -', { emptynames: 'sides' }],
  ['three places', '*,?,*', 'free:S free:W free:E -', { emptynames: 'sides' }],
  [
    'where nobody else is named',
    '17:Anna,5:Bob,:lee,6:Eva',
    'me silhouette silhouette silhouette',
    { isDiscreet: true },
  ],
  [
    'robots, guests and people without names',
    '301:{Robot}::r,302:R,:bob lee,?3::::lt:1500',
    'Bob silhouette robot robot',
  ],
  ['free seats may be taken', '5:Bob,*', 'Bob free! - -', { onsit }],
  ['only the one that is kept for the user', '*,[17],*,[5:Bob]', 'free! free Bob free', { onsit }],
  ['people whose names hold a dash count', '5:Jean-Luc,?,6:Eva?,*,-,7:Dan', '3/6 - - -'],
  ['who is hidden does not', '?,?,?,?,?,?', '0 - - -'],
])('%s', (_, players, shown, host) => {
  expect(words(readSeating(players, host).shown)).toBe(shown)
})

test('tells who sits where', () => {
  const { users, ...facts } = readSeating('5:Bob,[17]?,*,?3::::lt:1500')
  expect(users.map(user => user?.id)).toEqual(['5', '17', undefined, undefined])
  // The reserved seat counts as filled too: Bob, 17 and the anonymous player make three.
  expect(facts).toMatchObject({ places: 4, filled: 3, myplace: 1, cansit: 1, reserv: [false, true, false, false] })
  expect(readSeating('')).toMatchObject({ places: 0, filled: 0, myplace: undefined })
})
