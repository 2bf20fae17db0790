import { readText } from '../../gate/read'
import { isUnanswered, mayBeDone } from '../../gate/reply'
import { serviceContent } from '../../lang/clean'
import type { Content } from '../../lang/phrases'

/** The authorization is being renewed, and nothing was done. */
export const WORTH_ANOTHER_TRY = '{Error}: {tryagain}'

export type Refusal = { error?: unknown; failure?: string } | null | undefined

/** Why something was not done, as far as that is known. Errors that are codes ("#nodeal") are not for people. */
export function refusalOf(reply: Refusal): Content {
  if (!reply || isUnanswered(reply)) return reply && mayBeDone(reply) ? '{Outcomeunknown}' : '{Noanswertryagain}'
  const error = readText(reply.error)
  if (error === 'notauthorized') return WORTH_ANOTHER_TRY
  return error && !error.startsWith('#') ? serviceContent(error) : '{Error}'
}
