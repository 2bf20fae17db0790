/*
 * Sets up the hosted service from the edition's parameters. The client gets its challenge tokens
 * through a callback, so one is asked for only when the client calls it.
 */
import { fullAddress } from '../../base/deployment'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { BotChallenge } from './challenge'
import { Supabase } from './client'
import { HostedSignIn } from './sign-in'

/** Builds the client, and in editions that sign in through it, the sign-in. Called once. */
export function start(): { client: Supabase; signIn: HostedSignIn | undefined } {
  const params = coreParams()
  // A local test without settings of its own falls back to the general ones.
  const settings = (env.LOCALTEST && params.supabase_local) || params.supabase
  if (!settings) throw new Error('The edition has "supa", but no settings under "supabase"')
  const { url, key, challengeScript, turnstileSitekey = params.turnstileSitekey, account } = settings
  const challenge = new BotChallenge(challengeScript && fullAddress(challengeScript), turnstileSitekey)
  const client = new Supabase(fullAddress(url), key, () => challenge.getToken())
  Object.assign(window, { supabase: client })
  log('Supabase is ready')
  const signIn = params.supa?.auth ? new HostedSignIn(client) : undefined
  // Outside local tests no account is passed on, so arrive skips the test sign-in.
  signIn?.start(env.LOCALTEST ? account : undefined)
  return { client, signIn }
}
