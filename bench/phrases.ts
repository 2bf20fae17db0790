/*
 * Times the engine and a bare regular expression over the same prepared texts and yields the ratio
 * of their best times, so 3 means that the engine takes three times as long. Both work from the
 * same Russian phrases.
 */
import { readPhraseTables } from '../scripts/phrase-tables'
import { fill } from '../src/lang/dictionary'
import { PhraseEngine } from '../src/lang/engine'
import { noted, type Section } from './figure'
import { fastest } from './measure'

const TEXTS = 100_000

/** What the phrase engine costs beyond replacing each `{key}` by a text from a table. */
export const phrases: Section = function* () {
  const { ru } = readPhraseTables().phrases
  const engine = new PhraseEngine({ needLoad: () => false, transliterate: text => text, recordOf: () => undefined })
  engine.dictionary = fill(new Map(), ru)
  const plain = new Map(Object.entries(ru))
  const keys = ['Players', 'newgame', 'Rating', 'tournament', 'Withfriends', 'yourmove', 'Settings', 'table']
  // The bare replacement looks keys up exactly as written, so the capitalised ones need entries of
  // their own.
  for (const key of keys) plain.set(key, plain.get(key.toLowerCase()) ?? '')
  const texts = Array.from({ length: TEXTS }, (_, index) => {
    const [first, second] = [keys[index % 8], keys[(index >> 3) % 8]]
    // Every third text holds no key: 9 gives "№ 9", while 10 gives "{Rating}: 10. {newgame}".
    return index % 3 === 0 ? `№ ${index}` : `{${first}}: ${index}. {${second}}`
  })

  const replace = () => texts.map(text => text.replace(/\{(\w+)\}/g, (token, key) => plain.get(key) ?? token))
  const translate = () => texts.map(text => engine.translate(text))
  const [replacing = 0, translating = 0] = fastest(replace, translate)
  yield noted('Translating 100,000 texts, against plain replacement', translating / replacing, 'times')
}
