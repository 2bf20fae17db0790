/** 1.1 × 100 is a hair more than 110. */
const inCents = (value: number) => Number((value * 100).toFixed(6))

export const centsUp = (value: number): number => Math.ceil(inCents(value)) / 100
export const centsDown = (value: number): number => Math.floor(inCents(value)) / 100

/** The field of a transfer: never empty, no leading zeros. */
export const tidyAmount = (text: string): string => (text || '0').replace(/^0+(?=\d)/, '')
