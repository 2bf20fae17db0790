import { isUUID } from '../../base/identity'
import { log } from '../../base/log'

/** What ids with a "_" may name, besides persons. */
export const OBJECTS: readonly string[] = ['team']

/**
 * The id under which a person or club is kept: "17", "-5" (a guest), "team_5", a uuid in lower case.
 * Null for everything that names neither.
 */
export function acceptId(given: string): string | null {
  const id = shortid(given)
  const mark = id.indexOf('_')
  const kindFits = mark < 0 || OBJECTS.includes(id.slice(0, mark))
  const key = id.slice(mark + 1)
  if (kindFits && isUUID(key)) return id.toLowerCase()
  if (kindFits && isNumber(key)) return id
  log(`User.set: rejected id '${given}'`)
  return null
}

/** Persons of the service have numbers; hosted accounts and clubs have not. */
export const isNumber = (id: string): boolean => /^-?\d+$/.test(id) && Number(id) !== 0

/** "17" of "17", "5" of "team_5". */
export function getNumericid(id: string): string | undefined {
  const key = isNumber(id) ? id : id.slice(id.indexOf('_') + 1)
  return isNumber(key) ? key : undefined
}

/** "user_17" gives "17"; any other id stays. */
export const shortid = (origin: string): string => origin.replace(/^user_/, '')
