import { sendCommand, sendPlay, showResponse } from './commands'
import { core } from './state'

/** The core object: the user's state as the service tells it, and what can be done about it. */
export const kobrCore = Object.assign(core, { do: sendCommand, sendPlay, showResponse })
