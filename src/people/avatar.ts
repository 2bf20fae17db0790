/** The sizes in which lists and tables show people, px. */
export const AVATAR_STEPS = [24, 32, 48, 64, 96] as const

/** The largest of these sizes that fits into `px`. */
export const avatarStep = (px: number): number => AVATAR_STEPS.findLast(step => step <= px) ?? AVATAR_STEPS[0]

const FACES = [48, 96, 256, 512]

/** The stored size to ask for: one that scales down evenly, else the next larger one. */
export function faceFor(px: number): number {
  const enough = FACES.filter(size => size >= px)
  return enough.find(size => size % px === 0) ?? enough[0] ?? 512
}
