/*
 * Grants crells and premium for purchases in which no money changes hands, and keeps the loots of
 * each person. A purchase arrives either as a payment request or as a form post to the shop page;
 * both end in grant, which credits a club, credits the person or switches premium on. Loots are
 * held in memory by uid, and setLoots is the one place that stores them and publishes them on the
 * person's topic.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { markup } from '../../../src/base/markup'
import type { Account } from '../../accounts'
import { type Answers, type Area, type Commands, type Controls, DENIED, NOT_FOUND } from '../../area'
import { readHost } from '../../hosts'
import { readBody } from '../../http'
import type { Service } from '../../service'
import { Tournaments } from '../tournaments/tournaments'
import { type Asked, Clubs } from './clubs'
import { ClubMoney } from './money'

/**
 * The selector ids are more than labels: grant reads the amount out of `crells_23k` and knows
 * premium by its prefix, so a new item has to follow one of these two forms.
 */
const GOODS = [
  {
    id: 'premium',
    name: '{Premium}',
    note: '{shop_premiumnote}',
    picture: 'gem',
    selectors: [
      { id: 'premium_1m', title: '{shop_1month}', price: 10 },
      { id: 'premium_6m', title: '{shop_6months}', price: 50 },
      { id: 'premium_12m', title: '{shop_1year}', price: 95 },
    ],
  },
  {
    id: 'crells',
    name: '{Shop_coins}',
    note: '{shop_coinsnote}',
    picture: 'coins',
    selectors: [
      { id: 'crells_23k', title: '23 000', price: 3 },
      { id: 'crells_50k', title: '50 000', price: 6 },
      { id: 'crells_100k', title: '100 000', price: 11 },
    ],
  },
]

/**
 * The ids are searched as text, so 'premium,crells' finds both goods. A missing value becomes
 * 'undefined', matches neither and shows everything.
 */
function goodsFor(ids: unknown) {
  const asked = GOODS.filter(({ id }) => String(ids).includes(id))
  return asked.length > 0 ? asked : GOODS
}

/** The shop, where no money is taken, and the things that people own. */
export class Shop implements Area {
  private readonly loots = new Map<string, { id: number; annulate_fee?: number }[]>()

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    myloots: (_fields, uid) => ({ ok: true, loots: this.loots.get(uid) ?? [] }),
    annulate: ({ item }, uid) => {
      const all = this.loots.get(uid) ?? []
      const loot = all.find(({ id }) => String(id) === item)
      // A loot without a fee is answered like an unknown one and can't be annulled. Otherwise the
      // result is charge's own, where a falsy value means that the crells were taken.
      const refusal = loot?.annulate_fee ? this.service.area(Tournaments).charge(uid, loot.annulate_fee) : NOT_FOUND
      // The loot goes only after the fee is paid. Filtering makes a new list, so the one already
      // published is not altered.
      if (!refusal)
        this.setLoots(
          uid,
          all.filter(other => other !== loot),
        )
      return refusal
    },
  }

  readonly answers: Answers = {
    '/user_getdetails': ({ fields, uid }) =>
      String(fields.user_id) === uid
        ? { ok: true, crell: { balance: this.service.accounts.get(uid)?.crells } }
        : DENIED,
    '/buy_getshowcase': ({ fields }) => ({ ok: true, result: goodsFor(fields.ids) }),
    '/pay_start': ({ fields: { ids, crell_deposit } }) => ({
      ok: true,
      paysystem: 'braintree',
      currency: 'EUR',
      client_token: 'standin',
      ...(crell_deposit ? { crell_amount: crell_deposit } : { result: goodsFor(ids) }),
    }),
    '/pay_dopayment': ({ fields, uid }) =>
      (fields.method as Asked).nonce === 'standin-valid' ? this.grant(fields, uid) : { error: '{Carddeclined}' },
  }

  readonly controls: Controls = {
    // The given list replaces the person's loots; it is not added to them.
    giveLoots: ({ uid, loots }: { uid: string; loots: { id: number }[] }) => this.setLoots(uid, loots),
  }

  /**
   * Publishes the stored loots again. Someone who never had any gets no topic value, not an empty
   * list.
   */
  welcome({ uid }: Account): void {
    const loots = this.loots.get(uid)
    if (loots) this.setLoots(uid, loots)
  }

  private setLoots(uid: string, loots: { id: number }[]): void {
    this.loots.set(uid, loots)
    this.service.topics.set(`user#${uid}`, 'loots', loots)
  }

  private grant({ selector, crell_amount, payfor, exchange }: Asked, uid: string): object {
    const account = this.service.accounts.get(uid)
    // Only a `payfor` such as `team_12` is looked up as a club. If no club comes of it, crells go
    // to the person.
    const club = String(payfor).startsWith('team_') && this.service.area(Clubs).find(payfor)
    // An explicit amount wins over the selector. Otherwise 'crells_23k' gives 23 * 1000 = 23 000,
    // and any other selector gives NaN, which is falsy and lets the premium branch have its turn.
    const crells = Number(crell_amount) || Number(/^crells_(\d+)k$/.exec(String(selector))?.[1]) * 1000
    if (!account) return DENIED
    // With `exchange` the buyer also gets club money for the crells. In the next branch a negative
    // charge is what credits the person.
    if (club && crells) this.service.area(ClubMoney).deposit(club, crells, exchange ? uid : undefined)
    else if (crells) this.service.area(Tournaments).charge(uid, -crells)
    else if (String(selector).startsWith('premium_')) this.service.welcome(Object.assign(account, { hasPremium: true }))
    else return NOT_FOUND
    return { ok: true }
  }

  /** The plain shop page of the client host. */
  async serve(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
    // Answers false before the body is read or the response touched, so the request is still whole
    // for another handler.
    if (readHost(request.headers.host).label !== 'client' || !url.pathname.startsWith('/shop/')) return false
    const { authorization = '', ids, deposit, payfor, exchange } = Object.fromEntries(url.searchParams)
    // The authorization has the form `uid:token`; a missing part becomes an empty string.
    const [uid = '', token = ''] = authorization.split(':')
    const selector = request.method === 'POST' && new URLSearchParams(String(await readBody(request))).get('selector')
    // The sign-in is checked before grant in the condition below, because grant changes accounts
    // as soon as it is called.
    const isSignedIn = this.service.accounts.byLongToken(uid, token, '') !== undefined
    const isBought =
      selector && isSignedIn && !('error' in this.grant({ selector, crell_amount: deposit, payfor, exchange }, uid))
    // A deposit makes a single offer at one EUR per crell: 500 gives '500 crells' for 500. The
    // amount credited comes from `deposit` in the address, not from the button.
    const offers = deposit
      ? [{ id: `${deposit} crells`, price: deposit }]
      : goodsFor(ids).flatMap(({ selectors }) => selectors)
    const buttons = offers.map(
      ({ id, price }) =>
        markup`<p><button name="selector" value="${id}">${id.replace('_', ' ')}: ${price} EUR</button>`,
    )
    // A refused purchase shows the form again, just as a first visit does.
    const body = !isSignedIn
      ? 'Sign in to buy.'
      : isBought
        ? 'Thank you!'
        : markup`<form method="post">${buttons}</form>`
    // The page's address carries the authorization, and this policy keeps the browser from passing
    // that address on as a referrer.
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Referrer-Policy': 'no-referrer' })
    response.end(
      markup`<!doctype html><html lang="en"><title>Shop</title><meta name="viewport" content="width=device-width">
        <body style="font: 16px system-ui; margin: 2rem; background: #fff">
        <h1>Shop</h1><p>A stand-in page of the local service: no money is taken.</p>${body}`.html,
    )
    return true
  }
}
