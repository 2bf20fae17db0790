import { log } from '../../base/log'
import { place } from '../../base/place'
import type { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { phraseWith } from '../../base/text'
import { API } from '../../core/commands/api'
import { tellReply, wireId } from '../../core/commands/asking'
import type { Offer } from '../../core/entering'
import { checkAuth, ensureSession } from '../../core/me/sign-in'
import { listOf, readText } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { askConfirm, toast } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
import { chooseTeam, invitationCode } from '../neighbours'
import { robotsPool } from '../robots-pool'
import type { Partners } from './partners'
import { canLeave, isRobotsPool } from './rules'
import type { Tournament } from './tournament'

/** Makes sure that somebody is signed in, anonymously where the tournament takes that. */
export async function ensureTourSession({ state }: Tournament): Promise<boolean> {
  if (session.uid) return true
  if (state.full.allowsAnonymous && !slot('supaHadAccount')?.() && !(await ensureSession())) toast('{Anonregfailed}')
  if (!session.uid) await checkAuth()
  return Boolean(session.uid)
}

/** How long a button stays off after a success, while the entry is on its way. */
const ENTRY_PATIENCE = 3000

/** What lies behind the register buttons and the way out. */
export class Registration {
  /** A request is under way: a second click must not pay the fee again. */
  isBusy = false
  private warmedUp = ''
  /** Lasts as long as the user can leave. */
  private wayOut: Scope | undefined

  constructor(
    private readonly tour: Tournament,
    private readonly partners: Partners,
    /** Stands in the tournament's page. */
    private readonly at: Element,
  ) {
    tour.watch(() => {
      this.warmUp()
      if (!canLeave(tour.state)) this.wayOut?.end()
    })
  }

  /** `offer`: what the pressed button said. */
  register(offer: Offer): Promise<void> {
    return this.alone(async () => {
      const { tour } = this
      if (isRobotsPool(tour.state)) return void robotsPool()?.play?.()
      if (!(await ensureTourSession(tour)) || tour.scope.ended) return
      const { full, canRegisterTeam, myTeam } = tour.state
      if (full.isPairs) void this.partners.find(offer)
      else if (full.isTeams && !full.isMiniTeams) {
        // A guest has no team yet, and signs in on the way.
        if (canRegisterTeam || isGuest()) await this.registerClubTeam(offer)
        else tour.setMyTeam((await tour.enter({ as: 'team', team: myTeam?.id }, offer)).participant)
      } else if ((await tour.enter({ as: 'player', code: invitationCode(tour.origin) }, offer)).ok) {
        if (full.isTeams) return
        toast('{Youareregistered}')
        await this.entryCame()
      }
    })
  }

  leave(): Promise<void> {
    return this.alone(async () => {
      const { tour } = this
      const { entry, full, hasLobby, unit } = tour.state
      if (entry?.state === 'out' || entry?.state === 'deny') return
      this.wayOut = tour.stage.child()
      if (!(await askConfirm(`🏃 ${phraseWith('Leavetournament_question', full.title)}`, this.wayOut))) return
      if (hasLobby && unit) await tour.lobbyCall('unregister')
      else {
        const reply = await (full.service
          ? tour.call('reg', { on: 0 })
          : tour.command('register', { event: tour.id, on: 0 }))
        tellReply(reply)
        if (!reply.ok) return
        toast('{Youarenotregistered}')
        await tour.askMyTeam()
      }
    })
  }

  private async alone(act: () => Promise<void>): Promise<void> {
    if (this.isBusy) return
    this.isBusy = true
    this.tour.changed()
    try {
      await act()
    } finally {
      this.isBusy = false
      this.tour.changed()
    }
  }

  private entryCame(): Promise<void> {
    const { state, scope, clock } = this.tour
    return new Promise(resolve => {
      scope.after(clock, ENTRY_PATIENCE, resolve)
      this.tour.watch(() => state.entry?.state === 'reg' && resolve())
      this.tour.changed()
    })
  }

  private async registerClubTeam(offer: Offer, team?: string): Promise<void> {
    const { tour } = this
    const from = place()
    const reply = await tour.enter({ as: 'clubteam', team }, offer)
    if (!reply.ok) return
    if (reply.team_id) return tour.askMyTeam()
    const teams = listOf(reply.teams).map(pair => listOf(pair).map(readText))
    const within = tour.stage
    const chosen = await front().open(() => chooseTeam(teams, within), { from, within, at: this.at })
    if (chosen) await this.registerClubTeam(offer, chosen)
  }

  /** A team of which the service tells no state is made ready for its registration. */
  private warmUp(): void {
    const { myTeam, id } = this.tour.state
    if (!myTeam || myTeam.state || myTeam.id === this.warmedUp) return
    this.warmedUp = myTeam.id
    const fields = { tour_id: wireId(id), team_id: wireId(myTeam.id), warmup: true }
    void API('/tour_regteam', fields, 'internal').then(reply => log(`Team warm-up: ${JSON.stringify(reply)}`))
  }
}
