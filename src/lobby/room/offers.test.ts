/*
 * Runs offersOf on a table of room facts, where each row names exactly the controls that must be
 * on, so an unexpected one fails too.
 */
import { expect, test } from 'vitest'
import { type Offers, offersOf, type RoomFacts } from './offers'

const captain = { isMember: true, isHelper: true, canAdmin: true, isDemoclub: false, members: 5 }
const stranger = { isMember: false, isHelper: false, canAdmin: false, isDemoclub: false, members: 5 }
/**
 * The back field keeps promotion off here; the home row replaces the whole record, which drops it.
 */
const hall: RoomFacts = {
  full: { title: '{Prefgame}', hall: 'pref', game: 'pref', mayplay: true, back: 'home' },
  club: undefined,
  clubNumber: undefined,
  tournament: undefined,
  role: undefined,
  hasClubs: false,
  isAdmin: false,
  edition: { promo: { createclub: true } },
}
/**
 * The part of the role before "$" is "C", which together with the inherited game gives createTour.
 */
const clubRoom: RoomFacts = {
  ...hall,
  full: { ...hall.full, closed: true },
  club: captain,
  clubNumber: '7',
  role: 'C$USD2',
}

test.each<[string, RoomFacts, (keyof Offers)[]]>([
  ['a hall', hall, ['play', 'createClub']],
  ['home', { ...hall, full: { location: 'home' } }, ['play', 'createClub', 'promotion']],
  ['a tournament', { ...hall, tournament: '77', hasClubs: true }, []],
  ['a club for its helper', clubRoom, ['createClub', 'createTour', 'newGame', 'newTournament', 'playersChat']],
  ['a closed club for others', { ...clubRoom, club: stranger, role: undefined, hasClubs: true }, ['closedNotice']],
  [
    'a club of one',
    { ...clubRoom, club: { ...captain, members: 1 }, hasClubs: true },
    ['inviteFirst', 'createTour', 'newGame', 'newTournament'],
  ],
])('%s', (_, facts, expected) => {
  const offers = offersOf(facts)
  const shown = Object.entries(offers).flatMap(([name, on]) => (on ? [name] : []))
  // Both sides are sorted, so a row may list its controls in whatever order.
  expect(shown.sort()).toEqual([...expected].sort())
})
