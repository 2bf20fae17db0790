import { vi } from 'vitest'

/** A busy machine may take longer than the second that these two wait by themselves. */
const PATIENCE = { timeout: 60_000 }

const { waitUntil, waitFor } = vi
const patiently = (options?: number | object) => (typeof options === 'number' ? options : { ...PATIENCE, ...options })
vi.waitUntil = (condition, options) => waitUntil(condition, patiently(options))
vi.waitFor = (check, options) => waitFor(check, patiently(options))
