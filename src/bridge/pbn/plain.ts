/** Four dotted hands, or as many as the text held. */
export interface PlainHands {
  s?: string
  w?: string
  n?: string
  e?: string
}

/** A letter that stands for no card, no suit and no small card. */
const PROSE = /[^\P{L}akqjtxshdc]/iu

/**
 * Reads up to four lines such as "AKQ JT9 876 5432": the hands of South, West, North and East, each in the order spades,
 * hearts, diamonds, clubs. Two blanks in a row leave a suit empty. Gives nothing when the first line is no hand.
 */
export function parse_text(text: string): PlainHands | undefined {
  const lines = text.split(/\r\n?|\n/).map(line => line.trim())
  const end = lines.findIndex(line => !line || PROSE.test(line))
  const hands = lines.slice(0, end < 0 ? 4 : Math.min(end, 4)).map(line => {
    const suits = line.split(/[\s.]/)
    return [...suits, '', '', ''].slice(0, Math.max(4, suits.length)).join('.')
  })
  if (hands.length === 0) return undefined
  return Object.fromEntries(hands.map((hand, index) => ['swne'.charAt(index), hand]))
}
