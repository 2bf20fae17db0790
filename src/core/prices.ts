import { asWritten, type Markup, markup } from '../base/markup'
import type { Content } from '../lang/phrases'
import { numberWithCommas } from '../runtime/badges/amounts'
import { User } from './users/user'

/** What something costs: a number, or as the service writes it ("100+10"). */
export interface Price {
  value: number | string
  /** The club in whose money; empty for crells. */
  clubmoney: string
}

/** The currency of a club's money; that of a club which is not known yet follows. */
export function currencyOf(club: string | undefined): Markup {
  const known = User.setTeam(club)
  return markup`<span data-name="${known?.itemid}.currsymbol">${asWritten(known?.currency ?? '')}</span>`
}

/** A button that pays names the price. */
export const withPrice = (caption: Content, price: Price | undefined): Markup =>
  markup`${caption}${price && markup` <span class="price">${priceMarkup(price)}</span>`}`

export const priceMarkup = ({ value, clubmoney }: Price): Markup =>
  clubmoney ? markup`${numberWithCommas(value)} ${currencyOf(clubmoney)}` : markup`💰 ${numberWithCommas(value)}`
