/*
 * Drives one `Addressee` per test through presses, typing, place changes and table events, then
 * reads whom a line would go to. `make` supplies a hand-moved clock and starts in the room with
 * friends as the default, so a bare `whom()` answers "friends". The order of calls in each test
 * matters, since `write` ties a text to whoever is current at that moment.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../base/clock'
import { fillSlot } from '../base/slots'
import { Addressee } from './addressee'

const person = (recipient: string) => ({ recipient, kind: 'private' })
const ROOM = { recipient: 'room_9' }
const TABLE = { recipient: 'game_31' }
const FRIENDS = { recipient: 'friends' }

function make() {
  const clock = new ManualClock()
  const addressee = new Addressee(clock)
  addressee.enter(ROOM, FRIENDS)
  return { addressee, clock, whom: () => addressee.current?.recipient }
}

// Choosing 900 is stored under the place in view, so entering the table leaves it behind. 18 is
// held as the person, which `playOn` never touches.
test('the assistant hears only where it was asked, and no more once the user sits down; a friend hears on', () => {
  fillSlot('assistant', () => ({ uid: '900', present: true, onChange: () => () => {} }))
  const { addressee, whom } = make()
  addressee.choose(person('900'))
  addressee.enter(TABLE)
  expect(whom()).toBe('game_31')
  for (const [id, afterMove, afterSitting] of [
    ['900', '900', 'game_31'],
    ['18', '18', '18'],
  ]) {
    addressee.choose(person(id!))
    addressee.playOn('game_31')
    expect(whom()).toBe(afterMove)
    addressee.playOn('game_31', true)
    expect(whom()).toBe(afterSitting)
  }
})

test('whoever has turned to friends still writes to them when the next game comes by itself, until they play on', () => {
  const { addressee, whom } = make()
  addressee.enter(TABLE)
  addressee.choose(FRIENDS)
  addressee.gameEnded('game_31')
  expect(whom()).toBe('friends')
  addressee.playOn('game_31')
  expect(whom()).toBe('game_31')
})

// Once 18 holds the text, `undefined` is refused too: it stands for the place in view, here the
// room.
test('a text for many may still be given to one, but only the line itself gives a private one to others', () => {
  const { addressee, whom } = make()
  addressee.write(true)
  addressee.choose(person('18'))
  expect(whom()).toBe('18')
  for (const to of [person('19'), FRIENDS, undefined]) addressee.choose(to)
  expect(whom()).toBe('18')
  addressee.choose(FRIENDS, { withText: true })
  expect(whom()).toBe('friends')
})

// `sent` stores friends as the room's choice; the second `enter` passes no default, so only that
// stored choice can bring them back. Erasing by hand keeps 18 for 2000 ms, and `endTalk` refuses
// until then.
test('a default that was written to stays, and is there again after a private talk', async () => {
  const { addressee, clock, whom } = make()
  addressee.write(true)
  addressee.sent()
  addressee.enter(ROOM)
  addressee.choose(person('18'))
  addressee.write(true)
  addressee.write(false, true)
  expect(addressee.endTalk()).toBe(false)
  await clock.advance(2000)
  expect([addressee.endTalk(), whom(), addressee.endTalk()]).toEqual([true, 'friends', false])
})

test('a line that was erased holds nobody back from turning to others', () => {
  const { addressee, whom } = make()
  addressee.choose(person('18'))
  addressee.write(true)
  addressee.write(false, true)
  addressee.choose(FRIENDS)
  expect(whom()).toBe('friends')
})

// `reset` keeps the place and its default, hence friends with no choice.
test('whoever comes next at the device writes to nobody that the former user has chosen', () => {
  const { addressee, whom } = make()
  addressee.choose(person('18'))
  addressee.write(true)
  addressee.write(false)
  addressee.reset()
  expect([whom(), addressee.choice]).toEqual(['friends', undefined])
})
