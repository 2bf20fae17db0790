import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import { phraseWith } from '../../base/text'
import { getMyTeam } from '../../core/core'
import { core } from '../../core/state'
import type { User } from '../../core/users/user'
import { isGuest, session } from '../../gate/session'
import { type Content, setContent, setPageMarkup } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { importQuietly, loadModule } from '../../runtime/modules/loader'
import {
  createClub,
  createTour,
  createTournament,
  inviteMembers,
  inviteTeam,
  makeNewGame,
  type RoomAction,
  showEventResults,
  showPlayers,
  showPuzzles,
  startAnalysis,
} from './actions'
import { Landing } from './landing'
import { type Offers, offersOf } from './offers'
import type { RoomView } from './view'

declare global {
  interface Window {
    /** The page that embeds the client may put its own footer under the home room. */
    homeFooter?: () => string | undefined
  }
}

/** The buttons and panels that a room offers to whoever looks at it. Each is built when it is first wanted. */
export class Controls {
  private readonly gamePanel = construct('.flexline.gamepanel.sheet.importantsize.portrait_spaceevenly.display_none')
  private readonly doorButtons = construct('.doorbuttons.hideempty')
  private readonly made = new Map<keyof Offers, HTMLElement>()
  private readonly landing: Landing
  private footer: HTMLElement | undefined

  constructor(private readonly view: RoomView) {
    view.headersArea.append(this.gamePanel)
    construct('.favorites.hideempty', this.gamePanel)
    view.doors.area.after(this.doorButtons)
    this.landing = new Landing(view.holder)
    if (env.LOCALTEST)
      void importQuietly(() => import('./test-buttons'), 'test buttons').then(({ makeTestButtons }) =>
        this.doorButtons.after(makeTestButtons(view)),
      )
  }

  showFooter(on: boolean): void {
    // An element with this id is a member of the window too.
    const html = on && !this.footer && typeof window.homeFooter === 'function' && window.homeFooter()
    if (html) setPageMarkup((this.footer = construct('.flexline.homefooter', this.view.doorsTableArea)), html)
    if (this.footer) this.footer.hidden = !on
  }

  /** Shows what the room in view offers to the user of this moment. */
  check(): void {
    const { viewRoom: room, promoArea, headersArea } = this.view
    if (!room?.isKnown) {
      this.clear()
      return
    }
    const { team } = room
    const offers = offersOf({
      full: room.full,
      club: team,
      clubNumber: room.club,
      tournament: room.tournament,
      role: room.club && getMyTeam(room.club),
      hasClubs: !this.view.clubs.isEmpty,
      isAdmin: core.ADMIN,
      edition: { isTest: env.LOCALTEST, isOzvena: env.OZVENA, isZentola: env.ZENTOLA, promo: coreParams().promo },
    })
    showPlay(offers.play)

    const put = (name: keyof Offers, parent: HTMLElement, content: Content, action: RoomAction) =>
      this.put(name, offers[name], parent, content, action)
    put('analysis', promoArea, '🔍 {Analysis}', startAnalysis)
    put('bridgeAnalysis', this.doorButtons, '🔍 {Analysis}', startAnalysis)
    put('puzzles', this.doorButtons, '🧩 {Puzzles}', showPuzzles)
    put('eventResults', this.doorButtons, '📋 {Results}', showEventResults)
    put('createClub', promoArea, '🎩 {Createclub}', createClub)
    put('inviteFirst', this.doorButtons, phraseWith('Inviteto', team?.getShowName ?? ''), inviteMembers)
    put('inviteByMail', this.doorButtons, '➕ {Invite}', inviteTeam)
    put('createTour', this.doorButtons, '🛡 {Createtourney}', createTour)
    put('newGame', this.gamePanel, markup`${icon('add')} ${gameLabel(team)}`, makeNewGame)
    put('newTournament', this.gamePanel, markup`${icon('add')} {Tournament}`, createTournament)
    put('playersChat', this.gamePanel, markup`${icon('users')} {Players}`, showPlayers)
    this.checkEmptiness()
    void makeVisible(this.gamePanel, offers.newGame)
    this.showClosed(offers.closedNotice, headersArea)
    void loadModule('mods/hints').then(hints => hints?.Hint.update(`${session.uid} ${team?.id}`))

    const hasLanding = this.landing.check(!room.full.back && (!session.uid || this.view.clubs.isEmpty))
    this.view.doorsTableArea.hidden = hasLanding || this.view.isTourFinished
    promoArea.hidden = hasLanding || !offers.promotion
  }

  /** What the former room offered is not this one's, about which nothing is known yet. */
  private clear(): void {
    showPlay(false)
    for (const control of this.made.values()) control.remove()
    void makeVisible(this.gamePanel, false)
  }

  /** In an empty room a new game is the thing to do. */
  checkEmptiness(): void {
    const isEmpty = this.view.tables.count === 0
    this.made.get('newGame')?.classList.toggle('default', isEmpty)
    this.gamePanel.classList.toggle('rem2', isEmpty)
  }

  /** Shows or hides one control; its text follows the room. */
  private put(name: keyof Offers, on: boolean, parent: HTMLElement, content: Content, action: RoomAction): void {
    let button = this.made.get(name)
    if (!button && !on) return
    if (!button) {
      button = construct(`button.${name.toLowerCase()}`)
      button.onclick = () => this.view.viewRoom && void action(this.view.viewRoom, button!)
      this.made.set(name, button)
    }
    setContent(button, content)
    if (on) parent.append(button)
    else button.remove()
  }

  private showClosed(on: boolean, parent: HTMLElement): void {
    let notice = this.made.get('closedNotice')
    if (!on) {
      notice?.remove()
      return
    }
    if (!notice) {
      notice = construct('.sheet.closedinfo')
      construct('p {Biginfo_closedclub}', notice)
      construct('button.default.signin[data-execute=login] {Signin}', notice)
      this.made.set('closedNotice', notice)
    }
    parent.append(notice)
    notice.querySelector<HTMLElement>('.signin')!.hidden = !isGuest()
  }
}

/** Whoever is alone in a club reads why nobody will come. */
function gameLabel(club: User | undefined): Content {
  if (Number(club?.members) !== 1) return '{Game}'
  return markup`{Game}<small class="note">{Clubnoplayersyet,${club?.getShowNameEnc}}</small>`
}

/** The lobby's page has the button, where there is one. */
function showPlay(on: boolean): void {
  const button = document.getElementById('playbutton')
  if (button) void makeVisible(button, on)
}
