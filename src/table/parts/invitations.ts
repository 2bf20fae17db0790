/*
 * Calls users to a table, and asks a user for whom a seat is kept whether they come. An outgoing
 * call runs from `invite` through `choose`, which loads a picker on demand, to a hook on the
 * window or to the `gameinvite` command; a host frame's own dialog, when present, replaces all of
 * that. An incoming one starts from the routes and ends in `route_players`, which opens a question
 * in a child scope. `inviteOffered` and `invitation` carry the state between records, so that a
 * repeated record does not ask again and a lost reservation ends the question.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import type { Scope } from '../../base/scope'
import { siteLink } from '../../base/site-link'
import { capitalize } from '../../base/text'
import { shortid } from '../../core/users/id'
import { innerFields, single } from '../../gate/protocol/command-line'
import { readText } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import type { InviteOptions } from '../../people/invitations/choose'
import { construct } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { robotIconUrl } from '../../runtime/pictures/addresses'
import type { Game } from '../game'
import { readBySeat } from '../records'
import type { Routes } from '../routes'

/** The social network that shows us in its frame sends invitations itself. */
interface HostSdk {
  ui(request: { method: 'apprequests'; message: string; data: string }, done: (answer: unknown) => void): void
}

/** Calling people to the table, and being called to it. */
export class Invitations implements Routes {
  /**
   * Set once the user sits or has been asked. Nothing in this class sets it back, so a second
   * reservation at the same table brings no new question.
   */
  inviteOffered = false
  /** Lasts while a seat is kept for the user. */
  private invitation: Scope | undefined

  constructor(private readonly game: Game) {}

  start(): void {
    this.game.around.invite = seat => void this.invite(seat)
    this.game.around.setDragGhost = setDragGhost
  }

  get canInvite(): boolean {
    const { info, seats, roles, DONE } = this.game
    const isForPlay = !info.isvugraph && !env.SOLO && !info.gameInfo.viewproto
    return isForPlay && seats.realPlayers < seats.maxPlayers && roles.isFounder && !DONE
  }

  async invite(seat?: number, extra: InviteOptions = {}): Promise<void> {
    const { item, info, seats, commands } = this.game
    // Without a whole number the place is -1, which the command sends as it stands and the wish
    // below turns into 0. Seat 2 goes out as 2 in the command and as 3 in the wish.
    const place = Number.isInteger(seat) ? seat! : -1
    const host = (window as { FB?: HostSdk }).FB
    if (host) {
      const message = localizePlain(`{Letsplay} {${capitalize(info.gameInfo.id)}}`)
      return host.ui({ method: 'apprequests', message, data: item }, answer =>
        log(`game: invited ${JSON.stringify(answer)}`),
      )
    }
    if (info.team && seats.countEmptyPlaces === 0) return toast('{Noseats}')
    const flows = await loadModule('mods/inv')
    const heading = flows?.inviteHeading(this.description)
    // `extra` is spread last, so the caller can replace the heading and the seat options.
    const ids = await this.choose({ ...this.seatOptions(), heading, ...extra })
    if (ids.length === 0) return
    const wish = { seat: place + 1, mode: info.isteaching ? 'sit' : 'reserve' }
    // Null from the hook means that the command must still be sent; another result, undefined
    // included, ends the call here.
    if (window.ozuTableInvite && (await window.ozuTableInvite(item, ids.map(shortid), wish)) !== null) return
    await commands.send('gameinvite', innerFields({ place: single(place), items: single(ids.join(',')) }))
  }

  /** Asks whom to call; gives their item ids. */
  async choose(options: InviteOptions): Promise<string[]> {
    const flows = await loadModule('mods/inv')
    const chosen = await flows?.invite({ objecttype: 'user', byorigin: this.game.item, ...options })
    // One choice, a list and no choice all become a list: undefined gives [[]], which flattens to
    // [], and `invite` then stops.
    return [chosen ?? []].flat().map(person => (typeof person === 'string' ? person : person.itemid))
  }

  route_game(): void {
    this.route_players()
  }

  /** Somebody for whom a seat is kept is asked, once, whether they come. */
  route_players(): void {
    const { item, info, seats, roles, commands, title, scope } = this.game
    const isInvited = seats.getPlayer(seats.myreservation)?.invited
    // Taken back, or taken elsewhere: in another tab, at another device.
    if (!isInvited) this.invitation?.end()
    if (seats.isPlayer) this.inviteOffered = true
    // While the title is still empty the flag stays down, so a later record can ask.
    if (this.inviteOffered || roles.isFounder || !title.text || !isInvited) return
    // Raised before the module loads, or a second record arriving meanwhile would ask twice.
    this.inviteOffered = true
    const within = (this.invitation = scope.child())
    const table = {
      item,
      within,
      // Another one may be kept by the time of the answer.
      seat: () => seats.myreservation,
      send: (command: string, data: string | number) => commands.send(command, String(data)),
      gameInfo: this.description,
      founder: info.founder?.id,
      club: info.team,
    }
    void loadModule('mods/inv').then(flows => flows?.inviteGame(table))
  }

  private get description() {
    const { info, title } = this.game
    return { title: title.text, type: info.gameInfo.type, phrase: readText(info.gameInfo.raw.phrase) }
  }

  /**
   * `prefetch` takes just those robots for which `getPlace` is negative, while `robots` keeps the
   * whole set.
   */
  private seatOptions(): InviteOptions {
    const { item, info, seats, title, place } = this.game
    const robots = new Set(readBySeat(info.gameInfo.raw.robots))
    const listhint = ['recentpartners', 'team', 'friends', 'masters', 'all']
    return {
      text: `{Invitetoplay}: ${title.text}`,
      team: info.team,
      apiOptions: { origin: `game.${item}`, game: info.gameInfo.id, team_id: info.team?.numericid, listhint },
      max: seats.countEmptyPlaces,
      url: siteLink(place.getLocation()),
      skip: seats.all.flatMap(({ user }) => user?.itemid ?? []),
      robots,
      prefetch: [...robots].filter(id => seats.getPlace(id) < 0).map(id => ({ id, picture: robotIconUrl() })),
    }
  }
}

/** A dragged person is their round picture under the pointer. */
export function setDragGhost(event: DragEvent, element: Element): void {
  const picture = element instanceof HTMLImageElement ? element : element.querySelector('img')
  if (!picture || !event.dataTransfer) return
  // A picture without width falls back to 48. A width of 35.6 becomes 36, which puts the pointer
  // at 18, 18, the middle of the ghost.
  const size = Math.round(picture.getBoundingClientRect().width) || 48
  const ghost = construct('.dragghost', document.body)
  ghost.style.width = ghost.style.height = `${size}px`
  ghost.append(picture.cloneNode())
  event.dataTransfer.setDragImage(ghost, size / 2, size / 2)
  // The browser takes its picture when this event is over.
  setTimeout(() => ghost.remove())
}
