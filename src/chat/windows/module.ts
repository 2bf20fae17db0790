import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { addModule } from '../../base/registry'
import { fillSlot } from '../../base/slots'
import { core } from '../../core/state'
import { answerRequest, withdrawRequest } from '../../core/transfer-requests'
import { numberOf, recordOf, textOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { assist } from '../assist/assist'
import { eachOf } from '../message'
import { claimTab } from '../tab-cache'
import { watchRefusals } from '../view/outbox'
import { allSenders } from '../view/parts'
import { headsSince } from './archive'
import { Chat } from './chat'
import { headOf, heads, isTeamId, ownChatId, unreadChatIds, updateAllUnread } from './heads'
import { PAGE } from './numbers'
import { windows } from './registry'
import { chatStore, tabChats } from './store'

export { Chat, Chat as default }

/** Whose chats are loaded. */
let owner: string | undefined
/** The service is asked for the chats that have changed since, in seconds. */
let newest = 0
/** The service has told how the chats stand: what it tells beyond that is news. */
let isRefreshed = false
/** How many messages each chat had when the service was asked, until it has answered. */
let counts: Map<string, number> | undefined
let requests = 0

/** Shows a message of the user's private records in the window of its chat. */
export function message(record: unknown): void {
  for (const each of eachOf(record)) {
    const { chatid, serverseed } = recordOf(each)
    const id = ownChatId(textOf(chatid))
    // The number of a line may come without its chat's name.
    const known = [...windows.values()].find(chat => !chatid && chat.intake.knows(textOf(serverseed)))
    const chat = id && !id.includes(':') ? Chat.set({ id }, 'message') : known
    chat?.parse_message(each)
  }
}

/** Settles a transfer request. */
export function changeMessageState({ chat_id, messageno, newstate }: Readonly<Record<string, unknown>>): void {
  const path = `${chat_id}/${messageno}`
  if (!messageno || !windows.has(String(chat_id))) log(`Not found chat/no in changeMessageState ${path}: ${newstate}`)
  else if (newstate === 'cancel') void withdrawRequest(path)
  else if (newstate === 'accept' || newstate === 'reject') answerRequest(path, newstate)
}

/** Brings the signed-in user's chats to life: those of the store first, then what the service knows. */
async function loadMychats(): Promise<void> {
  const me = session.uid
  if (me === owner) return
  if (owner) void forgetUser()
  owner = me
  if (!me || Number(me) < 0 || isGuest()) return
  log('Loading all my chats')
  const stored = await chatStore.heads(me)
  if (owner !== me) return
  for (const head of stored) if (head.messages > 0) Chat.updateHead(head)
  log(`Chat local loaded chats: ${stored.length}`)
  await apiRefresh()
}

/** What counts as unread may have been read elsewhere since, which makes a chat no newer. */
const oldestUnread = () => Math.min(newest, ...unreadChatIds().map(id => heads.get(id)?.lastmessagetime ?? newest))

/** After a lost connection whatever is new should have come live, and is fetched at once. */
async function apiRefresh(): Promise<void> {
  const wasAway = isRefreshed
  const me = owner
  if (!me || isGuest()) return
  const request = ++requests
  const known = (counts ??= new Map([...heads.values()].map(head => [head.chatid, head.messages])))
  const since = oldestUnread()
  const isWanted = () => request === requests && owner === me
  const told = await headsSince(since, isWanted)
  if (!told || !isWanted()) return
  counts = undefined
  isRefreshed = true
  if (since === 0) dropLeftClubs(known, told)
  for (const head of told) {
    const { chatid, messages } = recordOf(head)
    const id = ownChatId(textOf(chatid)) ?? ''
    // A line with a wrong number has made all true ones look old. A few lines more may only be the service's delay.
    if ((known.get(id) ?? 0) > (numberOf(messages) ?? Number.POSITIVE_INFINITY) + PAGE) {
      Chat.getBychatid(id)?.startOver()
      known.delete(id)
    }
    const chat = Chat.updateHead(head)
    if (!chat) continue
    newest = Math.max(newest, chat.head.lastmessagetime ?? 0)
    const before = known.get(chat.id) ?? 0
    // A club's lines wait until its chat is opened.
    if (wasAway && chat.isPrivate && chat.head.messages > before) chat.history.announced(before + 1, 'reconnect')
    else if (chat.isVisible || chat.isSystem) void chat.history.fetch('refresh')
  }
  updateAllUnread()
}

/** Of all the user's chats a club that they have left is not told, and its lines can be read no more. */
function dropLeftClubs(known: ReadonlyMap<string, number>, told: readonly unknown[]): void {
  const kept = new Set([...told.map(head => ownChatId(textOf(recordOf(head).chatid))), ...myClubs()])
  for (const [id, count] of known) {
    if (!isTeamId(id) || kept.has(id)) continue
    const head = headOf(id)
    head.lastreadno = Math.max(head.lastreadno, count)
    windows.get(id)?.checkUnread()
  }
}

const myClubs = () => [...core.myTeamsMap.keys()].map(club => `team_${club}`)

let clubs: readonly string[] = []

function clubsChanged(): void {
  const former = clubs
  clubs = myClubs()
  if (former.every(club => clubs.includes(club))) return
  newest = 0
  void apiRefresh()
}

/** Nothing of the user's chats stays for whoever comes next. A table that stays open keeps its window, emptied. */
export function forgetUser(): Promise<void> {
  for (const chat of [...windows.values()]) {
    if (chat.game) chat.startOver()
    else chat.remove()
  }
  for (const id of heads.keys()) if (!windows.has(id)) heads.delete(id)
  allSenders.clear()
  owner = undefined
  newest = 0
  counts = undefined
  isRefreshed = false
  tabChats.clear()
  updateAllUnread()
  return chatStore.clear()
}

let isStarted = false

export function startChats(): void {
  if (isStarted) return
  isStarted = true
  claimTab()
  addModule('chat', Chat)
  fillSlot('routeMyself', Chat.routeMyself)
  fillSlot('unreadOf', chatid => windows.get(chatid)?.unread)
  assist.start()
  // A page that opens on the assistant's chat shows it before the service has named the assistant.
  assist.onChange(() => {
    const chat = windows.get(assist.uid)
    if (assist.uid && chat?.holder.checkVisibility()) chat.typing.greet()
  })
  Bus.on('loggedin', () => void loadMychats())
  Bus.on('loggedout', () => void forgetUser())
  Bus.on(['loggedin', 'loggedout', 'mutes'], () => {
    for (const chat of windows.values()) chat.refresh()
  })
  Bus.on('mutes', () => {
    for (const chat of windows.values()) chat.checkUnread()
  })
  Bus.on('checkmyteams', clubsChanged)
  document.addEventListener('visibilitychange', () => {
    for (const chat of windows.values()) if (chat.hasUnread) chat.checkUnread()
  })
  wsGate.on('auth', ({ ok, uid }) => ok && uid === owner && void apiRefresh())
  Bus.on('requestsettled', path => windows.get(path.split('/')[0]!)?.intake.requestSettled(path))
  watchRefusals((seed, refusal) => {
    for (const { typing } of windows.values()) typing.outbox.refused(seed, refusal)
  })
  void loadMychats()
}
