/*
 * Brings robots their answers by two roads: a solver module, loaded when a question comes, or a
 * POST to a move service. Both read the reply as plain fields, since its shape is not known
 * beforehand. An error named in a reply becomes an exception on either road, so the caller has one
 * kind of failure to handle.
 */
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { recordOf } from '../../gate/read'
import { importTry } from '../../runtime/modules/loader'
import type { Thinkers } from './robots'
import { fieldText } from './start-data'

const SERVICE_PATIENCE = 15_000
const bridgeSolver = () => import('../../dds/dds')
const prefSolver = () => import('../../dds/preferans/prefdds')

/** The solvers in their workers, and the move service on the second API host. */
export const thinkers: Thinkers = {
  async solve(game, question) {
    const answer = recordOf(
      game === 'bridge'
        ? await (await importTry(bridgeSolver, 'dds')).request(question)
        : await (await importTry(prefSolver, 'prefdds')).request(question),
    )
    if (answer.error) throw new Error(fieldText(answer, 'message', 'error'))
    return answer
  },

  async askService(game, request) {
    const address = `${env.API2URL}/${game}/move`
    try {
      const response = await fetch(address, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(request),
        signal: AbortSignal.timeout(SERVICE_PATIENCE),
      })
      const answer = recordOf(await response.json())
      // Thrown inside the try, so a refusal gets the address into its message just as a timeout or
      // a broken reply does.
      if (answer.error || !answer.move) throw new Error(fieldText(answer, 'error') || 'no move')
      return fieldText(answer, 'move').toLowerCase()
    } catch (failure) {
      throw new Error(`${address} failed — ${messageOf(failure)}`)
    }
  },
}
