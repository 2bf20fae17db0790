export const FRAME_MS = 20
export const RING = 250
export const WINDOW = 200
export const MIN_LAG = 2
export const MAX_LAG = 30
export const SCORE_MIN = 0.55
export const DIRECTION_MARGIN = 0.1
export const SPEECH_DB = -50
export const SPEECH_FRAMES = 40
export const AUDIBLE_DB = -62
export const ALONE_HITS = 5
export const ALONE_LAG_MS = 300
export const ALONE_COVER = 0.9
export const FFT_SIZE = 2048
const PROM_NEIGHBOUR_HZ = 250

/** Loudness in dB, a value a frame, the newest last. */
export type Levels = readonly number[]

export interface Likeness {
  /** How well their voice in the call repeats what my microphone heard `lag` frames before. */
  score: number
  lag: number
  /** The same the other way round, as when my own loudspeaker plays into my microphone. */
  back: number
  /** The share of their speech in which my microphone heard anything. */
  cover: number
  speech: number
}

export interface Check {
  hit: boolean
  lag: number
  cover: number
}

export function levelOf(samples: Float32Array): number {
  const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length
  return Math.max(-90, 10 * Math.log10(power + 1e-12))
}

export function pearson(a: Levels, aStart: number, b: Levels, bStart: number, length: number): number {
  let [sumA, sumB, squaresA, squaresB, products] = [0, 0, 0, 0, 0]
  for (let index = 0; index < length; index++) {
    const x = a[aStart + index]! - a[aStart]!
    const y = b[bStart + index]! - b[bStart]!
    sumA += x
    sumB += y
    squaresA += x * x
    squaresB += y * y
    products += x * y
  }
  const spread = (squaresA - sumA ** 2 / length) * (squaresB - sumB ** 2 / length)
  return spread > 0 ? (products - (sumA * sumB) / length) / Math.sqrt(spread) : 0
}

export const median = (list: readonly number[]): number => list.toSorted((a, b) => a - b)[list.length >> 1] ?? 0

export const speechFrames = (levels: Levels): number => levels.filter(level => level > SPEECH_DB).length

/** Undefined when there is too little speech to tell. */
export function compare(allMine: Levels, allTheirs: Levels): Likeness | undefined {
  if (Math.min(allMine.length, allTheirs.length) < WINDOW) return undefined
  const [mine, theirs] = [allMine.slice(-WINDOW), allTheirs.slice(-WINDOW)]
  const speech = Math.min(speechFrames(mine), speechFrames(theirs))
  if (speech < SPEECH_FRAMES) return undefined
  let [score, lag, back] = [-1, MIN_LAG, -1]
  for (let shift = MIN_LAG; shift <= MAX_LAG; shift++) {
    const forward = pearson(mine, 0, theirs, shift, WINDOW - shift)
    if (forward > score) [score, lag] = [forward, shift]
    back = Math.max(back, pearson(mine, shift, theirs, 0, WINDOW - shift))
  }
  const whileTheySpeak = mine.slice(0, WINDOW - lag).filter((_, index) => theirs[index + lag]! > SPEECH_DB)
  const cover = whileTheySpeak.filter(level => level > AUDIBLE_DB).length / (whileTheySpeak.length || 1)
  return { score, lag, back, cover, speech }
}

export const isHit = ({ score, back }: Likeness): boolean => score >= SCORE_MIN && score - back >= DIRECTION_MARGIN

/** Evidence good enough to go without the other side's word. */
export function strongAlone(history: readonly Check[]): boolean {
  const hits = history.filter(check => check.hit)
  if (hits.length < ALONE_HITS) return false
  return (
    median(hits.map(hit => hit.lag)) * FRAME_MS <= ALONE_LAG_MS && median(hits.map(hit => hit.cover)) >= ALONE_COVER
  )
}

/** By how many dB a frequency stands out of its neighbourhood. */
export function prominence(spectrum: Float32Array, frequency: number, sampleRate: number): number {
  const width = sampleRate / FFT_SIZE
  const [bin, distance] = [Math.round(frequency / width), Math.round(PROM_NEIGHBOUR_HZ / width)]
  if (bin + distance + 1 >= spectrum.length) return 0
  const peak = (at: number) => Math.max(...spectrum.subarray(at - 1, at + 2))
  return Number.isFinite(peak(bin)) ? peak(bin) - Math.max(peak(bin - distance), peak(bin + distance), -140) : 0
}
