import { phraseWith } from '../../base/text'
import { stageOf } from '../../core/entering'
import { placeText, type Standing } from '../topic/standings'
import type { TourState } from './state'

type Phased = Pick<TourState, 'phase' | 'isBreak'>

export const isRegistration = ({ phase }: Phased): boolean => phase === 'reg'
export const isWaiting = ({ phase }: Phased): boolean => stageOf(phase) === 'coming'
export const isFinished = ({ phase }: Phased): boolean => stageOf(phase) === 'over'
export const isPause = ({ phase, isBreak }: Phased): boolean => phase === 'pause' || isBreak
export const isRunning = (state: Phased): boolean => ['play', 'playing'].includes(state.phase) || isPause(state)

/**
 * What the clock counts to, ms by the service's clock; 0: nothing. The start is still told while the rounds run, before or
 * after the end of the round.
 */
export const clockMoment = (state: TourState): number =>
  isRunning(state) ? Math.max(state.startsAt, state.stageEnds) : state.checkPoint

/** The word on the phase; empty for a suspended tournament and for one without a round. */
export function phaseLabel(state: TourState): string {
  const { phase, round, nextRound, full } = state
  if (phase === 'wait') return '{Waitingstartlabel}'
  if (phase === 'reg') return '{Registration}'
  if (phase === 'paused') return ''
  if (phase === 'cancelled') return '{Tournamentcancelled}'
  if (phase === 'finished') return '{Tournamentcompleted}'
  if (!round || round === '0') return ''
  if (isPause(state)) return `☕${round}⇢${nextRound || Number(round) + 1}`
  return phraseWith('Roundno', `${round}${full.rounds && `/${full.rounds}`}`)
}

/** Whether the tournament's own page stands in place of the tables. */
export function showsPreview(state: TourState): boolean {
  if (state.tables || state.regTables) return false
  const isBetweenRounds = isPause(state) && (!state.werePlaying || state.roundReady)
  return isFinished(state) || isRegistration(state) || (isWaiting(state) && state.count > 0) || isBetweenRounds
}

// ---- Registration

export const canAdmin = ({ full, me }: TourState): boolean => me.isAdmin === true || full.directors.includes(me.uin)

export const isRobotsPool = ({ full, me }: TourState): boolean => full.isRobotsPool && me.hasPool === true

/** 0: no limit. */
export function maxParticipants({ limits: { maxavailable, maxreserved, paymodel } }: TourState): number {
  const byModel = paymodel === 'demo' ? 8 : paymodel === 'payby20' ? 20 : Number(/^max(\d+)$/.exec(paymodel)?.[1] ?? 0)
  return maxavailable || maxreserved || byModel
}

export function noPlaceByLimits(state: TourState): boolean {
  const limit = maxParticipants(state)
  return limit > 0 && state.count >= limit
}

export function isReged({ hasLobby, unit, entry, me }: TourState): boolean {
  if (hasLobby && unit) return true
  return entry ? entry.state !== 'deny' : me.isListed === true
}

/** The tournament is a club's own, and the user is known to be no member. */
export const isStranger = ({ full, me }: TourState): boolean =>
  full.club !== undefined && !full.open && me.isMember === false

export function canRegNow(state: TourState): boolean {
  const { full, entry, myTeam, me } = state
  if (isRobotsPool(state)) return !isFinished(state)
  // Nobody has told yet what it costs.
  if (Object.keys(full.given).length === 0) return false
  const isOpen = state.canReg ?? (state.wasInRegistration && !full.isTeams)
  const lacksCode = full.needsCode && !canAdmin(state) && !me.hasCode
  const isClosed = full.noreg || (full.isTeams && !full.isMiniTeams && me.foundsNoTeam)
  if (!isOpen || isClosed || isFinished(state) || lacksCode || noPlaceByLimits(state)) return false
  // A team that was only created is still to be registered.
  if (isReged(state) && entry?.state !== 'none')
    return entry?.state === 'out' && (full.reentry || full.canRestore || state.canRestore)
  if (myTeam && ['', 'none'].includes(myTeam.state)) return myTeam.canreg
  if (state.canRegisterTeam !== undefined) return state.canRegisterTeam
  // Who may found a team, the service has yet to say; a guest signs in first.
  if (full.isTeams && !full.isMiniTeams && !full.service && me.uin && !me.isGuest) return false
  return !isStranger(state) || full.allowsStrangers
}

export const isReentry = ({ entry, full }: TourState): boolean => entry?.state === 'out' && full.reentry

export function canLeave(state: TourState): boolean {
  return isReged(state) && !isRobotsPool(state) && state.entry?.state !== 'out'
}

export const myStanding = ({ standings, entryId }: TourState): Standing | undefined =>
  standings.find(({ id }) => id === entryId)

/** The user's place as the entry tells it, else as the standings or the placing do. */
export function myPlace(state: TourState): string {
  const { entry, standings, placing, myTeam, me } = state
  if (entry?.place) return entry.place
  if (isWaiting(state) || !me.uin) return ''
  const found = standings.length > 0 ? myStanding(state) : placing.find(({ id }) => id === (myTeam?.id ?? me.uin))
  return found ? placeText(found) : ''
}

export function canShare(state: TourState): boolean {
  const { full } = state
  if (isFinished(state) || full.isTeams || (canAdmin(state) && noPlaceByLimits(state))) return false
  return !full.needsCode || (canAdmin(state) && isWaiting(state))
}

// ---- The director's tools and the prize

const LAST_MINUTES = 600_000

export type DirectorTool = '1m' | 'edit' | 'muteroom' | 'delete' | 'refpage' | 'clone' | 'robots'

/** `left`: ms until the clock's checkpoint. */
export function directorTools(state: TourState, left: number, isLocalTest = false): Record<DirectorTool, boolean> {
  const { full, me, count } = state
  const isDirector = canAdmin(state)
  const isAdmin = me.isAdmin === true
  // A service of its own knows no orders of a director.
  const takesOrders = isDirector && !full.service
  return {
    '1m': takesOrders && !isFinished(state) && left > 0 && left < LAST_MINUTES,
    edit: isDirector,
    muteroom: takesOrders && !isFinished(state) && full.founder !== '',
    delete: isDirector && isWaiting(state) && (count === 0 || left > LAST_MINUTES),
    refpage: isAdmin || isLocalTest,
    clone: isDirector && isFinished(state),
    robots: me.uin !== '' && full.founder === me.uin && (full.demo || isAdmin) && isRegistration(state),
  }
}

export function showsPrizeLine(state: TourState): boolean {
  const { prize, sponsors, full } = state
  if (prize?.amount || sponsors.length > 0) return true
  if (!prize || prize.isFixed || (full.owner && full.owner.type !== 'team')) return false
  return (Boolean(full.owner || full.founder) && !isFinished(state)) || isRegistration(state)
}

export const canAddToPrize = (state: TourState): boolean => !isFinished(state) && !state.prize?.isFixed

export const prizeLevel = (amount: number): string =>
  amount === 0 ? '0' : amount >= 1_000_000 ? '1M' : amount >= 100_000 ? '100K' : ''

/** Where the way back from the tournament's page leads; `isAlias` tells the names that lead somewhere. */
export function backLocation({ full }: TourState, isAlias: (name: string) => boolean): string {
  const text = (field: string) => (typeof full.given[field] === 'string' ? full.given[field] : '')
  const club = full.owner && (full.owner.location || `team.${full.owner.tid}`)
  const places = [text('lback'), text('hall'), full.isPool && text('room'), club]
  return [...places, ...[text('icon'), text('gamegroup')].filter(isAlias)].find(Boolean) || ''
}
