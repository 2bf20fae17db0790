import { Bus } from '../base/bus'
import { slot } from '../base/slots'
import { type NamedRecord, PhraseEngine } from './engine'
import { transliterated } from './transliterate'

declare module '../base/slots' {
  interface Slots {
    /** The record of a person or club by "5", "user_5", "team_7" or "myself"; made when missing, unless not `wanted`. */
    namedRecord(origin: string, wanted?: boolean): NamedRecord | undefined
  }
}
declare module '../base/bus' {
  interface BusEvents {
    /** Whoever knows the record of an origin that no id names, such as "club", puts it into `object`. */
    resolveorigin: { origin: string; object?: NamedRecord | undefined }
  }
}

/** The engine behind every text of the page. The phrase service gives it its dictionary. */
export const phrases: PhraseEngine = new PhraseEngine({
  needLoad: () => false,
  transliterate: text => transliterated(text, phrases.language),
  recordOf(origin, wanted) {
    const record = slot('namedRecord')?.(origin, wanted)
    if (record) return record
    const question: { origin: string; object?: NamedRecord | undefined } = { origin }
    Bus.fire('resolveorigin', question)
    return question.object
  },
})
