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
import { canLeave, canRegNow, isRobotsPool } from './rules'
import type { Tournament } from './tournament'

/** Makes sure that somebody is signed in, anonymously where the tournament takes that. */
export async function ensureTourSession({ state }: Tournament): Promise<boolean> {
  if (session.uid) return true
  if (state.full.allowsAnonymous && !slot('supaHadAccount')?.() && !(await ensureSession())) toast('{Anonregfailed}')
  if (!session.uid) await checkAuth()
  return Boolean(session.uid)
}

/** What lies behind the register buttons and the way out. */
export class Registration {
  /** A request is under way: a second click must not pay the fee again. */
  isBusy = false
  private warmedUp = ''
  /** Lasts as long as the user can leave. */
  private wayOut: Scope | undefined
  /** The team that the user enters with, and how long it is theirs and can enter. */
  private wayIn: { team: string | undefined; lasts: Scope } | undefined

  constructor(
    private readonly tour: Tournament,
    private readonly partners: Partners,
    /** Stands in the tournament's page. */
    private readonly at: Element,
  ) {
    tour.watch(() => {
      this.warmUp()
      if (!canLeave(tour.state)) this.wayOut?.end()
      if (this.wayIn?.team !== tour.state.myTeam?.id || !canRegNow(tour.state)) this.wayIn?.lasts.end()
    })
  }

  /** `offer`: what the pressed button said. */
  register(offer: Offer): Promise<void> {
    return this.alone(async () => {
      const { tour } = this
      if (isRobotsPool(tour.state)) return void robotsPool()?.play?.()
      if (!(await ensureTourSession(tour)) || tour.scope.ended) return
      if (tour.state.full.isPairs) void this.partners.find(offer)
      else if (await this.enter(offer)) await tour.entrance.entryCame()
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

  /** Whether an entry was taken. */
  private async enter(offer: Offer): Promise<boolean> {
    const { tour } = this
    const { full, canRegisterTeam, myTeam } = tour.state
    if (full.isTeams && !full.isMiniTeams) {
      // A guest has no team yet, and signs in on the way.
      if (canRegisterTeam || isGuest()) return this.registerClubTeam(offer)
      const { team, lasts } = (this.wayIn = { team: myTeam?.id, lasts: offer.moment.child() })
      const { ok, participant } = await tour.enter({ as: 'team', team }, { ...offer, moment: lasts })
      tour.setMyTeam(participant)
      return Boolean(ok)
    }
    const { ok } = await tour.enter({ as: 'player', code: invitationCode(tour.origin) }, offer)
    if (ok && !full.isTeams) toast('{Youareregistered}')
    return Boolean(ok)
  }

  private async registerClubTeam(offer: Offer, team?: string): Promise<boolean> {
    const { tour } = this
    const from = place()
    const reply = await tour.enter({ as: 'clubteam', team }, offer)
    if (!reply.ok) return false
    if (reply.team_id) {
      await tour.askMyTeam()
      // A team that has only been created is still to be registered.
      return !tour.state.myTeam?.canreg
    }
    const teams = listOf(reply.teams).map(pair => listOf(pair).map(readText))
    const within = tour.stage
    const chosen = await front().open(() => chooseTeam(teams, within), { from, within, at: this.at })
    return Boolean(chosen) && this.registerClubTeam(offer, chosen)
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
