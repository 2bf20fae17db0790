/** What is known of an error that nobody caught. */
export interface UncaughtError {
  text: string
  stack: string | undefined
  /** Address of the script. */
  file: string
  /** How long the page lives, ms. */
  age: number
  /** The page's domain. */
  domain: string
  isPhoneApp: boolean
  /** The browser has translated the page, and changed it under our hands. */
  isTranslated(): boolean
}

export type Verdict = { do: 'reload' } | { do: 'skip'; why: string } | { do: 'report'; text: string }

const THREE_DAYS = 259_200_000
const SCRIPT = /\.[mc]?js(?=$|[?#])/
const SCRIPT_IN_STACK = /\.[mc]?js\b/

/** Only errors of our own scripts are worth a report. */
export function judgeError(error: UncaughtError): Verdict {
  const { text, stack, file, age, domain, isPhoneApp } = error
  if (text === 'out of memory' || (!isPhoneApp && age > THREE_DAYS)) return { do: 'reload' }
  if (/^[a-z]+-extension:/.test(file) || !SCRIPT.test(file)) {
    return { do: 'skip', why: `Foreign error skipped (${file || 'no source'}): ${text}` }
  }
  const host = hostOf(file)
  if (host !== undefined && host !== domain && host.split('.').slice(-2).join('.') !== domain) {
    return { do: 'skip', why: `Foreign-domain error skipped (${host}): ${text}` }
  }
  if (!SCRIPT_IN_STACK.test(stack ?? '') && error.isTranslated()) {
    return { do: 'skip', why: `Page translator error skipped: ${text}` }
  }
  return { do: 'report', text: `--JS-- ${text}${stack ? `\n${stack}` : ''}` }
}

function hostOf(address: string): string | undefined {
  try {
    return new URL(address).hostname
  } catch {
    return undefined
  }
}
