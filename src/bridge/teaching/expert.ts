/*
 * Fetches what is known of a user's standing as a bridge expert, shows it in a form and submits
 * the choices to /expert_set. A user who opens their own form with nothing declared passes an
 * introduction window first, and only its "yes" leads on to the form. The flow ends silently if
 * the place it began in has ended during the request.
 */
import { asWritten, markup } from '../../base/markup'
import { place } from '../../base/place'
import { getFlagEmoji } from '../../base/text'
import { API } from '../../core/commands/api'
import { User } from '../../core/users/user'
import { edit, submitTo } from '../../forms/tools'
import { recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { dropWaitingSpinners, pressOnce } from '../../runtime/waiting'

/** England and Wales have federations of their own, and codes that are ours. */
const COUNTRIES = `AT Austria, BE Belgium, BA B & H, BG Bulgaria, HR Croatia, CY Cyprus, CZ Czech Republic, DK Denmark,
  EN England, EE Estonia, FO Faroe Islands, FI Finland, FR France, DE Germany, GR Greece, HU Hungary, IS Iceland,
  IE Ireland, IL Israel, IT Italy, LV Latvia, LT Lithuania, MT Malta, MC Monaco, NL Netherlands, NO Norway, PL Poland,
  PT Portugal, RO Romania, RU Russia, SM San Marino, RS Serbia, SK Slovakia, SI Slovenia, ES Spain, SE Sweden,
  CH Switzerland, TR Turkey, UA Ukraine, US United States, WA Wales`.split(/,\s+/)

const LEVELS = [
  ['regional', '{Regional}'],
  ['national', '{National}'],
  ['world', '{World}'],
]
const OWN_TITLE = '🧙{Expert} ({bridge})'

export const click = (): Promise<unknown> => pressOnce('expert', expertOptions)

/** The form in which a bridge player declares a standing, which the service then verifies. */
export async function expertOptions({ user_id = session.uid }: { user_id?: string | undefined } = {}): Promise<void> {
  const isMe = user_id === session.uid
  const from = place()
  const reply = await API('/expert_get', { user_id })
  if (from.ended) return
  // A failed reply stops the form only for another user. One's own counts as nothing declared, so
  // the introduction still comes.
  if (!reply?.ok && !isMe) return dropWaitingSpinners()
  const declared = recordOf(reply?.declared)
  if (isMe && Object.keys(declared).length === 0 && !(await confirmIntroduction())) return
  // Later spreads win: a verified value overrides a declared one, which overrides the default.
  const known = { ...recordOf(reply?.defaults), ...declared, ...recordOf(reply?.verified) }
  // "FR France" gives the value FR, labelled with the flag and the whole entry.
  const countries = COUNTRIES.map(line => [line.slice(0, 2), `${getFlagEmoji(line.slice(0, 2))} ${line}`])
  // "de-AT" gives AT. A bare "de", or a region that the list lacks such as GB, matches nothing,
  // and the form then starts on the empty choice unless a country is known already.
  const home = navigator.languages[0]?.split('-')[1]?.toUpperCase()
  const country = textOf(known.country) || countries.find(([code]) => code === home)?.[0]
  const user = User.get(user_id)
  await edit(
    {
      // Without the empty choice the first of the list would be declared unasked.
      country: { options: country ? countries : [['', '—'], ...countries], default: country },
      level: { options: LEVELS, default: textOf(known.level) },
      url: {
        type: 'input',
        __caption: '🌐',
        __placeholder: '{Expert_page}',
        default: textOf(known.url),
      },
    },
    {
      title: isMe ? OWN_TITLE : markup`🧙{Expert} ${asWritten(user?.showname ?? user?.name ?? '')}`,
      okbutton: '{Apply}',
      send: ({ country, level, url }) => submitTo('/expert_set', { user_id, country, level, url }),
    },
  )
}

async function confirmIntroduction(): Promise<boolean> {
  await cssInject('teaching')
  const window = makeBigWindow(
    { id: 'expertintroconfirm', title: OWN_TITLE },
    markup`<p class="expert_intro">{Biginfo_expert_intro}</p><div class="buttons">
      <button type="button" class="default" data-closeselect="yes">{Yes}, {iamanexpert}</button>
      <button type="button" data-closeselect="close">{Close}</button></div>`,
  )
  // Any other result counts as a refusal, and expertOptions returns without a form.
  return (await window.promiseShow()) === 'yes'
}
