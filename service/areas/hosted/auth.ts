/*
 * Handles the sign-in paths of the hosted service: sign-up, token grants, the round trip to a
 * provider, logout and the user's own record. The paths that lead to a session come before the
 * check for a signed-in user, because a browser has no token yet at that point; the paths after it
 * rely on `user`. `HostedUsers` makes the accounts and sessions, while `Accounts` checks
 * passwords.
 */
import type { Accounts } from '../../accounts'
import { isLocalHost } from '../../hosts'
import { type HostedAnswer, type HostedRequest, refusal } from './request'
import type { HostedUser, HostedUsers } from './users'

/** Sign-in at the hosted service. A provider has no page here: it agrees at once and sends the browser back. */
export function answerAuth(users: HostedUsers, accounts: Accounts, request: HostedRequest): HostedAnswer {
  const { path, query, fields, user, method } = request
  if (path === 'signup')
    return fields.email ? refusal(422, 'Signups not allowed') : { body: users.session(users.anonymous()) }
  if (path === 'token') {
    const granted = grant(users, accounts, request)
    return granted ? { body: users.session(granted) } : refusal(400, 'Invalid login credentials')
  }
  if (path === 'authorize') return returnFromProvider(users, query)
  if (!user) return refusal(401, 'Invalid token')
  if (path === 'logout') return { status: 204 }
  if (path === 'user/identities/authorize') {
    // The query is passed on with `link` appended, which makes `returnFromProvider` attach the
    // provider to this account instead of signing in the provider's own.
    return { body: { url: `http://${request.headers.host}/auth/v1/authorize?${query}&link=${user.id}` } }
  }
  if (path !== 'user') return refusal(404, 'Not found')
  if (method === 'PUT') Object.assign(user.metadata, fields.data)
  return { body: users.describe(user) }
}

function grant(users: HostedUsers, accounts: Accounts, { query, fields }: HostedRequest): HostedUser | undefined {
  const type = query.get('grant_type')
  // A refresh token is the letter "r" before the user's id, as `session` writes it, so cutting one
  // character gives the id back.
  if (type === 'refresh_token') return users.byId(String(fields.refresh_token).slice(1))
  if (type === 'id_token') return fields.id_token ? users.ofProvider(String(fields.provider)) : undefined
  const account = accounts.byPassword(String(fields.email), String(fields.password))
  return account && users.ofPerson(account.uid)
}

function returnFromProvider(users: HostedUsers, query: URLSearchParams): HostedAnswer {
  // `URL.parse` gives null for a malformed address instead of throwing, so that case and a foreign
  // host share one refusal.
  const back = URL.parse(query.get('redirect_to') ?? '')
  if (!back || !isLocalHost(back.host)) return refusal(400, 'Not an address of this site')
  const [provider, link] = [query.get('provider') ?? '', query.get('link')]
  // Undefined here means that the identity is already linked; no session is made and the browser
  // goes back with the error values.
  const user = link ? users.link(users.byId(link), provider) : users.ofProvider(provider)
  const session = user && users.session(user)
  const values = session
    ? { access_token: session.access_token, refresh_token: session.refresh_token, token_type: 'bearer' }
    : { error: 'server_error', error_code: 'identity_already_exists', error_description: 'Identity is already linked' }
  // The values travel in the fragment, which the page can read but the browser does not send to a
  // server.
  back.hash = String(new URLSearchParams(Object.entries(values)))
  return { status: 302, headers: { Location: back.href } }
}
