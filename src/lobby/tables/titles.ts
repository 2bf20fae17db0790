import { getOkEmoji } from '../../base/text'
import { currency } from '../../runtime/badges/amounts'

export interface TableTitle {
  /** As a text for the phrase engine. */
  text: string
  marked: boolean
  /** The people at the table are not told. */
  anonymous: boolean
  /** A pair looks for partners: no table for the hall yet. */
  hidden: boolean
}

/** Reads a title record: "+[A]Evening table ∫details" is the marked, anonymous "Evening table". */
export function readTitle(record: string): TableTitle {
  const whole = record.replace(/ ∫.*$/s, '')
  const [, plus, anonym, text = ''] = /^(\+?)(\[A\])?(.*)$/s.exec(whole) ?? []
  return { text: withDemo(text), marked: !!plus, anonymous: !!anonym, hidden: text.startsWith('{Lookingforpartner}') }
}

/** The demo currency has a sign of its own. */
export const withDemo = (text: string): string => text.replace('DEMO', currency('DEMO'))

/** "Lions 2/4" while people gather, "Lions 👍" when all are there. */
export function collectingTitle(name: string, filled: number, places: number): string {
  return `${withDemo(name)} ${filled < places ? `${filled}/${places}` : getOkEmoji()}`
}
