import { isAuthRetryableFetchError, type SignInWithOAuthCredentials } from '@supabase/auth-js'
import { Bus } from '../../base/bus'
import { sleep, systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { bridge } from '../../base/phone-app'
import { fillSlot, slot } from '../../base/slots'
import { stored, tabStored } from '../../base/storage'
import { recordOf, textOf } from '../../gate/read'
import { isAnon, session } from '../../gate/session'
import { localizePlain } from '../../lang/phrases'
import { toast } from '../../runtime/kit/toast'
import { _bigSpinner, dropWaitingSpinners } from '../../runtime/waiting'
import type { Supabase } from './client'
import { hadAccount, hasSignedOut, leave, loadRecent, mirrorSession, noteSignOut, supaAuth } from './mirror'
import { cleanRedirectUrl, keepTrace, type Provider, readRedirectError, type Trace, takeTrace } from './return'
import { SignInWindow } from './sign-in-window'

interface Credentials {
  email: string
  password: string
}

const TIME_TO_READ = 2000
const NEARLY_ENDED = 60_000
/** A service that answers sooner needs no sign of waiting. */
const QUICK = 300
/** Other tabs hear of a sign-out within it, unless the client itself waits for the service. */
const TIME_TO_TELL = 1000
/** A provider's page comes by then, or not at all. */
const PROVIDER_PATIENCE = 30_000

const report = (text: string) => slot('bugReport')?.(text)
const isPerson = () => supaAuth() !== undefined && !isAnon()

type Request = Promise<{ error: Error | null }>

/** The failure of a request to the sign-in service, whether it was answered or thrown. */
const failureOf = (request: Request): Promise<Error | undefined> =>
  request.then(
    ({ error }) => error ?? undefined,
    failure => new Error(messageOf(failure)),
  )
const errorOf = async (request: Request): Promise<string | undefined> => (await failureOf(request))?.message

/** Shows that something is on its way, for as long as the work takes. */
async function whileWaiting<T>(work: Promise<T>): Promise<T> {
  const stop = systemClock.after(QUICK, _bigSpinner)
  try {
    return await work
  } finally {
    stop()
    dropWaitingSpinners('signin')
  }
}

const wasReloaded = () =>
  performance.getEntriesByType('navigation').some(entry => (entry as PerformanceNavigationTiming).type === 'reload')

const SIGN_OUT_MS = 1000

/** Signing in through the hosted service: by a provider, anonymously, or with a reviewer's password. */
export class HostedSignIn {
  private readonly auth: Supabase['auth']
  private anonymous: Promise<void> | undefined
  private window: SignInWindow | undefined
  /** Settles when a return from a provider has been taken in. */
  private arrival: Promise<void> = Promise.resolve()

  constructor(private readonly client: Supabase) {
    this.auth = client.auth
  }

  start(testAccount: Credentials | undefined): void {
    this.auth.onAuthStateChange((event, hosted) => {
      const wasPerson = event === 'SIGNED_OUT' && isPerson()
      if (event === 'SIGNED_OUT') this.anonymous = undefined
      mirrorSession(event, hosted)
      // Another tab's sign-out is heard of before the device's storage shows here that the user wanted it.
      if (wasPerson)
        systemClock.after(SIGN_OUT_MS, () => isPerson() || hasSignedOut() || this.authorize(true, '{Signinended}'))
    })
    fillSlot('supaAuth', supaAuth)
    fillSlot('supaHadAccount', hadAccount)
    fillSlot('clearAuthorization', () => this.endSession('global'))
    Bus.on('signout', () => void this.endSession('global'))
    Bus.on('checkauth', () => void this.authorize())
    Bus.on('loggedin', () => void loadRecent(this.client))
    Bus.on('loggedout', () => delete session.recent)
    Object.defineProperty(window, 'supaAuth', { get: supaAuth, configurable: true })
    Object.assign(window, { supaHadAccount: hadAccount, refreshAuth: () => this.refreshAuth() })
    this.arrival = this.arrive(testAccount).catch(failure => log(`supa: return failed: ${messageOf(failure)}`))
    Bus.delay('checkmyself')
  }

  /** True when a person is signed in; with a provider the page leaves, and comes back signed in. */
  async authorize(force = false, reason = ''): Promise<true | undefined> {
    if (!force && (isPerson() || ((await whileWaiting(this.initAuth())) && isPerson()))) return true
    this.window ??= new SignInWindow(credentials => this.signInWithPassword(credentials))
    const choice = await this.window.ask(reason)
    if (choice === 'review') return true
    if (choice === 'google' || choice === 'apple') await this.signInWithProvider(choice)
    return undefined
  }

  /** Makes an anonymous account, but never on a device whose user has a real one and has only signed out. */
  async ensureAnonymous(): Promise<void> {
    if (!coreParams().supa?.anon || env.LOCALTEST || (await this.initAuth())) return
    if (hadAccount()) return log('supa: anonymous sign-in skipped, this device had an account')
    this.anonymous ??= whileWaiting(errorOf(this.auth.signInAnonymously())).then(error => {
      log(`supa: anonymous sign-in ${error ? `failed: ${error}` : 'done'}`)
      if (error) this.anonymous = undefined
    })
    await this.anonymous
  }

  async refreshAuth(): Promise<boolean> {
    const error = await errorOf(this.auth.refreshSession())
    if (error) log(`supa: refresh failed: ${error}`)
    return !error
  }

  /** Reads the stored session; whether there is one. */
  private async initAuth(): Promise<boolean> {
    await this.arrival
    const hosted = (await this.auth.getSession()).data.session
    if (!hosted) log('supa: not authorized')
    else if (!supaAuth()) mirrorSession('INITIAL_SESSION', hosted)
    Bus.delay('initmyself')
    return hosted !== null
  }

  private async arrive(testAccount: Credentials | undefined): Promise<void> {
    const { hashParams: hash, GETparams: query } = env
    const trace = takeTrace()
    const names = (params: URLSearchParams) => [...params.keys()].join() || '-'
    if (trace) log(`supa: back from ${JSON.stringify(trace)}, hash ${names(hash)}, query ${names(query)}`)
    void this.checkRedirectError(trace && (trace.provider === 'apple' ? 'apple' : 'google'))
    const access_token = hash.get('access_token')
    if (access_token && !trace) log('supa: tokens in the address ignored, this tab began no sign-in')
    else if (access_token)
      tabStored.setJson('supa_arrival', { access_token, refresh_token: hash.get('refresh_token') ?? '' })
    const arrived = tabStored.json('supa_arrival')
    if (arrived) await this.takeIn(recordOf(arrived))
    else if (trace?.provider && wasReloaded()) void this.signInWithProvider(trace.provider)
    if (testAccount) await this.enterTestAccount(testAccount)
  }

  /** The tokens stay with the tab until the service has answered: a reload meanwhile goes on with them. */
  private async takeIn({ access_token, refresh_token }: Readonly<Record<string, unknown>>): Promise<void> {
    const tokens = { access_token: textOf(access_token) ?? '', refresh_token: textOf(refresh_token) ?? '' }
    const error = await whileWaiting(errorOf(this.auth.setSession(tokens)))
    tabStored.remove('supa_arrival')
    log(error ? `supa: session not set: ${error}` : `supa: signed in as ${supaAuth()?.email}`)
    if (error) toast('{Signinunavailable}')
  }

  private async enterTestAccount(account: Credentials): Promise<void> {
    const ends = ((await this.auth.getSession()).data.session?.expires_at ?? 0) * 1000
    if (ends > Date.now() + NEARLY_ENDED) return
    const error = (await errorOf(this.auth.signInWithPassword(account))) && (await errorOf(this.auth.signUp(account)))
    if (error) log(`supa: the test account failed: ${error}`)
  }

  private async checkRedirectError(provider: Provider | undefined): Promise<void> {
    const error = readRedirectError(env.hashParams, env.GETparams)
    if (!error) return
    const { code, description } = error
    log(`supa: redirect error ${code} ${description}`)
    history.replaceState(history.state, '', cleanRedirectUrl(location.href))
    if (code !== 'identity_already_exists') return report(`auth redirect: ${code} ${description}`)

    stored.set('supa_hadaccount', '1')
    const hosted = (await this.auth.getSession()).data.session
    const anonymous = hosted && Boolean(hosted.user.is_anonymous)
    report(
      `auth link: identity already belongs to another account, anonymous=${anonymous} — asking plain sign-in (${description})`,
    )
    if (anonymous === false) return
    const isRepeated = tabStored.get('supa_relogin') === '1'
    tabStored.set('supa_relogin', '1')
    toast(isRepeated ? '{Registeredsigninagain}' : '{Registeredsigningin}')
    await sleep(TIME_TO_READ)
    await this.dropAnonymous()
    await (isRepeated ? this.authorize(true) : this.signInWithProvider(provider ?? 'google'))
  }

  private async signInWithProvider(provider: Provider): Promise<void> {
    const native = bridge()?.nativeAuth
    if (native) return native(provider)
    const request = { provider, options: { redirectTo: cleanRedirectUrl(location.href) } }
    const anon = isAnon()
    // What the anonymous player has done so far stays theirs.
    const mode = anon && !hadAccount() ? 'link' : 'plain'
    log(`supa: ${mode} sign-in with ${provider}`)
    const trace: Trace = {
      mode,
      provider,
      anon,
      hadAccount: hadAccount(),
      build: env.HALVEXVERSION ?? 'raw',
      at: Date.now(),
    }
    // Without it the return would count as a stranger's link.
    if (!keepTrace(trace)) return toast('{Signinneedsstorage}', 'long')
    const error = await whileWaiting(this.leaveFor(request, mode))
    if (!error) return
    takeTrace()
    log(`supa: ${provider} refused: ${error}`)
    toast('{Signinunavailable}')
    report(`auth ${provider}: sign-in failed: ${error}`)
  }

  /** The page goes to the provider; whoever is still here in the end is told why. */
  private async leaveFor(request: SignInWithOAuthCredentials, mode: Trace['mode']): Promise<string | undefined> {
    const refusal = mode === 'link' ? await failureOf(this.auth.linkIdentity(request)) : undefined
    // Without an answer the anonymous player keeps what they have.
    if (isAuthRetryableFetchError(refusal)) return refusal.message
    if (refusal) log(`supa: linking refused: ${refusal.message}`)
    if (refusal || mode === 'plain') {
      await this.dropAnonymous()
      const error = await errorOf(this.auth.signInWithOAuth(request))
      if (error) return error
    }
    await sleep(PROVIDER_PATIENCE)
    return 'no answer'
  }

  /** Gives the service's refusal, if any. */
  private async signInWithPassword(credentials: Credentials): Promise<string | undefined> {
    await this.dropAnonymous()
    const failure = await failureOf(this.auth.signInWithPassword(credentials))
    log(`supa: review sign-in ${failure ? `failed: ${failure.message}` : 'done'}`)
    return isAuthRetryableFetchError(failure) ? localizePlain('{Noanswertryagain}') : failure?.message
  }

  private async dropAnonymous(): Promise<void> {
    if (!supaAuth() || !isAnon()) return
    log('supa: dropping anonymous session before plain sign-in')
    await this.endSession('local')
  }

  /** Whoever leaves a shared computer is signed out at once, whatever the service says. */
  private async endSession(scope: 'global' | 'local'): Promise<void> {
    this.client.forgetSession(scope)
    if (isPerson()) noteSignOut()
    leave()
    await Promise.race([errorOf(this.auth.signOut({ scope })), sleep(TIME_TO_TELL)])
  }
}
