/** What features know of the state that a bug is seen in, by the name of its field in the report. */
export type FactName =
  /** What the signed-in user is called. */
  | 'vt_uname'
  /** The record of the room on the screen. */
  | 'viewRoom'
  /** How the cards of the table were measured and laid out. */
  | 'vt_cardsize'
  | 'vt_pokerlayout'
  | 'vt_layout'
  /** How the table came to be shown, and how its layout compares with the plan; both go into the timing. */
  | 'reveal'
  | 'model'

const facts = new Map<FactName, () => unknown>()

/** Tells reports where to find something; asked each time a report is made. */
export const tellReports = (name: FactName, read: () => unknown): void => void facts.set(name, read)

export const factFor = (name: FactName): unknown => facts.get(name)?.()
