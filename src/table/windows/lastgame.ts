/** What the sheet after a game tells: who won, the score, the new ratings. */

import { env } from '../../base/env'
import { type Markup, markup } from '../../base/markup'
import { encodeText } from '../../base/text'
import { flagOf, limitOf, listOf, numberOf, readText, recordOf, textOf } from '../../gate/read'
import { isMe } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { setSpinner } from '../../runtime/waiting'
import type { Game } from '../game'
import { readBySeat, readFields } from '../records'
import { drawGrades } from './grades'

type Fields = Readonly<Record<string, unknown>>

/**
 * Fills the box from top to bottom: outcome, reason, score, ratings, protocol and grades. Parts
 * without data come out empty.
 */
export function drawLastGame(game: Game, value: Fields): void {
  const { seats, areas } = game
  const players = listOf(value.players).map(readText)
  const match = readFields(value.match)
  // A finished match shows its own score; otherwise the score comes from `total`.
  const sides = readBySeat((match ?? recordOf(value.total)).score)
  // Four people with only two scores played as pairs. If the record names no players, the size of
  // the table decides.
  const isPairs = (players.length || seats.maxPlayers) === 4 && sides.length === 2
  const winner = numberOf(value.winner)
  const winners = winnersOf(value, isPairs)
  const mySeat = ownSeat(game, players)
  const hasWon = mySeat !== undefined && winners.includes(mySeat)

  const caption = textOf(value.text) ?? (winner === -1 ? '{Draw}' : match ? '{Matchcompleted}' : '{Gamecompleted}')
  // The winners are named only to someone who had no seat in that game, and only if the record
  // brings no text of its own. A seat missing from the record falls back to who sits there now.
  const champions =
    mySeat !== undefined || textOf(value.text) !== undefined
      ? []
      : winners.flatMap(seat => players[seat] || seats.getUser(seat)?.id || [])
  const head = hasWon
    ? markup`<div class="victory">{Victory}!</div>`
    : champions.length > 0
      ? markup`<div class="champions"><span class="trophy">🏆</span>${champions.map(id => fillPlayerHTML(id, { size: 32, nofio: true }))}</div>`
      : markup`<div class="outcome hideempty">${caption}</div>`
  const reason = match ? flagOf(match.timeout) && '{timeout}' : readText(value.reason)
  // Picks the side whose score stands first, by the parity of the seat: seat 3 gives 1, so
  // sides[1] comes before sides[0]. Onlookers get the winner's side first. Math.max turns the -1
  // of a draw into 0.
  const own = Math.max(0, (seats.isRealPlayer ? mySeat : undefined) ?? winner ?? 0) % 2
  const { all, value: chosen } = recordOf(value.grades)
  const protocol = readText(value.baseno)

  const box = areas.postGameBrief.querySelector<HTMLElement>('.lastgameinfo')!
  const lines = [
    head,
    reason && markup`<i class="reason">${reason}</i>`,
    sides.length === 2 && markup`<div class="totalscore ${hasWon && 'won'}">${sides[own]}:${sides[1 - own]}</div>`,
    ratings(game, value, isPairs ? players : []),
    protocol && markup`<a href="${env.CLIENTHOST}/protocol/${encodeText(protocol)}">{Protocol}</a>`,
    !!value.grades &&
      markup`<div is="ozu-grades" class="grades" data-grades="${readText(all)}" data-value="${readText(chosen)}"></div>`,
  ]
  setContent(box, markup`${lines}`, { game })
  // Not every browser lets a built-in element be customised.
  for (const grades of box.querySelectorAll<HTMLElement>('.grades:empty')) drawGrades(grades)
  // New ratings are still to come, so their cells show a spinner meanwhile.
  if (flagOf(value.waitratings)) for (const cell of box.querySelectorAll<HTMLElement>('.rating')) setSpinner(cell, true)
}

/** The user's seat in that game. People may have changed seats since, or have come only afterwards. */
function ownSeat({ seats }: Game, players: readonly string[]): number | undefined {
  if (!seats.isPlayer) return undefined
  // The record's own list goes first, since it holds the seats as they were in that game.
  if (players.some(isMe)) return players.findIndex(isMe)
  // A numeric id at the user's present place belongs to somebody else here, so the user wasn't in
  // that game. Without such an id the present place is taken.
  return Number(players[seats.myPlace]) ? undefined : seats.myPlace
}

/**
 * A list of winners is taken as it stands. A single winner in pairs brings in the partner
 * opposite: seat 1 gives [1, 3], seat 3 gives [3, 1]. A draw, -1, or a missing winner gives an
 * empty list.
 */
function winnersOf({ winners, winner }: Fields, isPairs: boolean): number[] {
  const all = limitOf(winners)
  if (all) return all.flatMap(seat => numberOf(seat) ?? [])
  const seat = numberOf(winner) ?? -1
  if (seat < 0) return []
  return isPairs ? [seat, (seat + 2) % 4] : [seat]
}

/** One row a person, the user's first. `pairs` are the people by seat, where they played in pairs. */
function ratings({ seats }: Game, value: Fields, pairs: readonly string[]): Markup | undefined {
  const score = readBySeat(value.score)
  // Partners sit at 0 and 2, and at 1 and 3, so scores such as [120, 50, 120, 50] are those of
  // pairs.
  const arePairScores = score.length === 4 && score[0] === score[2] && score[1] === score[3]
  // The sort runs from the highest rank down. The user gets the largest one and so comes first;
  // the others follow by falling place.
  const rank = (id: string) => (isMe(id) ? Number.MAX_SAFE_INTEGER : seats.getPlace(id, true))
  const rows = listOf(value.results)
    .map(result => ({ ...recordOf(result), id: readText(recordOf(result).uin) }) as Fields & { id: string })
    .sort((one, other) => rank(other.id) - rank(one.id))
    .map(({ id, score: own, ratings }) => {
      // Ratings of [1500, 1512] show as "1512↑". Without a new rating three hard spaces hold the
      // cell open.
      const [before = 0, after = 0] = listOf(ratings).map(rating => numberOf(rating) ?? 0)
      const arrow = after > before ? '↑' : after < before ? '↓' : ''
      // Colours only the user's own row, and gives no direction if there was no rating before. An
      // unchanged rating counts as up.
      const look = isMe(id) && `mine ${before > 0 ? (after >= before ? 'up' : 'down') : ''}`
      // A person not found in `pairs` has index -1 and so no pair score; the score in their own
      // result is shown then.
      return markup`${fillPlayerHTML(id, { size: 32, notext: true })}
        <span>${(arePairScores && score[pairs.indexOf(id)]) || readText(own)}</span>
        <span class="rating ${look}">${after ? `${after}${arrow}` : '\u00A0'.repeat(3)}</span>`
    })
  return rows.length > 0 ? markup`<div class="results">${rows}</div>` : undefined
}
