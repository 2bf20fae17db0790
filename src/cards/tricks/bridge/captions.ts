import type { DealInfo } from '../../../table/records'

/** The number that the players know the deal by; 0 when it has none. */
export const dealNumber = (deal: DealInfo): number =>
  [Number(deal.raw.tournumber), deal.number].find(number => number > 0) ?? 0

const UNITS = new Map([
  ['imp', 'IMP'],
  ['imps', 'IMP'],
  ['mp', 'MP'],
  ['rubber', '{Rubber}'],
])

/** The caption of the first scoring that is given. */
export const scoringUnit = (...scorings: readonly (string | undefined)[]): string =>
  UNITS.get(scorings.find(Boolean)?.toLowerCase() ?? '') ?? ''
