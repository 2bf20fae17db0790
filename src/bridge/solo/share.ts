import type { PbnExport } from '../pbn/export'
import type { ProblemOptions } from '../teaching/problem-creator'
import { type Deal, FULL_HAND } from './deal'
import { boardNumberOf, fieldText } from './start-data'

const VULNERABLE = new Map([
  ['02', 'n'],
  ['13', 'e'],
  ['0123', 'all'],
])

export type ShareParameters = Record<string, string | number | string[]>

/** What a link or a post needs to show the deal again. Only a puzzle carries the cards of closed hands. */
export function shareParameters(deal: Deal, options: { mode?: string | undefined; me?: number | undefined }) {
  const { auction, contract, trick, layouts } = deal
  const mode = options.mode ?? deal.mode
  const hands = deal.hands.map((hand, seat) => ['nesw'.charAt(seat), hand?.url_str(mode === 'puzzle') ?? ''])
  const isBid = auction.ledTo(contract)
  const optional = {
    g: deal.ispref ? 'pref' : '',
    b: boardNumberOf(deal.board),
    me: options.me ?? deal.myplace ?? '',
    a: isBid ? auction.noted_str : '',
    ...(!isBid && contract.isvalid && { contract: contract.contract, declarer: contract.declarer }),
    lead: deal.startCards < FULL_HAND ? deal.leader : '',
    goal: deal.goal ?? '',
    _p: trick.history_str,
    p: fieldText(deal.board, 'p'),
    variants: layouts.variants.length > 0 ? layouts.variants.map(({ startPBN }) => startPBN) : '',
    strategy: deal.strategy?.text ?? '',
  }
  return {
    mode,
    // With a board number, no vulnerability at all would mean that of the number.
    v: VULNERABLE.get(deal.vulnerable ?? '') ?? (optional.b ? '-' : ''),
    d: auction.dealer ?? 0,
    ...Object.fromEntries(hands),
    ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value !== '')),
  } as ShareParameters
}

/** What a PBN text tells of the deal. */
export const exportOf = ({ players, layouts, vulnerable, startCards, leader, auction, contract, trick }: Deal) =>
  ({
    players,
    startPBN: layouts.own.startPBN,
    variants: layouts.variants.map(({ startPBN }) => startPBN),
    vulnerable: vulnerable ?? '',
    leader: startCards < FULL_HAND ? leader : undefined,
    auction,
    contract,
    trick,
  }) satisfies PbnExport

export const queryOf = (parameters: ShareParameters): string =>
  `?${new URLSearchParams(Object.entries(parameters).map(([name, value]) => [name, String(value)]))}`

/** A picture of the problem shows what the player to move sees. */
export function problemView(deal: Deal): Pick<ProblemOptions, 'onehand' | 'opened'> {
  const { contract, next } = deal
  if (!deal.isbridge || !contract.isvalid || deal.trick.cardsplayed === 0) return { onehand: next }
  const { declarer } = contract
  const dummy = (declarer + 2) % 4
  return deal.isDeclarerSide(next)
    ? { onehand: declarer, opened: [dummy, declarer] }
    : { onehand: next, opened: [dummy] }
}
