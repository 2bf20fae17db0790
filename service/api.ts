import type { IncomingMessage, ServerResponse } from 'node:http'
import { CONTROL_PATH, control } from './control'
import { isLocalHost, readHost } from './hosts'
import { sendJson } from './http'
import { sendPicture } from './pictures/serve'
import { type Question, readQuestion } from './question'
import type { Service } from './service'

/** Answers a request that is the service's; false for all others. */
export async function answerHttp(
  service: Service,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<boolean> {
  const url = new URL(request.url ?? '/', 'http://service')
  const { pathname } = url
  if (pathname === CONTROL_PATH) return control(service, request, response)
  for (const area of service.areas) if (await area.serve?.(request, response, url)) return true
  const path = apiPath(request.headers.host, pathname.replace(/\/$/, ''))
  // The phone app looks whether the host is there.
  const isGreeting = request.method === 'GET' && path === ''
  if (request.method === 'GET' && !isGreeting) return sendPicture(service.pictures, pathname, response)
  if (path === undefined || !['GET', 'POST', 'OPTIONS'].includes(request.method ?? '')) return false

  allowOrigin(request, response)
  if (request.method === 'OPTIONS' || isGreeting) {
    response.writeHead(204).end()
    return true
  }
  const answer = service.offered('answers', path)[0] ?? service.offered('answers', path.replace(/[^/]+$/, '*'))[0]
  if (!answer) service.fault(`POST ${path}: the service has no such request`)
  try {
    const question = await readQuestion(request)
    if (!isAuthorized(service, path, question)) sendJson(response, { error: 'notauthorized' })
    else sendJson(response, answer ? await answer({ ...question, path }) : { error: '#unknown' })
  } catch (error) {
    service.unanswered(request, `POST ${path}`, error)
    sendJson(response, { error: '#badrequest' })
  }
  return true
}

/** The API is the whole host "api" of a domain, or the folder `/_api` of a page's own host. */
function apiPath(host: string | undefined, path: string): string | undefined {
  if (['api', 'testapi'].includes(readHost(host).label)) return path
  return path.startsWith('/_api/') ? path.slice(5) : undefined
}

function allowOrigin({ headers }: IncomingMessage, response: ServerResponse): void {
  const { origin = '' } = headers
  if (isLocalHost(origin.replace(/^https?:\/\//, ''))) response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Headers', 'Content-Type')
  response.setHeader('Access-Control-Max-Age', '600')
  response.setHeader('Vary', 'Origin')
}

/** False when a request comes in the name of a sign-in that does not hold (any more). */
function isAuthorized({ accounts }: Service, path: string, { fields, device, uid }: Question): boolean {
  if (path.startsWith('/sign') || !fields.authorization) return true
  const [, token = ''] = String(fields.authorization).split(':')
  return accounts.byLongToken(uid, token, device) !== undefined
}
