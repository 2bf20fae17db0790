import { tabStored } from '../../base/storage'
import { recordOf } from '../../gate/read'

declare module '../../base/storage' {
  interface TabKeys {
    /** Written before the page leaves for a provider, taken when it is back. */
    supa_oauth: string
    /** What a provider has sent, until the service has made a session of it. */
    supa_arrival: string
  }
}

export type Provider = 'google' | 'apple'

export interface Trace {
  mode: 'link' | 'plain'
  provider: Provider
  anon: boolean
  hadAccount: boolean
  build: string
  at: number
}

const ERROR_PARAMETERS = ['error', 'error_code', 'error_description']

export const keepTrace = (trace: Trace): boolean => tabStored.setJson('supa_oauth', trace)

export function takeTrace(): Partial<Trace> | undefined {
  const trace = tabStored.json('supa_oauth')
  tabStored.remove('supa_oauth')
  return trace === undefined ? undefined : recordOf(trace)
}

/** The address without what a provider has added to it. */
export function cleanRedirectUrl(address: string): string {
  const url = new URL(address)
  url.hash = ''
  for (const name of ERROR_PARAMETERS) if (url.searchParams.has(name)) url.searchParams.delete(name)
  return url.href
}

/** What went wrong at the provider, if anything. */
export function readRedirectError(hash: URLSearchParams, query: URLSearchParams) {
  const read = (name: string) => hash.get(name) || query.get(name)
  const code = read('error_code') || read('error')
  return code ? { code, description: read('error_description') ?? '' } : undefined
}
