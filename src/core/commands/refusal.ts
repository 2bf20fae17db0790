import { env } from '../../base/env'
import { readText } from '../../gate/read'
import { isUnanswered, mayBeDone } from '../../gate/reply'
import { serviceContent } from '../../lang/clean'
import type { Content } from '../../lang/phrases'

/** Nothing was done. While the authorization is being renewed, another try is worth it. */
export const notAuthorized = (): string => (env.AUTH ? '{Error}: {tryagain}' : '{Signinended}')

export type Refusal = { error?: unknown; failure?: string } | null | undefined

/** Why something was not done, as far as that is known. Errors that are codes ("#nodeal") are not for people. */
export function refusalOf(reply: Refusal): Content {
  if (!reply || isUnanswered(reply)) return reply && mayBeDone(reply) ? '{Outcomeunknown}' : '{Noanswertryagain}'
  const error = readText(reply.error)
  if (error === 'notauthorized') return notAuthorized()
  return error && !error.startsWith('#') ? serviceContent(error) : '{Error}'
}
