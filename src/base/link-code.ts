const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789'
const SHORTEST = 11

/**
 * The text when it is a well-formed link code: a letter for the kind ("g" a game), a check character, and at least nine
 * letters or digits, of which the check character is the sum. "gbAAAAAAAAA" is one.
 */
export function checkUniq(text: string): string | undefined {
  const code = text.slice(2)
  if (text.length < SHORTEST || !/^[A-Za-z\d]+$/.test(code)) return undefined
  let sum = 0
  for (let at = 0; at < code.length; at++) sum += code.charCodeAt(at)
  return text[1] === ALPHABET[sum % ALPHABET.length] ? text : undefined
}
