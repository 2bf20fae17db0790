import { Bus } from '../base/bus'
import { setDomain } from '../base/domains'
import { type DomainData, env } from '../base/env'
import { log } from '../base/log'
import { stored } from '../base/storage'
import { API } from '../core/api'
import { User } from '../core/users'
import { watchCrossDomainResources } from '../runtime/mirrors'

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

async function loadDomainData(host: string, search: string): Promise<void> {
  const key = `domaindata_${host.replace('.', 'A')}` as const
  let data = stored.json(key) as DomainData | undefined
  const code = search.length > 10 && !search.includes('=') ? search.slice(1) : undefined
  let fresh = false
  if (!data || code) {
    // The device and its invitations must be known before the request tells of them.
    await Promise.resolve()
    const fields = { domain: host, invitations: [...env.invitationsKnown], invitation_code: code ?? false }
    const reply = await API('getdomaininfo', fields, 'internal')
    if (reply?.ok) {
      const root = typeof reply.root === 'string' ? reply.root : undefined
      data = { ok: true, ...(root && { root }), ...(root?.startsWith('C') && { team: User.setTeam(root.slice(1)) }) }
      stored.setJson(key, data)
      fresh = true
    }
  }
  env.domainData = data
  log(`ExtDomain=${host}, ZT=${env.ZENTOLA}, data=${JSON.stringify(data)}`)
  env.DEBUG = true
  if (fresh) Bus.fire('domaindataready')
}
