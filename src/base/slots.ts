/**
 * Questions that a lower floor asks an upper one. The feature that answers adds its entry here by declaration merging
 * and fills it; until then whoever asks gets undefined and goes on without.
 */
// biome-ignore lint/suspicious/noEmptyInterface: features add their entries
export interface Slots {}

const filled: Partial<Slots> = {}

export function fillSlot<K extends keyof Slots>(name: K, value: Slots[K]): void {
  filled[name] = value
}

export function slot<K extends keyof Slots>(name: K): Slots[K] | undefined {
  return filled[name]
}
