/** A bone is two pips. In the chain the first one touches the bone before it; in a hand the lower comes first. */
export const dominocardstr = (bone: string): string => [...bone].sort().join('')

export const isDouble = (bone: string | undefined): boolean => !!bone && bone[0] === bone[1]

/** The bones of each tail, from the middle outwards. Tail 0 begins with the root. */
export type TailBones = readonly (readonly string[])[]

/** "5634.53" is 56, 63, 34 and 53. */
export const readTails = (text: string): string[][] =>
  text.split('.').map(pips => [...pips.slice(1)].map((pip, index) => pips[index] + pip))

export const writeTails = (tails: TailBones): string =>
  tails.map(bones => (bones[0]?.[0] ?? '') + bones.map(bone => bone[1]).join('')).join('.')

/** The pip that the next bone must have; none before the root. */
export const openEnd = (tails: TailBones, tail: number): string | undefined =>
  tails[tail]?.at(-1)?.[1] ?? tails[0]?.[0]?.[0]

/** The bone as it would lie on the tail. */
export function orient(tails: TailBones, tail: number, bone: string): string {
  const end = openEnd(tails, tail)
  return end === undefined || bone[0] === end ? bone : [...bone].reverse().join('')
}

export const countBones = (tails: TailBones): number => tails.reduce((sum, bones) => sum + bones.length, 0)
