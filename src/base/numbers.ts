export const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0)

/** The value, or the bound that it is beyond. Where the bounds cross, the lower one holds. */
export const clamp = (value: number, least: number, most: number): number => Math.max(least, Math.min(most, value))
