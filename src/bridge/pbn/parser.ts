import { importTry } from '../../runtime/modules/loader'
import { type PbnBoardRecord, parse_pbn } from './boards'
import { textOfFile } from './file-text'
import { type PlainHands, parse_text } from './plain'

export { parse_pbn }

const importWindow = () => import('./export-window')

/** Reads deals that a user pasted or typed: PBN, or the plain text of up to four hands. */
export function parser(text: string): { boards: PbnBoardRecord[] } | PlainHands | undefined {
  const boards = parse_pbn(text)
  return boards ? { boards } : parse_text(text)
}

export interface AnalyzedFile {
  source: string
  data: PbnBoardRecord[] | undefined
  /** How many boards were read, as phrase markup. */
  text?: string
}

/** Reads a file of deals that the user chose. A file that can't be read counts as an empty one. */
export async function analyze(file: Blob): Promise<AnalyzedFile> {
  const source = await textOfFile(file)
  const data = parse_pbn(source)
  return data?.length ? { source, data, text: `{Brboards}: ${data.length}` } : { source, data }
}

/** Opens the export window of a solo table. */
export function toPBN(solo: { readonly fullPBN: string }): void {
  const text = solo.fullPBN
  void importTry(importWindow, 'export window').then(({ showExport }) => showExport(text))
}
