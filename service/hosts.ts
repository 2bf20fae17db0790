import deployment from '../deployments/local.json'

/** The own domains of the local deployment, each with all its hosts as labels under it. */
export const DOMAINS: readonly string[] = Object.values(deployment.domains)

/** What a host name stands for: `api.ludrano.localhost:8080` is the label "api" under the main domain. */
export interface Host {
  label: string
  domain: string
}

/** Reads the header `Host`; a name outside the own domains (an address, another name) has no label. */
export function readHost(header = ''): Host {
  const name = header.replace(/:\d+$/, '').toLowerCase()
  const domain = DOMAINS.find(own => name === own || name.endsWith(`.${own}`))
  return domain ? { label: name.slice(0, -domain.length - 1), domain } : { label: '', domain: name }
}

/** True for the names that only this machine answers to. */
export function isLocalHost(header = ''): boolean {
  return /^(?:[\w-]+\.)*localhost(?::\d+)?$|^127\.0\.0\.1(?::\d+)?$|^\[::1\](?::\d+)?$/i.test(header)
}
