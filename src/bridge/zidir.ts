import { database } from '../base/indexed'

/** What the user does alone is kept in the browser: a table's start data, its progress, the simulations that were run. */
export const zidir = database({ name: 'zidir', version: 2, stores: { progress: null, solo: null, simulations: null } })
