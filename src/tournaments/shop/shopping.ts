/** Where every purchase ends: in the card window, or on the shop page of the client host. */

import { env } from '../../base/env'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import { bridge } from '../../base/phone-app'
import { askForName, checkAuth } from '../../core/me/sign-in'
import { textOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { localizePlain } from '../../lang/phrases'
import { localBrowser } from '../../runtime/client-pages'
import { makeBigWindow } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import type { Purchase } from '../../runtime/shopping'

/** Who signs up is somebody else than the guest of before, who keeps what was bought. */
async function knowsWhoseItIs(): Promise<boolean> {
  if (!isGuest()) return true
  const window = makeBigWindow(
    { repeatid: 'guestpays', title: '{Shop}', simple: true },
    markup`<p class="questiontext long">{Guestpays}</p><div class="buttons">
      <button type="button" data-closeselect="guest">{Buyasguest}</button>
      <button type="button" class="default" data-closeselect="signin">{Signin}</button></div>`,
  )
  const answer = await window.promiseShow()
  if (answer === 'signin') await askForName()
  // Closing the window gives neither answer and stops the purchase, as does choosing to sign in
  // and remaining a guest.
  return answer === 'guest' || (answer === 'signin' && !isGuest())
}

/**
 * First settles who the purchase will belong to, then takes the card window where that is allowed,
 * and only otherwise opens the shop page, which needs a signed-in user.
 */
export async function shopping(given: Purchase): Promise<void> {
  if (!env.OZVENA && !(await knowsWhoseItIs())) return
  // An empty reason also falls back to `payreason`, since `||` passes over empty text.
  const reason = given.reason || given.payreason
  const request = { ...given, ...(reason && { reason }) }
  const isEasy = coreParams().easypay === true
  log(`Shopping easy=${isEasy} static=${env.STATIC}`)
  // A local test takes the card window whatever the parameters say; elsewhere it needs easypay and
  // a page that is not static.
  if ((isEasy && !env.STATIC) || env.LOCALTEST) return (await loadModule('mods/cardpay'))?.pay(request)
  if (env.OZVENA) return
  log(`Lets go shopping: ${request.ids} for ${reason}. Title: ${request.title}`)
  if ('FB' in globalThis) return log('No payments in FB yet')
  await checkAuth()
  // Looked at only after checkAuth, as the session may have changed during that wait.
  if (!session.uid || !env.AUTH) return
  const path = shopPath(request)
  log(`Shopping: ${env.CLIENTHOST}${path}`)
  localBrowser(path)
}

/** The shop page for a purchase; the frame adds the authorization. */
export function shopPath(request: Purchase): string {
  const { reason, game, needcrells, min2buy, code, deposit, payfor, exchange, addstr } = request
  // "Premium Crells" becomes "premium,crells".
  const ids = request.ids?.toLowerCase().replaceAll(' ', ',') || (env.ZENTOLA ? 'crells' : '')
  // Compared with the reason as given; the "app_" put before it in the phone app comes only below.
  const title = request.title || (reason === 'kibi' ? '{Observation}' : '')
  const values = {
    separate: 1,
    ids,
    reason: reason && (bridge() ? `app_${reason}` : reason),
    game,
    referer: location.pathname,
    title: localizePlain(title),
    ...{ needcrells, min2buy, code, deposit, payfor },
    exchange: exchange && JSON.stringify(exchange),
  }
  // Empty, zero and missing values are left out: with needcrells 500 and no game, the query holds
  // needcrells=500 and no `game` at all.
  const query = new URLSearchParams(
    Object.entries(values).flatMap(([name, value]) => (value ? [[name, String(value)]] : [])),
  )
  // Appended rather than set, so a name that is already in the query stands there twice.
  for (const [name, value] of new URLSearchParams(textOf(addstr))) query.append(name, value)
  // Only crells alone have their own path; "premium,crells" goes to /shop/ with its ids in the
  // query.
  return `/shop/${ids === 'crells' ? 'crells' : ''}?${query}&use_widget=1`
}
