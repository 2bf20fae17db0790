/** In this order: "контраконтра" holds "контра", and "редубль" holds "дубль". */
const CALLS = { redouble: ['редубль', 'контраконтра'], pass: ['пас', 'паас'], double: ['дубль', 'контра'] }

const STRAINS = {
  s: ['пик', 'пики', 'пиковая', 'пиковку', 'пику'],
  c: ['треф', 'трефы', 'трефа', 'трефовая', 'трефу'],
  d: ['бубн', 'бубны', 'буби', 'бубновая', 'бубну'],
  h: ['черв', 'черви', 'червы', 'червовая', 'черву', 'сердце', 'сердца'],
  n: ['бк', 'нт', 'безкозырная', 'без', 'бескозырка', 'нотрамп'],
}

const LEVELS = {
  1: ['один', 'одна'],
  2: ['два', 'две'],
  3: ['три'],
  4: ['четыре'],
  5: ['пять'],
  6: ['шесть'],
  7: ['семь'],
}

/**
 * The first key with a fitting form wins, so the order of a table's entries can decide between two
 * that fit.
 */
const keyOf = (table: Record<string, string[]>, fits: (form: string) => boolean): string | undefined =>
  Object.entries(table).find(([, forms]) => forms.some(fits))?.[0]

/** The call in a Russian phrase: "две пики" is "s2". */
export function parsePhrase(phrase: string): string | undefined {
  const text = phrase.toLowerCase().replace(/[.,!?]/g, '')
  // Searched anywhere in the text and before level and strain: "четыре пики контра" is a double,
  // and "спасибо" is a pass because it contains "пас".
  const call = keyOf(CALLS, form => text.includes(form))
  if (call) return call
  let level: string | undefined
  let strain: string | undefined
  for (const word of text.match(/\S+/g) ?? []) {
    level ??= /^[1-7]$/.test(word) ? word : keyOf(LEVELS, form => form === word)
    // Either may be the longer: "пиками" begins with "пик", and "без" begins "безкозырная". `??=`
    // keeps the first hit, so later words do not change it.
    strain ??= keyOf(STRAINS, form => word.startsWith(form) || form.startsWith(word))
  }
  // Both parts are needed: "один" or "пики" alone gives undefined.
  return level && strain && strain + level
}
