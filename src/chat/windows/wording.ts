import { alterMirrorDomain } from '../../base/domains'
import { env } from '../../base/env'
import { localizePlain } from '../../lang/phrases'

/** People's ids begin here; those of guests are negative. */
const FIRST_PERSON = 113
/** The game service itself, speaking at a table. */
const GAME = '-1'

const GREETINGS = new Map([
  ['hello', '👋 '],
  ['glp', '🍀 '],
  ['hellogoodluck', '👋🍀 '],
  ...['hi', 'typ', 'thankyou', 'thanks'].map(key => [key, ''] as const),
])

const isService = (id: string) => id === GAME || (Number(id) >= 0 && Number(id) < FIRST_PERSON)

/** The service writes its own address in several short ways, and links as <request URL>label</>. */
function withLinks(text: string): string {
  const host = env.CLIENTHOST
  return text
    .replace(/<request\s+([^\s<>"]+)>([^<]*)<\/>/i, '<a href="$1">$2</a>')
    .replace('$wwwhost', () => host)
    .replace('https:///', () => `${host}/`)
    .replace('buypremium', () => `${host}/shop/premium`)
}

function withoutTags(text: string): string {
  return localizePlain(
    text.replace(/<user>[^:<]*:([^<]*)<\/(?:user)?>/gi, '$1').replace(/<request.*?<\/(?:request)?>/gis, ''),
  )
}

/** A message's text as it is shown, and whether it is one of the ready-made greetings. */
export function wording(given: string, author: string, isAtTable: boolean): { text: string; isGreeting: boolean } {
  const text = alterMirrorDomain(isService(author) ? withLinks(given) : given)
  const sign = GREETINGS.get(/^\{(\w+)\}$/.exec(text)?.[1]?.toLowerCase() ?? '')
  if (sign !== undefined) return { text: sign + text, isGreeting: true }
  return { text: isAtTable && author === GAME ? withoutTags(text) : text, isGreeting: false }
}
