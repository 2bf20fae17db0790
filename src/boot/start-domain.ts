import { Bus } from '../base/bus'
import { sleep } from '../base/clock'
import { setDomain } from '../base/domains'
import { type DomainData, env } from '../base/env'
import { log } from '../base/log'
import { hasApi } from '../base/params'
import { stored } from '../base/storage'
import { API } from '../core/commands/api'
import { User } from '../core/users/user'
import { recordOf } from '../gate/read'
import { watchCrossDomainResources } from '../runtime/connection/mirror-domains'

declare module '../base/bus' {
  interface BusEvents {
    domaindataready: undefined
  }
}
declare module '../base/storage' {
  interface StoredKeys {
    /** What the service told of a host that is not one of our domains. */
    [key: `domaindata_${string}`]: string
  }
}

/** Sets the site's domain and hosts; the settings of somebody else's host come from the service, once. */
export function startDomain(domain?: string): void {
  const { href, hostname, pathname, search } = location
  const { external } = setDomain({ href, hostname, pathname, bodyDomain: document.body.dataset.domain }, domain)
  if (external) void loadDomainData(external, search)
  else watchCrossDomainResources()
}

const RETRY_MS = 2000
const TRIES = 3

async function loadDomainData(host: string, search: string): Promise<void> {
  const key = `domaindata_${host.replace('.', 'A')}` as const
  const kept = readDomainData(stored.json(key))
  const code = search.length > 10 && !search.includes('=') ? search.slice(1) : undefined
  const fresh = !hasApi() || (kept && !code) ? undefined : await askDomainData(host, code)
  if (fresh) stored.setJson(key, fresh)
  // A host that the service does not know shows the edition's own lobby, and asks again at the next start.
  const data = fresh ?? kept ?? { ok: false }
  env.domainData = { ...data, ...(data.root?.startsWith('C') && { team: User.setTeam(data.root.slice(1)) }) }
  log(`ExtDomain=${host}, ZT=${env.ZENTOLA}, data=${JSON.stringify(data)}`)
  env.DEBUG = true
  Bus.fire('domaindataready')
}

/** Undefined when the service knows no such host. Nothing can be shown before it answers, so a lost request goes again. */
async function askDomainData(host: string, code: string | undefined): Promise<DomainData | undefined> {
  // The device and its invitations must be known before the request tells of them.
  await Promise.resolve()
  const fields = { domain: host, invitations: [...env.invitationsKnown], invitation_code: code ?? false }
  for (let attempt = 1; ; attempt++) {
    const reply = await API('getdomaininfo', fields, 'internal')
    if (reply || attempt === TRIES) return readDomainData(reply)
    await sleep(RETRY_MS)
  }
}

function readDomainData(given: unknown): DomainData | undefined {
  const { ok, root } = recordOf(given)
  return ok ? { ok: true, ...(typeof root === 'string' && { root }) } : undefined
}
