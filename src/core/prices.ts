import { asWritten, type Markup, markup } from '../base/markup'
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

export const priceMarkup = ({ value, clubmoney }: Price): Markup =>
  clubmoney ? markup`${numberWithCommas(value)} ${currencyOf(clubmoney)}` : markup`💰 ${numberWithCommas(value)}`
