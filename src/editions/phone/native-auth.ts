/*
 * Signs a user in through the phone's SocialLogin plugin and passes its answer on by one of two
 * ways: to the hosted client as an ID token, or to the game API, whose reply goes into
 * signInChain. Once the plugin is there, whatever is thrown on the way is logged and goes no
 * further, so a resolved promise does not mean that anybody is signed in.
 */
import { signInChain } from '../../accounts/live'
import { readReply } from '../../accounts/reply'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { coreParams, hasHostedSignIn } from '../../base/params'
import { slot } from '../../base/slots'
import { API } from '../../core/commands/api'
import { toast } from '../../runtime/kit/toast'
import { hostedClient } from '../hosted/ready'
import type { Provider } from '../hosted/return'
import { plugin, type SocialResult } from './plugins'

const OPTIONS = {
  google: { scopes: ['email', 'profile'], forceRefreshToken: true },
  apple: { scopes: ['email', 'name'] },
}

let isInitialised = false

/** Signs in with the phone's own account of the provider. */
export async function nativeAuth(provider: Provider): Promise<void> {
  const social = plugin('SocialLogin')
  if (!social) return
  try {
    if (!isInitialised) await social.initialize(nativeSettings())
    // Reached only when initialize has not failed, so after a failure the next sign-in tries it
    // again.
    isInitialised = true
    const { result } = await social.login({ provider, options: OPTIONS[provider] })
    log(`auth ${provider}: the phone has answered`)
    await (hasHostedSignIn() ? enterHosted : enterByApi)(provider, result)
  } catch (failure) {
    // Closing the phone's sheet ends here too.
    log(`auth ${provider}: no native sign-in: ${messageOf(failure)}`)
  }
}

/**
 * A function, so that the parameters are read when a sign-in needs them. The scopes and the mode
 * come after the spread and win over members of the same name in it.
 */
const nativeSettings = () => ({ google: { ...coreParams().auth, scopes: OPTIONS.google.scopes, mode: 'online' } })

async function enterHosted(provider: Provider, { idToken = '', profile }: SocialResult): Promise<void> {
  const { auth } = await hostedClient()
  const { data, error } = await auth.signInWithIdToken({ provider, token: idToken })
  // The client hands this error back as a value, so the catch in nativeAuth would not see it.
  if (error) {
    const text = `auth ${provider}: app login failed: ${error.message}`
    log(text)
    slot('bugReport')?.(text)
    return toast('{Signinunavailable}')
  }
  // A sign-in by token carries no user data, and some providers tell the name only this once.
  if (profile?.givenName && !data.user.user_metadata.first_name) {
    await auth.updateUser({ data: { first_name: profile.givenName, last_name: profile.familyName } })
  }
}

async function enterByApi(provider: Provider, result: SocialResult): Promise<void> {
  // An empty reply or one with an error leaves signInChain untouched.
  const reply = await API('/sign_social', { provider, type: result.responseType, result })
  if (reply && !reply.error) signInChain.take(readReply(reply))
}
