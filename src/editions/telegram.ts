/*
 * Asks the service whether the user's chat is linked, then shows one of two windows. The offer
 * leads to the bot's page with the key from the reply; the window for a linked chat can request a
 * test or remove the link. Both windows are built on first need and kept in module variables, so
 * later calls show the same ones again.
 */
import { systemClock } from '../base/clock'
import { deployment } from '../base/deployment'
import { env } from '../base/env'
import { markup } from '../base/markup'
import { place } from '../base/place'
import { API } from '../core/commands/api'
import { textOf } from '../gate/read'
import { session } from '../gate/session'
import { inappBrowser } from '../runtime/client-pages'
import { type BigWindow, makeBigWindow, toast } from '../runtime/kit/windows'

const TEST_PAUSE = 5000

let offer: BigWindow | undefined
let linked: BigWindow | undefined

/** Links the user's Telegram chat to the site's bot, or lets them try and undo the link. */
export async function join(): Promise<void> {
  if (!session.uid) return
  const from = place()
  const reply = await API('/gettelegram')
  // The user may have signed out or gone elsewhere during the request, and then no window may
  // open.
  if (!session.uid || !reply || reply.error || from.ended) return
  if (reply.joined) {
    if ((await (linked ??= makeLinked()).promiseShow()) === 'remove') void API('/telegram_unlink')
    return
  }
  // The test bot needs both LOCALTEST and a configured name; otherwise the regular bot is used.
  const bot = (env.LOCALTEST && deployment.telegramTestBot) || deployment.telegramBot
  const key = textOf(reply.key)
  if (!bot || !key) return toast('{Telegramunavailable}')
  offer ??= makeBigWindow(
    { id: 'telegramoffer', title: 'Telegram', compact: true },
    markup`<div class="question column"><p>{Telegramoffer}</p>
      <div class="buttons"><button type="button" class="primary" data-closeselect="start">{Start}</button></div></div>`,
  )
  if ((await offer.promiseShow()) === 'start') inappBrowser(`https://t.me/${bot}?start=${encodeURIComponent(key)}`)
}

function makeLinked(): BigWindow {
  const window = makeBigWindow(
    { id: 'telegramlinked', title: 'Telegram', compact: true },
    markup`<div class="question column"><p>{Telegramlinked}</p><div class="buttons">
      <button type="button" name="test">{Check}</button>
      <button type="button" data-closeselect="remove">{Remove}</button></div></div>`,
  )
  const test = window.querySelector<HTMLButtonElement>('[name=test]')!
  test.onclick = async () => {
    test.disabled = true
    // The pause runs from the press, not from the answer, so a failed request cannot leave the
    // button disabled.
    systemClock.after(TEST_PAUSE, () => (test.disabled = false))
    if ((await API('/telegram_test'))?.ok) toast('{Checkyourtelegram}')
  }
  return window
}
