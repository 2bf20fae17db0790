/*
 * Shows the user's chats and friends beside one open chat. The frame, the list and the open chat
 * are kept at module level, so a further `render` for another chat id reuses them and only swaps
 * the chat. Choosing a person or closing the chat does not touch the chat here but fires
 * 'golocation' with the new place. `leave` must be called when the page goes, as it hides the chat
 * and ends the observers.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import type { Chat } from '../../chat/windows/chat'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { isGuest, session } from '../../gate/session'
import { setContent, setLabel } from '../../lang/phrases'
import { fullid, Usersview } from '../../people/users-view'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import { findAll } from '../../runtime/queries'
import { cssInject } from '../../runtime/styles'
import { type StillShown, showNote } from './lists'

/** From this width on, px, the list and the chat stand side by side. */
const TWO_COLUMNS = 700

const frame = construct('.mymsg')
const listCell = construct('.mymsg_list', frame)
const chatCell = construct('.mymsg_chat', frame)
const invitation = construct('.mynote', chatCell)
let list: Usersview | undefined
/** Whose list it is. */
let reader: string | undefined
let open: Chat | undefined
/** Lives while the page is shown. */
let scope: Scope | undefined

// On phones the friends are here.
listCell.dataset.help = 'friends.list'
chatCell.addEventListener('chatclose', () => Bus.fire('golocation', 'messages'))

/** The user's chats and friends, beside the chat of this id. */
export async function render(element: HTMLElement, chatid: string, stillShown: StillShown): Promise<void> {
  if (!session.uid || isGuest()) {
    leave()
    return showNote(element, '{Youarenotloggedin}')
  }
  // Both are awaited together; the page may be gone afterwards, so nothing is drawn before the
  // check.
  const [chats] = await Promise.all([loadModule('mods/chat'), cssInject('chat')])
  if (!chats || !stillShown()) return
  // The list is made anew when `Usersview.contacts` has come to be another view than the one kept
  // here.
  if (!list || Usersview.contacts !== list) list = makeList()
  // What the former user looked for is no business of the next one.
  if (reader !== session.uid) list.clearSelection()
  reader = session.uid
  // The frame is put in only when it is not there yet, as after a note has replaced it; otherwise
  // the list and chat stay untouched in the document.
  if (frame.parentElement !== element) element.replaceChildren(frame)
  setContent(invitation, markup`${icon('chat')} {Choosechat}`)
  chats.Chat.checkContacts()
  // Made once for each showing: changing from chat to chat must not add further listeners.
  scope ??= follow(element)
  addPeople()
  frame.classList.toggle('haschat', chatid !== '')
  // The former chat is hidden only when the id changes; 17 after 17 leaves it on view.
  if (open?.id !== chatid) open?.hide()
  open = chatid ? chats.Chat.putChat(chatid, chatCell) : undefined
  for (const card of findAll('.viewelement', listCell)) card.classList.toggle('current', card.dataset.vid === chatid)
  if (!open) return
  // On touch devices, focus could bring up the screen keyboard over the chat. `open` is read again
  // in the next frame, as the chat may be closed by then.
  if (matchMedia('(pointer: fine)').matches) requestAnimationFrame(() => open?.focus())
  const user = User.set(chatid)
  await (user && User.whenloaded(user.id))
  // The name may come after the user has moved on, and the header then belongs to another page.
  if (!stillShown()) return
  env.pendingHeaderTitle = { itemid: fullid(chatid), title: user?.getShowName || '{Chats}', type: 'my' }
  Bus.fire('settitle', env.pendingHeaderTitle)
}

/**
 * The list and its reader are kept, so the next `render` can go on with them or clear the search
 * for a new user.
 */
export function leave(): void {
  open?.hide()
  scope?.end()
  open = scope = undefined
}

function makeList(): Usersview {
  listCell.replaceChildren()
  const filterInput = construct('input[type=search][name=filter][autocomplete=off]', listCell)
  setLabel(filterInput, '{Search}...', 'placeholder', 'aria-label')
  return new Usersview({
    parent: construct('.listholder', listCell),
    contacts: true,
    showall: true,
    show: true,
    showChatCounter: true,
    filterInput,
    // A card with vid 'user_17' leads to 'messages/17'; a vid without that prefix is used as it
    // is.
    onclick: (_, { dataset }) => Bus.fire('golocation', `messages/${dataset.vid?.replace(/^user_/, '')}`),
  })
}

/** Where there is no side panel, this is the way to friends and to the assistant, written to before or not. */
function addPeople(): void {
  // The assistant's slot may be empty, in which case only the friends are added.
  const assistant = slot('assistant')?.()
  for (const id of [...core.myFriends.keys(), ...(assistant?.present ? [assistant.uid] : [])]) list?.addChat({ id })
}

function follow(element: HTMLElement): Scope {
  const made = new Scope()
  // The width of the element counts, not that of the window: 700 px gives '1', 699 gives '0'.
  const measure = () => {
    frame.dataset.two = element.clientWidth >= TWO_COLUMNS ? '1' : '0'
  }
  const sizes = new ResizeObserver(measure)
  // Measured once right away, so that the columns are set before the observer first reports.
  measure()
  sizes.observe(element)
  made.add(() => sizes.disconnect())
  made.add(Bus.on('friends', addPeople))
  made.add(slot('assistant')?.().onChange(addPeople) ?? (() => {}))
  return made
}
