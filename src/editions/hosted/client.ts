/*
 * Binds sign-in, database, storage, functions and live changes to one address and one key.
 * Database, storage and function requests pass through `send`, which adds the key and the current
 * token, and then through `fetchWithPass`, which handles the gateway pass and the time limit.
 * Named operations enter by `call`, and `routeCall` comes back into this class through `calls`.
 * The live part is loaded on demand, and `loadRealtime` must have resolved before `channel` is
 * used.
 */
import { AuthClient } from '@supabase/auth-js'
import type { RealtimeChannel, RealtimeChannelOptions, RealtimeClient } from '@supabase/realtime-js'
import { systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { stored, tabStored } from '../../base/storage'
import { recordOf, textOf } from '../../gate/read'
import { isAnon } from '../../gate/session'
import { toast } from '../../runtime/kit/toast'
import { importTry } from '../../runtime/modules/loader'
import { type CallWorld, routeCall } from './calls'
import { failed, JSON_TYPE, jsonOrText, networkError, Req, type Result, readAnswer, type Send } from './rest'

declare module '../../base/storage' {
  interface StoredKeys {
    [session: `sb-${string}-auth-token`]: string
  }
  interface TabKeys {
    /** Stands in for the bot challenge, once that was passed. */
    apiPass: string
  }
}

/** A line that went dead may keep a request for many minutes. Uploads take the time that they need. */
const ANSWER_LIMIT = 20_000

const importRealtime = () => import('@supabase/realtime-js')

/** The page's one client of the hosted service: sign-in, database, storage, functions and live changes. */
export class Supabase {
  readonly auth: InstanceType<typeof AuthClient>
  private readonly base: string
  private readonly sessionKey: `sb-${string}-auth-token`
  /**
   * Begins with what the tab has stored. `fetchWithPass` and `dropPass` change the field and the
   * storage together, so the two agree.
   */
  private pass = tabStored.get('apiPass')
  private realtime: RealtimeClient | undefined
  private realtimeLoading: Promise<void> | undefined
  private readonly calls: CallWorld

  constructor(
    url: string,
    private readonly key: string,
    getToken: CallWorld['getToken'],
  ) {
    this.base = url.replace(/\/+$/, '')
    // A host `abc.example` gives `sb-abc-auth-token`. `AuthClient` saves the session under this
    // key and `forgetSession` reads and removes it there, so both must use the same one.
    this.sessionKey = `sb-${new URL(this.base).hostname.split('.')[0]}-auth-token`
    // Gets `fetchWithPass` and not `send`, since `send` asks `auth` for the session before each
    // request. Field initializers run before the constructor's body, so the function exists here
    // although it is declared further down.
    this.auth = new AuthClient({
      url: `${this.base}/auth/v1`,
      headers: { Authorization: `Bearer ${key}`, apikey: key },
      storageKey: this.sessionKey,
      autoRefreshToken: true,
      persistSession: true,
      // Anybody can send a link with tokens in it: only the return of this tab's own sign-in counts.
      detectSessionInUrl: false,
      flowType: 'implicit',
      fetch: this.fetchWithPass,
    })
    // Keeps the live connection on the current token, or on the key after a sign-out. Before the
    // live client is loaded this does nothing; `loadRealtime` sets the token itself.
    this.auth.onAuthStateChange((_event, session) => void this.realtime?.setAuth(session?.access_token ?? key))
    this.calls = {
      clock: systemClock,
      isAnon,
      getToken,
      rpc: (name, args) => this.rpc(name, args),
      invoke: (name, body) => this.functions.invoke(name, { body }),
      hasPass: () => Boolean(this.pass),
      dropPass: () => this.dropPass(),
      verificationFailed: () => toast('{Verificationfailed}'),
    }
  }

  rpc(name: string, args: object = {}): Req {
    // The body makes this a POST, even with empty `args`, because `{}` is truthy. Nothing is sent
    // until the `Req` is awaited.
    return new Req(this.send, `rpc/${name}`, 'public', args)
  }

  from(table: string): Req {
    return new Req(this.send, table)
  }

  schema(name: string): { from(table: string): Req } {
    return { from: table => new Req(this.send, table, name) }
  }

  readonly storage = {
    from: (bucket: string) => ({
      upload: (path: string, file: Blob, { upsert = false } = {}): Promise<Result> => {
        // A file without a type sends no `Content-Type` of ours, rather than an empty one.
        const headers = { 'x-upsert': String(upsert), ...(file.type && { 'Content-Type': file.type }) }
        return this.send(`/storage/v1/object/${bucket}/${path}`, { method: 'POST', headers, body: file })
          .then(readAnswer)
          .catch(() => failed({ message: 'network error' }))
      },
      getPublicUrl: (path: string) => ({
        data: { publicUrl: `${this.base}/storage/v1/object/public/${bucket}/${path}` },
      }),
    }),
  }

  readonly functions = {
    invoke: async (name: string, { body = {} }: { body?: object } = {}): Promise<Result> => {
      try {
        const request = { method: 'POST', headers: JSON_TYPE, body: JSON.stringify(body) }
        const context = await this.send(`/functions/v1/${name}`, request)
        if (context.ok) return { data: jsonOrText(await context.text()), error: null }
        // The response goes along unread, so that `routeCall` can take the status and the
        // service's words from it.
        return failed({ name: 'FunctionsHttpError', message: `Edge Function returned ${context.status}`, context })
      } catch (failure) {
        return networkError(failure)
      }
    },
  }

  loadRealtime(): Promise<void> {
    // Callers share one load. The token is set before the promise resolves, so a channel opened
    // afterwards starts with it.
    this.realtimeLoading ??= importTry(importRealtime, 'realtime client').then(async ({ RealtimeClient }) => {
      log('supa: realtime loaded on demand')
      // Replacing only `http` also turns `https` into `wss`.
      const address = `${this.base.replace(/^http/, 'ws')}/realtime/v1`
      this.realtime = new RealtimeClient(address, { params: { apikey: this.key } })
      await this.realtime.setAuth(await this.token())
    })
    return this.realtimeLoading
  }

  channel(name: string, options?: RealtimeChannelOptions): RealtimeChannel {
    if (!this.realtime) throw new Error('supabase.channel: await supabase.loadRealtime() first')
    return this.realtime.channel(name, options)
  }

  async removeChannel(channel: RealtimeChannel): Promise<void> {
    await this.realtime?.removeChannel(channel)
  }

  call(name: string, args?: object): Promise<Result> {
    return routeCall(this.calls, name, args)
  }

  /** The device forgets who was signed in at once; the service hears of it, also from a page that is left. */
  forgetSession(scope: 'global' | 'local'): void {
    // Read before the removal, as the request needs it. Nothing is awaited before the `fetch`, so
    // it starts even when the page is about to go, and `keepalive` lets it outlive the page.
    const token = textOf(recordOf(stored.json(this.sessionKey)).access_token)
    stored.remove(this.sessionKey)
    if (!token) return
    const headers = { apikey: this.key, Authorization: `Bearer ${token}` }
    fetch(`${this.base}/auth/v1/logout?scope=${scope}`, { method: 'POST', headers, keepalive: true }).catch(failure =>
      log(`supa: sign-out not told: ${failure}`),
    )
  }

  dropPass(): void {
    this.pass = undefined
    tabStored.remove('apiPass')
  }

  private async token(): Promise<string> {
    return (await this.auth.getSession()).data.session?.access_token ?? this.key
  }

  private readonly send: Send = async (path, init) => {
    // The token is asked for at each request, so a refreshed one is used from then on. Key and
    // token stand last and win over headers of the same name in `init`.
    const headers = { ...init.headers, apikey: this.key, Authorization: `Bearer ${await this.token()}` }
    return this.fetchWithPass(this.base + path, { ...init, headers })
  }

  private readonly fetchWithPass: typeof fetch = async (address, init) => {
    const headers = new Headers(init?.headers)
    // The pass accompanies only requests to the gateway, though a new one is taken from any answer
    // that carries it.
    if (this.pass && String(address).includes('/api-gateway')) headers.set('x-api-pass', this.pass)
    // The limit of 20 seconds covers reading the body too. A `Blob` gets no limit, and a signal in
    // `init` replaces this one.
    const signal = init?.body instanceof Blob ? null : AbortSignal.timeout(ANSWER_LIMIT)
    const response = await fetch(address, { signal, ...init, headers })
    const pass = response.headers.get('x-api-pass')
    if (pass && pass !== this.pass) tabStored.set('apiPass', (this.pass = pass))
    return response
  }
}
