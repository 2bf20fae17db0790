/*
 * Turns chat elements into text: each chat becomes a section with a heading, and its items become
 * lines in document order. A failure is returned as text, so the caller gets a string either way.
 */
import { messageOf } from '../../base/failure'
/** What stands in the open chats, as plain lines. */
export function chatsText(root: ParentNode = document): string {
  try {
    const chats = [...root.querySelectorAll<HTMLElement>('ozu-chat')]
    // Plain chat areas count only when there is no ozu-chat element.
    const areas = chats.length > 0 ? chats : [...root.querySelectorAll<HTMLElement>('.chat_area')]
    return areas.flatMap(sectionOf).join('\n')
  } catch (failure) {
    return `chatsText failed: ${messageOf(failure)}`
  }
}

/** "=== team_12 Club ===", then one line for each item. */
function sectionOf(chat: HTMLElement): string[] {
  const lines = [...chat.querySelectorAll<HTMLElement>('.chat_text :is(.listdaytitle, .message_nick, .message_body)')]
  if (lines.length === 0) return []
  const { chatid, recipient, channel, title = textOf(chat.querySelector('.title')) } = chat.dataset
  const heading = `=== ${chatid ?? recipient ?? channel ?? ''}${title && ` ${title}`} ===`
  // The trailing newline leaves a blank line between joined sections.
  return [`${[heading, ...lines.map(lineOf)].join('\n')}\n`]
}

function lineOf(item: HTMLElement): string {
  const text = textOf(item)
  if (item.classList.contains('listdaytitle')) return `-- ${text} --`
  if (item.classList.contains('message_nick')) {
    const id =
      /^user_(\d+)$/.exec(item.dataset.name ?? '')?.[1] ?? item.closest<HTMLElement>('[data-author]')?.dataset.author
    // A nick named "user_17" gives 17; otherwise the closest data-author around it is used.
    return id ? `${text} [${id}]:` : `${text}:`
  }
  const { after = '', no } = item.dataset
  return `  ${after}${no ? ` #${no}` : ''} ${text}`
}

const textOf = (element: Element | null) => element?.textContent.replace(/\s+/g, ' ').trim() ?? ''
