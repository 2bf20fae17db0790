/*
 * Puts the current account into a window and turns the button that closes it into an action. The
 * window is drawn from `core.auth` and the guest state, both read once before it opens. Signing in
 * and out is only announced on the Bus, for listeners to carry out, while the settings are opened
 * and awaited here.
 */
import { Bus } from '../base/bus'
import { env } from '../base/env'
import { asWritten, markup } from '../base/markup'
import { core } from '../core/state'
import { User } from '../core/users/user'
import { isGuest } from '../gate/session'
import { showSettings } from '../runtime/actions/info'
import { makeBigWindow } from '../runtime/kit/windows'
import { hasModule } from '../runtime/modules/loader'
import { cssInject } from '../runtime/styles'

/** Who the user is here, and what can be done about it. The clubs will show more of the account in a window of theirs. */
export async function showAccount(): Promise<void> {
  await cssInject('login')
  const guest = isGuest()
  const { id, info } = core.auth
  // `||` lets an empty `showname` fall through to the nickname too, which `??` would not.
  const name = info?.showname || User.getNick(env.UIN)
  const window = makeBigWindow(
    { repeatid: 'myaccount', title: guest ? '{Guest}' : '{Myprofile}', simple: true, compact: true },
    markup`<div class="myaccount">
      <ozu-person data-id="${env.UIN}" data-size="96" data-caption="none" data-noinfo="1"></ozu-person>
      <div class="who"><b>${asWritten(name)}</b><span class="soft">${guest ? '{Guesthint}' : asWritten(id ?? '')}</span></div>
      ${guest && markup`<button type="button" class="default" data-closeselect="signin">{Signin}</button>`}
      ${hasModule('mods/customize') && markup`<button type="button" data-closeselect="options">{Settings}</button>`}
      ${!guest && markup`<button type="button" data-closeselect="signout">{Signout}</button>`}
    </div>`,
  )
  const choice = await window.promiseShow()
  // A window closed without one of these three choices changes nothing.
  if (choice === 'signin') Bus.fire('signin')
  else if (choice === 'signout') Bus.fire('signout')
  else if (choice === 'options') await showSettings()
}
