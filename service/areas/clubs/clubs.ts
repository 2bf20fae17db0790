/*
 * Answers club requests and keeps each member's place and balance up to date. A request passes a
 * wrapper that finds the club and checks the person's role; its handler then works on the shared
 * club record in the world or on the private books kept beside it. Changes that others must see go
 * through `change` or `publish`, which send out the public record and then tell each member who
 * has an account. Roles are not stored by name: they follow from the list of admins, whose first
 * entry is the manager. `start` ties clubs to invitations and to the chat's silencing.
 */
import { type Answers, type Area, type Commands, DENIED, NOT_FOUND } from '../../area'
import type { Question } from '../../question'
import type { Service } from '../../service'
import { CLUB_GAMES, type Club, DEMO_BALANCE, DEMO_CLUB, publishClub } from '../../world/clubs'
import { Chats } from '../chats'
import { Invitations } from '../invitations'

export type Asked = Question['fields']

/** A member's standing in a club; money is kept in cents. */
export interface Member {
  /**
   * A whole number of cents; it is divided by 100 wherever it leaves for a client.
   */
  cents: number
  maxlimit: number
  comment: string
  /**
   * The Unix time in seconds until which the member may not write in the club's chat; 0 means not
   * muted.
   */
  mute: number
  /** The newest first. */
  history: object[]
}

/** What a club keeps beside its public record. */
export interface Books {
  members: Map<string, Member>
  crells: number
  rake: number
  /** Of the income, the newest first. */
  history: object[]
  /**
   * Keyed by the client's own option names, such as "accounts.maxlimit"; an edit merges its params
   * straight into this record.
   */
  settings: Record<string, unknown>
}

const OK = { ok: true }
/** People of the world follow an invitation after so long. */
const THINKING_MS = 3000
/**
 * Fourteen days, 1,209,600 seconds, because `trialEnd` is kept in Unix seconds and not in the
 * clock's milliseconds.
 */
const TRIAL_SECONDS = 14 * 86_400
/**
 * The key is the club's id, a space and the person's id; the value is in cents, so "12 17" starts
 * at -12.5.
 */
const START_BALANCES: Readonly<Record<string, number>> = {
  '12 17': -1250,
  '12 19': 4000,
  '12 5': 12_050,
  '12 33': -500,
}

/**
 * Club records hold numeric ids while requests carry text, hence the conversion here and in the
 * checks below.
 */
export const runs = (club: Club, uid: string): boolean => club.admins.includes(Number(uid))
/**
 * The demo club may be looked at by anybody; elsewhere it takes an admin.
 */
export const mayLook = (club: Club, uid: string): boolean => club.id === DEMO_CLUB || runs(club, uid)
/**
 * The order of `admins` carries meaning: whoever stands first is the manager, so code that
 * rebuilds the list must keep that place.
 */
export const manages = (club: Club, uid: string): boolean => club.admins[0] === Number(uid)

/** Clubs: who is in them, who runs them, and their settings. */
export class Clubs implements Area {
  /**
   * Filled on demand by `booksOf`, so read through that method and not from the map.
   */
  private readonly books = new Map<number, Books>()
  /**
   * Raised before use, so the first club created here gets 101.
   */
  private lastClub = 100

  constructor(private readonly service: Service) {}

  start(): void {
    const invitations = this.service.area(Invitations)
    // The handler set before is kept and still gets every origin that is no known club. Without
    // this chain, other kinds of invitation would stop working.
    const others = invitations.onJoin
    invitations.onJoin = (origin, uid) => {
      const club = origin.startsWith('team_') && this.find(origin)
      if (club) this.join(club, uid)
      else others?.(origin, uid)
    }
    this.service.area(Chats).isSilenced = (id, uid) => {
      const club = this.find(id)
      // The mute time is in seconds and the clock in milliseconds: 5000 silences until the clock
      // reaches 5,000,000. An unknown club or a person outside it gives NaN, which is never
      // greater, so nobody is silenced by mistake.
      return Number(club && this.memberOf(club, uid)?.mute) * 1000 > this.service.clock.now()
    }
    for (const club of this.service.world.clubs) for (const uid of club.members) this.tell(club, String(uid))
  }

  readonly commands: Commands = {
    getteammembers: ({ team }) => ({ ok: true, users: this.find(team)?.members.map(String) ?? [] }),
  }

  readonly answers: Answers = {
    '/club_checkcreate': ({ uid }) => (this.service.accounts.get(uid)?.isGuest === false ? OK : DENIED),
    '/club_create': ({ fields, uid }) => this.create(String(fields.name ?? '').trim(), uid),
    '/team_getuserlist': ({ fields }) => {
      const club = this.find(fields.team_id)
      return club ? { ok: true, result: { users: club.members } } : NOT_FOUND
    },
    '/getuserlist_moneytransfer': this.forMembers(club => ({ result: { users: club.members } })),
    '/teamadmin_getuserlist': this.forOnlookers(club => {
      const users = club.members.map(id => {
        // The `!` holds because the ids come from the club's own list, and `memberOf` creates a
        // standing for anyone on it.
        const { cents, comment } = this.memberOf(club, String(id))!
        return { id, name: this.nameOf(String(id)), balance: cents / 100, comment }
      })
      return { result: { users } }
    }),
    '/team_getuser': this.forMembers(
      (club, { user_id }, uid) => this.accountOf(club, String(user_id), uid),
      (club, uid) => mayLook(club, uid) || club.members.includes(Number(uid)),
    ),
    '/team_managemember': this.forAdmins((club, { user_id, action }, uid) =>
      this.manage(club, String(user_id), String(action), uid),
    ),
    '/teamadmin_updateuser': this.forAdmins((club, { user_id, data }) => {
      const member = this.memberOf(club, String(user_id))
      // A field left out keeps its present value, so a comment can be changed without sending the
      // limit again. For a person outside the club both stay undefined and the answer is
      // NOT_FOUND.
      const { comment = member?.comment, maxlimit = member?.maxlimit } = data as Asked
      return member ? void Object.assign(member, { comment: String(comment), maxlimit: Number(maxlimit) }) : NOT_FOUND
    }),
    '/teamadmin_getinfo': this.forOnlookers((club, _fields, uid) => {
      const { crells, settings } = this.booksOf(club)
      // Tells the client in advance what the `forManager` guards on these two actions will allow.
      const allowed_actions = { remove: manages(club, uid), resetaccounts: manages(club, uid) }
      return {
        crell: { balance: crells, limit: { value: 20, till: '1' } },
        options: settings,
        allowed_actions,
        ...(club.trialEnd && { trial: { free: club.trialEnd } }),
      }
    }),
    '/teamadmin_resetaccounts': this.forManager(club => {
      // Publishing afterwards is what brings the zero balances to the members, since `tell` sends
      // the balance along with the place.
      for (const member of this.booksOf(club).members.values()) member.cents = 0
      this.publish(club)
    }),
    '/teamadmin_remove': this.forManager(club => {
      const { clubs } = this.service.world
      // `splice(0)` empties the list before the first person is told. `tell` then finds no member
      // and takes the club off that person's list; with the list still full it would put the club
      // back.
      for (const uid of club.members.splice(0)) this.tell(club, String(uid))
      clubs.splice(clubs.indexOf(club), 1)
      this.service.topics.end(`team_${club.id}`)
    }),
    '/teamadmin_getinvitationcode': this.forAdmins((club, _fields, uid) => ({
      invitationcode: this.codeOf(club, uid),
    })),
    '/invite': request => {
      // The form that invites by e-mail calls the club "team".
      const { team, team_id = team } = request.fields
      // The guard is built within the request because `team_id` must be filled in before the club
      // is looked up.
      return this.forAdmins((club, { users, email }, uid) => {
        const guests = email ? this.service.accounts.bySignInId(String(email))?.uid : users
        // No letters leave this machine: an address must be an account's.
        if (!guests) return NOT_FOUND
        // `users` may be one id or a list; wrapping and flattening handles both.
        for (const guest of [guests].flat()) this.invite(club, uid, String(guest))
        return undefined
      })({ ...request, fields: { ...request.fields, team_id } })
    },
    '/teamadmin_setbaseoptions': this.forAdmins((club, { name, picture }) =>
      this.change(club, { name: String(name || club.name), emblem: String(picture || club.emblem) }),
    ),
    '/teamadmin_renamecurrency': this.forManager((club, { currsymbol }) =>
      this.change(club, { currency: String(currsymbol) }),
    ),
    '/teamadmin_getmaxlimit': this.forOnlookers(club => ({
      maxlimit: this.booksOf(club).settings['accounts.maxlimit'],
    })),
    '/teamadmin_setmaxlimit': this.forAdmins((club, { maxlimit }) => {
      this.booksOf(club).settings['accounts.maxlimit'] = maxlimit
    }),
    '/teamadmin_startedit': this.forOnlookers(club => ({
      result: this.booksOf(club).settings,
      currsymbol: club.currency,
      noteditable: [],
      domain_data: { ip: '192.0.2.1', state: { emo: '⚪', text: '' } },
    })),
    '/teamadmin_edit': this.forAdmins((club, { params }) => {
      // `Object.assign` returns the stored settings, so `games` is right even when the params
      // leave it out. It is copied to the public record, which the members' clients see.
      const { games } = Object.assign(this.booksOf(club).settings, params)
      return this.change(club, { games: String(games) })
    }),
  }

  /** An answer for members only; one that gives nothing is "ok". */
  forMembers(answer: Answer, may = (club: Club, uid: string) => club.members.includes(Number(uid))): Answers[string] {
    return ({ fields, uid }) => {
      const club = this.find(fields.team_id)
      // An unknown club is reported before any rights are checked.
      if (!club) return NOT_FOUND
      // The handler's fields come after `ok: true`, so a NOT_FOUND or DENIED that it returns takes
      // precedence. Spreading undefined adds nothing, which leaves a plain ok.
      return may(club, uid) ? { ok: true, ...(answer(club, fields, uid) as object) } : DENIED
    }
  }

  forAdmins(answer: Answer): Answers[string] {
    return this.forMembers(answer, runs)
  }

  /** For what changes nothing. */
  private forOnlookers(answer: Answer): Answers[string] {
    return this.forMembers(answer, mayLook)
  }

  forManager(answer: Answer): Answers[string] {
    return this.forMembers(answer, manages)
  }

  /** By "12", "team_12" or "team.12". */
  find(id: unknown): Club | undefined {
    // Both sides are compared as text, so numbers and strings work alike. A missing id turns into
    // "undefined" and finds no club.
    return this.service.world.clubs.find(club => String(club.id) === String(id).replace(/^team[_.]/, ''))
  }

  booksOf(club: Club): Books {
    // Made anew on each call, so no two clubs share one settings object. Books that already exist
    // keep their own.
    const settings = { games: CLUB_GAMES, 'accounts.maxlimit': 0 }
    const books = this.books.get(club.id) ?? {
      members: new Map(),
      crells: 25,
      rake: club.id === 12 ? 12.5 : 0,
      history: [],
      settings,
    }
    this.books.set(club.id, books)
    return books
  }

  /**
   * Being on the club's list decides; the standing is created at the first look. It stays in the
   * books when a person leaves, so someone who returns finds the old balance and not the starting
   * one.
   */
  memberOf(club: Club, uid: string): Member | undefined {
    if (!club.members.includes(Number(uid))) return undefined
    const { members } = this.booksOf(club)
    const cents = START_BALANCES[`${club.id} ${uid}`] ?? 0
    if (!members.has(uid)) members.set(uid, { cents, maxlimit: 0, comment: '', mute: 0, history: [] })
    return members.get(uid)
  }

  nameOf(uid: string): string {
    return this.service.world.people.get(uid)?.name ?? this.service.accounts.get(uid)?.name ?? uid
  }

  /** Tells a person the own place and balance in the club: "cC$USD40". */
  tell(club: Club, uid: string): void {
    const account = this.service.accounts.get(uid)
    // People of the world without an account have no list of clubs to update.
    if (!account) return
    const member = this.memberOf(club, uid)
    // Drops the old entry while copying the rest. A current member gets a fresh one below; for
    // somebody who has left, the club is simply gone.
    const { [club.id]: _former, ...teams } = account.teams ?? {}
    const role = `c${runs(club, uid) ? 'C' : ''}${manages(club, uid) ? 'D' : ''}`
    // A manager with 4000 cents in a club whose currency is "DEMO" gets "cCD$DEMO40". Without a
    // currency only the role is sent.
    if (member) teams[club.id] = club.currency ? `${role}$${club.currency}${member.cents / 100}` : role
    account.teams = teams
    this.service.topics.setMap(`user#${uid}`, 'myteams', teams)
  }

  /**
   * Writes into the shared record before publishing. It returns undefined, so a handler can pass
   * the result on as a plain ok.
   */
  change(club: Club, fields: Partial<Club>): undefined {
    this.publish(Object.assign(club, fields))
  }

  private publish(club: Club): void {
    publishClub(this.service.topics, club)
    for (const uid of club.members) this.tell(club, String(uid))
  }

  private create(name: string, uid: string): object {
    const { world, accounts } = this.service
    // Comparing with `false` also turns away a person who has no account at all, not just guests.
    if (!name || accounts.get(uid)?.isGuest !== false) return DENIED
    if (world.clubs.some(club => club.name === name)) return { ok: false, error: '{Clubnametaken}' }
    // The founder is the first and only admin, which by the order rule makes them the manager.
    const club = {
      id: ++this.lastClub,
      name,
      members: [Number(uid)],
      admins: [Number(uid)],
      currency: 'DEMO',
      emblem: '',
      trialEnd: Math.floor(this.service.clock.now() / 1000) + TRIAL_SECONDS,
    }
    world.clubs.push(club)
    this.publish(club)
    return { ok: true, tid: club.id }
  }

  private join(club: Club, uid: string): void {
    // A second join, say from an invitation used twice, changes and publishes nothing.
    if (!this.memberOf(club, uid)) this.change(club, { members: [...club.members, Number(uid)] })
  }

  private codeOf(club: Club, uid: string): string {
    return this.service.area(Invitations).codeFor(`team_${club.id}`, uid)
  }

  /** Somebody with an account gets the link in a message; the world's people simply come. */
  private invite(club: Club, sender: string, guest: string): void {
    const { accounts, scope, clock, world } = this.service
    const link = `/c/${club.id}?${this.codeOf(club, sender)}`
    // An account takes precedence over a person of the world with the same id. A guest who is
    // neither gets no message and does not join.
    if (accounts.get(guest)) this.service.area(Chats).write(sender, guest, `${club.name}: ${link}`)
    else if (world.people.has(guest)) scope.after(clock, THINKING_MS, () => this.join(club, guest))
  }

  private allowed(club: Club, uid: string, viewer: string): Record<string, unknown> {
    const cents = this.memberOf(club, uid)?.cents
    // Nobody acts on themselves or on the manager, and only admins act at all.
    if (!runs(club, viewer) || uid === viewer || manages(club, uid)) return {}
    // For an admin who is not the manager this is false, and spreading false adds no rights.
    const byManager = manages(club, viewer) && {
      upgrade_helper: !runs(club, uid),
      downgrade_player: runs(club, uid),
      upgrade_cap: true,
      transfer: true,
    }
    // An open balance gives text in place of true, such as "balance 40" for 4000 cents. `manage`
    // accepts nothing but true, so the person can't be dismissed until the balance is 0.
    const fire = cents ? `balance ${cents / 100}` : true
    return { manage: true, comment: true, request: true, mute: true, unmute: true, fire, ...byManager }
  }

  private accountOf(club: Club, uid: string, viewer: string): object {
    const member = this.memberOf(club, uid)
    // In the demo club an outsider is shown a demo balance; in other clubs there is nothing to
    // find.
    if (!member) return club.id === DEMO_CLUB ? { account: { balance: DEMO_BALANCE } } : NOT_FOUND
    // Everyone may see the own record; another's takes an admin, or the demo club.
    if (uid !== viewer && !mayLook(club, viewer)) return DENIED
    const { cents, maxlimit, comment, mute, history } = member
    return {
      account: { balance: cents / 100, maxlimit, comment: runs(club, viewer) ? comment : '' },
      allowed_actions: this.allowed(club, uid, viewer),
      state: manages(club, uid) ? 'cap' : runs(club, uid) ? 'helper' : 'player',
      mute,
      lasttransactions: { __type: 'datalist', __data: history.slice(0, 5) },
      ...(club.id === 12 && { gamestat_month: { bridge: 14.5, pref: -6 }, rakestat_month: { pref: 1.2 } }),
      canviewotheraccounts: runs(club, viewer),
    }
  }

  private manage(club: Club, uid: string, action: string, viewer: string): object | undefined {
    const member = this.memberOf(club, uid)
    // Must be exactly true: this turns away unknown actions, and also the text that `allowed`
    // gives for dismissing somebody with a balance.
    if (!member || this.allowed(club, uid, viewer)[action] !== true) return DENIED
    const others = (ids: number[]) => ids.filter(id => id !== Number(uid))
    if (action.endsWith('mute'))
      member.mute = action === 'mute' ? Math.floor(this.service.clock.now() / 1000) + 3600 : 0
    else if (action === 'upgrade_helper') club.admins.push(Number(uid))
    else club.admins = action === 'upgrade_cap' ? [Number(uid), ...others(club.admins)] : others(club.admins)
    if (action === 'fire') club.members = others(club.members)
    // Needed on its own because `change` tells only current members, and a dismissed person is no
    // longer among them.
    this.tell(club, uid)
    return this.change(club, {})
  }
}

/**
 * What it returns is merged into the reply by `forMembers`: an object of fields, a refusal, or
 * nothing for a plain ok.
 */
type Answer = (club: Club, fields: Asked, uid: string) => unknown
