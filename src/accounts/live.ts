import { SignInChain } from './chain'
import { livePage } from './page'

/** The sign-in of this page. */
export const signInChain = new SignInChain(livePage)
