import type { IncomingMessage, ServerResponse } from 'node:http'
import { isLocalHost } from './hosts'
import { readBody, sendJson } from './http'
import type { Service } from './service'
import { admitHostile } from './world/hostile'

/** Where a test in another process reaches the switches: `POST {"drop": true}`; `GET` tells how things stand. */
export const CONTROL_PATH = '/_service'

/** A record that a test wants to see published. */
interface Wish {
  topic: string
  record: string
  value: unknown
}

/** Switches by name, each with what the request gives for it. */
const SWITCHES: Record<string, (service: Service, value: never) => void> = {
  drop: service => service.drop(),
  restart: service => service.restart(),
  silent: ({ switches }, value: boolean) => (switches.silent = value),
  authDelay: ({ switches }, value: number) => (switches.authDelay = value),
  refuseLogin: ({ switches }, value: string) => (switches.refuseLogin = value),
  notFound: ({ switches }, { topic, times }: { topic: string; times?: number }) => switches.notFound(topic, times),
  reply: ({ switches }, { type, replies }: { type: string; replies: unknown[] }) => switches.reply(type, ...replies),
  set: ({ topics }, { topic, record, value }: Wish) => topics.set(topic, record, value),
  send: ({ topics }, { topic, record, value }: Wish) => topics.send(topic, record, value),
  end: ({ topics }, topic: string) => topics.end(topic),
  crowd: (service, { tables, perSecond, plain }: { tables: number; perSecond: number; plain?: boolean }) =>
    service.gatherCrowd(tables, perSecond, plain),
  hostile: ({ world }) => admitHostile(world),
}

/** Works the switches; only for requests of this machine that no web page can have sent. */
export async function control(service: Service, request: IncomingMessage, response: ServerResponse): Promise<boolean> {
  const { host, origin } = request.headers
  if (!isLocalHost(host) || origin) {
    response.writeHead(403).end()
    return true
  }
  if (request.method === 'POST') {
    const wishes: Record<string, never> = JSON.parse((await readBody(request)).toString())
    for (const [name, value] of Object.entries(wishes)) {
      const [ofArea] = service.offered('controls', name)
      if (ofArea) ofArea(value)
      else if (Object.hasOwn(SWITCHES, name)) SWITCHES[name]!(service, value)
      else throw new Error(`there is no switch "${name}"`)
    }
  }
  sendJson(response, { connected: service.connected, faults: service.faults })
  return true
}
