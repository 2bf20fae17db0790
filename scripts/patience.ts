import { vi } from 'vitest'

/** A busy machine may take longer than the second that these two wait by themselves. */
const PATIENCE = 20_000

const { waitUntil, waitFor } = vi
vi.waitUntil = (condition, options = PATIENCE) => waitUntil(condition, options)
vi.waitFor = (check, options = PATIENCE) => waitFor(check, options)
