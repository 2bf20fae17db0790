/*
 * Draws what the tournament page tells the user personally: their entry and place, the register
 * and leave buttons, a round sat out, their team, and the notice that only club members may play.
 * The class offers three separate elements, block, panel and teamBar, and a single draw decides
 * which of them are hidden. Presses go on to the registration, whose busy flag disables the
 * buttons. The functions below the class turn the state into text or markup and leave placing it
 * to draw.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { asWritten, type Markup, markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { phraseWith } from '../../base/text'
import { type Price, withPrice } from '../../core/prices'
import { User } from '../../core/users/user'
import { inlineContent } from '../../lang/clean-inline'
import { formatNumber } from '../../lang/region'
import { icon } from '../../runtime/icons'
import { construct, hide } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
import { iconButton, person, put } from '../drawing'
import { invitedPartners } from '../neighbours'
import { robotsPool } from '../robots-pool'
import type { MyTourEntry } from '../topic/records'
import { myClubs } from './my-clubs'
import type { Registration } from './registration'
import * as rules from './rules'
import type { TourState } from './state'
import type { Tournament } from './tournament'
import type { PageViews } from './views'

/** The user's own part: the entry, the register buttons, the team, and why a stranger cannot play. */
export class MyBlock {
  readonly block = construct('.tourcard.myblock[data-decides]')
  readonly panel = construct('.regpanel[data-decides]')
  readonly teamBar = construct('.tourcard.myteam[hidden]')
  private readonly text = construct('.mytext', this.block)
  private readonly topButton = construct('button.primary[type=button][data-action=reg]', this.block)
  /**
   * The registration is looked up when the button is pressed, so this initialiser does not depend
   * on the constructor having stored it yet.
   */
  private readonly menu = iconButton('signOut', '{Leavetournament}', 'unreg', () => void this.registration.leave())
  private readonly resting = construct('button.resting[type=button]', () => void this.tellResting())
  private readonly centreButton = construct('button.primary.centre[type=button][data-action=reg]', this.panel)
  private readonly clubOnly = construct('.tourcard.clubonly', this.panel, () => this.goToClub())
  private readonly nobody = construct('p.soft {Nobodyplayedthisday}', this.panel)
  /** The user sits a round out. */
  private rest: Scope | undefined

  constructor(
    private readonly tour: Tournament,
    private readonly registration: Registration,
    private readonly views: PageViews,
  ) {
    this.block.append(this.menu, this.resting)
    this.resting.hidden = true
    // Both buttons start the same registration, and drawButtons shows at most one of them. The
    // entrance is read at the press, not when the handler is set.
    for (const button of [this.topButton, this.centreButton]) {
      button.dataset.help = 'tour.register'
      button.onclick = () => void registration.register(tour.entrance.pressed)
    }
    tour.watch(() => this.draw())
    // The centre button names invited partners, who are not read from the tournament's state, so
    // their changes need a redraw of their own.
    tour.scope.add(Bus.on('invitationschanged', tour.changed))
  }

  private draw(): void {
    const { state } = this.tour
    const { entry, full, myTeam } = state
    const isOver = rules.isFinished(state)
    const canReg = rules.canRegNow(state)
    // As long as there are no tables to show, the register button stands in the panel instead of
    // the block.
    const isCentred = canReg && !this.views.hasTables
    const isResting = !isOver && state.resting.includes(state.me.uin)

    this.drawButtons(canReg, isCentred)
    // The block needs a reason to show: an entry in an unfinished tournament, a register button
    // that is not centred, or a round sat out. With registration open, no tables and no entry, it
    // stays hidden and the panel carries the button.
    this.block.hidden = !((entry && !isOver) || (canReg && !isCentred) || isResting)
    this.block.classList.toggle('registered', myTeam?.state === 'reg')
    this.menu.hidden = !rules.canLeave(state)
    this.menu.disabled = this.registration.isBusy
    put(this.text, entry && entryText(state, entry))
    this.followRest(isResting)
    // A bonus of "50" gives "🍵 {Youmissround} · +50". Without a bonus the filter drops the empty
    // part, and the separator with it.
    put(this.resting, ['🍵 {Youmissround}', restingBonus(state)].filter(Boolean).join(' · '))

    this.clubOnly.hidden = !rules.isStranger(state) || !rules.isWaiting(state)
    if (!this.clubOnly.hidden) put(this.clubOnly, clubOnlyText(state))
    this.nobody.hidden = !(isOver && full.isPool && state.standings.length === 0)
    // Reads the hidden flags set above, the one of centreButton by drawButtons, so it has to come
    // after all three are decided.
    this.panel.hidden = this.centreButton.hidden && this.clubOnly.hidden && this.nobody.hidden

    // Either a falsy value or the tournament's and the team's ids joined: tournament 812 and team
    // 4 give "812_4".
    const team = full.isTeams && !isOver && myTeam && `${state.id}_${myTeam.id}`
    this.teamBar.hidden = !team
    put(this.teamBar, team ? markup`<ozu-teambar data-simple="1" data-participant="${team}"></ozu-teambar>` : '')
  }

  private drawButtons(canReg: boolean, isCentred: boolean): void {
    const { state } = this.tour
    // The entrance is told on each draw whether registering is possible, even when both buttons
    // end up hidden, and gives back the price for the caption.
    const caption = registerCaption(state, this.tour.entrance.follow(canReg))
    const invited = state.full.isPairs ? invitedPartners(state.id) : []
    // The name in brackets is added only for a single invited partner. Two invitations list just
    // the nicks, separated by a comma.
    const name = invited.length === 1 && invited[0]?.name
    const waiting = markup`{Waiting}: ${asWritten(invited.map(({ nick }) => nick).join(', ') + (name ? ` (${name})` : ''))}`
    put(this.topButton, caption)
    put(this.centreButton, invited.length > 0 ? waiting : caption)
    this.centreButton.dataset.text = invited.length > 0 ? 'wait' : 'reg'
    this.centreButton.hidden = !isCentred
    this.topButton.hidden = !canReg || isCentred
    this.topButton.disabled = this.centreButton.disabled = this.registration.isBusy
  }

  /**
   * The scope in rest marks that the window was already opened for this rest, so further draws do
   * not open it again. When the rest is over the scope is ended and cleared, and a later one
   * starts anew.
   */
  private followRest(isResting: boolean): void {
    if (isResting && !this.rest) {
      this.rest = this.tour.scope.child()
      void front().open(() => this.tellResting(), { within: this.rest, at: this.block })
    } else if (!isResting) {
      this.rest?.end()
      this.rest = undefined
    }
    this.resting.hidden = !isResting
  }

  private tellResting(): Promise<void> {
    const bonus = restingBonus(this.tour.state)
    const window = makeBigWindow(
      { repeatid: 'tourresting', title: '🍵 {Youmissround}' },
      markup`<p>{Youmissround_full}</p>${bonus && markup`<p class="bonus">${bonus}</p>`}
        <div class="buttons"><button class="default" data-closeselect="ok">{Gotit}</button></div>`,
    )
    // Ties the window to the rest, so that it goes away when the user is no longer sitting out.
    // This holds whether followRest or the button opened it.
    this.rest?.add(() => void hide(window))
    return window.show()
  }

  private goToClub(): void {
    const { owner, club } = this.tour.state.full
    // The owner's place goes first unless ROUTING is set: without a location, an owner with tid 55
    // leads to "team_55". Otherwise the club's page is used, and with no club either the press
    // does nothing.
    if (owner && !env.ROUTING) Bus.fire('golocation', owner.location || `team_${owner.tid}`)
    else if (club) slot('navigate')?.(`/c/${encodeURIComponent(club.id)}`)
  }
}

/**
 * Percentages and empty values stay as they are, other values get a plus sign: "50%" is kept,
 * "0.5" becomes "+0.5".
 */
const restingBonus = ({ full: { missingBonus } }: TourState) =>
  !missingBonus || missingBonus.includes('%') ? missingBonus : `+${missingBonus}`

/**
 * The robots pool is settled first and shows no price. In a team tournament a user who already has
 * a team gets the caption for registering that team, even where the rules speak of a reentry.
 */
function registerCaption(state: TourState, price: Price | undefined): Markup {
  if (rules.isRobotsPool(state)) return markup`${robotsPool()?.myTable?.() ? '{Continue}' : '{Play}'}`
  const { myTeam, full } = state
  const plain = rules.isReentry(state) ? '{Reentry}' : full.isTeams ? '{Createteam}' : '{Register}'
  const ofTeam = myTeam?.name ? phraseWith('Registerteamnamed', myTeam.name) : '{Registerteam}'
  const caption = myTeam && full.isTeams ? ofTeam : plain
  return withPrice(caption, price)
}

const faces = (ids: readonly string[]) => ids.map(id => person(id, { size: 32, layout: 'row', caption: 'first' }))
const done = () => markup`<span class="done">${icon('check')}</span>`

/**
 * The order of the cases decides. The robots pool has a line of its own, then a ready text in the
 * entry outranks anything derived here, and only then does the entry's state count. A user who is
 * out but has a place sees the place instead of being told they are not registered.
 */
function entryText(state: TourState, entry: MyTourEntry): Markup {
  const place = rules.myPlace(state)
  if (rules.isRobotsPool(state)) return markup`${poolText(state, entry, place)}`
  const placed = place && markup`<span class="place"><span class="soft">{Place}:</span> <b>${place}</b></span>`
  if (entry.textstate) return markup`<span>${inlineContent(entry.textstate)}${place && '. '}</span>${placed}`
  if (['out', 'deny'].includes(entry.state)) return placed || markup`<span>{Youarenotregistered}</span>`
  return markup`${state.full.isTeams ? teamText(state, entry) : playerText(state, entry)}${placed}`
}

function playerText({ full, me }: TourState, { state, players = [] }: MyTourEntry): Markup {
  // Stays empty outside pair tournaments, so a single player falls through to the plain registered
  // line.
  const others = full.isPairs ? players.filter(id => id !== me.uin) : []
  if (full.isPairs && state === 'lobby' && others.length === 0) return markup`<span>{Lookingforapartner}</span>`
  return others.length > 0
    ? markup`${done()}<span>{Youand}</span>${faces(others)}`
    : markup`${done()}<span>{Youareregistered}</span>`
}

function teamText(
  { full, myTeam }: TourState,
  { state, count = 0, players = [], invitations = [] }: MyTourEntry,
): Markup {
  // With teamsMin at 4, a count of 3 shows the progress and who is still awaited, while 4 shows
  // the team's name, with a check mark unless the state is "none".
  if (count >= full.teamsMin) {
    return markup`${state !== 'none' && done()}<span>${myTeam ? asWritten(myTeam.name) : ''}${!myTeam?.name && '{Team}'}</span>`
  }
  // Whoever was invited and has joined since is in both lists and must not be shown as awaited.
  const awaited = invitations.filter(id => !players.includes(id))
  return markup`<span>${phraseWith('Playersof', count, full.teamsMin)}</span>${
    awaited.length > 0 && markup`<span class="soft">{Invitations}</span>${faces(awaited)}`
  }`
}

function poolText(state: TourState, entry: MyTourEntry, place: string): string {
  const standing = rules.myStanding(state)
  // The entry's own count outranks the standing. A count of 0 is kept and shown, which is why the
  // part below is tested against undefined. Place 3, score 57.26 and 12 deals give "{Place}: 3 ·
  // {Rating}: 57.3 · {Deals}: 12", with the number in the region's notation.
  const deals = entry.count ?? standing?.played
  const parts = [
    place && `{Place}: ${place}`,
    standing?.score && `{Rating}: ${formatNumber(Number(standing.score), { maximumFractionDigits: 1 })}`,
    deals !== undefined && `{Deals}: ${deals}`,
  ]
  return parts.filter(Boolean).join(' · ')
}

function clubOnlyText({ full: { club, owner } }: TourState): Markup {
  // Falls from the owner's team record to the club's own name, then to the user's loaded clubs; an
  // empty name at one step moves on to the next.
  const name = (owner && User.getTeam(owner.tid)?.getShowName) || club?.name || myClubs()?.get(club?.id ?? '') || ''
  const title = owner
    ? markup`<b data-name="team_${owner.tid}.showname">${asWritten(name)}</b>`
    : markup`<b>${asWritten(name)}</b>`
  // The join button has no handler of its own: the press bubbles up to the clubOnly card, which
  // calls goToClub.
  return markup`${icon('shield')}<span class="column">${title}<span class="soft">{Onlyforclubmembers}</span></span>${
    club?.joining !== 'closed' && markup`<button type="button">{Join}</button>`
  }`
}
