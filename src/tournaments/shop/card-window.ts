/*
 * Runs a card purchase in one big window, from the request to the service's verdict. It asks the
 * service what is on sale, lets the buyer choose unless a deposit fixes the amount, then draws the
 * payment markup again and hands it to a Payment. The window can be hidden during any wait, so a
 * local flag is checked after the waits and before the window is touched again. Module state keeps
 * a second window from opening and carries a refusal over to the next attempt.
 */
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { API } from '../../core/commands/api'
import { showRefusal } from '../../core/commands/asking'
import { numberOf, textOf } from '../../gate/read'
import { hide } from '../../runtime/kit/elements'
import { type BigWindow, makeBigWindow, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { keepPage } from '../../runtime/page-needed'
import type { Purchase } from '../../runtime/shopping'
import { cssInject } from '../../runtime/styles'
import { partOf } from '../clubs/club'
import { Payment, paymentMarkup } from './payment'
import { type Entry, priceText, readEntry, readShowcase, type Showcase } from './showcase'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/cardpay': typeof import('./card-window')
  }
}

/** After a failed payment the next one goes without the bank's check; the service decides whether it may. */
let hasFailed = false
let isOpening = false
let shown: BigWindow | undefined

/** The card payment window; there is one at a time. */
export async function pay(request: Purchase): Promise<void> {
  // The flag covers the waits before the window is stored in `shown`; after that the window's own
  // `open` answers.
  if (isOpening || shown?.open) return
  isOpening = true
  log('Easypay starts')
  // Read and cleared together, so one refusal lifts the check for a single attempt; a further
  // refusal has to set it again.
  const no3d = hasFailed
  hasFailed = false
  if (no3d) log('pay: trying without 3d secure')
  await cssInject('shop')
  const title = request.title || textOf(request.name) || '{Shop}'
  const picture = textOf(request.picture)
  const window = makeBigWindow(
    { repeatid: 'payframe', title, simple: true, ...(picture && { picture }) },
    paymentMarkup(''),
  )
  window.classList.remove('behindchoice')
  window.classList.add('formwindow')
  let payment: Payment | undefined
  let isClosed = false
  // On a busy page the closing of the former purchase is told only now, and is not this one's.
  await window.show()
  // What is written into the card's fields is seen by nobody here.
  const leave = keepPage(() => true)
  window.onHide = () => {
    leave()
    isClosed = true
    payment?.end()
  }
  shown = window
  isOpening = false
  const { payfor, exchange, reason } = request
  const deposit = numberOf(request.deposit)
  // "premium, crells" becomes ['premium', 'crells'], and the filter drops the empty piece that a
  // trailing comma leaves. A deposit of 0 counts as none and goes by ids.
  const wish = deposit ? { crell_deposit: deposit } : { ids: request.ids?.split(/[,\s]+/).filter(Boolean), reason }
  const reply = await API('/pay_start', { ...wish, payfor, no3d }, 'internal')
  if (isClosed) return
  if (!reply?.ok) return giveUp(window, () => showRefusal(reply))
  const showcase = readShowcase(reply)
  if (!deposit && showcase.paysystem !== 'braintree') {
    log(`Unknown paysystem: ${showcase.paysystem}`)
    return giveUp(window, () => toast('{Paymentnotready}', 'long'))
  }
  window.classList.toggle('behindchoice', !deposit)
  // For a deposit the reply itself is read as the entry, so there is nothing to choose.
  const entry = deposit ? readEntry(reply) : await choose(showcase, title)
  window.classList.toggle('behindchoice', !entry)
  if (isClosed) return
  if (!entry) return giveUp(window)
  // Only a missing price gives way to the deposit; a price of 0 stays 0.
  const amount = entry.price ?? deposit
  const bought = !deposit && markup`<p class="bought">${entry.name}</p>`
  window.body(markup`${bought}${paymentMarkup(`{Pay} ${priceText(amount, showcase.currency)}`)}`)
  payment = new Payment(partOf(window, '.payment'), {
    ...{ showcase, entry, amount, no3d },
    withApplePay: true,
    payfor,
    exchange,
    onRefused: () => (hasFailed = true),
    onPaid() {
      toast('{Success}')
      // The answer may come after the buyer has closed the window, and then only the toast is left
      // to show.
      if (!isClosed) void hide(window)
    },
  })
  if (!(await payment.start()) && !isClosed) giveUp(window, () => toast('{Paymentnotready}', 'long'))
}

function giveUp(window: BigWindow, tell?: () => unknown): void {
  log('pay: Failed with initialization')
  void hide(window)
  tell?.()
}

interface Offered {
  id: string | undefined
  name: string
  picture: string | undefined
  undername: string
  entry: Entry
  selectors: Offered[] | undefined
}

async function choose({ items, currency }: Showcase, title: string): Promise<Entry | undefined> {
  // A term takes over its item's picture when it has none, and its entry is renamed so that the
  // payment tells the whole purchase: "Premium" with the term "1 month" is paid as "Premium · 1
  // month".
  const offered = (entry: Entry, item?: Entry): Offered => ({
    id: entry.id,
    name: entry.name,
    picture: entry.picture ?? item?.picture,
    undername: [priceText(entry.price, currency), entry.note].filter(Boolean).join(' · '),
    entry: item ? { ...entry, name: `${item.name} · ${entry.name}` } : entry,
    selectors: entry.selectors?.map(choice => offered(choice, entry)),
  })
  const all = items.map(item => offered(item))
  const tools = await loadModule('mods/tools')
  // The choices of a single item need no level above them.
  return (await tools?.selectItem({ title, items: (all.length === 1 && all[0]?.selectors) || all }))?.entry
}
