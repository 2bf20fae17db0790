/*
 * Keeps in memory who has the shield on, who has subscribed and what experts have declared, and
 * answers from that. Switching goes by way of a table: `Tables` supplies its host, the set of
 * shielded people changes, and the new state is put on the table's topic. The reported mistakes
 * are constants, so no played deal is looked at.
 */
import { type Answers, type Area, type Commands, type Fields, NOT_FOUND } from '../area'
import type { Service } from '../service'
import { Tables } from './tables'

const COST = 500
const MISTAKES = [
  { card: 'ht', goodresult: 24, badresult: -36, difftricks: -1, shieldcanfix: true },
  { card: 'sq', goodresult: 24, badresult: 24, cardtricks: 6, tricks: 7, blocked: true, shieldcanfix: true },
]

/** The Master's shield, which here only switches and tells of sample mistakes, and the declarations of experts. */
export class Teaching implements Area {
  private readonly shielded = new Set<string>()
  private readonly subscribers = new Set<string>()
  private readonly experts = new Map<string, object>()

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    professor: (_, uid) => ({
      ok: true,
      ...this.shieldOf(uid),
      cost: COST,
      available: this.service.accounts.get(uid)?.crells ?? 0,
      ...(this.subscribers.has(uid)
        ? { mistakes: [], lastdeal_mistakes: MISTAKES }
        : { analysis: { paywall: true, count: MISTAKES.length, lost: 60 } }),
    }),
    professor_buy: (fields, uid) => this.switchShield(fields, uid, 'add'),
    professor_turnoff: (fields, uid) => this.switchShield(fields, uid, 'delete'),
    professor_subscribe: (_, uid) => void this.subscribers.add(uid),
  }

  readonly answers: Answers = {
    '/expert_get': ({ fields }) => ({
      ok: true,
      declared: this.experts.get(String(fields.user_id)) ?? {},
      verified: {},
      defaults: {},
    }),
    '/expert_set': ({ fields: { user_id, country, level, url } }) => {
      this.experts.set(String(user_id), { country, level, url })
      return { ok: true }
    },
  }

  private shieldOf(uid: string) {
    // The balance is read anew each time and nothing is charged here. With the shield on, 500
    // crells give 'inactive', while 499 leave `on` true but give 'none'.
    const on = this.shielded.has(uid)
    const canPay = (this.service.accounts.get(uid)?.crells ?? 0) >= COST
    return { on, state: on && canPay ? 'inactive' : 'none' }
  }

  private switchShield({ item }: Fields, uid: string, way: 'add' | 'delete'): object | undefined {
    const host = this.service.area(Tables).hostOf(item)
    if (!host) return NOT_FOUND
    // `way` is the name of a method of Set, so switching twice the same way changes nothing,
    // though the state is put on the topic again.
    this.shielded[way](uid)
    return void this.service.topics.set(host.table.item, 'profshield', this.shieldOf(uid))
  }
}
