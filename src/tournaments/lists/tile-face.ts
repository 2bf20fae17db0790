/*
 * Works out what a tournament tile shows, as plain values without touching the page. The live
 * records come first, and the brief text from the list fills in what they do not tell. The phase
 * is reduced to one of a few names before it serves for the sort key, the flags and the caption,
 * so all of these agree.
 */
import { phraseWith } from '../../base/text'
import { DAY_MS } from '../../base/time'
import { readPhase } from '../../core/entering'
import { numberOf, readText } from '../../gate/read'
import { formatDate } from '../../lang/region'
import { parseBrief } from '../../lobby/tables/brief'
import { timerHHMM } from '../../runtime/kit/times'
import { dayTitle } from '../robots-pool'
import { readTour } from '../topic/records'

const SAME_PHASE: Readonly<Record<string, string>> = {
  draft: 'wait',
  announced: 'wait',
  playing: 'play',
  finished: 'done',
  cancelled: 'done',
}

/** In the order of the list. */
const PHASES = new Map([
  ['reg', '{Registration}'],
  ['wait', '{Waiting}'],
  ['play', '{Running}'],
  ['done', '{Completed}'],
])

/**
 * A phase that is not in the table passes unchanged, and the own-property check keeps names such
 * as "constructor" from being found on the prototype.
 */
const normalised = (phase: string) => (Object.hasOwn(SAME_PHASE, phase) ? SAME_PHASE[phase]! : phase)

/** Tiles sort by phase, then by their start in seconds. */
export function tourSort(phase: string, when: unknown): number {
  const bucket = [...PHASES.keys()].indexOf(normalised(phase))
  // The factor is larger than present-day times in seconds, so a start cannot carry a tile into
  // the next phase: "announced" at 1,800,000,000 gives 11,800,000,000. An unknown phase sorts
  // after the completed ones.
  return (bucket < 0 ? 9 : bucket) * 1e10 + (numberOf(when) ?? 0)
}

/**
 * A start more than a day ahead gives the date; a nearer one, or one in the past, gives the hour.
 */
export const startTime = (ms: number, now = Date.now()): string => (ms - now > DAY_MS ? formatDate(ms) : timerHHMM(ms))

/** What a tile shows, from the records that have come and the list's brief text. */
export function tileFace(records: Readonly<Record<string, unknown>>, briefText: string | undefined) {
  const brief = parseBrief(briefText) ?? {}
  const full = readTour(records.full)
  const phase = normalised(readPhase(records.phase) || brief.p || '')
  const when = numberOf(records.when ?? brief.w)
  const day = dayTitle(full)
  const round = readText(records.round)
  return {
    sortKey: tourSort(phase, when),
    phase,
    hasPhase: PHASES.has(phase),
    game: full.game || brief.t || '',
    kind: readText(full.given.kind) || brief.kind || '',
    club: full.club?.id ?? brief.club ?? '',
    start: when && day === undefined ? startTime(when * 1000) : '',
    title: day ?? full.title,
    sub: phase === 'play' && round ? phraseWith('Roundno', round) : (PHASES.get(phase) ?? ''),
    count: readText(records.c),
    picture: full.picture || readText(full.given.kind),
  }
}
