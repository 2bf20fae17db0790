import { type Markup, markup } from '../../base/markup'
import { phraseOf } from '../../base/text'
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'

export interface Rating {
  id: string
  rating: string
  games: number
  chainid: string
}

/** The game that the card was opened from comes first, then those of its chain of tournaments, then the most played. */
export function orderRatings(gamestat: unknown, game = '', chainid = ''): Rating[] {
  const [chain] = chainid.split('-')
  const ratings = listOf(gamestat)
    .map(recordOf)
    .map(({ id, rating, games, chainid }) => ({
      id: textOf(id) ?? '',
      rating: textOf(rating) ?? '',
      games: numberOf(games) ?? 0,
      chainid: textOf(chainid) ?? '',
    }))
  const rank = ({ id, chainid }: Rating) => (id === game.toLowerCase() ? 0 : chain && chainid.startsWith(chain) ? 1 : 2)
  return ratings.sort((a, b) => rank(a) - rank(b) || b.games - a.games)
}

/** So many lines fit the card; of a longer table the last of them is the button that shows the rest. */
const ROOM_FOR = 4

export function ratingsTable(ratings: readonly Rating[]): Markup {
  if (ratings.length === 0) return markup`<p class="soft">{Noratingsyet}</p>`
  const rows = ratings.map(({ id, rating }) => markup`<tr><td>${phraseOf(id)}</td><td>${rating}</td></tr>`)
  const rest = rows.length > ROOM_FOR ? rows.splice(ROOM_FOR - 1) : []
  return markup`<table><thead><tr><th>{Game}</th><th title="{Rating}">R</th></tr></thead><tbody>${rows}</tbody>
    <tbody name="ratings1" hidden>${rest}</tbody></table>${
      rest.length > 0 &&
      markup`<button type="button" class="control showall" data-action="showall">{Allratings} (${ratings.length})</button>`
    }`
}
