/*
 * Turns the text of a stored deal into replay frames: each dash-separated token becomes one frame,
 * chosen by its first character, and tokens that match no form are left out.
 */
import type { Frame } from '../../table/replay/gameplay'

const ACTIONS: Readonly<Record<string, readonly [word: string, sign: string]>> = {
  B: ['Raise', '🔴'],
  C: ['Call', '🟢'],
  H: ['Check', '🟢'],
  F: ['Fold', '🟤'],
}

function frameOf(token: string, hands: string): Frame | undefined {
  const rest = token.slice(1)
  if (token[0] === 'C') return { name: '🏁', play: { combines: rest } }
  if (token[0] === 'P') return { name: 'pot', play: { pot: { bank: Number(rest) || 0 }, bets: '' } }
  if (token[0] === 'F') return { name: 'flop', play: { addflops: rest.split(',') } }
  if (token[0] === 'G') {
    // "GPLO5l2" gives limit "PL", ptype "O5" and the flags "l2": hilow and two flops.
    const flags = rest.slice(4)
    const rules = {
      limit: rest.slice(0, 2),
      ptype: rest.slice(2, 4),
      hilow: flags.includes('l'),
      flops: flags.includes('2') ? 2 : 1,
    }
    return { name: '🚦', play: { rules, hands } }
  }
  const [, seat, letter, amount] = /^(\d)([A-Za-z])(.*)$/.exec(token) ?? []
  // "0D" gives no frame, and neither does a token without a seat digit and a letter.
  if (!letter || letter === 'D') return undefined
  // An unlisted letter becomes its own text, under ⚪.
  const [text, name] = ACTIONS[letter] ?? [letter, '⚪']
  return { name, play: { playeracts: { plno: Number(seat), text, value: Number(amount) || 0 } } }
}

/** "GNLNH-0B60-2C60-P120-Fsakhd2-2H-0F": the rules, actions by seat, the pot, common cards, combinations. */
export const framesOf = (protocol: string, hands = ''): Frame[] =>
  protocol.split('-').flatMap(token => frameOf(token, hands) ?? [])
