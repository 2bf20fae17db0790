/** What the service offers for sale. */
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { formatNumber } from '../../lang/region'

/** An item, or one of its terms or amounts. */
export interface Entry {
  id: string | undefined
  /** What is reported for it. */
  selector: string | undefined
  /**
   * The first text that is not empty among name, title and id; empty when there is none.
   */
  name: string
  picture: string | undefined
  note: string | undefined
  /**
   * Undefined means that no price was given, which differs from 0: the card window then charges
   * the deposit.
   */
  price: number | undefined
  /**
   * In the Apple Pay request this goes before the showcase's currency.
   */
  currency: string | undefined
  /**
   * Undefined instead of an empty list. An empty list would count as true in the card window's
   * choice, and a single item without terms would then offer nothing.
   */
  selectors: Entry[] | undefined
}

export interface Showcase {
  /**
   * The card window turns away anything but 'braintree' unless a deposit is paid; the payment's
   * report fills in 'braintree' when this is missing.
   */
  paysystem: string | undefined
  currency: string | undefined
  /**
   * Without it the payment goes without the bank's check, and the form is opened with the
   * tokenization parameter instead.
   */
  clientToken: string | undefined
  /** For the bank's check of the payer. */
  payer: { email: string | undefined; mobilePhoneNumber: string | undefined }
  /**
   * Not interpreted here; the payment reports it back to the service as it came.
   */
  crell_amount: unknown
  items: Entry[]
}

/**
 * Calls itself for the terms, so each level has the same shape and the same fallbacks. A deposit's
 * reply is read by it too, as one entry.
 */
export function readEntry(given: unknown): Entry {
  const { id, selector_id, name, title, picture, note, price, currency, selectors } = recordOf(given)
  const choices = listOf(selectors).map(readEntry)
  return {
    id: textOf(id),
    selector: textOf(selector_id) ?? textOf(id),
    name: textOf(name) || textOf(title) || textOf(id) || '',
    picture: textOf(picture),
    note: textOf(note),
    price: numberOf(price),
    currency: textOf(currency),
    selectors: choices.length > 0 ? choices : undefined,
  }
}

export function readShowcase(given: unknown): Showcase {
  const reply = recordOf(given)
  return {
    paysystem: textOf(reply.paysystem),
    currency: textOf(reply.currency),
    clientToken: textOf(reply.client_token),
    payer: { email: textOf(reply.email), mobilePhoneNumber: textOf(reply.mobilePhoneNumber) },
    crell_amount: reply.crell_amount,
    items: listOf(reply.result).map(readEntry),
  }
}

/**
 * A missing price gives empty text, while 0 is written out. Whole numbers get no forced decimals
 * and others at least two: 10 in EUR is "10 EUR", and 3.5 is written with 50 after the decimal
 * sign.
 */
export const priceText = (price: number | undefined, currency: string | undefined): string =>
  price === undefined
    ? ''
    : `${formatNumber(price, { minimumFractionDigits: Number.isInteger(price) ? 0 : 2 })} ${currency || '$'}`

/**
 * The rows carry `title` and no `name`; readEntry falls back to the title, so '{shop_1month}'
 * becomes the name of premium_1m.
 */
const choices = (...rows: [id: string, title: string, price: number][]) =>
  rows.map(([id, title, price]) => ({ id, title, price }))

/** What a visitor sees before signing in, as the service would send it. */
export const PREVIEW_SHOWCASE = {
  paysystem: 'braintree',
  currency: 'EUR',
  result: [
    {
      id: 'premium',
      name: '{Premium}',
      note: '{shop_premiumnote}',
      selectors: choices(
        ['premium_1m', '{shop_1month}', 10],
        ['premium_6m', '{shop_6months}', 50],
        ['premium_12m', '{shop_1year}', 95],
      ),
    },
    {
      id: 'base',
      name: '{Shop_base}',
      note: '{shop_basenote}',
      selectors: choices(['base_1m', '{shop_1month}', 3], ['base_12m', '{shop_1year}', 18]),
    },
    { id: 'halls8', name: '{Shop_halls8}', note: '{shop_hallnote}', price: 8 },
    { id: 'halls7', name: '{Shop_halls7}', note: '{shop_hallnote}', price: 7 },
    { id: 'draughts', name: '{Draughts}', note: '{shop_hallnote}', price: 3.5 },
    {
      id: 'crells',
      name: '{Shop_coins}',
      note: '{shop_coinsnote}',
      selectors: choices(
        ['crells_23k', '23,000', 3],
        ['crells_50k', '50,000', 6],
        ['crells_100k', '100,000', 11],
        ['crells_305k', '305,000', 30],
        ['crells_500k', '500,000', 47],
      ),
    },
  ],
}
