import { webAddress } from '../../base/deployment'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { flagOf, recordOf, textOf } from '../../gate/read'
import { FAILED, type Outcome, UNAVAILABLE } from './outcome'
import type { BlobName, ReportRecord } from './record'

const LIMIT = 60_000

/** The names of the larger pieces in the form that the service reads. */
const PARTS = {
  rejections: 'rejections',
  dom: 'DOM',
  page: 'html',
  chats: 'allchats',
  history: 'history',
} satisfies Record<BlobName, string>

/** Posts the report to the service's own API, which first says whether it takes any. */
export async function sendToService(gather: () => Promise<ReportRecord>): Promise<Outcome> {
  const permit = recordOf(await slot('API')?.('/can_bugreport', {}, 'internal'))
  if (!flagOf(permit.ok)) return UNAVAILABLE
  const record = await gather()
  const form = new FormData()
  for (const [name, value] of record.fields) form.set(name, value)
  for (const [name, part] of Object.entries(PARTS) as [BlobName, string][]) {
    const text = record.blobs[name]
    if (text) form.set(part, text)
  }
  if (record.shot) for (const [name, value] of await uploaded(record.shot)) form.set(name, value)
  const jwt = textOf(permit.jwt_token)
  if (jwt) form.set('jwt_token', jwt)

  const answer = await fetch(`${env.APIURL}/petition`, {
    method: 'POST',
    body: form,
    signal: AbortSignal.timeout(LIMIT),
  })
  const { ok, error, pid, id, petition } = recordOf(await answer.json().catch(() => undefined))
  const number = textOf(pid ?? id ?? petition)
  // A refusal and a page of some proxy come with a good status too.
  return answer.ok && !error && (number || flagOf(ok)) ? { sent: true, number } : FAILED
}

/** Gives the picture to the picture store. What it refuses goes with the report itself. */
async function uploaded(shot: string): Promise<[name: string, value: string][]> {
  const image = shot.replace(/^data:[^,]*,/, '')
  const form = new FormData()
  form.set('type', 'screenshot')
  form.set('image', image)
  try {
    const answer = await fetch(`${webAddress(`api.${env.MAGICDOMAIN}`)}/magicstorage/upload`, {
      method: 'POST',
      body: form,
      signal: AbortSignal.timeout(LIMIT),
    })
    log(`bugreport: magic status: ${answer.status}, ${answer.statusText}`)
    const reply = recordOf(await answer.json())
    if (!answer.ok || reply.error) return [['image', image]]
    log(`bugreport: magic json: ${JSON.stringify(reply)}`)
    return [
      ['screenshotmagic', textOf(reply.id) ?? ''],
      ['screenshotmagic_size', textOf(reply.size) ?? ''],
      ['screenshotmagic_resolution', textOf(reply.resolution) ?? ''],
    ]
  } catch (failure) {
    log(`bugreport: magic failed: ${failure}`)
    return [['image', image]]
  }
}
