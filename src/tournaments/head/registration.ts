import { log } from '../../base/log'
import { place } from '../../base/place'
import { slot } from '../../base/slots'
import { phraseWith } from '../../base/text'
import { API } from '../../core/commands/api'
import { planReply } from '../../core/commands/replies'
import { showResponse } from '../../core/commands/show-response'
import { agreesTo, enterTournament, entryTo } from '../../core/entering'
import { checkAuth, ensureSession } from '../../core/me/sign-in'
import { listOf, readText } from '../../gate/read'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { serviceContent } from '../../lang/clean'
import { askConfirm, toast } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
import { askOnce, showRefusal } from '../asking'
import { chooseTeam, invitationCode } from '../neighbours'
import { robotsPool } from '../robots-pool'
import { wireId } from '../topic/records'
import type { Partners } from './partners'
import { entryPrice, isRobotsPool } from './rules'
import type { Tournament } from './tournament'

/** Makes sure that somebody is signed in, anonymously where the tournament takes that. */
export async function ensureTourSession({ state }: Tournament): Promise<boolean> {
  if (session.uid) return true
  if (state.full.allowsAnonymous && !slot('supaHadAccount')?.() && !(await ensureSession())) toast('{Anonregfailed}')
  if (!session.uid) await checkAuth()
  return Boolean(session.uid)
}

/** Registers the user, or with `on` 0 takes the registration back. */
export function regSend(tour: Tournament, on: 0 | 1, { robot, check }: { robot?: string; check?: boolean } = {}) {
  if (on && !check) void slot('askPushPermission')?.('tournament')
  const action = check ? 'check' : undefined
  const invitationcode = on ? invitationCode(tour.origin) : undefined
  const send = () =>
    tour.state.full.service
      ? tour.call('reg', { on, robot: on ? robot : undefined, action })
      : tour.command('register', { event: tour.id, on, invitationcode, action })
  return on && !check ? enterTournament(tour.id, send) : send()
}

/** Says `done` after a success, and otherwise whatever the reply has to say. */
export function tellResult(reply: Reply, done: string): boolean {
  if (reply.ok && !reply.confirm) {
    toast(done)
    return true
  }
  tellRefusal(reply)
  return false
}

/** What a reply asks for or leads to comes by the core; where it does neither, a word of failure is due. */
export function tellRefusal(reply: Reply): void {
  if (planReply(reply, { me: session.uid, quiet: true }).length > 0) showResponse(reply)
  else if (!reply.told) showRefusal(reply)
}

/** How long a button stays off after a success, while the entry is on its way. */
const ENTRY_PATIENCE = 3000

/** What lies behind the register buttons and the way out. */
export class Registration {
  /** A request is under way: a second click must not pay the fee again. */
  isBusy = false
  private warmedUp = ''

  constructor(
    private readonly tour: Tournament,
    private readonly partners: Partners,
    /** Stands in the tournament's page. */
    private readonly at: Element,
  ) {
    tour.watch(() => this.warmUp())
  }

  /** `shown`: the price that the pressed button named. */
  register(shown = entryPrice(this.tour.state)): Promise<void> {
    return this.alone(async () => {
      const { tour } = this
      if (isRobotsPool(tour.state)) return void robotsPool()?.play?.()
      if (!(await ensureTourSession(tour)) || tour.scope.ended) return
      if (!(await agreesTo(() => entryPrice(tour.state), shown))) return
      const { full } = tour.state
      if (full.isPairs) void this.partners.find()
      else if (full.isTeams) await this.registerTeam()
      else if (tellResult(await regSend(tour, 1), '{Youareregistered}')) await this.entryCame()
    })
  }

  leave(): Promise<void> {
    return this.alone(async () => {
      const { tour } = this
      const { entry, full, hasLobby, unit } = tour.state
      if (entry?.state === 'out' || entry?.state === 'deny') return
      if (!(await askConfirm(`🏃 ${phraseWith('Leavetournament_question', full.title)}`, tour.stage))) return
      if (hasLobby && unit) await tour.lobbyCall('unregister')
      else if (tellResult(await regSend(tour, 0), '{Youarenotregistered}')) await tour.askMyTeam()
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

  private async registerTeam(): Promise<void> {
    const { tour } = this
    const { full, canRegisterTeam, myTeam } = tour.state
    if (full.isMiniTeams) {
      const reply = await regSend(tour, 1)
      if (reply.word) toast(serviceContent(reply.word.replace(/^;\s*/, '')) || '{Error}')
      else if (!reply.ok || reply.confirm) tellRefusal(reply)
    } else if (canRegisterTeam) await this.registerClubTeam()
    else {
      const fields = { tour_id: wireId(tour.id), team_id: myTeam && wireId(myTeam.id) }
      const outcome = await askOnce('/tour_regteam', fields, { payment: entryTo(tour.id) })
      if (outcome.is === 'done') tour.setMyTeam(outcome.reply.participant)
    }
  }

  private async registerClubTeam(team?: string): Promise<void> {
    const { tour } = this
    const from = place()
    const shown = entryPrice(tour.state)
    const fields = { tour_id: wireId(tour.id), team_id: team && wireId(team) }
    const outcome = await askOnce('/tour_regmyteam', fields, {
      succeeds: reply => reply.teams || reply.team_id,
      payment: entryTo(tour.id),
    })
    if (outcome.is !== 'done') return
    if (outcome.reply.team_id) return tour.askMyTeam()
    const teams = listOf(outcome.reply.teams).map(pair => listOf(pair).map(readText))
    const chosen = await front().open(() => chooseTeam(teams), { from, within: tour.scope, at: this.at })
    if (chosen && (await agreesTo(() => entryPrice(tour.state), shown))) await this.registerClubTeam(chosen)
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
