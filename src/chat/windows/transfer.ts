import { type Markup, markup } from '../../base/markup'
import { currencyOf } from '../../core/prices'
import { outcomeText } from '../../core/transfer-requests'
import { User } from '../../core/users/user'
import { textOf } from '../../gate/read'
import { isMe } from '../../gate/session'
import { dataset } from '../../runtime/attributes'
import { showBalance } from '../../runtime/badges/amounts'
import { fillPlayerHTML } from '../../runtime/badges/player'
import type { ChatMessage } from '../message'

export const isTransfer = ({ data }: ChatMessage): boolean => data?.type === 'transferrequest'

/** Only these fields of a request reach the page: any other could tell a button to do something else. */
export function transferFields({ data = {}, chatid, no }: ChatMessage, initiator: string) {
  const [clubmoney, receiver, amount, comment] = [data.clubmoney, data.receiver, data.amount, data.comment].map(textOf)
  return { clubmoney, receiver, amount, comment, initiator, messagepath: pathOf({ chatid, no }) }
}

/** By this a request is known everywhere. */
export const pathOf = ({ chatid, no }: Pick<ChatMessage, 'chatid' | 'no'>): string => `${chatid}/${no}`

/** A request to move a club's money, with its outcome or with what the user can do about it. */
export function transferText(message: ChatMessage, author: string): Markup {
  const fields = transferFields(message, author)
  const club = User.setTeam(fields.clubmoney)
  const name = (user: User | null | undefined) => user && fillPlayerHTML(user, { nopicture: true, nofio: true })
  const cancel = {
    execute: 'chat.changeMessageState',
    newstate: 'cancel',
    chat_id: message.chatid,
    messageno: message.no,
  }
  const action = isMe(author)
    ? markup`<button${dataset(cancel)}>{Cancel}</button>`
    : markup`<button${dataset({ ...fields, execute: 'team.transferRequestReceived' })}>{Open}</button>`
  const amount = markup`${showBalance(fields.amount)} ${currencyOf(fields.clubmoney)}`
  return markup`<span>{Transferrequest}: ${amount} → ${name(User.set(fields.receiver))}. {Club}: ${name(club)}. ${outcomeText(fields.messagepath) ?? action}</span>`
}
