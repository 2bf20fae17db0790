import { checkMS } from '../../base/time'
import { readPhase } from '../../core/entering'
import { flagOf, numberOf, readText, recordOf } from '../../gate/read'
import {
  idsOf,
  type Limits,
  type MyTourEntry,
  type Participant,
  type Prize,
  participantNumber,
  type Robot,
  readLimits,
  readLobby,
  readParticipant,
  readPrize,
  readRobots,
  readTour,
  type TourRecord,
} from '../topic/records'
import { readStandings, type Standing } from '../topic/standings'
import { isRunning } from './rules'

/** What the head knows of its tournament, and of the user in it. */
export interface TourState {
  id: string
  full: TourRecord
  phase: string
  round: string
  /** A break between rounds, and the round behind it. */
  isBreak: boolean
  nextRound: string
  /** The moment that was told last, ms by the service's clock; 0: none. */
  checkPoint: number
  /** The tournament's start, and the end of its stage. */
  startsAt: number
  stageEnds: number
  /** Undefined until the service has said it. */
  canReg: boolean | undefined
  /** Registration has been open while the head watched. */
  wasInRegistration: boolean
  canRestore: boolean
  limits: Limits
  count: number
  tables: number
  regTables: number
  roundReady: boolean
  werePlaying: boolean
  standings: readonly Standing[]
  placing: readonly Standing[]
  shortinfo: string
  brief: string
  /** Who sits this round out. */
  resting: readonly string[]
  isConfirmed: boolean
  isMuted: boolean
  /** Undefined until the service has told of a fund or of the directors. */
  prize: Prize | undefined
  sponsors: readonly string[]
  hasLobby: boolean
  robots: readonly Robot[]
  /** Robots or people looking for a partner were announced. */
  hasLookers: boolean

  me: Viewer
  entry: MyTourEntry | undefined
  /** The user's entry in the standings. */
  entryId: string
  /** The user's unit in the lobby service. */
  unit: { members: readonly string[] } | undefined
  myTeam: Participant | undefined
  /** What the service said when asked for the user's team. */
  canRegisterTeam: boolean | undefined
}

export interface Viewer {
  /** Empty while nobody is signed in. */
  uin: string
  isGuest?: boolean
  isAdmin?: boolean
  /** The user's own records list the tournament. */
  isListed?: boolean
  hasCode?: boolean
  /** Of the tournament's club; undefined: not known. */
  isMember?: boolean | undefined
  /** The page can play robots pools. */
  hasPool?: boolean
  /** Only the HTTP API founds teams. */
  foundsNoTeam?: boolean
}

export const newState = (id: string): TourState => ({
  id,
  full: readTour({}),
  phase: '',
  round: '',
  isBreak: false,
  nextRound: '',
  checkPoint: 0,
  startsAt: 0,
  stageEnds: 0,
  canReg: undefined,
  wasInRegistration: false,
  canRestore: false,
  limits: readLimits({}),
  count: 0,
  tables: 0,
  regTables: 0,
  roundReady: true,
  werePlaying: false,
  standings: [],
  placing: [],
  shortinfo: '',
  brief: '',
  resting: [],
  isConfirmed: false,
  isMuted: false,
  prize: undefined,
  sponsors: [],
  hasLobby: false,
  robots: [],
  hasLookers: false,
  me: { uin: '' },
  entry: undefined,
  entryId: '',
  unit: undefined,
  myTeam: undefined,
  canRegisterTeam: undefined,
})

const moment = (name: 'startsAt' | 'stageEnds') => (value: unknown) => {
  const time = checkMS(numberOf(value) ?? 0)
  return time ? { checkPoint: time, [name]: time } : {}
}
const endOfStage = moment('stageEnds')

/** What each record of the topic changes. */
const RECORDS: Readonly<Record<string, (value: unknown, state: TourState) => Partial<TourState>>> = {
  full: value => ({ full: readTour(value) }),
  phase: (value, state) => {
    const phase = readPhase(value)
    return {
      phase,
      wasInRegistration: state.wasInRegistration || phase === 'reg',
      werePlaying: state.werePlaying || isRunning({ ...state, phase }),
    }
  },
  round: value => ({ round: readText(value) }),
  timer: (value, state) => {
    const { until, round, kind, next } = recordOf(value)
    return {
      round: readText(round) || state.round,
      isBreak: kind === 'break',
      nextRound: readText(next),
      ...endOfStage(until),
    }
  },
  timestart: moment('startsAt'),
  time: endOfStage,
  canreg: value => ({ canReg: flagOf(value) }),
  canrestore: value => ({ canRestore: Boolean(value) }),
  limits: value => ({ limits: readLimits(value) }),
  c: value => ({ count: numberOf(value) ?? 0 }),
  tables: value => ({ tables: numberOf(value) ?? 0 }),
  regtables: value => ({ regTables: numberOf(value) ?? 0 }),
  roundready: value => ({ roundReady: Boolean(value) }),
  standings: value => ({ standings: readStandings(readText(value)) }),
  placing: value => ({ placing: readStandings(readText(value)) }),
  shortinfo: value => ({ shortinfo: readText(value) }),
  brief: value => ({ brief: readText(value) }),
  restplayers: value => ({ resting: idsOf(value) }),
  myregistration: () => ({ isConfirmed: true }),
  muteroom: value => ({ isMuted: flagOf(value) }),
  td: (_, { prize }) => ({ prize: prize ?? readPrize(0) }),
  prize: value => ({ prize: readPrize(value) }),
  sponsors: value => ({ sponsors: idsOf(value) }),
  lobby: value => ({ hasLobby: readLobby(value).open }),
  robots: value => ({ robots: readRobots(value), hasLookers: true }),
  lookpartner: () => ({ hasLookers: true }),
  cancelparticipant: (value, { myTeam }) => (myTeam?.id === readText(value) ? { myTeam: undefined } : {}),
}

export function applyRecord(state: TourState, record: string, value: unknown): void {
  const number = participantNumber(record)
  if (number) takeParticipant(state, readParticipant(value, number))
  else if (Object.hasOwn(RECORDS, record)) Object.assign(state, RECORDS[record]!(value, state))
}

/** Records have gone: nothing is left of what they told. What the user has, and what was seen happen, stays. */
export function tellAgain(state: TourState, records: Readonly<Record<string, unknown>>): void {
  const { id, me, entry, entryId, unit, myTeam, canRegisterTeam, wasInRegistration, werePlaying } = state
  const own = { me, entry, entryId, unit, myTeam, canRegisterTeam, wasInRegistration, werePlaying }
  Object.assign(state, newState(id), own)
  for (const [record, value] of Object.entries(records)) if (!isGone(value)) applyRecord(state, record, value)
}

export const isGone = (value: unknown): boolean => value === '' || value === null

function takeParticipant(state: TourState, participant: Participant): void {
  if (participant.members.includes(state.me.uin)) state.myTeam = participant
  else if (participant.id === state.myTeam?.id) state.myTeam = undefined
}
