import { clamp } from '../../base/numbers'
import type { TableContract } from '../../table/parts/contracts'
import { scoreContract } from '../deal/scores'

/** A claim that needs no number. */
export interface WordClaim {
  word: string
  label: string
}

/** The totals of tricks that may be claimed. */
export interface ClaimRange {
  minTricks: number
  maxTricks: number
  doubtful: ReadonlySet<number>
  suggested: number
}

const ALL = { word: 'all', label: '{allmine}' }
const WORDS = new Map<string, WordClaim>([
  ['rest', ALL],
  ['*', ALL],
  ['all', ALL],
  ['showtoplayer', { word: 'showtoplayer', label: '{showmyhand}' }],
  ['giverest', { word: 'nomore', label: '{igive}' }],
  ['cancel', { word: 'cancel', label: '{cancel}' }],
])

/** A word, or "9.!?": the lowest total, then a mark for each total: sound, suggested, doubtful. */
export function readClaim(text: string, isDeclarer: boolean): WordClaim | ClaimRange | undefined {
  const [, lowest, marks = ''] = /^(\d{1,2})(\D.*)$/.exec(text) ?? []
  if (!lowest) return WORDS.get(text)
  const minTricks = Number(lowest)
  const best = Math.max(0, marks.lastIndexOf('!'), isDeclarer ? marks.lastIndexOf('.') : 0)
  return {
    minTricks,
    maxTricks: minTricks + marks.length - 1,
    doubtful: new Set([...marks].flatMap((mark, at) => (mark === '?' ? [minTricks + at] : []))),
    suggested: minTricks + best,
  }
}

export const within = ({ minTricks, maxTricks }: ClaimRange, total: number): number =>
  clamp(total, minTricks, maxTricks)

/** What the declarer scores at bridge with this total; `vulnerable` holds the digits of the vulnerable seats. */
export function claimScore(contract: TableContract, total: number, vulnerable: string): number {
  const { level, suit: strain, declarer, doubled, redoubled } = contract
  const scores = scoreContract({ level: level - 6, strain }, total, vulnerable.includes(String(declarer)))
  return scores[redoubled ? 2 : doubled ? 1 : 0]
}
