/*
 * Keeps the badge of the table's tournament and can lead an onlooker on to the top table. Each
 * game record decides in route_game whether the badge stays, is replaced or goes. Whatever belongs
 * to a badge hangs on its own child scope, so ending that scope removes the icon, the listeners
 * and the references together. The round's end is stored apart from the badge, as it may be told
 * earlier.
 */
import { Bus } from '../../base/bus'
import { log, petitionUrls } from '../../base/log'
import { markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { autoJump } from '../../core/places/auto-jump-live'
import { core } from '../../core/state'
import { commandLine } from '../../gate/protocol/command-line'
import { wsGate } from '../../gate/ws-gate'
import { localizePlain } from '../../lang/phrases'
import { localBrowser } from '../../runtime/client-pages'
import { html } from '../../runtime/kit/elements'
import type { Game } from '../game'
import type { GameInfo, Tour } from '../records'
import type { Routes } from '../routes'

/** "12-3": place 12, three better than before. Without a sign there is nothing to show. */
function readPlacing(text: string): { place: string; isBetter: boolean } {
  // The last sign splits the text: "12-3" gives place "12" and a minus, which means better because
  // the number of the place went down; "12+3" is worse. "12" does not match and gives an empty
  // place.
  const [, place = '', sign] = /^(.*)([+-])[^+-]*$/.exec(text) ?? []
  return { place, isBetter: sign === '-' }
}

/**
 * The match is part of the key, so another match of the same tournament gets a new badge with its
 * own symbol.
 */
const keyOf = ({ id, match }: Tour) => `${id} ${match}`

/** The badge of the table's tournament, with the user's place and the time that the round has left. */
export class Tournament implements Routes {
  tourInfo: HTMLElement | undefined
  /** What the badge was made for, and what ends with it. */
  private badge: { key: string; scope: Scope } | undefined
  private roundEnd: number | undefined

  constructor(private readonly table: Pick<Game, 'areas' | 'info' | 'seats' | 'scope' | 'around' | 'idle'>) {}

  route_game(info: GameInfo | undefined): void {
    if (!info) return
    const tour = info.tour?.offline ? undefined : info.tour
    // Ending the scope also clears tourInfo, and that is what lets the line with "??=" below make
    // a new badge. With an unchanged key the old one is reused.
    if (!tour || keyOf(tour) !== this.badge?.key) this.badge?.scope.end()
    if (!tour) return
    petitionUrls.set('tour', `/tour/${tour.id}`)
    this.tourInfo ??= this.makeBadge(tour)
    this.tourInfo.title = this.tourInfo.querySelector('.tourname')!.textContent = localizePlain(tour.name)
    this.showPlace()
    // A new badge starts without a time, so the one already known is put in again.
    this.route_tour(this.roundEnd)
    // Whether the user sits here may be told by the next record.
    if (info.tourcompleted && !tour.match) this.table.idle(() => this.followTopTable(tour))
  }

  route_tour(time: number | undefined): void {
    // Stored even without a badge; route_game hands it on once there is one.
    this.roundEnd = time
    if (time && this.tourInfo) this.tourInfo.querySelector<HTMLElement>('ozu-timer')!.dataset.to = String(time)
  }

  tourInfoClick(): void {
    const { around, info } = this.table
    // Opens the tournament's page only if no team match was there to be toggled.
    if (!around.toggleTeamMatch?.() && info.getTourid) localBrowser(`/tour/${encodeURIComponent(info.getTourid)}`)
  }

  private makeBadge(tour: Tour): HTMLElement {
    const { areas } = this.table
    // A child of the table's scope: it ends with the table, or sooner when the tournament changes.
    const scope = this.table.scope.child()
    this.badge = { key: keyOf(tour), scope }
    scope.add(Bus.on('tourplacingchanged', () => this.showPlace()))
    scope.add(wsGate.subscribe(`event_${tour.id}`, []).release)
    const badge = markup`<button class="gametourinfo clickable chip">${tour.match ? '⚔️' : '🛡️'}<span class="tourname"></span><span
      class="tourplace infobadge goodbad hideempty"></span><ozu-timer data-visibility="runningdown" data-stopwatch="1"></ozu-timer></button>`
    const element = html(badge, areas.littleIcons, () => this.tourInfoClick())!
    // The side panel hides the status bar, and the round's clock must stay in sight.
    areas.addActivityIcon(element)
    // Both references go together, so route_game does not take a removed element for a living
    // badge.
    scope.add(() => {
      areas.removeActivityIcon(element)
      this.tourInfo = this.badge = undefined
    })
    return element
  }

  private showPlace(): void {
    // No known placing reads as an empty text, which empties the field.
    const { place, isBetter } = readPlacing(core.tourPlacing.get(this.table.info.getTourid ?? '') ?? '')
    // Needs a badge: it is called after one was made, or by the listener that ends with it.
    const badge = this.tourInfo!.querySelector<HTMLElement>('.tourplace')!
    badge.textContent = place
    badge.dataset.textstyle = isBetter ? 'good' : ''
  }

  private followTopTable({ id }: Tour): void {
    const { info, seats } = this.table
    // Asked when the page is idle, by which time a later record may have seated the user; a player
    // must not be taken away from their table.
    if (!info.isboard || seats.isRealPlayer) return
    log(`game: Jumping to top table of ${id}`)
    autoJump.set({ event: id, request: commandLine('gettoptable', { data: id }) })
  }
}
