import { Bus } from '../base/bus'
import { env } from '../base/env'
import { log } from '../base/log'
import { asWritten, markup } from '../base/markup'
import { media } from '../base/read-env'
import { stored } from '../base/storage'
import { addressee, type Recipient } from '../core/addressee'
import { API } from '../core/commands/api'
import { isFriendless } from '../core/core'
import { followRecord } from '../core/follow-record'
import { User } from '../core/users/user'
import { listOf, mapOf, numberOf, recordOf } from '../gate/read'
import { isGuest, session } from '../gate/session'
import { dropDownMenu } from '../runtime/kit/dropdown'
import { loadModule } from '../runtime/modules/loader'
import type { PanelFrame } from './frame'
import { OnlineCount } from './online-count'
import { FRIENDS, SavedGroup } from './saved-group'

declare module '../base/bus' {
  interface BusEvents {
    /** The first friend came online. */
    friendsblinked: undefined
  }
}

const FRIENDS_KEY = '_me.friendsonline'
const clubKey = (club: string) => `team_${club}.online`
const identityNow = () => String(session.uid ?? '')

/** The panel's list of people online: the user's friends, or the members of one of the user's clubs. */
export class Groups {
  readonly list = document.createElement('ozu-liveusers')
  private clubs: ReadonlySet<string> = new Set()
  private readonly saved = new SavedGroup(stored, identityNow)
  private readonly online: OnlineCount
  private identity = identityNow()
  /** A club's id, or "friends": whom the user has chosen to write to in rooms. */
  private own = FRIENDS
  /** Whom the list shows: the group that was chosen, or the own club that was visited since. */
  private listed = FRIENDS
  /** The club whose room is in view: its people are shown meanwhile. */
  private visited: string | undefined

  constructor(
    private readonly panel: PanelFrame,
    /** The user's clubs became known or changed. */
    private readonly clubsChanged: (clubs: ReadonlySet<string>) => void,
    countChanged: () => void,
    /** Whom the chat falls back to has changed. */
    private readonly changed: () => void,
  ) {
    let before = 0
    this.online = new OnlineCount(() => {
      const { count } = this.online
      if (before === 0) Bus.fire('friendsblinked')
      before = count
      this.list.dataset.count = String(count || '')
      countChanged()
    })
    Object.assign(this.list.dataset, {
      help: 'friends.list',
      caption: '{Friends}',
      icon: 'users',
      key: FRIENDS_KEY,
      detailsub: '1',
      hideself: '1',
      assist: FRIENDS_KEY,
      onclick: 'showchatnotempty',
      empty: '{nooneonline}',
    })
    this.list.style.order = '50'
    this.restore()
    Bus.on(['sessionchanged', 'loggedout', 'loggedin'], () => this.identityChanged())
    Bus.on('sessionchanged', () => this.groupChanged())
    followRecord('_me.myteams', value => this.takeClubs(value))
    Bus.on('friends', () => this.changed())
    this.list.addEventListener('groupchat', ({ target }) => {
      // A press beside the names ends no private talk, and does nothing that the user does not see.
      const isMeant = target !== this.list || !(this.panel.isPhone || addressee.choice?.kind === 'private')
      if (isMeant) this.writeTo()
    })
    this.list.addEventListener('emptyaction', () =>
      isGuest() ? Bus.fire('signin') : loadModule('mods/inv').then(flows => flows?.inviteFriends()),
    )
    document.body.addEventListener('click', ({ target }) => {
      const entry = (target as Element).closest<HTMLElement>('[data-teamswitch]')
      if (entry?.dataset.teamswitch) this.switchTo(entry.dataset.teamswitch)
    })
  }

  get count(): number {
    return this.online.count
  }

  /** The club whose members are shown; undefined for friends. */
  get club(): string | undefined {
    const shown = this.visited ?? this.listed
    return shown === FRIENDS ? undefined : shown
  }

  /** The group shown. */
  get asRecipient(): Recipient {
    return recipientOf(this.club ?? FRIENDS)
  }

  /** The group that the user has chosen, whoever is shown. */
  get chosen(): Recipient {
    return recipientOf(this.own)
  }

  /** To whom the user writes in a room. A newcomer has nobody there but the room. */
  get usual(): Recipient | undefined {
    return this.own === FRIENDS && isFriendless() ? undefined : this.chosen
  }

  /** Shows the members of the club whose room is in view. Those of an own club stay, and nobody writes to them for that. */
  visit(club: string | undefined): void {
    if (club === this.visited) return
    log(`rightpanel: visited team ${club ?? 'none'}`)
    this.visited = club
    this.keepVisited()
    this.show()
  }

  private keepVisited(): void {
    const { visited } = this
    if (visited && this.clubs.has(visited)) this.keep(visited)
  }

  private keep(group: string): void {
    this.listed = group
    this.saved.save(group, this.own, group === FRIENDS ? undefined : nameOf(group) || group)
  }

  /** The clubs to choose from, under the tab of the list. */
  openMenu(cell: HTMLElement): void {
    const { lastClub } = this.saved
    const clubs = [...this.clubs].sort((a, b) => Number(b === lastClub) - Number(a === lastClub))
    if (clubs.length === 0 && !this.club) {
      log('rightpanel: reclick friends/team tab — no teams (_me.myteams empty)')
      return
    }
    log(`rightpanel: reclick friends/team tab — menu: ${this.club ? 'friends, ' : ''}${clubs.join(', ')}`)
    const friends = markup`<span data-teamswitch="${FRIENDS}">{Friends}</span>${clubs.length > 0 && markup`<hr>`}`
    const entries = clubs.map(club => {
      const name = asWritten(nameOf(club) || club)
      return markup`<span data-teamswitch="${club}" data-origin="team_${club}" data-noinfo="1">${name}</span>`
    })
    dropDownMenu(markup`${this.club && friends}${entries}`, null, { target: cell })
  }

  /** The user turns to the group shown. */
  writeTo(isFocused = true): void {
    const group = this.asRecipient
    log(`rightpanel: groupchat -> recipient=${group.recipient} title=${group.title}`)
    addressee.choose(group)
    const { chat, shell, visible, isPhone } = this.panel
    if (isFocused && (visible || (isPhone && shell.goto('chat')))) chat.focus()
  }

  private switchTo(group: string): void {
    this.choose(group)
    // On a phone the list fills the page, and nobody would see whom the chat turns to.
    if (!this.panel.isPhone) this.writeTo(media('mediaPanelSplit').matches)
  }

  private choose(group: string): void {
    log(`rightpanel: switch to ${group}`)
    this.own = group
    this.visited = undefined
    this.keep(group)
    this.show()
  }

  // ---- What the list shows

  private show(): void {
    const { list, club } = this
    list.dataset.caption = club ? nameOf(club) || (club === this.listed && this.saved.name) || club : '{Friends}'
    list.dataset.key = club ? clubKey(club) : FRIENDS_KEY
    this.addClubExtras()
    this.groupChanged()
    if (club) void User.whenloaded(`team_${club}`)?.then(() => club === this.club && this.takeName(club))
  }

  private takeName(club: string): void {
    const name = nameOf(club)
    if (!name) return
    this.list.dataset.caption = name
    if (club === this.listed) this.saved.saveName(name)
    this.addClubExtras()
  }

  /** Small clubs can show their absent members too. */
  private addClubExtras(): void {
    const { club, list } = this
    const members = club && numberOf(User.getTeam(club)?.members)
    if (members) list.dataset.allcount = String(members)
    else delete list.dataset.allcount
    list.loadAll = env.OZVENA || !club ? undefined : () => loadMembers(club)
  }

  /** Counts the group shown; an empty list says what can be done about it. */
  private groupChanged(): void {
    const { dataset } = this.list
    const forGuest = isGuest() && !this.club
    dataset.empty = forGuest ? '{Signintoseefriends}' : '{nooneonline}'
    const action = forGuest ? '{Signin}' : this.club ? '' : '{Invitefriends}'
    if (action) dataset.emptyAction = action
    else delete dataset.emptyAction
    dataset.chat = 'byicon'
    dataset.menu = this.clubs.size > 0 || this.club ? '1' : ''
    this.online.follow(dataset.key)
    this.changed()
  }

  // ---- Whose list it is

  private restore(): void {
    this.listed = this.saved.read() ?? FRIENDS
    this.own = this.saved.written ?? FRIENDS
    this.show()
  }

  private takeClubs(value: unknown): void {
    const former = this.clubs
    this.clubs = new Set(mapOf(value).keys())
    this.clubsChanged(this.clubs)
    // Emptied records say nothing about the next user's clubs.
    if (value !== undefined) this.checkClubs(former)
    this.groupChanged()
  }

  /** A club that the user has left gives way to friends; lines for another one go on to it. */
  private checkClubs(former: ReadonlySet<string>): void {
    addressee.leave(to => [...former].some(club => to === `team_${club}` && !this.clubs.has(club)))
    // Who the user is may have become known after the panel was made.
    if (this.listed === FRIENDS) this.restore()
    const isLeft = (group: string) => group !== FRIENDS && !this.clubs.has(group)
    const left = [this.own, this.listed].find(isLeft)
    if (!left) {
      this.keepVisited()
      return
    }
    log(`rightpanel: restored team ${left} — no longer a member, back to friends`)
    if (isLeft(this.own)) this.own = FRIENDS
    this.keep(isLeft(this.listed) ? this.own : this.listed)
    this.show()
  }

  private identityChanged(): void {
    const identity = identityNow()
    const former = this.identity
    if (identity === former) return
    this.identity = identity
    if (!former) {
      this.saved.read()
      return
    }
    log(`rightpanel: identity ${former} -> ${identity || 'none'}`)
    this.saved.read()
    if (!identity) this.saved.forget()
    if (!this.club) return
    log('rightpanel: identity changed — group back to friends')
    this.own = this.listed = FRIENDS
    this.visited = undefined
    this.show()
  }
}

const recipientOf = (group: string): Recipient =>
  group === FRIENDS
    ? { recipient: FRIENDS, title: '{Friends}' }
    : { recipient: `team_${group}`, title: nameOf(group) || group }

const nameOf = (club: string): string => User.setTeam(club)?.getShowName ?? ''

async function loadMembers(club: string): Promise<readonly unknown[] | undefined> {
  const reply = await API('team_getuserlist', { team_id: club, maxnumber: 50 }, 'internal')
  if (!reply?.ok) return undefined
  return listOf(recordOf(reply.result).users ?? reply.users)
}
