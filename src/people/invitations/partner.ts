/*
 * Finds the user a partner for a tournament of pairs, either by inviting somebody or by putting
 * the user on the list of those who look for one. The chooser's answer decides the way on: to the
 * panel of recent partners, to the window for looking, or to the window that confirms an
 * invitation. Both windows here share one builder and settle with the value of the button pressed,
 * after which their checkboxes are read. Invitations go out through an entrance, together with the
 * offer whose price was shown, while looking is a plain command.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import { place } from '../../base/place'
import type { Scope } from '../../base/scope'
import { phraseWith } from '../../base/text'
import { Entrance, openEntrance } from '../../core/entering'
import { RECORDS_MS } from '../../core/follow-record'
import { type Price, priceMarkup, withPrice } from '../../core/prices'
import { User } from '../../core/users/user'
import { commandLine, type Fields, single } from '../../gate/protocol/command-line'
import { mapOf, numberOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { type Content, setContent } from '../../lang/phrases'
import { crells, inCrells } from '../../runtime/badges/amounts'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { makeBigWindow, toast } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import type { Item } from '../users-view'
import { expertMark } from './cards'
import { invite } from './choose'
import { Myinvitation } from './partner-panel'

type TourId = string | number

export interface TourOptions {
  tourid: TourId
  /** The tournament's record. */
  full?: object | undefined
  popular?: readonly Item[] | undefined
  /** Until when a partner can be chosen. */
  within?: Scope | undefined
}

/** Who looks for a partner, each with "<rating>/pays". */
const lookers = (tourid: TourId) => mapOf(wsGate.get(`event_${tourid}.lookpartner`))
/**
 * "1650/pays" splits into "1650" and "pays", which gives true; a missing entry counts as not
 * paying.
 */
const pays = (entry = '') => entry.split('/').includes('pays')
/**
 * A box that was not drawn gives false, so callers need not know which boxes the window had.
 */
const isTicked = (window: HTMLElement, name: string) => window.querySelector(`[name=${name}]:checked`) !== null
const box = (name: string, text: Content, checked = false) =>
  markup`<label><input type="checkbox" name="${name}"${checked && markup` checked`}>${text}</label>`

async function tourWindow(repeatid: string, tourid: TourId, content: Markup) {
  await cssInject('invitations')
  const full = recordOf(wsGate.get(`event_${tourid}.full`))
  const picture = textOf(full.picture)
  // Spreading an empty or missing picture adds no field at all, so the window gets no picture
  // option then.
  const window = makeBigWindow(
    { repeatid, title: textOf(full.title) || '{Invitation}', compact: true, ...(picture && { picture }) },
    content,
  )
  window.classList.add('invitewindow')
  return window
}

/** Chooses a partner for a tournament of pairs, and invites that person. */
export async function inviteTourPartner(options: TourOptions): Promise<void> {
  const { tourid, popular, within } = options
  const { team, game } = recordOf(options.full)
  const looking = lookers(tourid)
  // An entry "1650/pays" yields the phrase for looking, the rating 1650 and the phrase for paying;
  // an empty entry yields the first phrase alone.
  const prefetch = [...looking].map(([id, entry]) => ({
    id,
    undername: `{Lookingforpartner}${entry && `. {Rating}: ${entry.split('/')[0]}`}${pays(entry) ? '. {Payforpartner}' : ''}`,
  }))
  const listhint = ['recentpartners', 'masters', 'team', 'friends', 'all']
  // The answer is 'old', 'look' or the chosen person, and anything that is not a string ends here
  // without effect. The caption of the look button gets dots when the user is already on the list.
  const answer = await invite({
    text: '{Chooseplayertopair}',
    team: textOf(team),
    fullname: true,
    objecttype: 'user',
    apiOptions: { origin: `tourpair.${tourid}`, invite_type: 'partner', tour_id: tourid, game, listhint },
    prefetch,
    popular,
    within,
    fixed: [{ action: 'look', caption: `{Lookingforpartner}${looking.has(session.uid ?? '') ? '...' : ''}` }],
  })
  // The two fixed words must be tested before the general string case, which would otherwise take
  // them for a person.
  if (answer === 'old') await Myinvitation.make(`tourpair.${tourid}`)
  else if (answer === 'look') await lookForPartner(tourid)
  else if (typeof answer === 'string') await confirmInvite({ ...options, user: answer })
}

/** What the service knows of a partner, for the line under the name. */
function partnerFacts({ expert, fio, rank, rating }: Readonly<Record<string, unknown>>): Markup {
  const [level = '', name] = [textOf(rank), textOf(fio)]
  // A rank made of letters stands alone, while a rank such as "7" becomes "{Level} 7". The rating
  // is the fallback for somebody with neither rank nor expert record, with "-" when it is missing
  // too. Empty facts are filtered out first, so the dots stand only between facts that remain.
  const facts = [
    expertMark(textOf(recordOf(expert).level)),
    name && asWritten(name),
    level && (/^\p{L}+$/u.test(level) ? level : `{Level} ${level}`),
    !level && !expert && `{Rating}: ${textOf(rating) || '-'}`,
  ].filter(Boolean)
  return markup`${facts.map((fact, index) => markup`${index > 0 && ' · '}${fact}`)}`
}

/** Shows what inviting the person takes, and sends the invitation. */
export async function confirmInvite({
  tourid,
  user,
}: TourOptions & { user: string | number | User; type?: string }): Promise<void> {
  const person = User.set(user)
  if (!person) return
  const partner = person.numericid ?? person.id
  // This command only checks; the invitation itself is sent by entrance.enter further down.
  const about = commandLine('invite', { invtype: 'tourpair', tourid, user: partner, action: 'check' })
  const card = fillPlayerHTML(person, {
    noinfo: true,
    nofio: true,
    undername: markup`<span class="skeleton">{Loading}</span>`,
  })
  const window = await tourWindow(
    'confirminvite',
    tourid,
    markup`<p class="letsplay">{Letsplayinpair}</p>${card}<div class="conditions"></div>`,
  )
  const [facts, conditions] = [window.querySelector('.undername')!, window.querySelector('.conditions')!]
  // Stays 0 until the check answers. It is declared out here because the terms read it after the
  // window has closed.
  let fee = 0
  const entrance = new Entrance(String(tourid), place())
  // Replaced when the conditions are drawn, so that enter receives the same offer whose price the
  // user saw.
  let { offer } = entrance
  const checked = wsGate.sendCommand(about, { shows: 'effects' })
  // The window opens without waiting for this. Both answers are awaited together, so fee and entry
  // price appear at once, and the confirm button is part of what is drawn here: nobody can confirm
  // before fee and offer are set.
  void Promise.all([checked, entrance.known(RECORDS_MS)]).then(([reply]) => {
    fee = numberOf(reply.fee) ?? 0
    offer = entrance.offer
    setContent(facts, reply.failure ? '' : partnerFacts(reply))
    setContent(conditions, conditionsOf(reply, person, fee, offer.price))
    conditions.querySelector('button')?.focus()
  })
  const answer = await window.promiseShow(offer.moment)
  const terms = { ipayforpartner: isTicked(window, 'pay'), iplay: isTicked(window, 'iplay'), ipaycrells: single(fee) }
  // Closing the window in another way stops at the first test, and nothing is sent.
  const isInvited = answer === 'confirm' && (await entrance.enter({ as: 'host', partner, terms }, offer)).ok
  if (isInvited) toast('{Invitationsent}')
}

/** `entry`: what entering costs, once the other accepts. */
function conditionsOf(reply: Reply, person: User, fee: number, entry: Price | undefined): Markup {
  // With a failure or an error there is a message and no button, so the window can't be confirmed.
  // A failure without a text of its own gets the general phrase.
  if (reply.failure || reply.error)
    return markup`<p class="decrement" role="alert">${textOf(reply.error) ?? '{Noanswertryagain}'}</p>`
  // False for a fee of 0, which drops the box about contracts and the line on what one must have,
  // and makes the button name the person instead of the amount.
  const price = fee > 0 && crells(fee)
  return markup`${entry && markup`<p>{Yourentryfee}: ${priceMarkup(entry)}</p>`}${
    Boolean(reply.needpay) && box('pay', withPrice('{Payforparticipation}', entry))
  }${
    price && markup`${box('iplay', '{Iplayourcontracts}')}<p>{Toinvitethisexpertyoumusthave} ${price}</p>`
  }<div class="buttons"><button type="button" class="default" data-closeselect="confirm">${price ? phraseWith('Invitefor', inCrells(fee)) : phraseWith('Inviteplayer', person.getShowName)}</button></div>`
}

/** Puts the user on the tournament's list of those who look for a partner, or takes the user off it. */
export async function lookForPartner(tourid: TourId): Promise<void> {
  const mine = lookers(tourid).get(session.uid ?? '')
  // Compared with undefined because an empty entry also means that the user is on the list.
  const isLooking = mine !== undefined
  const { price, moment } = (await openEntrance(String(tourid), place())).offer
  const window = await tourWindow(
    'ilookforpartner',
    tourid,
    markup`<p class="letsplay">{Lookingforpartner}</p>${box('pays', withPrice('{Payforpartner}', price), pays(mine))}<div class="buttons">${
      isLooking && markup`<button type="button" data-closeselect="stop">{Cancelrequest}</button>`
    }<button type="button" class="default" data-closeselect="look">${isLooking ? '{Change}' : 'Ok'}</button></div>`,
  )
  const button = window.querySelector<HTMLButtonElement>('button.default')!
  // Someone already on the list has nothing to change until a box is touched; oninput below then
  // frees the button.
  button.disabled = isLooking
  window.oninput = () => {
    button.disabled = false
  }
  const action = await window.promiseShow(moment, false)
  const look = (terms: Fields) =>
    wsGate.sendCommand(commandLine('event', { event: tourid, action: 'lookforpartner', ...terms }))
  if (action === 'stop') await look({ on: false })
  // Ends here after 'stop' as well as after a plain closing; only 'look' goes on.
  if (action !== 'look') return
  const reply = await look({ pay: isTicked(window, 'pays'), on: true })
  // Besides ok, the reply must say that the user is now looking before this is confirmed.
  if (reply.ok && reply.looking) toast('Ok')
}
