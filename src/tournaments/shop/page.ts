/** The shop as a page of the room. */

import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { API } from '../../core/commands/api'
import { refusalOf } from '../../core/commands/refusal'
import { askForName } from '../../core/me/sign-in'
import { isGuest, session } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { html } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { fillMagicIMG } from '../../runtime/pictures/images'
import { cssInject } from '../../runtime/styles'
import { buttonOf, partOf } from '../clubs/club'
import { Payment, paymentMarkup } from './payment'
import { type Entry, PREVIEW_SHOWCASE, priceText, readShowcase, type Showcase } from './showcase'

/**
 * Set only while a checkout is on the page; render relies on this to know that there is a card
 * form worth keeping.
 */
let payment: Payment | undefined
let renderings = 0

/** Ends the payment form, when the page has one. */
export function leave(): void {
  payment?.end()
  payment = undefined
}

/** `ids` are the products to show, "premium,crells"; all without. */
export async function render(element: HTMLElement, ids = ''): Promise<void> {
  // The room draws its page again whenever it comes to the front: a card half typed stays.
  const key = `${env.AUTH ? session.uid : ''} ${ids}`
  // User 17 with "crells" has the key "17 crells". Another user or other ids give another key, so
  // a form is never kept for a different buyer or offer.
  if (payment && element.dataset.shop === key) return
  element.dataset.shop = key
  // Taken before the first wait, so that a render can tell on its reply whether a newer one has
  // begun.
  const number = ++renderings
  leave()
  await cssInject('shop')
  // What a guest buys would be lost with the sign-up.
  if (!env.AUTH || isGuest()) {
    // In the preview every buy button leads here. After a real sign-in the page is drawn again
    // with the service's own offer, and the buyer chooses anew; whoever is still a guest keeps the
    // preview.
    const signIn = async () => {
      await askForName()
      if (env.AUTH && !isGuest()) await render(element, ids)
    }
    return showcase(element, readShowcase(PREVIEW_SHOWCASE), signIn)
  }
  setContent(element, markup`<p class="soft">{Pleasewait}...</p>`)
  const reply = await API('/pay_start', { ids: ids.split(',').filter(Boolean), reason: 'shop' }, 'internal')
  // A newer render owns the element by now, and this reply may belong to other ids or another
  // user.
  if (number !== renderings) return
  if (reply?.ok) showcase(element, readShowcase(reply))
  else setContent(element, markup`<p role="alert">${refusalOf(reply)}</p>`)
}

function showcase(element: HTMLElement, offer: Showcase, buy?: () => unknown): void {
  // The back button comes here too, so the form must be ended before its markup is replaced.
  leave()
  setContent(element, markup`<div class="showcase">${offer.items.length === 0 && '—'}</div>`)
  const cards = offer.items.map(item => itemCard(item, offer, buy ?? (entry => checkout(element, offer, entry))))
  partOf(element, '.showcase').append(...cards)
}

function itemCard(item: Entry, { currency }: Showcase, buy: (entry: Entry) => unknown): HTMLElement {
  const choices = item.selectors ?? []
  const card = html(markup`<section class="product">
    <div class="flexline">${item.picture && fillMagicIMG(item.picture, { size: 64, nozoom: true })}<div class="column"><b>${item.name}</b><span class="soft small">${item.note}</span></div></div>
    <div class="terms hideempty">${choices.map(({ name }) => markup`<button type="button">${name}</button>`)}</div>
    <div class="flexline foot"><span class="price"></span><button type="button" class="primary" data-action="buy">{Buy}</button></div>
  </section>`)!
  const terms = [...card.querySelectorAll<HTMLElement>('.terms button')]
  const select = (index: number) => {
    // An item without terms has no choice at index 0, and then the item itself is priced and sold.
    const choice = choices[index]
    const entry = choice ? { ...choice, name: `${item.name} · ${choice.name}` } : item
    for (const term of terms) term.ariaPressed = String(term === terms[index])
    setContent(partOf(card, '.price'), priceText(entry.price, currency))
    // Assigning the property replaces the former handler, so one click buys only the term selected
    // last.
    buttonOf(card, 'buy').onclick = () => buy(entry)
  }
  for (const [index, term] of terms.entries()) term.onclick = () => select(index)
  select(0)
  return card
}

function checkout(element: HTMLElement, offer: Showcase, entry: Entry): void {
  const price = priceText(entry.price, offer.currency)
  // Each call replaces the whole section, the back button included, which therefore needs its
  // handler again.
  const show = (content: ReturnType<typeof markup>) => {
    setContent(
      element,
      markup`<section class="checkout">${content}<button type="button" class="control" data-action="back">{Back}</button></section>`,
    )
    buttonOf(element, 'back').onclick = () => showcase(element, offer)
  }
  // The markup has to stand before the Payment is made, because its constructor looks up the
  // button inside it.
  show(markup`<p class="bought">${entry.name} — ${price}</p>${paymentMarkup(`{Buy} ${price}`)}`)
  const mine: Payment = new Payment(partOf(element, '.payment'), {
    showcase: offer,
    entry,
    amount: entry.price,
    onPaid() {
      // The buyer may have gone back or begun another checkout while the service was answering;
      // what is on the page now must not be overwritten.
      if (payment !== mine) return void toast('{Success}')
      leave()
      show(markup`<p class="success" role="status">{Success}</p><p>${entry.name}</p>`)
    },
  })
  // Stored before the form has loaded, so that leaving in the meantime ends this payment as well.
  payment = mine
  void mine.start()
}
