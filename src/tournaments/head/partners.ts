import { env } from '../../base/env'
import { asWritten, markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { tabStored } from '../../base/storage'
import { phraseWith } from '../../base/text'
import { askUntilAnswered } from '../../core/commands/api'
import { tellReply } from '../../core/commands/asking'
import type { Offer } from '../../core/entering'
import { priceMarkup, withPrice } from '../../core/prices'
import { User } from '../../core/users/user'
import { readText, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { icon } from '../../runtime/icons'
import { construct, hide } from '../../runtime/kit/elements'
import { askConfirm, type BigWindow, makeBigWindow, toast } from '../../runtime/kit/windows'
import { hasModule } from '../../runtime/modules/loader'
import { front } from '../../runtime/shell/front'
import { person, put } from '../drawing'
import { playerAt } from '../lists/players'
import { invitationFlows } from '../neighbours'
import { idsOf } from '../topic/records'
import { ensureTourSession } from './registration'
import { chooseRobot, ROBOT_FACE, showRobotFace } from './robot-partner'
import { canRegNow, isFinished, isReged } from './rules'
import type { Tournament } from './tournament'

declare module '../../base/storage' {
  interface TabKeys {
    /** What the service prepared for pair invitations to a tournament. */
    [key: `invitePrepared_${string}`]: string
  }
}

/** Finding a partner. Each step has three roads: the lobby service, the tournament's own, or the invitation flows. */
export class Partners {
  readonly lookers = construct('.tourcard.partners[hidden][data-help=tour.partners]')
  readonly blocks = construct('.partnerblocks')
  /** By whom it was prepared for: the recent partners are the person's own. */
  private readonly prepared = new Map<string, unknown>()
  /** Whose invitation is in view, for as long as it stands, and whose come after it. */
  private inView: { from: string; stands: Scope } | undefined
  private waiting: string[] = []
  private readonly answered = new Set<string>()
  /** Who was in when this was drawn last: their entry may go before the lobby tells of it. */
  private wasIn: string | undefined

  constructor(private readonly tour: Tournament) {
    this.lookers.onclick = ({ target }) => void this.clickLooker(playerAt(target))
    this.blocks.onclick = ({ target }) => void this.clickExpert(playerAt(target))
    tour.watch(() => this.draw())
    tour.on('mylobby', value => void this.lobbyEvent(recordOf(value)))
    tour.on('inviters', ids => void this.answerInvitations(idsOf(ids)))
  }

  private get robots() {
    return this.tour.state.robots.filter(({ partner }) => partner)
  }

  private draw(): void {
    const { state, id } = this.tour
    const { full } = state
    if (state.unit || state.entry?.state === 'reg') this.wasIn = state.me.uin
    if (state.hasLookers || full.isPairs) {
      put(
        this.lookers,
        markup`<h2>{Partnerswanted}</h2><ozu-players data-item="event_${id}.lookpartner" data-size="64"
          data-textonpicture="1" data-noinfo="1" data-closest=".partners"></ozu-players>`,
      )
    }
    // Once nobody can register, nobody can be asked.
    this.blocks.hidden = !full.isPairs || !canRegNow(state) || isReged(state)
    if (!full.isPairs || isFinished(state)) return
    if (!this.blocks.firstChild) this.buildBlocks()
    if (canRegNow(state) && env.AUTH && !full.service) void this.prepare()
  }

  private buildBlocks(): void {
    const { id, state } = this.tour
    const experts = markup`<div class="tourcard partners experts" hidden><h2>{Experts}</h2><ozu-players data-noinfo="1"
      data-item="experts_bridge.available" data-datatype="expert" data-size="64" data-closest=".experts"></ozu-players></div>`
    put(
      this.blocks,
      markup`<div class="tourcard partners myinvitations" hidden><h2>{Myinvitations}</h2><ozu-invitations
        data-scope="mine" data-origin="${id}" data-closest=".myinvitations"></ozu-invitations></div>${
          state.full.game === 'bridge' && experts
        }`,
    )
    const list = this.blocks.querySelector<HTMLElement>('.experts ozu-players')
    this.blocks.querySelector<HTMLElement>('ozu-invitations')!.onchange = told => {
      if (list) list.dataset.ignore = readText((told as { _list?: unknown })._list)
    }
  }

  private async prepare(): Promise<void> {
    const { prepared, tour } = this
    const { uin } = tour.state.me
    if (prepared.has(uin)) return
    const key = `invitePrepared_${tour.id}_${uin}` as const
    const kept = tabStored.json(key)
    prepared.set(uin, kept)
    if (kept) return
    const isWanted = () => !tour.scope.ended && tour.state.me.uin === uin
    const reply = await askUntilAnswered('/inviteprepare', { origin: `tourpair.${tour.id}` }, isWanted)
    if (!reply?.ok) return
    prepared.set(uin, reply)
    tabStored.setJson(key, reply)
  }

  // ---- Choosing

  /** What the register button of a pair tournament opens. */
  async find(offer: Offer): Promise<void> {
    const { tour } = this
    const { full } = tour.state
    if (!full.service) {
      const { fast } = recordOf(this.prepared.get(tour.state.me.uin))
      const popular = Object.values(fast ?? {}).flatMap(partner => textOf(recordOf(partner).uin) ?? [])
      return (await invitationFlows())?.inviteTourPartner({
        tourid: tour.id,
        full: full.given,
        popular,
        within: offer.moment,
      })
    }
    const answer = await this.askWhom(offer)
    if (answer === 'robot') return this.playWithRobot(offer)
    const partner = /^user:(.+)$/.exec(answer)?.[1]
    if ((!partner && answer !== 'looking') || !(await ensureTourSession(tour))) return
    const reply = await tour.enter({ as: 'host', partner }, offer)
    const done = reply.entry ? '{Youareregistered}' : partner ? '{Invitationsent}' : '{Lookingforapartner}'
    if (reply.ok || reply.entry) toast(done)
  }

  private askWhom({ moment }: Offer): Promise<string> {
    const { robots } = this
    if (robots.length > 0) showRobotFace(robots)
    // Only the editions with the hosted database can search for people.
    const search = markup`<ozu-searchselect data-rpc="search_person" data-render="person" data-minlength="2"
      data-filterplaceholder="{Searchplayer}"></ozu-searchselect>`
    const robot = markup`<button type="button" class="choice" data-closeselect="robot">${person(ROBOT_FACE, {
      size: 32,
      layout: 'row',
      caption: 'full',
    })}<span class="soft">{Openbridgerobot}</span></button>`
    const window = makeBigWindow(
      { repeatid: 'tourfindpartner', title: '🤝 {Findapartner}' },
      markup`${hasModule('custom/searchselect') && search}<div class="column choices">${robots.length > 0 && robot}
        <button type="button" class="choice" data-closeselect="looking">${icon('search')}{Lookingforapartner}</button></div>`,
    )
    window.onclick = event => {
      const id = (event.target as Element).closest<HTMLElement>('a[data-id]')?.dataset.id
      if (!id) return
      event.preventDefault()
      event.stopPropagation()
      void hide(window, `user:${id}`)
    }
    return window.promiseShow(moment)
  }

  /** Whoever has pressed a face has read no price. */
  private async playWithRobot(offer: Offer = { ...this.tour.entrance.offer, price: undefined }): Promise<void> {
    const { tour } = this
    const robot = await chooseRobot(this.robots, offer.moment)
    if (!robot || !(await ensureTourSession(tour))) return
    if ((await tour.enter({ as: 'player', robot }, offer)).ok) toast('{Youareregistered}')
  }

  private async clickLooker(user: string | undefined): Promise<void> {
    const { tour } = this
    const { full, hasLobby } = tour.state
    if (user === ROBOT_FACE) return this.playWithRobot()
    if (!user || !(await ensureTourSession(tour))) return
    if (user !== session.uid) {
      if (!hasLobby) await (await invitationFlows())?.confirmInvite({ tourid: tour.id, full: full.given, user })
      else await this.joinLooker(user)
    } else if (hasLobby) await tour.lobbyCall('unregister')
    else if (full.service) tellReply(await tour.call('lookingpartner', { on: 0 }))
    else await (await invitationFlows())?.lookForPartner(tour.id)
  }

  /** A slip on somebody's face invites nobody. Who is invited enters both by accepting. */
  private async joinLooker(partner: string): Promise<void> {
    const { tour } = this
    const { offer } = tour.entrance
    const cost = offer.price && markup`<br>{Entryfee}: ${priceMarkup(offer.price)}`
    const question = markup`${phraseWith('Invitepartner_question', User.set(partner)?.getShowName ?? '')}${cost}`
    if (!(await askConfirm(question, offer.moment))) return
    if ((await tour.enter({ as: 'host', partner, isLooking: true }, offer)).ok) toast('{Invitationsent}')
  }

  private async clickExpert(user: string | undefined): Promise<void> {
    const { state, id } = this.tour
    if (!user || !canRegNow(state) || isReged(state)) return
    await (await invitationFlows())?.confirmInvite({ type: 'tourpair', tourid: id, full: state.full.given, user })
  }

  // ---- Invitations of the lobby service

  /** The service may keep its last event for long: what is true now, it says when it is asked. */
  private async lobbyEvent({ kind, from, reason }: Readonly<Record<string, unknown>>): Promise<void> {
    const { state, entrance } = this.tour
    if (kind === 'invite') {
      // This is another invitation; what is only listed may be one that was answered meanwhile.
      this.answered.delete(readText(from))
      // Whoever has left by themselves loses nothing when it is taken back.
      this.wasIn = undefined
    }
    const reply = await this.tour.refreshLobby()
    const isIn = reply ? reply.unit : state.hasLobby || entrance.isIn
    if (isIn || kind !== 'withdrawn' || this.wasIn !== state.me.uin) return
    this.wasIn = undefined
    toast(reason === 'closed' ? '{Registrationclosed}' : '{Youarenotregistered}')
  }

  /** One after the other: who is about to answer one must not get another under the finger. */
  private async answerInvitations(inviters: readonly string[]): Promise<void> {
    const { answered, inView, tour } = this
    this.waiting = inviters.filter(id => !answered.has(id) && id !== inView?.from)
    // What was taken back is not accepted any more.
    if (inView && !inviters.includes(inView.from)) inView.stands.end()
    if (inView) return
    for (let from = this.waiting.shift(); from; from = this.waiting.shift()) {
      const stands = tour.stage.child()
      this.inView = { from, stands }
      const answer = await this.answerInvitation(from, stands)
      this.inView = undefined
      if (answer) answered.add(from)
      // Whoever has a partner now is free for nobody else.
      if (answer === 'accept') this.waiting = []
    }
  }

  /** Undefined when it is still to be answered. */
  private async answerInvitation(from: string, stands: Scope): Promise<'accept' | 'decline' | undefined> {
    const { tour } = this
    let { offer } = tour.entrance
    const ask = () => {
      offer = tour.entrance.offer
      const moment = offer.moment.child()
      stands.add(() => moment.end())
      return this.showInvitation(from, offer).promiseShow(moment)
    }
    const answer = await front().open(ask, { within: stands })
    if ((answer !== 'accept' && answer !== 'decline') || !(await ensureTourSession(tour))) return undefined
    const reply =
      answer === 'accept'
        ? await tour.enter({ as: 'partner', from }, offer)
        : await tour.lobbyCall('answer', { from, answer })
    return reply?.ok ? answer : undefined
  }

  private showInvitation(from: string, { price }: Offer): BigWindow {
    const { title } = this.tour.state.full
    return makeBigWindow(
      { repeatid: 'lobbyinvite', title: title ? asWritten(title) : '{Tournament}' },
      markup`<div class="column inviter">${person(from, { size: 96, caption: 'full' })}<p>{invitesinapair}</p></div>
        <div class="buttons"><button type="button" data-closeselect="decline">{Decline}</button>
        <button type="button" class="primary" data-closeselect="accept">${withPrice('{Accept}', price)}</button></div>`,
    )
  }
}
