import { historyStr } from '../../base/log'
import { chatsText } from './chats'
import { reportFields, secretsOfPage } from './fields'
import { Mask } from './mask'
import { pageCopy } from './page-copy'
import { unhandledRejections } from './start'

/** What the reporter starts with: the page as it was when the report began. */
export interface ReportStart {
  text: string
  /** The client files it by itself. */
  isForced: boolean
  stack: string
  /** The page's body as markup. */
  body: string
  /** A picture of the screen as a JPEG data address. */
  shot: string | null
}

export type BlobName = 'history' | 'dom' | 'page' | 'chats' | 'rejections'

/** A report as it leaves the page: nothing in it opens an account. */
export interface ReportRecord extends Pick<ReportStart, 'isForced' | 'shot'> {
  message: string
  fields: ReadonlyMap<string, string>
  blobs: Readonly<Partial<Record<BlobName, string>>>
}

/** Gathers the report. A part that fails is left out or tells why; the rest still goes. */
export async function collect(start: ReportStart): Promise<ReportRecord> {
  const { isForced, shot } = start
  const mask = new Mask(secretsOfPage())
  const page = await pageCopy().catch(failure => `page copy failed: ${failure}`)
  return {
    message: mask.text(start.text),
    isForced,
    shot,
    fields: reportFields(start, mask),
    blobs: {
      history: mask.text(historyStr()),
      dom: mask.text(start.body),
      page: mask.text(page),
      chats: mask.text(chatsText()),
      ...(unhandledRejections.length > 0 && { rejections: mask.json(unhandledRejections) }),
    },
  }
}
