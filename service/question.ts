import type { IncomingMessage } from 'node:http'
import { readBody } from './http'

/** What a request asks, read and checked. */
export interface Question {
  fields: Record<string, unknown>
  /** The id of the asking device; forms may come without. */
  device: string
  /** In whose name it asks; empty for nobody's. Checked before an area gets it, except on the paths of signing in. */
  uid: string
}

const MOVE_SERVICE = /^\/\w+\/move$/
const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/

/** Reads a JSON body, or a form whose part "json" holds the same record. Throws with what is wrong. */
export async function readQuestion(request: IncomingMessage): Promise<Question> {
  const type = request.headers['content-type'] ?? ''
  const body = await readBody(request)
  if (!type.startsWith('multipart/form-data')) {
    if (!type.startsWith('application/json')) throw new Error(`the content type is "${type}"`)
    const fields = readRecord(body.toString())
    // The move service is another party's, which knows no devices.
    return { fields, uid: uidOf(fields), device: MOVE_SERVICE.test(request.url ?? '') ? '' : readDevice(fields.uuid) }
  }
  const form = await new Response(new Uint8Array(body), { headers: { 'Content-Type': type } }).formData()
  const { json, ...parts } = Object.fromEntries(form)
  const fields = json ? { ...parts, ...readRecord(String(json)) } : parts
  return { fields, uid: uidOf(fields), device: 'uuid' in fields ? readDevice(fields.uuid) : '' }
}

const uidOf = ({ authorization }: Question['fields']) => String(authorization || '').split(':')[0]!

function readRecord(text: string): Record<string, unknown> {
  const value: unknown = JSON.parse(text)
  if (typeof value !== 'object' || value === null || Array.isArray(value)) throw new Error('the body is no record')
  return { ...value }
}

function readDevice(uuid: unknown): string {
  if (typeof uuid !== 'string' || !UUID.test(uuid)) throw new Error(`"${uuid}" is no device id`)
  return uuid
}
