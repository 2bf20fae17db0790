import type { SignInReply } from '../core/state'
import type { Gate } from '../gate/gate'
import type { Reply } from '../gate/types'
import type { KeptWorld } from './kept'

/** What the sign-in needs of the client around it; a test hands in its own. */
export interface SignInWorld extends KeptWorld {
  gate: Pick<Gate, 'login' | 'logout' | 'setLocal'>
  /** Asks the HTTP API; undefined stands for every failure. */
  api(path: string, fields: object): Promise<object | undefined>
  /** Keeps a reply as the core's own record of the sign-in. */
  keep(reply: SignInReply): void
  /** The same for a reply that came just now; and signs in on the gate with its token, or out without one. */
  accept(reply: SignInReply): void
  /** Sends a command that has no fields. */
  command(type: string): Promise<Reply>
  tell(text: string): void
  ask(question: string): Promise<boolean>
  /** Offers to sign in, after a refusal that nothing else can mend. */
  offer(): void
  /** The person has signed out, here or in another tab. */
  left(): void
  /** Whoever waits for a person to be signed in may go on. */
  completed(): void
}

/** What a page brings along when it is opened. */
export interface StartPage {
  /** The key of a confirmation link. */
  confirmkey?: string | undefined
  /** What an outside provider gave a person who comes back from it. */
  provided?: object | undefined
  /** The cookie `authorization`: "17:<long token>", or the order "unlog". */
  cookie?: string | undefined
  /** `nostoretoken`, `autologin`, and `token` with `showname` and `crells`. */
  params: Readonly<Record<string, unknown>>
}
