/*
 * Sends a value as a JSON answer with status 200, and gathers a request's body in memory.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'

const MAX_BODY = 20_000_000

export function sendJson(response: ServerResponse, value: unknown): void {
  response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(value))
}

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of request) {
    parts.push(part)
    size += part.length
    // Checked with each part, so an oversized body is not gathered to its end; exactly 20,000,000
    // bytes still pass.
    if (size > MAX_BODY) throw new Error('the request is too large')
  }
  return Buffer.concat(parts)
}
