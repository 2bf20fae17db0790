import { Bus } from '../base/bus'
import { env } from '../base/env'
import { log } from '../base/log'
import { asWritten, markup } from '../base/markup'
import { media } from '../base/read-env'
import { stored } from '../base/storage'
import { API } from '../core/commands/api'
import { followRecord } from '../core/follow-record'
import { User } from '../core/users/user'
import { listOf, mapOf, numberOf, recordOf } from '../gate/read'
import { isGuest, session } from '../gate/session'
import { dropDownMenu } from '../runtime/kit/dropdown'
import { loadModule } from '../runtime/modules/loader'
import type { PanelFrame, Recipient } from './frame'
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
  /** The shown club is what the device remembers, and was not compared with the user's clubs. */
  private isRemembered = false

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
    this.groupChanged()
    Bus.on(['sessionchanged', 'loggedout', 'loggedin'], () => this.identityChanged())
    Bus.on('sessionchanged', () => this.groupChanged())
    followRecord('_me.myteams', value => this.takeClubs(value))
    this.list.addEventListener('groupchat', () => this.openChat())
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
    return /^team_(.+)\.online$/.exec(this.list.dataset.key ?? '')?.[1]
  }

  get asRecipient(): Recipient | undefined {
    const { club, list } = this
    if (club) return { recipient: `team_${club}`, title: nameOf(club) || list.dataset.caption || club }
    return list.dataset.key === FRIENDS_KEY ? { recipient: FRIENDS, title: '{Friends}' } : undefined
  }

  /** Shows a club's members, or "friends"; the chat turns to them too unless it is left alone. */
  switchTo(group: string, withChat = true): void {
    this.isRemembered = false
    if (group === FRIENDS) {
      log('rightpanel: switch to friends')
      this.showFriends()
      this.saved.save(FRIENDS)
    } else {
      const name = nameOf(group)
      log(`rightpanel: switch to team ${group} (${name || 'name not loaded'})`)
      this.showClub(group, name || group)
      this.saved.save(group, name || group)
      this.addClubExtras(group)
      void User.whenloaded(`team_${group}`)?.then(() => this.takeName(group))
    }
    if (withChat) this.selectChat()
  }

  /** Points the chat at the group. Who is in the middle of a line only wants to see who is there. */
  selectChat(): void {
    const { chat } = this.panel
    const group = this.asRecipient
    if (!group || chat.input?.value) return
    chat.selectRecipient?.(group.recipient, group.title)
    if (media('mediaPanelSplit').matches) this.openChat()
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

  private openChat(): void {
    const { chat, visible } = this.panel
    const group = this.asRecipient
    if (!chat || !group) return
    log(`rightpanel: groupchat -> recipient=${group.recipient} title=${group.title}`)
    chat.selectRecipient?.(group.recipient, group.title)
    if (visible) chat.focus()
    else log('rightpanel: groupchat click while panel not visible — ether popup not implemented yet')
  }

  // ---- What the list shows

  private showFriends(): void {
    const { list } = this
    list.dataset.caption = '{Friends}'
    list.dataset.key = FRIENDS_KEY
    delete list.dataset.allcount
    list.loadAll = undefined
    this.groupChanged()
  }

  private showClub(club: string, name: string): void {
    this.list.dataset.caption = name
    this.list.dataset.key = clubKey(club)
    this.groupChanged()
  }

  private takeName(club: string): void {
    const name = nameOf(club)
    if (!name || club !== this.club) return
    this.list.dataset.caption = name
    this.saved.saveName(name)
    this.addClubExtras(club)
  }

  /** Small clubs can show their absent members too. */
  private addClubExtras(club: string): void {
    const members = numberOf(User.getTeam(club)?.members)
    if (members) this.list.dataset.allcount = String(members)
    else delete this.list.dataset.allcount
    this.list.loadAll = env.OZVENA ? undefined : () => loadMembers(club)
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
    const group = this.saved.read()
    if (!group || group === FRIENDS) return
    this.isRemembered = true
    this.showClub(group, this.saved.name || group)
  }

  private takeClubs(value: unknown): void {
    const former = this.clubs
    this.clubs = new Set(mapOf(value).keys())
    this.clubsChanged(this.clubs)
    // Emptied records say nothing about the next user's clubs.
    if (value !== undefined) this.checkClub(former)
    this.groupChanged()
  }

  /** A club that the user has left gives way to friends. One that is only visited stays. */
  private checkClub(former: ReadonlySet<string>): void {
    for (const left of former) if (!this.clubs.has(left)) this.panel.chat.leaveRecipient?.(`team_${left}`)
    // Who the user is may have become known after the panel was made.
    if (!this.club) this.restore()
    const { club, isRemembered } = this
    if (!club) return
    this.isRemembered = false
    if (!this.clubs.has(club) && (isRemembered || former.has(club))) {
      log(`rightpanel: restored team ${club} — no longer a member, back to friends`)
      this.switchTo(FRIENDS, false)
      return
    }
    this.addClubExtras(club)
    this.takeName(club)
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
    this.showFriends()
  }
}

const nameOf = (club: string): string => User.setTeam(club)?.getShowName ?? ''

async function loadMembers(club: string): Promise<readonly unknown[] | undefined> {
  const reply = await API('team_getuserlist', { team_id: club, maxnumber: 50 }, 'internal')
  if (!reply?.ok) return undefined
  return listOf(recordOf(reply.result).users ?? reply.users)
}
