/*
 * Draws the club's part of the page header and keeps it current as teams, titles and logins
 * change. Each update redraws the slot and, for a helper, fetches the club's management details,
 * which are stored on the club's own record. The hints read the rent balance and the options from
 * that record, so they are refreshed after it is filled. A click on a team title leads to the
 * management window or, for a plain member, to the list of members.
 */
import { Bus, type BusEvents } from '../../base/bus'
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { API, type ApiReply } from '../../core/commands/api'
import type { User } from '../../core/users/user'
import { numberOf, recordOf } from '../../gate/read'
import { session } from '../../gate/session'
import type { ClubView } from '../../lobby/room/club-line'
import { dataset } from '../../runtime/attributes'
import { showBalance } from '../../runtime/badges/amounts'
import { makeVisible } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import { put } from '../drawing'
import { isClub, loadAdmin, nameOf, refreshHints, styled, symbolOf } from './club'
import { provideHints } from './hints'

declare module '../../core/users/user' {
  interface User {
    /**
     * Undefined before the first request and again after a failed one; in both cases the next
     * update asks.
     */
    adminLoaded?: 'loading' | 'loaded' | undefined
    /** The club's account with the site, from which its rent is paid. */
    crell_balance?: number | undefined
    /** By their dotted names: "accounts.maxlimit". */
    options?: Readonly<Record<string, unknown>> | undefined
  }
}

/** The club's part of the header: the trial, the user's balance, the way to manage it. It lives as long as the view. */
export class TeamLine {
  private title: unknown = env.pendingHeaderTitle

  constructor(private readonly view: ClubView) {
    // Kept in a field because drawing happens later, after a promise, and needs the latest title
    // then.
    Bus.on('settitle', title => (this.title = title))
    Bus.on(['checkmyteams', 'loggedin', 'loggedout', 'hintsloaded', 'settitle'], () => this.update())
    Bus.on('headclick', click => this.headClicked(click))
    provideHints(view)
    this.update()
    // The hints took the present rights as their starting point, so a club already in view would
    // not register as a change. They are asked for here instead.
    if (view.team) void refreshHints()
  }

  update(): void {
    // The header hides the slot with every title, so this comes after it.
    void styled().then(() => this.draw())
    const club = this.view.team
    if (!club) return
    if (club.isHelper && !club.adminLoaded) void loadHelperInfo(club)
    if (env.ZENTOLA) void explainBalance()
  }

  private draw(): void {
    // Both are looked up at the time of drawing, since club and page may have changed while the
    // styles were awaited.
    const [club, place] = [this.view.team, document.querySelector<HTMLElement>('#myself .clubmine')]
    if (!place) return
    const isInView = club !== undefined && recordOf(this.title).type === 'team'
    void makeVisible(place, isInView)
    if (!isInView) return
    place.dataset.tid = club.id
    put(place, lineMarkup(club))
  }

  private headClicked({ title, event }: BusEvents['headclick']): void {
    const club = this.view.team
    if (title.type !== 'team' || !club || !(club.canAdmin || club.isMember)) return
    // Stopped only once it is certain that the click is handled here; clicks on other titles, or
    // by outsiders, travel on.
    event.stopPropagation()
    void (club.canAdmin ? loadAdmin().then(admin => admin?.teamAdmin(club)) : teamInfo(club))
  }
}

function lineMarkup(club: User) {
  // In a demo club the button names the hint that explainBalance registers under the same id.
  const account = { execute: 'team.member', tid: club.id, hint: club.isDemoclub && 'democlub_balance' }
  return markup`<button type="button" class="trial control display_none${club.isFreetrial && ' visible'}" data-name="${club.id}.freetrial" data-datavisibility data-execute="team.demoClick">{Trial}</button>${
    club.isMember &&
    markup`<button type="button" class="mybalance" title="{Myaccount}"${dataset(account)}><span data-name="${club.id}_user_${session.uid}.balance">${showBalance(club.mybalance ?? 0, club.currency, 'pretty')}</span>${symbolOf(club)}</button>`
  }${
    (club.isHelper || club.isCaptain) &&
    isClub(club) &&
    markup`<button type="button" class="manage control" data-execute="teamadmin.admin" data-tid="${club.id}">{Manageclub}</button>`
  }`
}

async function explainBalance(): Promise<void> {
  const hints = await loadModule('mods/hints')
  hints?.Hint.check({ id: 'democlub_balance', type: 'click', title: '{Myaccount}', biginfo: '{Biginfo_myclubaccount}' })
}

async function loadHelperInfo(club: User): Promise<void> {
  // Set before the request goes out, so updates that arrive meanwhile do not send a second one.
  club.adminLoaded = 'loading'
  const reply = await API('/teamadmin_getinfo', { team_id: club.numericid, light: true }, 'internal')
  club.adminLoaded = reply?.ok ? 'loaded' : undefined
  if (!reply?.ok) return
  takeClubInfo(club, reply)
  await refreshHints()
}

/** Keeps on the club's record what the service tells those who run it. */
export function takeClubInfo(club: User, { crell_balance, crell, trial, options }: ApiReply): void {
  // The flat field wins, then the nested one: without crell_balance, a crell of { balance: 12 }
  // gives 12. With neither it becomes 0, which the hints treat as low rent, unlike undefined.
  club.crell_balance = numberOf(crell_balance) ?? numberOf(recordOf(crell).balance) ?? 0
  club.options = recordOf(options)
  club.setFieldValue('trial', trial)
}

/** The club's people, for a plain member. */
async function teamInfo(club: User): Promise<void> {
  const lists = await loadModule('mods/usersview')
  if (!lists) return
  const [window, view] = lists.makeSelectWindow({
    id: `teaminfo_${club.numericid}`,
    title: nameOf(club),
    picture: club.getPicture,
    withme: true,
    keep: true,
    onclick: env.ZENTOLA ? 'forcechat' : undefined,
  })
  // List and window start together, so the window does not wait for the members to arrive.
  await Promise.all([view.fetch({ team_id: club.numericid }), window.show()])
}
