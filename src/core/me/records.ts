import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { type Markup, markup } from '../../base/markup'
import { place } from '../../base/place'
import type { End } from '../../base/scope'
import { slot } from '../../base/slots'
import { flagOf, mapOf, numberOf, recordOf, textOf } from '../../gate/read'
import { asker, session } from '../../gate/session'
import type { RecordHandler, RecordHandlers } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { cleanMarkup, serviceContent } from '../../lang/clean'
import { plainText } from '../../lang/plain'
import { goLocation } from '../../runtime/history'
import { hands } from '../../runtime/input/hands'
import { makeVisible } from '../../runtime/kit/elements'
import { makeBigWindow, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { front } from '../../runtime/shell/front'
import { followRecord, RECORDS_MS } from '../follow-record'
import { News } from '../news'
import { core } from '../state'
import { User } from '../users/user'
import { fillMine, isToldMine } from './owner'
import { isHallPayer, paysKnown } from './payments'
import { goneLoots, readActions, readClubState, readCrells, readIdList, readLoots, readPays } from './read'

declare module '../../base/bus' {
  interface BusEvents {
    /** Whether the user sees advertisements may have changed. */
    checkads: undefined
    mytdchanged: undefined
    mutes: undefined
    /** Who the user's friends are has been told. */
    friends: undefined
    checkmyteams: undefined
  }
}
declare module '../../base/slots' {
  interface Slots {
    /** Takes what the service tells of the user's own chats; filled while the chats are loaded. */
    routeMyself(record: unknown): void
  }
}

const news = new News('_me')
const IN_PASSING_MS = 10_000

/** What is told once. The next person may be told the same. */
const notice =
  (show: RecordHandler): RecordHandler =>
  (value, record, change) => {
    if (value && record && news.isNew(record, [session.uid, value], change)) show(value, record, change)
  }

/** Everybody who has been on one of the user's lists. */
const listed = new Set<string>()

function takeIds(value: unknown, present: ReadonlyMap<string, string>): Map<string, string> {
  for (const id of present.keys()) listed.add(id)
  const ids = readIdList(value, present, listed)
  for (const id of ids.keys()) listed.add(id)
  return ids
}

function takeFriends(value: unknown): void {
  fillMine('myFriends', takeIds(value, core.myFriends))
  log(`My friends count=${core.myFriends.size}`)
  Bus.fire('friends')
}

/** The user's private records, as the service sends them. */
const handlers: RecordHandlers = {
  plays: value => fillMine('plays', recordOf(value)),
  noad: value => {
    core.noAdUin = flagOf(value) ? session.uid : undefined
    Bus.fire('checkads')
  },
  iamavailable: value => fillMine('expert', { available: flagOf(value) }),
  admin: value => {
    fillMine('ADMIN', (env.ADMIN = flagOf(value)))
    if (core.ADMIN) Bus.fire('sessionchanged')
  },
  crells: value => {
    core.crellsTime = Date.now()
    fillMine('mycrells', readCrells(value))
  },
  loots: value => {
    const loots = readLoots(value)
    const gone = goneLoots(core.myloots, loots)
    fillMine('myloots', loots)
    tellWindow('myloots', { gone })
  },
  canpayids: value => fillMine('canpayids', textOf(value)),
  crellschange: notice(value => {
    const { change, comment } = recordOf(value)
    const amount = numberOf(change)
    if (!amount) return
    const tone = amount > 0 ? 'increment' : 'decrement'
    toast(markup`<b class="${tone}">${amount > 0 ? '+' : ''}${amount} 💰</b> ${textOf(comment) ?? ''}`)
  }),
  pays: value => {
    log('Pays received')
    const pays = readPays(value)
    fillMine('pays', pays)
    env.myself.pays = pays
    showForPayers()
    Bus.fire('checkads')
    tellWindow('myloots')
  },
  mytd: value => {
    fillMine('myTD', new Map(mapOf(value)))
    Bus.fire('mytdchanged')
  },
  myteams: value => checkMyTeams(value),
  allmutes: value => {
    fillMine('myMutes', takeIds(value, core.myMutes))
    Bus.fire('mutes')
  },
  allfriends: takeFriends,
  // The only friends that are told are those who are online, where the service has no list.
  friendsonline: value => core.myFriends.size === 0 && mapOf(value).size > 0 && takeFriends(value),
  toast: notice(value => toast(serviceContent(textOf(value) ?? ''))),
  message: openChatMessage,
  newmessage: openChatMessage,
  chat: value => slot('routeMyself')?.(value),
  usermessage: notice(value => showUserMessage(recordOf(value))),
}

/** Hears the user's private records; the gate repeats those that it holds already. */
export function followMyRecords(): void {
  let stopWaiting: End | undefined
  // Whoever signs in is told what is kept for them.
  wsGate.on('auth', () => {
    stopWaiting?.()
    news.lineIsBack()
  })
  wsGate.addParser('_me', handlers)
  // Whoever left the last club while the line was away is told of none.
  followRecord('_me.myteams', value => value === undefined && checkMyTeams(new Map()))
  const allIsTold = () => {
    news.allIsTold()
    // A newcomer is told of no friends by nobody.
    if (paysKnown() && !isToldMine('myFriends')) takeFriends('')
  }
  const wait = () => {
    stopWaiting?.()
    stopWaiting = systemClock.after(RECORDS_MS, allIsTold)
  }
  // Everybody is told this, on a slow line long after the sign-in.
  wsGate.addParser('_me', { pays: wait })
}

function openChatMessage(value: unknown): void {
  if (value) void loadModule('mods/chat').then(chat => chat?.message(value))
}

/** Elements that are for people who do not pay for a hall yet. */
function showForPayers(): void {
  for (const element of document.querySelectorAll<HTMLElement>('[data-hideifpayer]')) {
    const hall = element.dataset.hideifpayer
    if (hall) void makeVisible(element, !isHallPayer(hall))
  }
}

/** Takes the user's clubs: each club's own record learns the user's place and balance. */
function checkMyTeams(value: unknown): void {
  const former = [...core.myTeamsMap.keys()]
  if (value instanceof Map) fillMine('myTeamsMap', new Map(mapOf(value)))
  for (const id of former) if (!core.myTeamsMap.has(id)) User.getTeam(id)?.forgetMe()
  for (const [id, text] of core.myTeamsMap) {
    const club = User.setTeam(id)
    const { state, currency, balance } = readClubState(text)
    // Where the user's own role is another one, others' may be too.
    if (club?.mystate !== undefined && club.mystate !== state) club.fetch()
    club?.setMe('state', state)
    if (currency) club?.setFieldValue('currsymbol', currency)
    if (balance !== undefined) club?.setBalance(balance)
  }
  Bus.fire('checkmyteams')
  const club = core.waitJumpMyClub
  if (!club || !core.myTeamsMap.has(club)) return
  log(`Received information. Jumping into club ${club}`)
  core.waitJumpMyClub = undefined
  goLocation(`C${club}`)
}

/**
 * A message of the service to this user, with buttons: {caption, text or html, actions: "showsettings#Settings"}. Whoever
 * plays reads it in passing, and in its window after the game.
 */
async function showUserMessage({ caption, html, text, actions }: Readonly<Record<string, unknown>>): Promise<void> {
  const body: string | Markup = textOf(html) ? cleanMarkup(textOf(html) ?? '') : (textOf(text) ?? '')
  if (!textOf(caption) && !String(body) && !textOf(actions)) return
  const buttons = readActions(textOf(actions) ?? '').map(
    each => markup`<button class="default importantsize" data-action="${each.action}">${each.caption}</button>`,
  )
  const row = buttons.length > 0 && markup`<div class="buttons">${buttons}</div>`
  const content = markup`<div class="message">${body}</div>${row}`
  const title = textOf(caption) ?? ''
  const told = [title, textOf(html) ? plainText(String(body)) : String(body)].filter(Boolean).join(': ')
  if (front().isInGame) toast(told, { duration: IN_PASSING_MS, brief: true })
  const isHere = asker()
  let isRead = false
  const show = async () => {
    const [from, before] = [place(), hands().touchedAt]
    await makeBigWindow({ repeatid: 'usermessage', title }, content).promiseShow()
    // A table that comes by itself closes it, and nobody has pressed anything.
    isRead = !from.ended || hands().touchedAt !== before
  }
  while (!isRead && isHere()) await front().open(show)
}

function tellWindow(name: string, detail?: unknown): void {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}
