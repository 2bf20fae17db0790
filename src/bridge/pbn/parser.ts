import { type PbnBoardRecord, parse_pbn } from './boards'
import { textOfFile } from './file-text'
import { type PlainHands, parse_text } from './plain'

export { parse_pbn }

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

/** Opens the export window of a solo table. The reader itself needs no page, so the window comes only now. */
export function toPBN(solo: { readonly fullPBN: string }): void {
  const text = solo.fullPBN
  void import('./export-window').then(({ showExport }) => showExport(text))
}
