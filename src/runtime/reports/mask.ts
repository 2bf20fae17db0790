import { redactSecrets } from '../../base/log'

const REDACTED = '[redacted]'
const KEYED =
  /(\\*["'])?\b(?:access_token|refresh_token|provider_token|provider_refresh_token|authorization|apikey)\b(?:\\*["'])?\s*[:=]\s*(?:\\*["'])?(?:Bearer )?[^\s"'&,;}\\]+(?:\\*["'])?/gi
/** The JSON header of a signed web token always begins so. */
const WEB_TOKEN = /(?<![\w-])eyJ[\w-]{8,}(?:\.[\w-]+){0,2}/g
const SECRET_NAME = /token|password|passwd|psw|authorization|confirmkey/i
const SHORTEST_SECRET = 8

/** Takes out what opens an account: everything that a report tells passes here. */
export class Mask {
  private readonly known: readonly string[]

  /** `secrets`: the values that this page signs in with; they are taken out wherever they stand. */
  constructor(secrets: readonly unknown[] = []) {
    this.known = secrets.filter(
      (secret): secret is string => typeof secret === 'string' && secret.length >= SHORTEST_SECRET,
    )
  }

  text(text: string): string {
    let masked = text
    for (const secret of this.known) masked = masked.replaceAll(secret, REDACTED)
    // With the key first: "authorization: Bearer x" has two words, and the second is the secret.
    return redactSecrets(masked.replace(KEYED, REDACTED).replace(WEB_TOKEN, REDACTED))
  }

  /** JSON in which everything under a secret's name is masked, at any depth and also in JSON that is kept as text. */
  json(value: unknown): string {
    return JSON.stringify(this.value(value)) ?? ''
  }

  private value(value: unknown): unknown {
    if (typeof value === 'string') return this.storedText(value)
    if (value === null || typeof value !== 'object') return value
    if (value instanceof Map) return this.value(Object.fromEntries(value))
    if (value instanceof Error) return this.value({ name: value.name, message: value.message, stack: value.stack })
    if (Array.isArray(value) || value instanceof Set) return [...value].map(each => this.value(each))
    const entries = Object.entries(value).map(([name, each]) => [
      name,
      SECRET_NAME.test(name) && each ? REDACTED : this.value(each),
    ])
    return Object.fromEntries(entries)
  }

  private storedText(text: string): string {
    if (!/^\s*[[{]/.test(text)) return this.text(text)
    try {
      return JSON.stringify(this.value(JSON.parse(text)))
    } catch {
      return this.text(text)
    }
  }
}
