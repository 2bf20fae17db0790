/*
 * Asks the user what to simulate from one fully known hand, and passes the board on to the
 * simulation module. The kind of calculation is chosen first and then, if it is still open, the
 * hand. A question left without a valid answer ends the flow, and nothing is opened.
 */
import { markup } from '../../base/markup'
import { seatLetter } from '../../cards/deal/cards'
import { makeBigWindow } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import type { Deal } from './deal'
import type { Solo } from './solo'

export const canSimulate = (deal: Deal): boolean => deal.isbridge && !deal.ispuzzle && deal.fullSeats.length > 0

/** Asks what to find out of one known hand, the best lead or the chances of contracts, and opens the simulation. */
export async function simulationMenu({ deal, initData }: Solo): Promise<void> {
  if (!canSimulate(deal)) return
  const { contract, fullSeats } = deal
  // Without a contract seat 0 stands in as leader: if its hand is known it is used for the lead
  // without asking, otherwise chooseAnchor decides.
  const leader = contract.isvalid ? deal.nextMover(contract.declarer) : 0
  const lead = { action: 'lead', picture: 'cards', name: `{Sim_leadagainst} ${contract.shorttext}` }
  const chance = { action: 'chance', picture: 'trophy', name: '{Contract}' }
  // A valid contract fixes who leads, so the lead is not offered when that hand is unknown.
  const items = !contract.isvalid || fullSeats.includes(leader) ? [lead, chance] : [chance]
  const choice = await (await loadModule('mods/tools'))?.select(items, { title: '📊 {Simulation}' })
  if (choice !== 'lead' && choice !== 'chance') return
  const known = choice === 'lead' && fullSeats.includes(leader) ? leader : await chooseAnchor(fullSeats)
  if (known === undefined) return
  // The four hands are taken out, so that the simulation gets just the chosen one, added back
  // below under its own letter.
  const { n: _n, e: _e, s: _s, w: _w, ...envelope } = initData
  ;(await loadModule('mods/simulations'))?.initCalculate({
    ...envelope,
    calculate: choice === 'lead' ? 'card' : 'chance',
    known,
    trump: deal.trump,
    contract: choice === 'lead' ? contractToLeadTo(deal, known) : undefined,
    [seatLetter(known).toLowerCase()]: deal.hands[known]?.PBN,
  })
}

/** In the dialog's form, "4sNX": the table's contract, else 3NT on the leader's right. */
function contractToLeadTo({ contract }: Deal, leader: number): string {
  // Strain comes before level here and after it in the result: "s4x" with leader 1 gives "4sNX".
  // If the pattern does not match, the defaults apply, and leader 0 gives "3nW".
  const [, strain = 'n', level = '3', doubling = ''] = /^([cdhsn])([1-7])(x*)$/.exec(contract.contract) ?? []
  return `${level}${strain}${seatLetter((leader + 3) % 4)}${doubling.toUpperCase()}`
}

async function chooseAnchor(seats: readonly number[]): Promise<number | undefined> {
  if (seats.length === 1) return seats[0]
  const buttons = seats
    .map(seatLetter)
    .map(seat => markup`<button type="button" data-closeselect="${seat}">${seat} ⚓</button>`)
  const options = { repeatid: 'selectanchor', title: '{Selectanchor}' }
  const choice = await makeBigWindow(options, markup`<div class="anchors">${buttons}</div>`).promiseShow()
  return seats.find(seat => seatLetter(seat) === choice)
}
