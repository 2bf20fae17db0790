/*
 * Gathers a bug report, packs its larger pieces as Base64 attachments and passes it all to one
 * procedure of the hosted client. `sendToHosted` gathers first, then `filesOf` builds the picture,
 * the texts and the filtered variables, and only then is the client waited for. Attachments that
 * fail are left out, and an answer without `ok: true` ends as `UNAVAILABLE`; a failed gathering, a
 * late client or a rejected call rejects to the caller.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { appInfo } from '../../base/phone-app'
import { stored } from '../../base/storage'
import { type HostedClient, supabaseReady } from '../../gate/hosted'
import { recordOf, textOf } from '../../gate/read'
import { browserLine } from './fields'
import { Mask } from './mask'
import { type Outcome, UNAVAILABLE } from './outcome'
import type { ReportRecord } from './record'

declare module '../../gate/hosted' {
  interface HostedClient {
    /** Calls a procedure of the hosted service. */
    call?(name: string, args: object): Promise<{ data?: unknown; error?: unknown }>
  }
}

/**
 * Milliseconds for the client to load; the call that follows is not covered.
 */
const CLIENT_LIMIT = 15_000
const EXCERPT = 8000

/** What goes to the hosted service; the stores and the sign-in stay here. */
const VARIABLES = new Set(
  `uptime vt_plays vt_gate_summary vt_gate_report vt_standalone vt_darkmode domain domainroot viewRoom nolocalstorage
  scriptpath halvexpath vt_halvexversion halvexstable vt_uname vt_browser vt_naviapp vt_useragent vt_useragentdata app
  vt_languages vt_url vt_screen vt_sizewindow vt_innerWidth vt_innerHeight vt_sizebody vt_viewport vt_ratio vt_rem
  vt_fontfamily vt_cardsize vt_pokerlayout vt_layout vt_script vt_stack vt_collect_error startAttributes perfomance
  vt_timing`.split(/\s+/),
)

interface ReportFile {
  name: string
  type: string
  /** Base64. */
  data: string
}

/** Hands the report to the hosted service of editions that have one. */
export async function sendToHosted(gather: () => Promise<ReportRecord>): Promise<Outcome> {
  const record = await gather()
  const { fields, blobs, message, isForced } = record
  const files = await filesOf(record).catch(failure => {
    log(`bugreport: files failed: ${failure}`)
    return []
  })
  const stack = fields.get('vt_stack')
  // The end of the history is kept: of 10,000 characters the first 2,000 drop out. The whole text
  // travels as an attachment.
  const excerpt = (blobs.history ?? '').slice(-EXCERPT)
  const client = await clientInTime()
  // `call` is optional: a client without it leaves `answer` undefined, which ends in `UNAVAILABLE`
  // like a refusal.
  const answer = await client.call?.('secure_report_petition', {
    message,
    origin: isForced ? 'auto' : 'manual',
    log: (isForced && stack ? `${stack}\n\n${excerpt}` : excerpt) || null,
    files,
    meta: {
      url: fields.get('vt_url'),
      browser: browserLine(),
      app: appInfo()?.version,
      screen: `${fields.get('vt_screen')}, dpr ${fields.get('vt_ratio')}`,
      halvex: env.HALVEXVERSION,
      uptime: fields.get('uptime'),
      gate: fields.get('vt_gate_summary'),
    },
  })
  const { data, error } = answer ?? {}
  const reply = recordOf(data)
  if (!error && reply.ok === true) return { sent: true, number: textOf(reply.issue_number) }
  const reason = error ? (textOf(recordOf(error).message) ?? String(error)) : JSON.stringify(data)
  log(`bugreport: ozvena send rejected: ${reason}`)
  return UNAVAILABLE
}

/**
 * When the client wins the race, the timer still fires later. That rejection disturbs nobody,
 * since `Promise.race` has attached handlers to both promises.
 */
function clientInTime(): Promise<HostedClient> {
  const late = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error('the hosted client did not load')), CLIENT_LIMIT)
  })
  return Promise.race([supabaseReady, late])
}

/**
 * Besides the listed names, those that start with `ch_` or `_url_` pass. A setting that is not
 * stored adds no entry, and `rejections` without a value is dropped by `JSON.stringify`.
 */
function variablesOf({ fields, blobs }: ReportRecord): Record<string, string | undefined> {
  const mask = new Mask()
  const kept = [...fields].filter(([name]) => VARIABLES.has(name) || /^(?:ch|_url)_/.test(name))
  const settings = (['screentheme', 'attributes'] as const).flatMap(key => {
    const value = stored.get(key)
    return value === undefined ? [] : [[`ls_${key}`, mask.text(value)]]
  })
  return { ...Object.fromEntries([...kept, ...settings]), rejections: blobs.rejections }
}

/**
 * The texts are packed in parallel. If one fails, the whole promise rejects and the caller sends
 * no files, not even the picture.
 */
async function filesOf(record: ReportRecord): Promise<ReportFile[]> {
  const { shot, blobs } = record
  const picture = shot ? [{ name: 'screenshot.jpg', type: 'image/jpeg', data: shot.replace(/^data:[^,]*,/, '') }] : []
  const texts = await Promise.all([
    textFile('history.log', blobs.history, true),
    textFile('vars.json', JSON.stringify(variablesOf(record), null, 1), false),
    textFile('dom.html', blobs.dom, true),
    textFile('page.html', blobs.page, true),
  ])
  return [...picture, ...texts.filter(file => file !== undefined)]
}

/**
 * Empty text gives no file. A long `dom.html` becomes `dom.html.gz`, or `dom.html.txt` where the
 * browser cannot compress; `history.log` and `vars.json` keep their names when they go as plain
 * text.
 */
async function textFile(name: string, text: string | undefined, isLong: boolean): Promise<ReportFile | undefined> {
  if (!text) return undefined
  if (isLong && typeof CompressionStream === 'function') {
    const packed = new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))
    return { name: `${name}.gz`, type: 'application/gzip', data: await base64(await new Response(packed).blob()) }
  }
  return {
    name: /\.(?:log|txt|json)$/.test(name) ? name : `${name}.txt`,
    type: name.endsWith('.json') ? 'application/json' : 'text/plain',
    data: await base64(new Blob([text])),
  }
}

/**
 * The reader yields a data URL, and the part up to the comma is cut off: the text "hi" comes out
 * as `aGk=`.
 */
function base64(content: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^data:[^,]*,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(content)
  })
}
