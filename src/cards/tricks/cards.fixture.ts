import { vi } from 'vitest'
import { stored } from '../../base/storage'
import { defineModules } from '../../runtime/modules/loader'
import { makeTable, type TestTable, type TestTableOptions } from '../../table/table.fixture'
import { pretendSheet } from '../deck/table.fixture'
import { cardsModules } from '../modules'
import { Cards } from './cards'
import '../../styles/cards.css'

export const DEAL = ['t98.akq.a53.kq42', '765.j76.qjt.jt98', 'akqj2.t98.k42.a3', '43.5432.9876.765'] as const
const PLAYERS = ['101:Ann', '102:Bob', '103:Me', '104:Konstantin']

export interface CardsTable extends TestTable {
  readonly cards: Cards
  /** Lets the clock run until the layout and all flights have come to rest. */
  rest(): Promise<void>
}

/** A card table with the user on its last seat but one. */
export async function makeCards(type: string, sides: number, options: TestTableOptions = {}): Promise<CardsTable> {
  pretendSheet()
  if (stored.get('sidepanel') === undefined) stored.set('sidepanel', '0')
  defineModules(cardsModules)
  const game = {
    id: type.toUpperCase(),
    type,
    group: 'cards',
    chainid: `cards-${type}`,
    sides,
    pairs: type === 'bridge' ? 1 : 0,
  }
  const players = PLAYERS.slice(4 - sides).join()
  const table = await makeTable({ uid: '103', ...options, records: { game, players, state: 'cardplay' } })
  // The table loads its kind by itself, and the first time that takes a while.
  const cards = await vi.waitUntil(() => table.game.kind instanceof Cards && table.game.kind)
  cards.reveal.revealFirstFrame('notest')
  await table.feed(options.records ?? {})
  const rest = () =>
    vi.waitFor(
      async () => {
        const before = cards.layoutRects()
        // The table hears of its new size in the frame that shows it.
        await new Promise(shown => requestAnimationFrame(() => setTimeout(shown)))
        // A pass before the holders have taken that in would set them off again.
        await table.settle()
        cards.layoutStep('test')
        await table.settle()
        const isBusy = [...cards.table.allCardHolders].some(holder => holder.layoutPending)
        for (const card of cards.holders.cards.allSet) for (const flight of card.getAnimations()) flight.finish()
        if (isBusy || cards.layoutRects() !== before) throw new Error('The table still moves')
      },
      { interval: 1 },
    )
  return Object.assign(table, { cards, rest })
}
