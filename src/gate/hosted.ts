export interface HostedSession {
  access_token?: string
}

/** The hosted sign-in's client, as far as the gate uses it; its feature adds the rest by declaration merging. */
export interface HostedClient {
  auth: {
    onAuthStateChange(listener: (event: string, session: HostedSession | null) => void): unknown
    getSession(): Promise<{ data: { session: HostedSession | null } }>
  }
}

let settle: { resolve(client: HostedClient): void; reject(failure: unknown): void }

/** The client of editions that sign in through the hosted service, once it is loaded. */
export const supabaseReady = new Promise<HostedClient>((resolve, reject) => {
  settle = { resolve, reject }
})
// Where nobody waits for the client, its failure is its loader's matter.
supabaseReady.catch(() => {})

/** Called by whoever loads the hosted client, with the client or its promise. */
export function supabaseLoaded(client: HostedClient | Promise<HostedClient>): void {
  Promise.resolve(client).then(settle.resolve, settle.reject)
}

/** Follows the hosted session: tells each change of its token, and gives the present token when asked. */
export function hostedTokens(
  client: HostedClient | Promise<HostedClient>,
  changed: (token: string | undefined) => void,
): () => Promise<string | undefined> {
  let token: string | undefined
  const following = Promise.resolve(client).then(({ auth }) => {
    auth.onAuthStateChange((_event, session) => {
      token = session?.access_token
      changed(token)
    })
    return auth
  })
  // Whoever asks for the token hears of the failure.
  following.catch(() => {})
  return async () => {
    token ??= (await (await following).getSession()).data.session?.access_token
    return token
  }
}
