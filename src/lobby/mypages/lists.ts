/*
 * Draws the user's teams and the games they have played as rows in an element that the caller
 * owns. Both renderers turn their data into rows, which then replace the element's content, or a
 * note does when there are none. Each of them waits for data on the way, so it asks `stillShown`
 * before it draws again: by then the element may belong to another page or another user.
 */
import { asWritten, markup } from '../../base/markup'
import { capitalize } from '../../base/text'
import { partOf, phraseToken } from '../../core/catalog'
import { API } from '../../core/commands/api'
import { toRoute } from '../../core/places/routes'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { getGamePhrase } from '../../forms/games'
import { recordOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { type Content, localizePlain, setContent } from '../../lang/phrases'
import { formatDate } from '../../lang/region'
import { construct } from '../../runtime/kit/elements'
import { getHiresIcon, isStoredId } from '../../runtime/pictures/addresses'
import { setMagic } from '../../runtime/pictures/images'
import { myTeamIds } from '../room/my-door'
import { type GameStat, readGameStats } from './game-stats'

/** True while the page that asks is the one shown. */
export type StillShown = () => boolean

interface Row {
  href: string | undefined
  /** A stored picture's id, or an icon's name. */
  picture: string | undefined
  name: Content
  /**
   * Entries that are false, undefined or empty are left out by `makeRow`, so a detail can be
   * written as a condition.
   */
  details: (string | false | undefined)[]
}

const PICTURE = 96

export function showNote(element: HTMLElement, text: string): void {
  setContent(element, markup`<p class="mynote">${text}</p>`)
}

function showRows(element: HTMLElement, rows: readonly Row[], whenEmpty: string): void {
  if (rows.length === 0) {
    showNote(element, whenEmpty)
    return
  }
  element.replaceChildren()
  construct('.mytiles', construct('.mylist', element)).append(...rows.map(makeRow))
}

function makeRow({ href, picture, name, details }: Row): HTMLElement {
  const row = construct(href ? 'a.imagehead.myitem.grayhover' : '.imagehead.myitem')
  const under = details.filter(Boolean).map(detail => markup`<span>${detail}</span>`)
  setContent(row, markup`<div><div class="username">${name}</div><div class="undername">${under}</div></div>`)
  if (href) row.setAttribute('href', href)
  if (!picture) return row
  const image = construct('img[alt=]')
  // A picture that fails to load is taken out, and the row stays with its text.
  image.onerror = () => image.remove()
  if (isStoredId(picture)) setMagic(image, picture, { size: PICTURE })
  else image.src = getHiresIcon(picture, PICTURE)
  row.prepend(image)
  return row
}

/**
 * A token has its first letter raised behind the brace and the optional underscore: '{_chess}'
 * becomes '{_Chess}'. Without a token the id itself is tried as a phrase; if the localized text
 * still contains '_Chess', there is no such phrase and `getGamePhrase` names the game.
 */
function gameName(id: string): string {
  const token = phraseToken(id)
  if (token) return token.replace(/^(\{_?)(.)/, (_, start, letter) => start + letter.toUpperCase())
  const own = `{_${capitalize(id)}}`
  return localizePlain(own).includes(`_${capitalize(id)}`) ? getGamePhrase(id) : own
}

export async function renderTeams(element: HTMLElement, stillShown: StillShown): Promise<void> {
  // Ids for which `setTeam` gives nothing are dropped here.
  const teams = myTeamIds().flatMap(id => User.setTeam(id) ?? [])
  // What is known already shows at once; the rows are made again after loading, when names,
  // pictures and member counts may have come in.
  showRows(element, teams.map(teamRow), '{Noteamsyet}')
  await User.whenloaded(teams.map(({ id }) => id))
  if (stillShown()) showRows(element, teams.map(teamRow), '{Noteamsyet}')
}

/**
 * A missing member count becomes NaN, which is not above 0, so that detail is left out just as for
 * 0.
 */
function teamRow({ numericid = '', getPicture, getShowName, gameIcon, members }: User): Row {
  return {
    href: `/${toRoute(`team_${numericid}`, `C${numericid}`)}`,
    picture: getPicture && getPicture !== 'nophoto' ? getPicture : 'team',
    name: asWritten(getShowName || numericid),
    details: [gameIcon && gameName(gameIcon), Number(members) > 0 && `{Players}: ${members}`],
  }
}

export async function renderGames(element: HTMLElement, stillShown: StillShown): Promise<void> {
  if (!session.uid || isGuest()) return showNote(element, '{Youarenotloggedin}')
  showNote(element, '{Pleasewait}...')
  const reply = await API('/user_getratings', { user_id: session.uid }, 'internal')
  // This stands before the error note too, so that a late failure does not overwrite another page.
  if (!stillShown()) return
  if (!reply?.ok) return showNote(element, '{Error}')
  showRows(element, readGameStats(recordOf(reply.result).gamestat ?? reply.gamestat).map(gameRow), '{Nogameplayed}')
}

function gameRow({ id, rating, games, last }: GameStat): Row {
  // The game's own id is preferred to the one from `partOf`. If neither is an alias, `href` stays
  // undefined and `makeRow` builds a plain block instead of a link.
  const alias = [id, partOf(id) ?? ''].find(name => core.aliases.has(name))
  const date = last && formatDate(last, { day: 'numeric', month: 'short', year: 'numeric' })
  return {
    href: alias && `/${toRoute(core.aliases.get(alias) ?? '', alias)}`,
    picture: partOf(id) ?? alias ?? 'chart',
    name: gameName(id),
    details: [`{Rating}: ${rating}`, `{Games}: ${games}`, !!date && `{Lastgame}: ${date}`],
  }
}
