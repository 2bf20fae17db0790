import { listOf, readText, recordOf } from '../gate/read'
import { readBySeat, readDeal } from './records'

/** The widest first. */
const MOMENTS = ['game', 'deal', 'turn', 'position'] as const
export type MomentName = (typeof MOMENTS)[number]

/** What the service tells of a game or a match once it is over, and keeps. */
const RESULTS = ['lastgame', 'matchscore']

/** What is played, or taken back, is told by some of these. The first ones are kept. */
const KEPT_PLAY = ['auction', 'bids', 'battle', 'dominotails']
const PLAY = new Set([
  ...KEPT_PLAY,
  ...['cardmove', 'cardmoves', 'undocardmove', 'trickdone', 'unflop', 'bmove', 'bbattle', 'bflop'],
  ...['position', 'figmove', 'bgpos', 'bgmove', 'dominomove'],
])
export const isPlay = (record: string | null | undefined): boolean => PLAY.has(record ?? '')

/** The records of a table that hold something, by name. */
export type Told = Readonly<Record<string, unknown>>

export const widest = (...moments: (MomentName | undefined)[]): MomentName | undefined =>
  MOMENTS.find(moment => moments.includes(moment))

/**
 * Which moment has passed while the line was away: nobody tells its event again, but the records show it. What only
 * looks like another deal does little harm, for all records are told anew.
 */
export function whatIsOver(before: Told, now: Told): MomentName | undefined {
  if (isOtherGame(before, now)) return 'game'
  if (isOtherDeal(before, now)) return 'deal'
  // The same may be offered in one trick or battle after another.
  const isOtherTrick =
    differ(before.tricks, now.tricks) || isNew('tricklast', before, now) || isOtherBattle(before, now)
  if (isOtherTrick) return 'turn'
  return KEPT_PLAY.some(record => isNew(record, before, now)) ? 'position' : undefined
}

const isNew = (record: string, before: Told, now: Told) =>
  Boolean(now[record]) && JSON.stringify(now[record]) !== JSON.stringify(before[record])

/** A battle only grows until it is over. */
function isOtherBattle(before: Told, now: Told): boolean {
  const [attack, next] = [before, now].map(({ battle }) => readText(listOf(recordOf(battle).lines)[0]))
  return !next?.startsWith(attack ?? '')
}

function isOtherGame(before: Told, now: Told): boolean {
  const [state, next] = [readText(before.state), readText(now.state)]
  const [deal, nextDeal] = [readDeal(before.deal).number, readDeal(now.deal).number]
  return (
    differ(recordOf(before.game).baseno, recordOf(now.game).baseno) ||
    differ(before.whiteside, now.whiteside) ||
    // A result that is new while a game goes on is that of the game before.
    (next !== 'finished' && RESULTS.some(record => isNew(record, before, now))) ||
    (differ(state, next) && (state === 'finished' || next === 'notstarted')) ||
    (nextDeal > 0 && nextDeal < deal)
  )
}

function isOtherDeal(before: Told, now: Told): boolean {
  const [deal, next] = [readDeal(before.deal), readDeal(now.deal)]
  const hands = openHands(before)
  return (
    next.number > deal.number ||
    differ(deal.dealer, next.dealer) ||
    differ(before.dealerbutton, now.dealerbutton) ||
    packSize(now) > packSize(before) ||
    [...openHands(now)].some(([seat, hand]) => isMostlyNew(hand, hands.get(seat)))
  )
}

/** Both are known, and not the same. */
function differ(one: unknown, other: unknown): boolean {
  const [text, next] = [readText(one), readText(other)]
  return text !== '' && next !== '' && text !== next
}

/** "d6,?17" and "d6,17" are packs of seventeen cards. */
const packSize = ({ pack }: Told) => Number(/,\??(\d+)$/.exec(readText(pack))?.[1] ?? 0)

/** The hands that lie open to this user, by seat. */
function openHands(told: Told): Map<string, string[]> {
  const hands = new Map(readBySeat(told.hands).map((text, seat) => [String(seat), cardsOf(text)]))
  for (const [name, value] of Object.entries(told)) {
    const [, seat] = /^(\d)_(?:card|s)?hand$/.exec(name) ?? []
    const cards = cardsOf(readText(value))
    if (seat && cards.length > 0) hands.set(seat, cards)
  }
  return hands
}

/** A hand is dotted by suits ("ak..q") or a run ("sakhq"). A count of closed cards gives none. */
export function cardsOf(text: string): string[] {
  let suit = text.includes('.') ? 's' : ''
  return [...text.toLowerCase()].flatMap(character => {
    if (character === '.') suit += 's'
    else if ('shdc'.includes(character)) suit = character
    else if (suit) return `${suit}${character}`
    return []
  })
}

const isMostlyNew = (hand: readonly string[], former: readonly string[] = []) =>
  former.length > 0 && hand.filter(card => !former.includes(card)).length > hand.length / 2
