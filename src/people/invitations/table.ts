/*
 * Shows the window in which a table's founder offers the user a seat, and sends the answer back
 * through the table. `inviteGame` puts the heading into the founder's speech bubble, waits within
 * the table's scope, and turns the choice into one command at most. The two helpers only build
 * markup and can be used without a window.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { phraseWith } from '../../base/text'
import { User } from '../../core/users/user'
import { type Content, localizePlain } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'

export interface GameInformation {
  title?: string | undefined
  phrase?: string | undefined
  type?: string | undefined
}

/** What the invitation to a table needs of that table. */
export interface InvitingTable {
  /** The game item; the window closes with it. */
  item: string
  gameInfo: GameInformation
  founder: string | undefined
  club: User | null | undefined
  /** The seat that waits for the user. */
  seat(): number
  /** The invitation stands. */
  within: Scope
  send(command: string, argument: string | number): unknown
}

const SHORT_TITLE = 24

export function inviteHeading({ title = '', phrase, type }: GameInformation): Markup {
  // The phrase wins over the type. A type 'abc' alone gives the key '_abc', looked up as '{_abc}'.
  const key = phrase || (type && `_${type}`)
  // A brace left in the result means that the key has no phrase; the title is then used alone.
  const game = key && localizePlain(`{${key}}`)
  // Titles that the service gives are phrases.
  if (title.length <= SHORT_TITLE || !game || game.includes('{')) return markup`{Invitetoplay}: ${title}`
  // Reached only with a known game and a title of at least 25 characters; one of exactly 24 still
  // stands alone.
  return markup`{Invitetoplay}: <b>${game}</b><br><span class="soft small">${title}</span>`
}

export function makeSpeech(person: User | string | undefined, text: Content): Markup {
  const face = fillPlayerHTML(person, { size: 96, bottomname: true, notext: true, noinfo: true })
  return markup`<div class="flexline saying">${face}<div class="speech">${text}</div></div>`
}

/** Asks the user whether to take the seat that a table's founder offers, and answers the table. */
export async function inviteGame(table: InvitingTable): Promise<void> {
  await cssInject('invitations')
  const { item, club, within } = table
  const founder = User.set(table.founder) ?? undefined
  const name = founder?.getShowName
  const head = {
    title: club?.getShowName ? asWritten(club.getShowName) : '{Invitation}',
    ...(club?.getPicture && { picture: club.getPicture }),
  }
  // The `data-closeselect` values are the answers compared below, so both places must change
  // together.
  const window = makeBigWindow(
    { repeatid: `invitegame_${item}`, simple: true, compact: true, ...head },
    markup`${makeSpeech(founder, inviteHeading(table.gameInfo))}
      <div class="buttons"><button type="button" data-closeselect="reject">{Nothanx}</button>
        <button type="button" class="default" data-closeselect="accept">{Acceptinvitation}</button></div>
      <button type="button" class="control soft small" data-closeselect="never">🚫 ${name ? phraseWith('Donotacceptinvitationsfrom', name) : '{Donotacceptinvitations}'}</button>`,
  )
  window.classList.add('invitewindow')
  window.dataset.byorigin = item
  const answer = await window.promiseShow(within)
  // Stands before the check of the scope, so that the window goes away even when the table has
  // ended.
  window.remove()
  if (within.ended) return
  // The seat is asked for now, not when the window opened. 'never' names the founder instead, and
  // is not sent without one. Closing the window without a choice sends nothing.
  if (answer === 'accept') table.send('sit', table.seat())
  else if (answer === 'reject') table.send('invitereply_reject', table.seat())
  else if (answer === 'never' && founder) table.send('invitereply_never', founder.id)
}
