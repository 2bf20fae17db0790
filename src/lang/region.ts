import { phrases } from './active'
import { normalCode } from './languages'
import { browserLanguages } from './transliterate'

const formats = new Map<string, Intl.NumberFormat>()

/** The reader's language with the region that their browser names for it: "en-GB" for who reads English in Britain. */
export function readerLocale(): string {
  const { language } = phrases
  const known = browserLanguages().filter(Boolean)
  return (language ? known.find(tag => normalCode(tag) === language) : known[0]) ?? language ?? 'en'
}

/** A number as the reader writes it: "150 000" and "−12,5" in Russian, "150,000" in English. */
export function formatNumber(value: number, options: Intl.NumberFormatOptions = {}): string {
  const locale = readerLocale()
  const key = locale + JSON.stringify(options)
  let format = formats.get(key)
  if (!format) formats.set(key, (format = new Intl.NumberFormat(locale, options)))
  return format.format(value).replace('-', '−')
}

/** "4.5%" as the service writes it, with the reader's decimal sign. */
export const localDecimals = (text: string): string => text.replace(/(\d)\.(?=\d)/g, `$1${formatNumber(0.5).charAt(1)}`)

/** A day as the reader writes it: "28/12/2026" in Britain, "12/28/2026" in the States. */
export const formatDate = (time: number | Date, options?: Intl.DateTimeFormatOptions): string =>
  new Intl.DateTimeFormat(readerLocale(), options).format(time)
