import { deployment } from '../../base/deployment'
import { asWritten } from '../../base/markup'
import { listOf, recordOf, textOf } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import { currency } from '../../runtime/badges/amounts'
import type { ItemRecord } from './options'

declare module '../../base/deployment' {
  interface Deployment {
    /** Picture id of a withdrawal of rake in an account's history. */
    giftIcon?: string
  }
}

/** The rows of an account's history, or of a page of it, as items of a list. */
export function prepareTransactions(given: unknown): ItemRecord[] {
  const rows = Array.isArray(given) ? given : listOf(recordOf(given).__data)
  return rows.filter(row => row !== 'more').map(row => prepareRow(recordOf(row)))
}

function prepareRow(row: Readonly<Record<string, unknown>>): ItemRecord {
  const { type, amount } = row
  const [comment, players] = [textOf(row.comment), textOf(row.players)]
  let [name = '', picture] = [textOf(row.name), textOf(row.picture)]
  const letter = name && `/svg/avatars/sign.svg#${[...name][0]?.toUpperCase()}`
  if (type === 'transfer' && Number(amount) > 0) name = `${localizePlain('{From}')}: ${name}`
  // Only the rows of transfers are named by people; the service may name its own by phrases.
  else if (type !== 'transfer') name = localizePlain(name)
  if (type === 'rakewithdraw') {
    name = localizePlain('🎁 {Withdrawal}')
    picture ||= deployment.giftIcon
  }
  const note = amount !== undefined && comment ? (type === 'transfer' ? asWritten(comment) : comment) : undefined
  return {
    ...row,
    // Rows of one person share the id, and each is a card of its own.
    id: undefined,
    itemid: undefined,
    name: name.replace('DEMO', currency('DEMO')),
    picture: picture || letter,
    amount: typeof amount === 'number' ? String(Number(amount.toFixed(2))) : amount,
    undername: players ? asWritten(players) : note,
  }
}
