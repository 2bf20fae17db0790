/*
 * Plays a bridge deal again with robots and turns results into points, IMPs, par and short texts.
 * playElsewhere runs an auction, estimates the tricks and scores them through pointsOf, which
 * parOf uses too. Scores are counted from North-South's side throughout, so a gain for East-West
 * is negative. Nothing is stored between calls: the outcome depends on the arguments and the
 * random source.
 */
import type { Random } from '../../../src/base/clock'
import { clamp, sum } from '../../../src/base/numbers'
import { SEATS } from '../../../src/cards/deal/cards'
import { scoreContract } from '../../../src/cards/deal/scores'
import type { DDTable } from '../../../src/dds/bridge/solver'
import { type PlayedDeal, playedOut } from '../../games/cards/bridge'
import { BIDS, type Call, type Contract, callerOf, contractOf, isBid, isOver } from '../../games/cards/bridge-auction'
import { robotCall } from '../../games/cards/bridge-bidder'
import { startPlay } from '../../games/cards/tricks'
import { pick } from '../../world/random'

/**
 * Each entry is the smallest lead that earns one more IMP.
 */
const IMP_STEPS = [
  20, 50, 90, 130, 170, 220, 270, 320, 370, 430, 500, 600, 750, 900, 1100, 1300, 1500, 1750, 2000, 2250, 2500, 3000,
  3500, 4000,
]
const WORDS: Readonly<Record<string, string>> = { pass: 'P', double: 'D', redouble: 'R' }

/** North-South's points. */
function pointsOf(contract: Contract, tricks: number, vulnerability: number): number {
  // Even declarers are North-South. In `vulnerability` bit 1 stands for them and bit 2 for
  // East-West, so 3 means both. The length of `doubling` picks the plain, doubled or redoubled
  // score.
  const side = contract.declarer % 2
  const points = scoreContract(contract, tricks, (vulnerability & (side + 1)) > 0)[contract.doubling.length]!
  return side === 0 ? points : -points
}

/** The same deal at another table: its robots now and then stop short, and play a trick better or worse. */
export function playElsewhere({ board, dealer, vulnerability, dealt }: PlayedDeal, random: Random): PlayedDeal {
  const auction = { dealer, calls: [] as Call[] }
  while (!isOver(auction)) {
    // Nobody is timid before the first bid, so a deal isn't passed out by chance. The random
    // source isn't drawn from until then either, which matters for a seeded run.
    const isTimid = auction.calls.some(isBid) && random() < 0.15
    const { code, meaning } = isTimid ? { code: 'pass', meaning: '' } : robotCall(auction, dealt)
    auction.calls.push({ seat: callerOf(auction), code, meaning })
  }
  const contract = contractOf(auction)
  if (!contract) return { board, vulnerability, dealt, ...auction, contract, tricks: 0, score: 0 }
  // The seat after the declarer leads.
  const usual = playedOut({ contract, play: startPlay(dealt, (contract.declarer + 1) % 4, contract.strain) })
  // Three of the five choices keep the usual count, and the clamp holds it within the 13 tricks of
  // a deal.
  const tricks = clamp(usual + pick(random, [-1, 0, 0, 0, 1]), 0, 13)
  return { board, vulnerability, dealt, ...auction, contract, tricks, score: pointsOf(contract, tricks, vulnerability) }
}

/** IMPs against the field's mean. */
export function impsOf(score: number, field: readonly number[]): number {
  const lead = score - sum(field) / field.length
  // A score of 420 against a mean of 300 leads by 120, which reaches 20, 50 and 90: 3 IMPs. The
  // final `|| 0` turns the -0 of a tiny loss, and the NaN of an empty field, into 0.
  return Math.sign(lead) * IMP_STEPS.filter(step => step <= Math.abs(lead)).length || 0
}

/**
 * Level 4 needs 10 tricks, so 9 give '-1', 10 give '=' and 11 give '+1'.
 */
export function resultText({ level }: Contract, tricks: number): string {
  const over = tricks - level - 6
  return over === 0 ? '=' : `${over > 0 ? '+' : ''}${over}`
}

const contractText = ({ level, strain, doubling, declarer }: Contract) =>
  `${level}${strain === 'n' ? 'NT' : strain.toUpperCase()}${'X'.repeat(doubling.length)}${SEATS[declarer]}`

/** "4SXN-1". */
export const briefOf = ({ contract, tricks }: PlayedDeal): string =>
  contract ? contractText(contract) + resultText(contract, tricks) : 'pass'

/** "1S P 2H!(transfer) D". */
export function auctionText({ calls }: PlayedDeal): string {
  const words = calls.map(({ code, explanation = '' }) => {
    // Brackets inside the explanation are dropped because the note gets its own pair; a leading
    // '!' is moved in front of it.
    const note = explanation.replace(/^!|[()]/g, '')
    const call = WORDS[code] ?? `${code[1]}${code[0]!.toUpperCase()}`
    return `${call}${explanation.startsWith('!') ? '!' : ''}${note && `(${note})`}`
  })
  return words.join(' ')
}

/** The sides outbid each other for as long as that pays; what goes down is doubled. */
export function parOf(table: DDTable, vulnerability: number): { score: number; contracts: string } {
  // The height of -1 lets the first side choose from all bids.
  let par = { score: 0, contracts: '', height: -1 }
  for (let side = 0, passes = 0; passes < 2; side = 1 - side) {
    // The side compares all bids above this fixed height and keeps its best. If North-South make
    // 420, East-West going two down doubled for 300 is better for them and becomes the par.
    const before = par
    for (const [height, bid] of BIDS.entries()) {
      for (const declarer of height > before.height ? [side, side + 2] : []) {
        const [strain = '', level] = [bid[0], Number(bid[1])]
        const tricks = table[strain.toUpperCase() as keyof DDTable][SEATS[declarer] as 'N']
        const contract = { declarer, strain, level, doubling: tricks < level + 6 ? '*' : '' }
        const score = pointsOf(contract, tricks, vulnerability)
        const isBetter = side === 0 ? score > par.score : score < par.score
        if (isBetter) par = { score, contracts: contractText(contract) + resultText(contract, tricks), height }
      }
    }
    // The search ends once both sides in a row have found nothing better.
    passes = par === before ? passes + 1 : 0
  }
  return { score: par.score, contracts: par.contracts }
}
