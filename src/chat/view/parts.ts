import { asWritten, Markup, markup } from '../../base/markup'
import { User } from '../../core/users/user'
import { isMe } from '../../gate/session'
import { setChat } from '../../lang/chat-text'
import { type Content, setContent } from '../../lang/phrases'
import { dropDownMenu } from '../../runtime/kit/dropdown'
import { construct, prefersStillness } from '../../runtime/kit/elements'
import { timerHHMM } from '../../runtime/kit/times'
import type { Writer } from '../message'

const AVATAR = 32

function avatarOf(id: string, size = AVATAR): HTMLElement {
  const avatar = document.createElement('ozu-person')
  Object.assign(avatar.dataset, { id, size: String(size), caption: 'none' })
  return avatar
}

/** The record of a writer; what a message tells of a stranger serves until the service does. */
export const userOf = ({ id, nick }: Writer): User | undefined =>
  User.get(id) ?? User.set(id, { name: nick }) ?? undefined

/** Everybody of whom this page has shown a line: only they can be complained of. */
export const allSenders = new Set<string>()

/** The block for a writer's lines: picture, and a caption of these parts above the lines. */
export function makeBlock(writer: Writer | undefined, ...caption: (Node | string | undefined)[]): HTMLElement {
  const block = construct('.message_holder')
  const picture = construct('.message_author', block)
  construct('.message_caption.hideempty', construct('.messages', block)).append(...caption.flatMap(part => part || []))
  if (!writer) return block
  allSenders.add(writer.id)
  block.dataset.author = writer.id
  block.classList.toggle('mine', isMe(writer.id))
  if (userOf(writer)) picture.appendChild(avatarOf(writer.id)).classList.add('message_avatar')
  return block
}

/** A writer's name, which follows the person's record; `otherwise` stands there until a name is known. */
export function makeNick(writer: Writer | undefined, otherwise?: Content): HTMLElement {
  const nick = construct('span.message_nick')
  if (!writer || isMe(writer.id)) {
    setContent(nick, writer ? '{You}' : otherwise)
    return nick
  }
  nick.dataset.name = `user_${writer.id}.showname`
  const draw = () => {
    const name = userOf(writer)?.getShowName || writer.nick
    setContent(nick, name ? asWritten(name) : otherwise)
  }
  draw()
  void User.whenloaded(writer.id)?.then(draw)
  return nick
}

/** The ids under which the site and the game service speak. */
const SERVICE_WRITER = /^(?:0|-?1)$/

/** The bubble of a line; the fields become its data attributes. */
export function makeBody(
  writer: Writer | undefined,
  time: number,
  content: string | Markup,
  fields: Record<string, unknown> = {},
): HTMLElement {
  const body = construct('.message_body')
  construct('span.message_text[dir=auto]', body)
  body.classList.toggle('byservice', !writer || SERVICE_WRITER.test(writer.id))
  setBodyText(body, content)
  setData(body, { after: timerHHMM(time * 1000), ...fields })
  return body
}

/** So many lines at most, about, stand open: one message must not push away what all others said. */
const MOST_LINES = 30
const LINE_LENGTH = 45

function fold(body: Element, text: Element): void {
  const lines = text.querySelectorAll('br').length + (text.textContent ?? '').length / LINE_LENGTH
  body.classList.toggle('folded', lines > MOST_LINES)
  body.querySelector('.message_more')?.remove()
  if (lines <= MOST_LINES) return
  const more = construct('button.message_more.control.link[type=button] {More}', () => {
    body.classList.remove('folded')
    more.remove()
    // A list at its end stays there while it grows, and the reader begins at the top.
    requestAnimationFrame(() => requestAnimationFrame(() => body.scrollIntoView()))
  })
  text.after(more)
}

export function setBodyText(body: Element, content: string | Markup): void {
  const text = body.querySelector('.message_text')!
  // A person may write phrases too, but makes no control with them.
  const plainNames = !body.classList.contains('byservice')
  if (content instanceof Markup) setContent(text, content, { notranslit: true, plainNames })
  else setChat(text, content, plainNames)
  fold(body, text)
}

export function setData({ dataset }: HTMLElement, fields: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(fields)) if (value !== undefined) dataset[name] = String(value)
}

/** An entry without `act` only tells. */
export interface MenuEntry {
  content: Content
  act?: () => void
}

export function openMenu(target: Element, entries: readonly MenuEntry[], event?: MouseEvent): void {
  if (entries.length === 0) return
  const items = entries.map(
    ({ content, act }) => markup`<div class="${act ? 'chat_choice' : 'chat_note'}">${content}</div>`,
  )
  dropDownMenu(markup`${items}`, event, { target })
  document.querySelectorAll('#dropdownpanel > *').forEach((item, at) => {
    item.addEventListener('click', () => entries[at]?.act?.())
  })
}

/** Says "not now". */
export function shake(element: Element, steps: readonly number[], duration: number): void {
  if (!prefersStillness()) element.animate({ translate: steps.map(step => `${step}px`) }, { duration })
}
