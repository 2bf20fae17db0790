import type { SignInInfo, SignInReply } from '../core/state'
import { flagOf, recordOf, textOf } from '../gate/read'

declare module '../core/state' {
  interface SignInReply {
    ok?: unknown
    error?: string
    /** What is wrong with the fields, by their names: {id: "This address has an account"}. */
    errors?: Readonly<Record<string, string>>
    /** The next step of signing up: "confirmcode", "registered". */
    newphase?: string
    /** "<uid>:<long token>", as the API takes it. */
    authorization?: string
    alttokenused?: boolean
    /** What is known of the person, as lists of people have it. */
    head?: unknown
    /** False: the browser is not to keep the sign-in in a cookie. */
    cookie?: unknown
    signup_impossible?: unknown
  }
}

const TEXTS = ['error', 'uid', 'id', 'token', 'alttoken', 'long_token', 'type', 'newphase', 'authorization'] as const

/** Reads a sign-in reply, from the service or from this device's store; what is no text or record is left out. */
export function readReply(given: unknown): SignInReply {
  const fields = recordOf(given)
  const reply: SignInReply = { ...fields }
  for (const name of TEXTS) {
    const text = textOf(fields[name])
    if (text) reply[name] = text
    else delete reply[name]
  }
  const uin = textOf(fields.uin)
  if (!reply.uid && uin) reply.uid = uin
  if (fields.info) reply.info = { ...recordOf(fields.info) } as SignInInfo
  if (fields.errors) reply.errors = textsOf(fields.errors)
  return reply
}

function textsOf(given: unknown): Record<string, string> {
  const entries = Object.entries(recordOf(given)).map(([name, value]) => [name, textOf(value) ?? ''] as const)
  return Object.fromEntries(entries.filter(([, text]) => text))
}

/** The guest of a device: known by the device alone, without a name and a password of its own. */
export const isDeviceGuest = ({ type, guest }: SignInReply): boolean => type === 'uuid' || flagOf(guest)

/** "17:<long token>" as the API takes it and the browser keeps it. */
export const authorizationOf = ({ uid, long_token }: SignInReply): string | undefined =>
  uid && long_token ? `${uid}:${long_token}` : undefined
