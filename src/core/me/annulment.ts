import { commandLine } from '../../gate/protocol/command-line'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { payByCommand } from '../commands/pay-once'

/** How the register of payments knows it. */
export const annulmentOf = (item: unknown): string => `annul ${item}`

/** Ends one of the restrictions that lie on the user, for its fee in crells. */
export const annul = (item: string, fee: string | number | undefined): Promise<Reply> =>
  payByCommand(annulmentOf(item), how => wsGate.sendPlay(commandLine('annulate', { item, fee }), how))
