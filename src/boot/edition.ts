import { deployment, type EditionSettings, gateAddress } from '../base/deployment'
import { env } from '../base/env'
import type { CoreParams } from '../base/params'

/** Room ids and the aliases under which paths name them: a name, or a name and a hall after "#". */
const roomAlias = {
  room_9: 'home',
  room_1: 'board',
  room_3: 'bridge',
  room_17: 'bridgeschool',
  room_8: 'belote',
  room_32: 'bg',
  room_6: 'checkers',
  room_61: 'chess',
  room_53: 'chess#teaching',
  room_26: 'domino',
  room_65: 'durak',
  room_52: 'gammon#bg',
  room_7: 'gammon#friends',
  room_38: 'gammon#narde',
  room_46: 'quorvin',
  room_36: 'poker',
  room_20: 'pref',
  room_2: 'pref#chat',
  room_48: 'pref#common',
  room_39: 'pref#crells',
  room_4: 'pref#friends',
  room_56: 'pref#skak',
  room_34: 'sandbox',
  room_10: 'womenchamp',
  room_22: 'znatoki',
}

/** Where the gate answers: the main domain has five hosts, every other domain one. */
function gate(): string | string[] {
  if (env.EXTERNALDOMAIN) return gateAddress(env.DOMAIN)
  if (env.DOMAIN !== deployment.domains.main) return gateAddress(`www.${env.DOMAIN}`)
  return ['m', 'm1', 'm2', 'm3', 'm4'].map(label => gateAddress(`${label}.${env.DOMAIN}`))
}

/** What the deployment says of the edition on a host. */
export function editionOn(hostname = ''): EditionSettings {
  const isOwn = ([, domain]: [string, string]) => `.${hostname}`.endsWith(`.${domain}`)
  const [role] = Object.entries(deployment.domains).find(isOwn) ?? ['main']
  return deployment.editions?.[role as keyof typeof deployment.domains] ?? {}
}

/** The main edition, from which the others differ by their settings. */
export const edition: CoreParams = {
  id: 'ludr',
  siteName: 'Ludrano',
  logo: 'kobrl',
  gate,
  tableviewstart: 'room_9',
  roomAlias,
  useRightPanel: true,
  easypay: deployment.easypay === true,
  ...(deployment.braintreeTokenization && { braintreeTokenization: deployment.braintreeTokenization }),
  promo: { createclub: false },
  // Sign-in and the phone shell each read the provider's client ids from a field of their own.
  ...(deployment.google && {
    google: deployment.google,
    auth: deployment.google,
    ...(deployment.google.webClientId && { webClientId: deployment.google.webClientId }),
  }),
}
