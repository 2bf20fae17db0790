import type { IncomingHttpHeaders } from 'node:http'
import type { HostedUser } from './users'

/** A request to the hosted service, read. */
export interface HostedRequest {
  method: string
  /** What follows "/auth/v1/" and the like. */
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  body: Buffer
  fields: Readonly<Record<string, unknown>>
  user: HostedUser | undefined
}

export interface HostedAnswer {
  status?: number
  headers?: Record<string, string>
  /** Goes as JSON, unless it is bytes. */
  body?: unknown
}

export const refusal = (status: number, message: string): HostedAnswer => ({
  status,
  body: { message, error: message },
})
