import { env } from '../../base/env'
import { historyStr, log } from '../../base/log'
import { bridge } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { session } from '../../gate/session'
import { toast } from '../kit/toast'
import { Mask } from './mask'
import type { Outcome } from './outcome'
import { FAILED, UNAVAILABLE } from './outcome'
import { collect, type ReportRecord, type ReportStart } from './record'
import { sendToHosted } from './to-hosted'
import { sendToService } from './to-service'

/** Longer than any report takes: the answer replaces the notice. */
const WHILE_SENDING = 60_000

/** Sends the report, and tells whoever wrote it how it fared. Whether it has arrived. */
export async function send(start: ReportStart): Promise<boolean> {
  if (env.ZENTOLA && !session.uid) await slot('checkAuthGuest')?.({ force: true })
  if (env.HALVEXNEEDUPDATE) {
    refuseOutdated(start)
    return false
  }
  if (start.isForced) return (await attempt(start)).sent
  const status = slot('etherStatus')?.('{Bugreportsending}')
  if (!status) toast('{Bugreportsending}', WHILE_SENDING)
  const outcome = await attempt(start)
  status?.remove()
  if (!outcome.sent) toast(outcome.notice, 'long')
  else {
    const text = `{Bugreportsubmitted}${outcome.number ? ` (#${outcome.number})` : ''}`
    if (status) slot('pushEther')?.({ text, system: true })
    else toast(text, 'long')
  }
  return outcome.sent
}

async function attempt(start: ReportStart): Promise<Outcome> {
  const gather = () => collect(start).catch(failure => remainder(start, failure))
  try {
    return await (env.OZVENA ? sendToHosted : sendToService)(gather)
  } catch (failure) {
    log(`bugreport: ${env.OZVENA ? 'ozvena ' : ''}send failed: ${failure}`)
    return env.OZVENA ? UNAVAILABLE : FAILED
  }
}

/** What is left of a report that could not be gathered. */
function remainder({ text, isForced, shot }: ReportStart, failure: unknown): ReportRecord {
  log(`bugreport: collect failed: ${failure}`)
  const mask = new Mask()
  return {
    message: mask.text(text),
    isForced,
    shot,
    fields: new Map([
      ['vt_report', mask.text(text)],
      ['vt_collect_error', mask.text(String(failure))],
    ]),
    blobs: { history: mask.text(historyStr()) },
  }
}

/** Errors of a build that is no longer deployed are mended already, most likely. */
function refuseOutdated({ text, isForced }: ReportStart): void {
  if (isForced) {
    const versions = `${env.HALVEXVERSION} vs ${env.HALVEXSTABLEVERSION}`
    log(`bugreport: outdated client (${versions}) — forced report dropped: ${text.slice(0, 80)}`)
  } else toast(bridge() ? '{Updateapp}' : '{Refreshtab}', 'long')
}
