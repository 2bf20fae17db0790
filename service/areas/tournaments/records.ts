/*
 * Turns a `Tour` into the records that clients read. `publishTour` is the way in: it takes the
 * entries and standings from `results`, the plan from `fullRecord` and the hall from `hallOf`,
 * then writes them record by record to the tournament's topic. Which records appear, and whether
 * they are filled or emptied, depends on the phase, the kind and `road`. Teams get a further topic
 * each, written last. Nothing here changes the tour, so it can be published again after any
 * change.
 */
import { gamePath } from '../../../src/tournaments/editor/params'
import type { Service } from '../../service'
import { ROOMS } from '../../world/rooms'
import { TEAM_SIZE, type Tour, type Unit } from './tour'

export const ROBOTS = [
  { uid: '301', name: 'Robo SAYC', partner: true, system: 'sayc', engine: 'robo', bidder: 'sayc' },
  { uid: '302', name: 'Robo 2/1', partner: true, system: '21', engine: 'robo', bidder: '21' },
  { uid: '303', name: 'Robo Bold', partner: true, system: '21', engine: 'robo', bidder: 'bold' },
]

/**
 * Game families whose hall has another location than their own name; a family that is missing here
 * is looked up under its own name.
 */
const HALLS: Readonly<Record<string, string>> = { draughts: 'checkers', belot: 'belote', deb: 'belote' }

/** The hall in which the tournament's game is played. */
export function hallOf({ plan }: Tour) {
  // Only the part before the first hyphen counts, so variants of a game share a hall. The result
  // is undefined when no room has that location, and callers must allow for it.
  const family = gamePath(plan.game).split('-')[0]!
  return ROOMS.find(({ location }) => location === (HALLS[family] ?? family))
}

export function fullRecord(tour: Tour): Record<string, unknown> {
  const { id, title, game, kind, start, rounds, founder, road, fee, club, location, picture, needsCode, paymodel } =
    tour.plan
  const hall = hallOf(tour)
  return {
    id: tour.topic,
    tourid: id,
    type: 'tour',
    title,
    name: title,
    game: game.split('-')[0],
    gamephrase: hall?.title,
    picture: picture || hall?.icon || 'trophy',
    icon: 'trophy',
    plantime: Math.floor(start / 1000),
    lback: club ? `C${club}` : 'tournaments',
    rounds,
    founder,
    td: founder,
    scoring: kind === 'pair' ? 'MP' : 'total',
    ...(kind === 'pair' && (road ? { kind } : { pairs: true })),
    ...(kind === 'team' && { teams: true, teams_min: TEAM_SIZE }),
    ...(road && { service: 'tours' }),
    ...(fee && { fee }),
    ...(club && { team: { tid: club, location: `C${club}`, type: 'team', canjoin: 'request' } }),
    ...(location && { location }),
    ...(needsCode && { needinvitationcode: true }),
    ...(paymodel === 'demo' && { demo: true }),
  }
}

/**
 * The older record of one entry, for tournaments without `road`. `publishTour` writes it only
 * while the entries are not listed in the tournament's own topic.
 */
export const participantRecord = ({ id, members, name }: Unit, { isWaiting }: Tour) => ({
  id,
  uins: members.join(','),
  state: isWaiting ? 'reg' : 'play',
  ...(name && { name, team_id: 12 }),
})

/** Who has which entry, and how the entries stand. */
export function results(tour: Tour): { entries: Record<string, string>; standings: string } {
  // Encoding keeps colons, commas and brackets of a name out of the text, where they are
  // separators. An entry reads "[Riga]*31:32:33:34", or "17:5" for a pair without a name.
  const text = ({ members, name }: Unit) => (name ? `[${encodeURIComponent(name)}]*` : '') + members.join(':')
  // Id, score and rounds or deals played, as in "770001:1.5:3". Only pairs get two fixed decimals,
  // since their score is a percentage.
  const item = ({ id, score, played }: Unit) =>
    `${id}:${tour.plan.kind === 'pair' ? score.toFixed(2) : score}:${played}`
  // Until somebody has played, the standings are an empty text. After that commas part units with
  // equal scores and spaces part the groups, best first.
  const hasScores = tour.units.some(({ played }) => played > 0)
  return {
    entries: Object.fromEntries(tour.units.map(unit => [unit.id, text(unit)])),
    standings: hasScores ? tour.groups.map(group => group.map(item).join(',')).join(' ') : '',
  }
}

/** Writes a tournament's topic. Tournaments of the main service list people and pairs in the older records. */
export function publishTour({ topics, world }: Service, tour: Tour): void {
  const { topic, plan, phase, units, round } = tour
  const set = (record: string, value: unknown) => topics.set(topic, record, value)
  const { entries, standings } = results(tour)
  const hall = hallOf(tour)
  // Borrows full tables of the hall to stand for those of the tournament, at most one for two
  // units: 13 pairs get up to 6. Outside of play, or without a hall, there are none.
  const tables =
    phase === 'play' && hall
      ? world
          .tablesOf(hall)
          .filter(table => table.freeSeat < 0)
          .slice(0, Math.floor(units.length / 2))
      : []
  // With `road` the entries are listed at once. Otherwise singles and pairs are listed when the
  // waiting is over, and teams only when the tournament has finished.
  const listsEntries = plan.road || (!tour.isWaiting && (plan.kind !== 'team' || phase === 'finished'))
  set('full', fullRecord(tour))
  set('phase', plan.road ? { id: phase } : phase)
  set('when', Math.floor(plan.start / 1000))
  // Round 0, before the start, goes out as an empty text.
  set('round', round || '')
  // During a break the timer also names the coming round: after round 3 it says 4.
  set('timer', { until: tour.until, ...(phase === 'pause' && { kind: 'break', next: round + 1 }) })
  set('canreg', Number(phase === 'reg'))
  set('c', units.length)
  set('tables', tables.length)
  set('roundready', '')
  set('limits', { paymodel: plan.paymodel ?? 'max100' })
  set('shortinfo', plan.about)
  if (tour.isWaiting) set('td', plan.founder)
  if (plan.prize) set('prize', plan.prize)
  set('sponsors', [...tour.sponsors].join(' '))
  set('muteroom', Number(tour.isMuted))
  // Maps and texts that do not apply are written empty rather than left out, so that values from
  // an earlier phase do not linger.
  topics.setMap(topic, 'entries', listsEntries ? entries : {})
  set('standings', listsEntries ? standings : '')
  topics.setMap(`games_${plan.id}`, 'list', Object.fromEntries(tables.map(({ id }) => [id, id])))
  if (plan.road) set('robots', ROBOTS)
  if (plan.road === 'lobby') set('lobby', { open: true, size: 2 })
  if (plan.kind === 'pair') topics.setMap(topic, 'lookpartner', phase === 'reg' ? Object.fromEntries(tour.lookers) : {})
  if (plan.kind === 'single')
    topics.setMap(topic, 'p', Object.fromEntries(units.map(({ members }) => [members[0], ''])))
  else if (!plan.road) {
    // Once the entries are listed, the older record of each pair or team is emptied, so that an
    // entry is not told in two places.
    for (const unit of units) set(`participant_${unit.id}`, listsEntries ? {} : participantRecord(unit, tour))
  }
  if (plan.kind !== 'team') return
  // Ids grouped like the standings, but only from the second round on.
  set('placing', round > 1 ? tour.groups.map(group => group.map(({ id }) => id).join(',')).join(' ') : '')
  for (const unit of units) {
    const { id, name, members, seats = [], problems = {}, score } = unit
    const ofTeam = (record: string, value: unknown) => topics.set(`${topic}_t_${id}`, record, value)
    // Made up for show and not derived from the score; id, round and place fix them, so publishing
    // again gives the same points. Id 810001 in round 3 has 810004 % 3 = 1 at the first table,
    // which is "½".
    const points = seats.map((_, place) => ['1#w', '½', '0#l'][(id + round + place) % 3])
    ofTeam('full', { name })
    ofTeam('players', [...members.map(uid => (problems[uid] ? `${uid}:${problems[uid]}` : uid)), '+1'].join(','))
    // During play this is the current round's seating, otherwise the next one's: in the break
    // after round 2 it begins with "3:".
    ofTeam('seating', `${phase === 'play' ? round : round + 1}:${seats.join(',')}`)
    ofTeam('tables', phase === 'play' ? seats.map((uid, place) => ({ id: uid, game: tables[place]?.item })) : [])
    ofTeam('scorestr', [`=${score}`, ...points].join(','))
  }
}
