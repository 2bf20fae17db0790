/** Forms of the wire that the client does not bear everywhere yet. Each will be the only one when it does. */

/** A command that was done is answered without "ok". */
export const IS_OK_LEFT_OUT: boolean = false

/** A person's clubs come so long after the rest of the sign-in, ms: with 700 the lobby stands by then. */
export const CLUBS_LATE: number = 0
