/** What all windows of a club share. */

import { reportFailure } from '../../base/log'
import { asWritten, type Markup, markup } from '../../base/markup'
import { slot } from '../../base/slots'
import { fixedEncodeURIComponent } from '../../base/text'
import { readClubState } from '../../core/me/read'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { recordOf, textOf } from '../../gate/read'
import type { Content } from '../../lang/phrases'
import { showBalance } from '../../runtime/badges/amounts'
import { type IconName, icon } from '../../runtime/icons'
import { type BigWindow, makeBigWindow } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { cssInject } from '../../runtime/styles'

/** The club whose room is on the screen. */
export const defaultClub = (): User | undefined => slot('kobrRoom')?.().team

/** The club that a caller means: its record, its id, or the data of a button that names it. */
export function clubOf(given: unknown): User | undefined {
  if (given instanceof User) return given
  const { tid, team_id, objectid, origin } = recordOf(given)
  const id = [given, tid, team_id, objectid, origin].map(textOf).find(Boolean)
  return User.setTeam(id?.replace('team.', '')) ?? defaultClub()
}

/** The user's state for a bare team of a team tournament has no "c". */
export const isClubState = (text: string | undefined): boolean => readClubState(text ?? '').state.includes('c')

export const isClub = (club: User): boolean => club.isDemoclub || isClubState(core.myTeamsMap.get(club.numericid ?? ''))

export const nameOf = (user: User): Markup => asWritten(user.getShowName)

export const symbolOf = (club: User): Markup => asWritten(club.currency ?? '')

/** The club's currency as an argument of a phrase. */
export const symbolArgument = (club: User): string => fixedEncodeURIComponent(club.currency ?? '')

export const clubMoney = (amount: number | string | undefined, club: User): Markup =>
  markup`<span>${showBalance(amount, club.currency)}&nbsp;${symbolOf(club)}</span>`

export const styled = (): Promise<unknown> => cssInject('clubs')

/** A window with the picture of a club or a person; one of this id is filled anew. */
export function clubWindow(id: string, title: Content, owner: User | undefined, content: Markup): BigWindow {
  const picture = owner?.objectid === 'team' ? owner.getPicture : undefined
  const window = makeBigWindow({ repeatid: id, title, simple: true, ...(picture && { picture }) }, content)
  window.classList.add('clubwindow')
  // A member's new rank is drawn where the old one was pressed.
  window.dataset.decides = ''
  return window
}

export const actionButton = (action: string, label: Content, look = ''): Markup =>
  markup`<button type="button" class="${look}" data-action="${action}">${label}</button>`

/** A line of a menu, with its sign in a column of its own. */
export const menuLine = (action: string, sign: IconName, label: Content): Markup =>
  actionButton(action, markup`${icon(sign)}<span>${label}</span>`, 'control')

export type Actions = Readonly<Record<string, (control: HTMLButtonElement) => unknown>>

/** Gives the window's controls their actions, in place of those of its last opening. */
export function onActions(window: BigWindow, actions: Actions): void {
  window.onclick = async ({ target }) => {
    const control = (target as Element).closest<HTMLButtonElement>('[data-action]')
    const name = control?.dataset.action ?? ''
    // A window that fades out still gets the second half of a double click.
    if (!control || !window.open || !Object.hasOwn(actions, name)) return
    try {
      await actions[name]?.(control)
    } catch (failure) {
      reportFailure(failure, `club action ${name}`)
    }
  }
}

export const partOf = <T extends HTMLElement = HTMLElement>(parent: Element, selector: string): T =>
  parent.querySelector<T>(selector)!

export const buttonOf = (parent: Element, action: string): HTMLButtonElement =>
  partOf(parent, `[data-action="${action}"]`)

export const loadAdmin = () => loadModule('mods/teamadmin')

export const openChat = async (id: string) => (await loadModule('mods/userinfo'))?.openChat(id)

let refreshes = 0

/** The hints are filled anew only for a key that differs from the last one. */
export const refreshHints = async () => (await loadModule('mods/hints'))?.Hint.update(`club ${++refreshes}`)
