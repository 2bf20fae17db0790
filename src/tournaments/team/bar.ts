/*
 * Shows one team of a tournament and keeps it up to date. onLive() reads the tournament and the
 * team from data-participant and subscribes through follow(), which makes a new Roster and
 * TeamView, feeds the records of the team's topic to the roster and redraws. A drop goes the other
 * way: move() changes the roster at once, sends the change, and takes it back if it is refused.
 * What follow() sets up belongs to one scope, which ends with the subscription.
 */
import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { asWritten, markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { askOnce, showRefusal, wireId } from '../../core/commands/asking'
import { commandLine } from '../../gate/protocol/command-line'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { LiveComponent } from '../../people/live-component'
import { goLocation } from '../../runtime/history'
import { makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { HeldRecords } from '../../table/held-records'
import { coalesced } from '../drawing'
import { allowDragging } from './dragging'
import { inviteIntoTeam } from './inviting'
import { explainEmptyPlace, explainProblem } from './problems'
import { Roster } from './roster'
import { TeamView } from './view'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/teambar': unknown
  }
}

/** A substitution that waited longer for the line might reach the next round. */
const LINE_PATIENCE = 4000

/** One team of a team tournament: <ozu-teambar data-participant="77_5" data-simple="1"></ozu-teambar> */
export class TeambarElement extends LiveComponent {
  static readonly observedAttributes = ['data-participant']

  team_id = ''
  private tourid = ''
  private roster = new Roster()
  private view: TeamView | undefined

  attributeChangedCallback(_: string, before: string | null, after: string | null): void {
    // The browser also calls this for an element that is not in the page yet, and when the same
    // value is set again; neither may start a second subscription.
    if (!this.isBuilt || !this.isConnected || before === after) return
    this.unsub('team')
    this.onLive()
  }

  protected override onLive(): void {
    void cssInject('tour')
    ;[this.tourid = '', this.team_id = ''] = this.dataset.participant?.split('_') ?? []
    this.hidden = !this.tourid
    if (this.tourid) this.sub('team', () => this.follow())
    else this.replaceChildren()
  }

  /** Seats the player on the place at once; the service's records bring the outcome. Gives who sat there. */
  exchange(place: number, uin: string): string {
    const former = this.roster.exchange(place, uin)
    this.view?.draw()
    return former
  }

  private follow() {
    const scope = new Scope()
    const { simple, closeable } = this.dataset
    // Emptying the attribute leads through attributeChangedCallback() to onLive(), which finds no
    // tournament, hides the bar and clears it.
    const close = () => {
      this.dataset.participant = ''
    }
    const roster = (this.roster = new Roster())
    const form = {
      isSimple: simple !== undefined,
      hasName: simple === 'withcaption',
      close: closeable ? close : undefined,
    }
    const view = (this.view = new TeamView(this, roster, form))
    const redraw = coalesced(() => view.draw())
    const name = `event_${this.tourid}_t_${this.team_id}`
    // When a round has ended while the line was away, nobody says that its tables are gone.
    const held = new HeldRecords({
      clock: systemClock,
      isTold: () => held.has('full'),
      empty: (_, records) => wsGate.setLocal(name, Object.fromEntries(records.map(record => [record, '']))),
    })
    // Stands before the subscription because the callback there uses putBack.
    const putBack = allowDragging(this, scope, (uin, place) => void this.move(uin, place))
    const topic = wsGate.subscribe(name, (value, record, change) => {
      held.heard(change)
      if (value === 'NOTFOUND') return close()
      // Read before take(), as the getter would give the new plan afterwards. If tables arrive
      // during round 3, "seating 3" becomes "score 3" and a player being dragged is put back.
      const { plan } = roster
      roster.take(record, value)
      // Who is on the way to a place was meant for the round that was in view.
      if (roster.plan !== plan) putBack()
      redraw()
    })
    scope.add(topic.release)
    scope.add(wsGate.on('open', () => held.awaitAnew()))
    scope.add(() => held.end())
    scope.add(Bus.on('loggedout', close))
    scope.listen(this, 'click', ({ target }) => this.clicked(target as Element, view))
    view.draw()
    return { release: () => scope.end() }
  }

  private clicked(target: Element, view: TeamView): unknown {
    const { roster, tourid, team_id } = this
    // A redraw may have taken the clicked element out of the bar.
    if (!this.contains(target)) return
    if (view.invite.contains(target)) return inviteIntoTeam(tourid, team_id)
    if (target.closest('.freeslot')) return explainEmptyPlace()
    const uin = target.closest<HTMLElement>('.player')?.dataset.uin
    // Seated players end here even without a game to go to, so their problems are not explained.
    // Games and seats share their index, as both come from the same tables: the player of the
    // second table goes to the second game.
    if (uin && roster.isSeated(uin)) {
      const game = roster.games[roster.seats.indexOf(uin)]
      return game && goLocation(game)
    }
    // A click on a player asks about that player, one on the warning about the user; elsewhere
    // nobody is meant and the click goes on to the bar itself.
    const troubled = uin ?? (view.warning.contains(target) ? session.uid : undefined)
    const problem = troubled && roster.problems.get(troubled)
    if (troubled && problem) return explainProblem(troubled, problem)
    if (this.dataset.simple !== undefined) return this.openFullBar()
    if (view.caption.contains(target)) roster.toggleMode()
    return view.draw()
  }

  private openFullBar(): void {
    const { participant } = this.dataset
    const name = this.roster.name ?? ''
    // The bar inside has no data-simple, so a click in it toggles or redraws instead of opening a
    // further window.
    const window = makeBigWindow(
      { repeatid: `bigteambar_${participant}`, title: name ? asWritten(name) : '{Team}' },
      markup`<ozu-teambar data-participant="${participant}" data-teamname="${asWritten(name)}"></ozu-teambar>`,
    )
    window.onHide = () => window.remove()
    void window.show()
  }

  private async move(uin: string, place: number): Promise<void> {
    // Held from before the await, so that restore() reaches the roster the drop has changed, even
    // if follow() has put another into this.roster meanwhile.
    const { roster, view } = this
    if (roster.seats[place] === uin) return
    const former = this.exchange(place, uin)
    // With live tables one player replaces another, which needs `former`; otherwise the whole
    // seating is sent, already with the change that exchange() made.
    if (await (roster.mode === 'score' ? this.substitute(uin, place, former) : this.sendSeating())) return
    roster.restore()
    view?.draw()
  }

  private async substitute(user: string, seatno: number, olduser: string): Promise<boolean> {
    const fields = {
      event: this.tourid,
      action: 'substitute',
      teamid: this.team_id,
      seatno,
      user,
      olduser,
    }
    const reply = await wsGate.sendPlay(commandLine('event', fields), { shows: 'nothing', patienceMs: LINE_PATIENCE })
    if (!reply.ok) showRefusal(reply)
    return Boolean(reply.ok)
  }

  private async sendSeating(): Promise<boolean> {
    // A free place goes out as null and keeps its position: "101", "", "103" becomes "101", null,
    // "103".
    const seating = this.roster.seats.map(uin => uin || null)
    const fields = { tour_id: wireId(this.tourid), participant_id: wireId(this.team_id), seating }
    return (await askOnce('tour_setseating', fields)).is === 'done'
  }
}

customElements.define('ozu-teambar', TeambarElement)
