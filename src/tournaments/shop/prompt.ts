/*
 * Tells the user that premium or crells are needed and offers a button for each that would do. The
 * question decides both the sentence and the buttons, and either button hides the window and
 * passes on to `shopping`. The crells button first asks the service for its showcase, whose reply
 * is only logged, with the client token left out.
 */
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { place } from '../../base/place'
import { API } from '../../core/commands/api'
import { core } from '../../core/state'
import { numberOf } from '../../gate/read'
import { crells } from '../../runtime/badges/amounts'
import { hide } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import { shopping } from '../../runtime/shopping'
import { actionButton, onActions } from '../clubs/club'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/pay': typeof import('./prompt')
  }
}

export interface BuyQuestion {
  /** "freemium": either the premium or the crells will do. */
  what: { premium?: unknown; freemium?: unknown; crells?: unknown }
  title?: string | undefined
  descr?: string | undefined
  picture?: string | undefined
  reason?: string | undefined
}

/** Says that something needs the premium or crells, and offers to buy them. */
export async function askBuy({ what, title = '', descr, picture, reason }: BuyQuestion): Promise<void> {
  // Without a readable number the price is 0, which hides the crells button.
  const price = numberOf(what.crells) ?? 0
  // Freemium goes first, even when a price is given; a price alone also shows what the user has,
  // and without either the text asks for premium.
  const required = what.freemium
    ? markup`{Premiumrequired} {or} ${crells(price)}`
    : price
      ? markup`${reason || '{Required}'} ${crells(price)}. {Youhave} ${crells(core.mycrells.value)}`
      : '{Premiumrequired}'
  // Two spaces in a row part the heading line from the rest: "A  B  C" shows "A", a line break,
  // then "B  C".
  const [first, ...rest] = descr?.split('  ') ?? []
  const window = makeBigWindow(
    { repeatid: 'askbuy', head: 'standard', title, ...(picture && { picture }) },
    markup`${first && markup`<p class="questiontext long">${first}<br>${rest.join('  ')}</p>`}<p class="questiontext">${required}</p>
      <div class="buttons">${Boolean(what.premium || what.freemium) && actionButton('premium', '💎 {Buypremium}', 'primary')}${
        price > 0 && actionButton('crells', '💰 {Buycrells}', 'primary')
      }</div>`,
  )
  onActions(window, {
    premium: () => Promise.all([hide(window), shopping('premium')]),
    async crells() {
      void hide(window)
      const from = place()
      const reply = await API('/buy_getshowcase', { ids: 'crells', needcrells: price }, 'internal')
      if (reply) log(`Start buying ${JSON.stringify({ ...reply, client_token: undefined })}`)
      // The request takes time, so the purchase goes on only if the place noted before it has not
      // ended.
      if (!from.ended) await shopping({ ids: 'crells', reason: title, needcrells: price })
    },
  })
  await window.show()
}
