import { Bus } from '../base/bus'
import { env } from '../base/env'
import { log } from '../base/log'
import { place } from '../base/place'
import type { End } from '../base/scope'
import { core, type SignInReply } from '../core/state'
import { flagOf, numberOf, recordOf, textOf } from '../gate/read'
import { isGuest, login, logout, session } from '../gate/session'
import type { AuthEvent } from '../gate/types'
import { KeptSignIn } from './kept'
import { RenewalLimits } from './renewal'
import { authorizationOf, isDeviceGuest, readReply } from './reply'
import type { SignInWorld, StartPage } from './world'

declare module '../base/storage' {
  interface TabKeys {
    /** "1" once the service was asked where this tab begins. */
    startplacedone: string
  }
}

/** The error of a request that got no answer. */
export const NO_ANSWER = 'Network error'
/** The account has changed while the client asked about it. */
const OVERTAKEN = 'overtaken'

const RETRY_PAUSE = 15_000

/**
 * How the page comes to know who the user is: the HTTP API gives tokens for a password, a stored sign-in or the device
 * itself, and the gate takes the token. Whoever signs in takes the place of the one before.
 */
export class SignInChain {
  /** The service takes no new people here; as it last said. */
  isSignupClosed = false
  private readonly kept: KeptSignIn
  private readonly limits: RenewalLimits
  /** Requests that are sent and not answered. */
  private asking = 0
  /** Raised by each change of the account: answers to what the client asked by itself before it are void. */
  private changes = 0
  /** The gate was last asked to sign in with a token from this device's store. */
  private isStored = false
  /** The token that the gate last accepted: it does not answer the same one twice. */
  private held: string | undefined
  /** To whom the gate's mirror was told what the account's own record says. */
  private mirrored: string | undefined
  private stopWaiting: End | undefined
  private restoring: Promise<boolean> | undefined
  private hasBegun = false
  /** The account is the device's, and so that of all its tabs; the page around the client may bring another. */
  private isShared = false
  private takesGuests = true

  constructor(private readonly world: SignInWorld) {
    this.kept = new KeptSignIn(world)
    this.limits = new RenewalLimits(world.clock)
  }

  /** Who signed in last on this device, before anything is confirmed. */
  get stored(): SignInReply | undefined {
    return this.kept.read()
  }

  /** An answer is on its way that may sign somebody in. */
  get isAsking(): boolean {
    return this.asking > 0
  }

  /** Signs in with what the page brings, else with what this device knows. Once a page. */
  async begin(page: StartPage): Promise<void> {
    if (this.hasBegun) return
    this.hasBegun = true
    const { confirmkey, provided, params } = page
    this.takesGuests = !params.autologin
    this.isShared = !takesNoStored(params) && !textOf(params.token)
    const isTaken = confirmkey !== undefined && this.isSomebodys(page)
    if (confirmkey && !isTaken) await this.follow({ confirmkey })
    else if (provided) await this.follow(provided, 'sign_social')
    if (this.changes === 0) await this.enterAsKnown(page)
    if (isTaken) await this.confirm(confirmkey)
  }

  /** Takes the key of a confirmation link, if the user wants that: anybody can send the link of an account of theirs. */
  async confirm(confirmkey: string): Promise<void> {
    if (await this.world.ask('{Confirmlink_question}')) await this.follow({ confirmkey })
  }

  private isSomebodys({ cookie = '' }: StartPage): boolean {
    const known = this.kept.read()
    return /^\d/.test(cookie) || (cookie !== 'unlog' && known !== undefined && !isDeviceGuest(known))
  }

  private async enterAsKnown({ cookie, params }: StartPage): Promise<void> {
    if (cookie === 'unlog') {
      const known = this.kept.read()
      if (!known || !isDeviceGuest(known)) this.drop('Unlog cookie')
      this.world.writeCookie()
      await this.enterAsGuest()
      return
    }
    if (cookie) {
      const known = this.kept.read()
      if (known && cookie.startsWith(`${known.uid}:`)) this.world.keep(known)
      if ((await this.renew({ cookauthorization: cookie })) !== NO_ANSWER) return
      // The gate may answer while the API does not.
    }
    await this.enterAsStored(params)
  }

  /**
   * Sends what a person asks for, {id, password}, and makes the account of the reply the current one. A refusal leaves
   * whoever is signed in alone: a mistyped password must not take a guest from the table. So does an answer that is not
   * wanted any more when it comes.
   */
  async request(fields: object, action = 'signin', isWanted = () => true): Promise<SignInReply> {
    const reply = await this.ask(fields, action)
    if (reply.error) return reply
    if (isWanted()) return this.take(reply)
    log(`Auth: ${action} is answered too late`)
    this.world.completed()
    return { error: NO_ANSWER }
  }

  /** Makes the account of a reply the current one, wherever the reply comes from. */
  take(reply: SignInReply): SignInReply {
    if (!reply.token && !reply.long_token) {
      log(`Auth: a reply without tokens: ${Object.keys(reply).join(' ')}`)
      return reply
    }
    reply.server = true
    this.accountChanges()
    this.isStored = false
    this.world.accept(reply)
    this.kept.keep(reply)
    this.enter('SIGNIN')
    if (reply.token && reply.token === this.held) this.settled()
    return reply
  }

  /** Follows the gate's answers to the sign-ins. */
  onAuth(event: AuthEvent): void {
    const isOther = event.uid !== this.mirrored
    this.mirrored = event.uid
    this.held = event.token
    if (event.error === 'signed out') return
    if (event.uid) this.accepted(event.uid, isOther)
    else if (!this.followDevice()) this.refused()
  }

  /**
   * Who is signed in is one fact of the device: takes what another tab has made of it, and tells whether that is
   * another account than before.
   */
  followDevice(): boolean {
    if (!this.isShared || !this.kept.isNews) return false
    const known = this.kept.read()
    const { auth } = core
    if (known?.uid === auth.uid || !(known || auth.uid)) {
      // The tokens that this tab has may have ended with those.
      const { token, alttoken, long_token } = known ?? {}
      if (known) Object.assign(auth, { token, alttoken, long_token, needselect: stillNeeded(auth, known) })
      Bus.delay('checkmyself')
      if (known) this.kept.authorize(authorizationOf(known))
      return false
    }
    const wasPerson = !isGuest()
    if (auth.uid) this.clear('Another tab', 'store')
    if (known) void this.resume(known)
    else {
      this.world.left()
      // Perhaps the service has ended the sign-in, and the other tab was the first to hear of it.
      if (wasPerson) this.world.tell('{Signinended}')
    }
    return true
  }

  /** Signs out, here and at once; the device's guest goes on. */
  async signOut(): Promise<void> {
    if (isDeviceGuest(core.auth)) return log('WARN: Trying to log out as guest. Keeping guest')
    void this.world.command('logout')
    this.clear('loggedout')
    this.world.left()
    await this.enterAsGuest()
  }

  /** A person has signed out, or the service takes them for signed out. A guest is known by the device and stays. */
  forget(reason: string): void {
    if (isGuest()) return
    if (reason === '/signout') this.clear(reason)
    // While the API is out of reach nobody knows whether the sign-in still holds.
    else if (!this.stopWaiting) this.end(reason)
  }

  /** Renews the tokens of the current account without asking the person. Whoever needs them shares the request. */
  restore(): Promise<boolean> {
    const restoring = (this.restoring ??= this.renewTokens().finally(() => {
      if (this.restoring === restoring) this.restoring = undefined
    }))
    return restoring
  }

  private async renewTokens(): Promise<boolean> {
    const { uid, long_token } = core.auth
    if (!uid || !long_token) return false
    const error = await this.renew({ id: uid, long_token })
    if (error === NO_ANSWER) this.wait(RETRY_PAUSE, () => void this.restore())
    return error === OVERTAKEN || (!error && Boolean(core.auth.token))
  }

  /** Signs in as the guest of this device. `more` makes one where there is none: {create: true, force: true}. */
  async enterAsGuest(more?: object): Promise<void> {
    if (!this.takesGuests && !more) return
    const error = await this.renew({ type: 'uuid', create: false, ...more })
    if (!error) log('auth: server succes by UUID')
    else if (error === NO_ANSWER) this.wait(RETRY_PAUSE, () => void this.enterAsGuest(more))
  }

  /** A person is asked to sign in: what is stored is not tried behind their back any more. */
  stopRenewing(): void {
    this.limits.giveUp()
  }

  /** Keeps changes of the current account for the next page. */
  store(): void {
    if (core.auth.uid && !this.followDevice()) this.kept.update(core.auth)
  }

  /** Does what the page's address asks for, and says so when that fails: somebody has clicked on a link. */
  private async follow(fields: object, action?: string): Promise<void> {
    const { error } = await this.request(fields, action)
    if (error) this.world.tell(error === NO_ANSWER ? '{Noanswertryagain}' : error)
  }

  private async ask(fields: object, action = 'signin'): Promise<SignInReply> {
    log(`Auth: ${action} with ${Object.keys(fields).join(', ')}`)
    this.asking++
    const given = await this.world.api(`/${action}`, fields)
    this.asking--
    const reply = given ? readReply(given) : { error: NO_ANSWER }
    if (given) this.isSignupClosed = flagOf(reply.signup_impossible)
    if (reply.error) {
      log(`Auth: ${action} refused, ${reply.error}`)
      this.world.completed()
    }
    return reply
  }

  /** What the client asks by itself, with something that it has stored. Gives the error, if any. */
  private async renew(fields: Readonly<Record<string, unknown>>): Promise<string | undefined> {
    const { changes } = this
    const reply = await this.ask(fields)
    if (changes !== this.changes || this.followDevice()) return OVERTAKEN
    const { error } = reply
    const { long_token } = core.auth
    if (!error) this.take(reply)
    // Another tab has renewed the tokens meanwhile.
    else if (fields.long_token && fields.long_token !== long_token) return this.renew({ ...fields, long_token })
    else if (error !== NO_ANSWER) {
      this.end('Signin error')
      // Ids of guests are negative: "-1001:<long token>".
      const isGuestsOwn = String(fields.id ?? fields.cookauthorization ?? '').startsWith('-')
      if (isGuestsOwn) await this.enterAsGuest()
    }
    return error
  }

  private async enterAsStored(params: StartPage['params']): Promise<void> {
    const { showname, crells } = params
    if (takesNoStored(params)) return logout()
    const token = textOf(params.token)
    const known = token
      ? readReply({ token, info: { showname: textOf(showname), crells: numberOf(crells) } })
      : this.kept.read()
    await (known ? this.resume(known, !token) : this.enterAsGuest())
  }

  private async resume(known: SignInReply, isStored = true): Promise<void> {
    this.world.keep(known)
    this.kept.authorize(env.AUTH)
    if (known.token) this.login(known.token, isStored)
    else await this.restore()
  }

  private login(token: string, isStored = false): void {
    core.loginPending = true
    this.isStored = isStored
    this.world.gate.login(token)
  }

  private accepted(uid: string, isOther: boolean): void {
    const { auth } = core
    if (auth.uid && auth.uid !== uid) {
      this.clear(`Wrong UID (${uid}) in AUTH. Old: ${auth.uid}`)
      this.world.offer()
      return
    }
    this.limits.renew()
    this.waitNoMore()
    // After a reply of the API, and after a reconnection, the answer tells nothing new.
    const isNews = !auth.server || uid !== session.uid
    if (isNews) {
      Object.assign(auth, { uid, server: true })
      this.enter('AUTH')
      log(`Logged as ${uid}: ${env.MYNAME}`)
    }
    if (isOther) {
      const crells = auth.info?.crells
      this.world.gate.setLocal('_me', { auth, ...(crells !== undefined && { crells }) })
    }
    this.settled()
    if (isNews) void this.askStartPlace()
  }

  private refused(): void {
    const { auth } = core
    log('Failed token authorization')
    if (auth.alttoken) {
      const token = auth.alttoken
      Object.assign(auth, { alttoken: '', alttokenused: true })
      this.login(token)
      return
    }
    core.loginPending = false
    auth.server = false
    if (auth.long_token) {
      this.renewLater()
      return
    }
    const wasStoredGuest = this.isStored && isDeviceGuest(auth)
    this.clear('AUTH error')
    if (wasStoredGuest) void this.enterAsGuest()
    else if (!env.OZVENA) this.world.offer()
  }

  /** The long token gives a new one for the gate: at once, or when the last time is long enough ago. */
  private renewLater(): void {
    const wait = this.limits.next()
    if (wait === undefined) this.end('Dont try long_token', 'cookie')
    else if (wait === 0) void this.restore()
    else this.wait(wait, () => void this.restore())
  }

  /** Plans the one thing that the chain waits for. */
  private wait(ms: number, task: () => void): void {
    this.waitNoMore()
    this.stopWaiting = this.world.clock.after(ms, () => {
      this.stopWaiting = undefined
      task()
    })
  }

  private waitNoMore(): void {
    this.stopWaiting?.()
    this.stopWaiting = undefined
  }

  /** Tells the page who the user is now. */
  private enter(reason: string): void {
    const { auth } = core
    const { uid, info } = auth
    login({ uid, info, provider: 'socket', raw: auth })
    env.myself = { _reason: reason, uin: uid, info }
    env.MYNAME = info?.showname || uid || ''
    if (uid && Number(uid) < 0) {
      env.GUESTUIN = uid
      this.world.tab.set('GUESTUIN', uid)
    }
    tellChange()
  }

  /** The service has ended the sign-in: whoever plays or fills in a form is told, and can come back to it at once. */
  private end(reason: string, keeps?: 'cookie'): void {
    const wasPerson = !isGuest()
    this.clear(reason, keeps)
    if (!wasPerson) return
    this.world.left()
    this.world.tell('{Signinended}')
    this.world.offer()
  }

  /** Nobody is signed in any more. `keeps`: what of the stored sign-in stays, the cookie or all. */
  private clear(reason: string, keeps?: 'cookie' | 'store'): void {
    this.accountChanges()
    this.drop(reason, keeps)
    core.auth = { uid: '', server: false }
    this.world.gate.logout()
    this.settled()
    tellChange()
  }

  private drop(reason: string, keeps?: 'cookie' | 'store'): void {
    log(`clearAuthorization ${reason}`)
    if (session.provider !== 'supa') logout()
    if (keeps === 'store') this.kept.authorize(undefined)
    else this.kept.forget({ cookieToo: keeps !== 'cookie' })
    env.myself = { _reason: 'CLEAR' }
  }

  /** No answer is awaited any more, whatever it was. */
  private settled(): void {
    core.loginPending = false
    this.world.completed()
  }

  private accountChanges(): void {
    this.changes++
    this.restoring = undefined
    this.waitNoMore()
  }

  /** The service may want the user somewhere, a tournament that begins: asked once in a tab, and not from a game. */
  private async askStartPlace(): Promise<void> {
    const { tab } = this.world
    if (tab.get('startplacedone')) return
    tab.set('startplacedone', '1')
    const from = place()
    const target = textOf((await this.world.command('getstartplace')).go)
    if (target && !from.ended && core.myGames.size === 0) Bus.fire('goroom', target)
  }
}

/** The page around the client wants nobody who has signed in on this device. */
const takesNoStored = ({ nostoretoken, autologin }: StartPage['params']): boolean =>
  flagOf(nostoretoken) || (autologin !== undefined && !flagOf(autologin))

/** Listeners look at `session.uid`: it may be empty. */
function tellChange(): void {
  Bus.delay('loggedin')
  Bus.delay('sessionchanged')
}

/** What the person has chosen in one tab, no other asks for. */
function stillNeeded({ needselect: here }: SignInReply, { needselect: there }: SignInReply): object {
  const both = [recordOf(here), recordOf(there)]
  return Object.fromEntries(Object.keys(recordOf(here)).map(name => [name, both.every(asked => flagOf(asked[name]))]))
}
