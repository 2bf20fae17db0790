/*
 * Checks the rules of the tournament's head and the naming of robots. Most cases are raw records
 * as the service would send them: `stateOf` runs them through `applyRecord`, and a rule is then
 * asked about the resulting state. So these tests cover the reading of records together with the
 * rules, and a change in either can break them.
 */
import { expect, test } from 'vitest'
import { readRobots } from '../topic/records'
import { bySystem, modelName, robotFace } from './robot-names'
import {
  backLocation,
  canRegNow,
  clockMoment,
  directorTools,
  myPlace,
  phaseLabel,
  showsPreview,
  showsPrizeLine,
} from './rules'
import { applyRecord, newState, type TourState } from './state'

type Records = Record<string, unknown>

/**
 * The user is '17' unless `mine` brings another `me`, which replaces the whole object. `mine` goes
 * in before the records, since a participant record is compared with `me.uin` as it is applied.
 * Phase comes first and `full` second, even when a case overrides them; the other records follow
 * in the order written. A case's `full` replaces the default one, title included.
 */
function stateOf(records: Records, mine: Partial<TourState> = {}): TourState {
  const state = Object.assign(newState('77'), { me: { uin: '17' } }, mine)
  for (const [record, value] of Object.entries({ phase: 'reg', full: { title: 'Cup' }, ...records }))
    applyRecord(state, record, value)
  return state
}

/**
 * `isMember` has to be false: undefined means not known, and that does not shut anybody out.
 */
const stranger = { me: { uin: '17', isMember: false } }

// With no `canreg` record, the default phase 'reg' sets `wasInRegistration`, which opens
// everything but teams. Limits shut at the number itself: 'max50' with 50 entries is full, a demo
// takes the eighth entry but not a ninth. A team that is only created answers by its own `canreg`,
// even against `canRegisterTeam: true`. The cancelling record must follow the participant it
// cancels.
test.each<[string, Records, Partial<TourState>, boolean]>([
  ['pairs, before the service says so', { full: { pairs: true } }, {}, true],
  ['teams, before the service says so', { full: { teams: true } }, {}, false],
  ['teams, before the service lets this person found one', { full: { teams: true }, canreg: '1' }, {}, false],
  ['teams, as a guest', { full: { teams: true }, canreg: '1' }, { me: { uin: '-5', isGuest: true } }, true],
  ['before its price is told', { full: {}, canreg: '1' }, {}, false],
  ['closed by the service', { canreg: '0' }, {}, false],
  ['late', { phase: 'play', canreg: '1' }, {}, true],
  ['registered', {}, { entry: { state: 'reg' } }, false],
  ['refused before', {}, { entry: { state: 'deny' } }, true],
  ['out', {}, { entry: { state: 'out' } }, false],
  ['out, with re-entry', { full: { reentry: { price: 200 } } }, { entry: { state: 'out' } }, true],
  ['in a unit of the lobby', { lobby: { open: true } }, { unit: { members: ['17'] } }, false],
  ['by invitation, without a code', { full: { needinvitationcode: true } }, {}, false],
  ['by invitation, as director', { full: { needinvitationcode: true, td: '5,17' } }, {}, true],
  ['full', { limits: { paymodel: 'max50' }, c: '50' }, {}, false],
  ['a demo with seven', { limits: { paymodel: 'demo' }, c: '7' }, {}, true],
  ['a demo with eight', { limits: { paymodel: 'demo' }, c: '8' }, {}, false],
  ['of a club that may be mine', { full: { club: 12 } }, {}, true],
  ['of another club', { full: { club: 12 } }, stranger, false],
  ['of a club that takes guests', { full: { club: 12, access: { teams: true } } }, stranger, true],
  [
    'with a team that is not ready',
    { canreg: '1', participant_5: { uins: '!17', state: 'none' } },
    { canRegisterTeam: true },
    false,
  ],
  [
    'with a team that is ready and only created',
    { canreg: '1', participant_5: { uins: '17,18', state: 'none', canreg: true } },
    { entry: { state: 'none' } },
    true,
  ],
  ['with a team that is cancelled', { canreg: '1', participant_5: { uins: '17' }, cancelparticipant: '5' }, {}, true],
])('may register: %s', (_, records, mine, expected) => expect(canRegNow(stateOf(records, mine))).toBe(expected))

// Without a told next round the label adds one, so a pause after 3 reads 3⇢4, while the timer's
// own `next` gives 3⇢5. The break with `roundready: null` keeps the tables, as play was seen and
// the round is not ready; the pause keeps the default `roundReady` and shows the page.
test.each<[Records, string, boolean]>([
  [{}, '{Registration}', true],
  [{ regtables: '2' }, '{Registration}', false],
  [{ phase: 'wait' }, '{Waitingstartlabel}', false],
  [{ phase: 'play', round: '5', full: { rounds: 8 } }, '{Roundno,5%2F8}', false],
  [{ phase: 'play', timer: { round: 3, kind: 'break', next: 5 }, roundready: null }, '☕3⇢5', false],
  [{ phase: 'pause', round: '3' }, '☕3⇢4', true],
  [{ phase: 'paused', round: '3' }, '', false],
  [{ phase: 'cancelled' }, '{Tournamentcancelled}', true],
])('%j is labelled "%s", own page: %s', (records, label, preview) => {
  expect([phaseLabel(stateOf(records)), showsPreview(stateOf(records))]).toEqual([label, preview])
})

// Both moments overwrite `checkPoint`, so in the reversed order it ends up at the start. The
// larger of `startsAt` and `stageEnds` does not depend on the order. Seconds go in, milliseconds
// come out.
test("a round's clock counts to its end, whether that or the tournament's start is told first", () => {
  const moments = { timestart: 1_999_990_000, timer: { until: 1_999_999_000, round: 2 } }
  for (const records of [moments, Object.fromEntries(Object.entries(moments).reverse())]) {
    expect(clockMoment(stateOf({ ...records, phase: 'play' }))).toBe(1_999_999_000_000)
  }
})

// Standings are searched by `entryId`, so '17:5' finds nobody while that is empty, though 17 is
// the user. Entries 7 and 9 tie on 4 and share 2–3. The placing is searched by team or user id: 5
// and 6 share the first two places, which leaves 17 the third.
test('my place comes from the standings, else from the placing', () => {
  expect(myPlace(stateOf({ phase: 'play', standings: '1:5 7:4,9:4' }, { entryId: '9' }))).toBe('2–3')
  expect(myPlace(stateOf({ phase: 'play', standings: '17:5' }))).toBe('')
  expect(myPlace(stateOf({ phase: 'play', placing: '5,6 17' }))).toBe('3')
})

// The border is ten minutes: at 11 a tournament with entries can still be deleted, at 9 the '1m'
// tool takes over. Without entries it can be deleted even at -1. The director '117' does not make
// '17' one, since whole ids are compared.
test.each<[Records, number, string]>([
  [{ c: '12' }, 11, 'edit muteroom delete'],
  [{ c: '12' }, 9, '1m edit muteroom'],
  [{ phase: 'finished' }, 9, 'edit clone'],
  [{ full: { td: '17', founder: '5', service: 'tours' }, c: '12' }, 9, 'edit'],
  [{ full: { td: '17', founder: '17', demo: true } }, -1, 'edit muteroom delete robots'],
  [{ full: { td: '117', founder: '5' } }, 9, ''],
])('a director of %j, %i minutes before: %s', (records, minutes, expected) => {
  const tools = directorTools(stateOf({ full: { td: '17', founder: '5' }, ...records }), minutes * 60_000)
  expect(
    Object.entries(tools)
      .flatMap(([tool, on]) => (on ? tool : []))
      .join(' '),
  ).toBe(expected)
})

test.each<[Records, boolean]>([
  [{ prize: '0' }, true],
  [{ prize: '0!' }, false],
  [{ prize: '0', full: { team: { tid: 12, type: 'club' } } }, false],
  [{ prize: '0', phase: 'play' }, false],
  [{ prize: '100!', phase: 'finished' }, true],
])('prize line of %j: %s', (records, expected) => expect(showsPrizeLine(stateOf(records))).toBe(expected))

// The room counts only for a pool, so the second case falls through to the club. 'cup' is passed
// over because it is no alias.
test.each<[Records, string]>([
  [{ lback: 'a', hall: 'b' }, 'a'],
  [{ room: 'r', team: { tid: 12 } }, 'team.12'],
  [{ icon: 'cup', gamegroup: 'pref' }, 'pref'],
])('the way back from %j', (full, back) => expect(backLocation(stateOf({ full }), name => name === 'pref')).toBe(back))

// Both acol names lose their common start 'Ben '. 'Plain' is alone in its group, so all of it is
// common and the full name is used instead.
test('robots are grouped by system and called by what tells them apart', () => {
  const robots = readRobots([
    { uid: 1, name: 'Ben 2over1', system: 'acol', bidder: 'a' },
    { uid: 2, name: 'Ben Precision', system: 'acol', bidder: 'b' },
    { uid: 3, name: 'Plain' },
    { uid: 4, name: 'Ben', system: 'sayc', bidder: 'sayc' },
  ])
  const groups = bySystem(robots).map(group => [
    group.caption,
    ...group.robots.map(each => modelName(each, group.robots)),
  ])
  expect(groups).toEqual([
    ['SAYC', '{Standard}'],
    ['acol', '2over1', 'Precision'],
    ['?', 'Plain'],
  ])
  expect([robotFace(robots), robotFace(readRobots('[{"uid":1,"engine":"robo"}]'))]).toEqual(['Ben', 'Robo'])
})

// Only a record of the user's own team can take it away: participant 6 without the user changes
// nothing, participant 5 without the user clears `myTeam`.
test('whoever is put out of a team has none', () => {
  const state = stateOf({ participant_5: { uins: [17, 18] } })
  expect(state.myTeam?.id).toBe('5')
  applyRecord(state, 'participant_6', { uins: [19] })
  expect(state.myTeam?.id).toBe('5')
  applyRecord(state, 'participant_5', { uins: [18] })
  expect(state.myTeam).toBeUndefined()
})
