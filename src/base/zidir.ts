import { database } from './indexed'

/** The object stores of the bridge tools on this device. */
export const zidir = database({ name: 'zidir', version: 1, stores: { progress: null, solo: null, simulations: null } })
