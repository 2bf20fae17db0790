/*
 * Shows the account with the ways to go on from it, and carries out the chosen one. The reason
 * decides between the button to continue as is and those for details. A guest who continues
 * without a name is led to a second window, whose answer goes to `signInChain` as a request for a
 * new guest.
 */
import { Bus } from '../base/bus'
import { env } from '../base/env'
import { asWritten, markup } from '../base/markup'
import { tabStored } from '../base/storage'
import { askForName } from '../core/me/sign-in'
import { core } from '../core/state'
import { User } from '../core/users/user'
import { isGuest, session } from '../gate/session'
import { showSettings } from '../runtime/actions/info'
import { fillPlayerHTML } from '../runtime/badges/player'
import { localBrowser } from '../runtime/client-pages'
import { makeBigWindow } from '../runtime/kit/windows'
import { cssInject } from '../runtime/styles'
import { signInChain } from './live'

declare module '../base/storage' {
  interface TabKeys {
    /** When the account's window was last answered, ms. */
    authoffered: string
  }
}

/** Lets the user go on as whoever is here, or become somebody else. */
export async function showAuthBox(reason: 'check' | 'info'): Promise<void> {
  await cssInject('login')
  const guest = isGuest()
  const { id, info } = core.auth
  const name = info?.showname || User.getNick(session.uid)
  // "Signin" is also offered to a person as long as `core.auth.server` is not set, that is, before
  // the gate or the API has confirmed the account.
  const window = makeBigWindow(
    {
      repeatid: 'myaccount',
      title: guest ? '{Guest}' : '{Myprofile}',
      simple: true,
      compact: true,
      closeonclick: 'yes',
    },
    markup`<div class="myaccount">
      ${fillPlayerHTML(User.myself, { size: 96, notext: true, noinfo: true, imgoptions: { editable: !guest && 'always' } })}
      <div class="who"><b>${asWritten(name)}</b><span class="soft">${guest ? '{Guesthint}' : asWritten(id ?? '')}</span></div>
      ${(guest || !core.auth.server) && markup`<button type="button" class="default" data-closeselect="signin">{Signin}</button>`}
      ${reason === 'check' && markup`<button type="button" data-closeselect="keep">{Continueas} ${name ? markup`${asWritten(name)} ({guest})` : '{guest}'}</button>`}
      ${reason === 'info' && !guest && markup`<button type="button" data-closeselect="details">{Details}</button>`}
      ${reason === 'info' && !guest && markup`<button type="button" data-execute="expert.click">{Expert} ({bridge})</button>`}
      <button type="button" data-closeselect="options">{Settings}</button>
      ${!guest && markup`<button type="button" data-closeselect="signout">{Signout}</button>`}
    </div>`,
  )
  const choice = await window.promiseShow()
  // Stored once the window is answered and before the choice is carried out, so a slow or failing
  // action does not delay the mark.
  tabStored.set('authoffered', String(Date.now()))
  // "keep" with a name matches no branch: the user simply goes on as before.
  if (choice === 'signin') await askForName()
  else if (choice === 'keep' && !name) await offerShowName()
  else if (choice === 'details') localBrowser(env.LOCALTEST ? '/tours?state=1' : `/user/${session.uid}`)
  else if (choice === 'signout') Bus.fire('signout')
  else if (choice === 'options') await showSettings()
}

/** Asks a guest what to be called. */
async function offerShowName(): Promise<void> {
  // `required` is needed beside the pattern, because HTML does not test an empty field against a
  // pattern.
  const window = makeBigWindow(
    { repeatid: 'guestname', title: '{Enteryourname}', compact: true },
    markup`<input name="id" autocomplete="username" required pattern=".{3,50}" maxlength="50" aria-label="{Yourname}">
      <p class="soft small">{Enteryourname_cmt}</p>
      <div class="buttons"><button type="button" class="default" default data-closeselect="ok">Ok</button></div>`,
  )
  // Somebody may have signed in meanwhile, in another tab.
  if ((await window.promiseShow()) !== 'ok' || !isGuest()) return
  // `create: true` replaces the `create: false` that `enterAsGuest` sends by default, and passing
  // an object at all lets the request through on a page that takes no guests by itself.
  await signInChain.enterAsGuest({ create: true, showname: window.querySelector('input')?.value.trim() })
}
