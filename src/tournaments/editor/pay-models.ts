/*
 * Reads payment models from untyped data, prices a tournament and words a model for display. The
 * typed value from readPayModel is what paymodelStr, explanationOf and upgradesOf work on, while
 * calcPrice and canChangePaymodel need just a model's id and look it up in the tables here. The
 * functions ask no service and keep no state.
 */
import { env } from '../../base/env'
import { type Markup, markup } from '../../base/markup'
import { flagOf, numberOf, readText, recordOf } from '../../gate/read'
import { inCrells } from '../../runtime/badges/amounts'

/** Who pays for a tournament, and how much; amounts are crells, 0 where the service names none. */
export interface PayModel {
  id: string
  each: number
  each_subscription: number
  maxcrells: number
  needcrells: number
  min: number
  clubpays: boolean
  onepays: boolean
}

/**
 * Without a readable id there is no model at all; a missing amount merely becomes 0.
 */
export function readPayModel(value: unknown): PayModel | undefined {
  const given = recordOf(value)
  const amount = (name: string) => numberOf(given[name]) ?? 0
  if (!readText(given.id)) return undefined
  return {
    id: readText(given.id),
    each: amount('each'),
    each_subscription: amount('each_subscription'),
    maxcrells: amount('maxcrells'),
    needcrells: amount('needcrells'),
    min: amount('min'),
    clubpays: flagOf(given.clubpays),
    onepays: flagOf(given.onepays),
  }
}

/** What the founder must hold, the guaranteed fund, and what each participant pays. */
export interface Price {
  price: number
  gtd?: number
  fee?: number
}

const PRICES: Readonly<Record<string, Price>> = {
  founderpays: { price: 300_000 },
  each1000: { price: 50_000 },
  each3000: { price: 100_000 },
  freegtd1m: { price: 1_000_000, gtd: 1_000_000 },
  '3000gtd100k': { price: 106_000, gtd: 100_000, fee: 3000 },
}
const MATCH_PRICE = 10_000

/**
 * The order of the cases decides: an existing tournament costs 0 whatever its model, "paid" wins
 * over "match" (0 instead of 10,000), and the table counts only after both.
 */
export function calcPrice({ tourid, paid, match }: Readonly<Record<string, unknown>>, model = ''): Price {
  if (tourid || env.ZENTOLA) return { price: 0 }
  if (paid || match) return { price: paid ? 0 : MATCH_PRICE, gtd: 0 }
  // The own-key test keeps ids such as "constructor" from finding inherited members. An unknown
  // model adds nothing and stays at 0; "each1000" gives a price of 50,000 and a gtd of 0.
  return { price: 0, gtd: 0, ...(Object.hasOwn(PRICES, model) && PRICES[model]) }
}

/** The short mark of a model. */
export function paymodelStr(model: PayModel | undefined): Markup {
  if (model?.id.includes('demo')) return markup`<b class="free">{DEMO}</b>`
  if (model?.id.includes('clubpro')) return markup`<b class="free">Pro</b>`
  // With each at 0 the markup stays empty, which paymodelInfo tests before it falls back to a
  // name.
  return markup`${!!model?.each && `${inCrells(model.each)}/${model.each_subscription || '👤'}`}`
}

/** The phrase that explains a model, with its amounts. */
export function explanationOf({
  id,
  each,
  each_subscription,
  maxcrells,
  needcrells,
  clubpays,
  onepays,
}: PayModel): string {
  const payer = clubpays ? 'clubpays_' : onepays ? 'onepays_' : ''
  // For example, clubpays with both each and maxcrells set gives "clubpays_eachmax".
  const kind = id === 'demo' || id === 'free_demo' ? 'demo' : `${payer}${each ? 'each' : ''}${maxcrells ? 'max' : ''}`
  const key = `Biginfo_tournament_paymodel_${kind}`
  // The places of the arguments are fixed, so a zero amount leaves an empty place: onepays with
  // maxcrells 500 alone ends in "onepays_max,500,,}".
  return `{${key},${needcrells || maxcrells || ''},${each || ''},${each_subscription || ''}}`
}

/** The models to which the explanation lets the user switch; a demo tournament is offered one. */
export function upgradesOf(current: PayModel, allowed: readonly PayModel[]): PayModel[] {
  const others = allowed.filter(({ id }) => id !== current.id && !id.includes('demo'))
  return current.id === 'demo' ? others.slice(0, 1) : others
}

const UPGRADES: Readonly<Record<string, string>> = {
  subscription: 'each1000 each3000 gtd1m',
  demo: 'each1000 each3000 gtd1m',
  each1000: ' ',
  each3000: ' ',
}

/**
 * Unknown model or empty offer: free to change; a single offer: nothing to change to. Models
 * outside UPGRADES may change freely, whereas "each1000" may not, since its entry of one space
 * contains no offered id.
 */
export function canChangePaymodel(model: string | undefined, offered: readonly string[] | undefined): boolean {
  if (!model || !offered?.length) return true
  if (offered.length === 1) return false
  return !Object.hasOwn(UPGRADES, model) || offered.some(id => UPGRADES[model]!.includes(id))
}
