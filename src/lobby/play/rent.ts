/*
 * Words the price of a table from a reply, in order of precedence: a rent for the table, then a
 * club's trial period, then the user's own and the club's shares. The first that applies ends the
 * search.
 */
import { type Markup, markup } from '../../base/markup'
import { flagOf, numberOf, recordOf, textOf } from '../../gate/read'
import { crells, showBalance } from '../../runtime/badges/amounts'

const price = (amount: string) => crells(amount.replace('?', ''))

/** What the reply of `checkrent` says that a table costs; undefined when it is free. */
export function rentLine(reply: unknown, isPremium: boolean, currency?: string): Markup | undefined {
  const fields = recordOf(reply)
  // A missing field, a numeric 0 and an empty text all become empty, which counts as no charge
  // below.
  const text = (name: string) => (fields[name] ? (textOf(fields[name]) ?? '') : '')
  const [rent, base, inner, club] = [text('rent'), text('base'), text('innerrent'), text('clubrent')]
  if (rent) {
    // For a premium user ?30 is waived and shown as 0, while a plain 30 stays 30.
    const isWaived = rent.startsWith('?') && isPremium
    const times = numberOf(fields.mult) ?? 1
    const amount = isWaived || flagOf(fields.youforfree) ? '0' : rent
    return markup`{Rent}: ${price(amount)}${isWaived && ' ({premium})'}${
      times > 1 && base && ` (${base.replace('?', '')} × ${times})`
    }`
  }
  if (flagOf(fields.clubtrial)) {
    const usual = `{Usualrent,${inner || 0},${club || 0}}`
    return markup`{Rent}: <span title="${usual}">🟢{Trialperiod}</span>`
  }
  if (!inner && !club) return undefined
  const own = inner && markup`${showBalance(inner, currency)} ${currency}`
  const perDeal = flagOf(fields.dealrent) && '/{brboard}'
  return markup`{Rent}: ${own}${own && club && markup`<br>`}${club && markup`🟡{Club}: ${price(club)}${perDeal} /👤`}`
}
