/*
 * Answers the client's commands and requests about how people relate: friends, mutes, search and
 * ratings, and serves a profile page. Friends are kept on the account and mutes in a map here; a
 * change to either is edited into the topic `user#<uid>`, so a successful change has no reply of
 * its own. `welcome` puts the whole mute list into that topic. Ratings are not stored: they are
 * calculated from the id, and the ratings request and the profile page share that calculation.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { type Account, FIRST_NEW_ID } from '../accounts'
import { type Answers, type Area, type Commands, NOT_FOUND } from '../area'
import { type Say, sendFacts } from '../facts-page'
import type { Service } from '../service'
import { type Person, spellings } from '../world/people'

/**
 * The order matters: `ratingsOf` works with each game's position, so a game put in the middle
 * changes the numbers of those after it.
 */
const RATED_GAMES: Record<string, Parameters<Say>> = {
  bridge: ['Bridge', 'Бридж'],
  pref: ['Preferans', 'Преферанс'],
  chess: ['Chess', 'Шахматы'],
  bg: ['Backgammon', 'Нарды'],
  durak: ['Durak', 'Дурак'],
  domino: ['Dominoes', 'Домино'],
  poker: ['Poker', 'Покер'],
}
/**
 * Used when the client sends no `maxnumber`, or one that is zero or not a number.
 */
const LONGEST_LIST = 200

/** What people are to each other: friends, the muted, ratings, and finding somebody. */
export class People implements Area {
  /**
   * From the person who mutes to the ids they have muted. It lives in memory only.
   */
  private readonly mutes = new Map<string, Set<string>>()

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    addtofriend: ({ data = '' }, uid) => this.befriend(uid, data, true),
    removefriend: ({ data = '' }, uid) => this.befriend(uid, data, false),
    mute: ({ data = '' }, uid) => this.mute(uid, data, true),
    unmute: ({ data = '' }, uid) => this.mute(uid, data, false),
    removebad: ({ data = '' }, uid) => this.mute(uid, data, false),
    noplay: () => ({ ok: true, toast: '{Done}' }),
    forcepetition: () => undefined,
    getplayer: ({ data = '' }) => ({ user_id: this.find(data)?.id }),
  }

  readonly answers: Answers = {
    '/fast_getlist': ({ fields, uid }) => {
      const friends = this.service.accounts.get(uid)?.friends ?? []
      const search = String(fields.search ?? '').toLowerCase()
      // An empty search is part of any spelling, so it lists everybody but the robots. The sort is
      // stable: friends come first, and within both groups the order of the world's map stays.
      const found = [...this.service.world.people.values()]
        .filter(({ name, isRobot }) => !isRobot && spellings(name).includes(search))
        .sort((a, b) => Number(friends.includes(b.id)) - Number(friends.includes(a.id)))
      const users = found
        .slice(0, Number(fields.maxnumber) || LONGEST_LIST)
        .map(({ id, name, face, fio }) => ({ id, name, fio, picture: face }))
      // With 250 found and no `maxnumber`, 200 are sent and `notshown` is 50.
      return { ok: true, result: { users, popular: friends, notshown: found.length - users.length } }
    },
    '/user_getratings': ({ fields }) => ({ ok: true, result: { gamestat: ratingsOf(String(fields.user_id)) } }),
    '/user_getfull': () => ({ ok: true }),
    '/complain': ({ fields, uid }) => {
      this.service.say(`${uid} complains of ${fields.abuser}: ${fields.type}`)
      return { ok: true }
    },
    '/askfixfio': ({ fields, uid }) => {
      const { firstname, lastname } = fields.params as Record<string, unknown>
      const person = this.service.world.people.get(uid)
      if (person) person.fio = `${firstname} ${lastname}`
      return person ? { ok: true } : NOT_FOUND
    },
    '/edit_start': () => ({ ok: true, title: '{Comment}', okbutton: '{Send}', editparams: { comment: '' } }),
    '/edit_done': () => ({ ok: true }),
  }

  welcome({ uid }: Account): void {
    this.service.topics.set(`user#${uid}`, 'allmutes', this.mutesOf(uid).join(' '))
  }

  /** A person's page of the site, to which "My profile" leads. */
  serve(request: IncomingMessage, response: ServerResponse, { pathname }: URL): boolean {
    // Any other path leaves `id` undefined, and `false` says that the request was not answered
    // here.
    const [, id] = /^\/user\/(\d+)$/.exec(pathname) ?? []
    if (!id || request.method !== 'GET') return false
    const person = this.service.world.people.get(id)
    return sendFacts(request, response, say => {
      if (!person) return undefined
      // Inside this callback `id` is the game's, not the person's.
      const ratings = ratingsOf(id).map(({ id, rating, games }) => [
        say(...RATED_GAMES[id]!),
        say(`rating ${rating}, ${games} games`, `рейтинг ${rating}, партий: ${games}`),
      ])
      // Stands in for the ratings of guests and newcomers, whose list is empty.
      const none = [say('Rated games', 'Партий с рейтингом'), say('none yet', 'пока нет')]
      const picture = person.face ? `/faces/256/${person.face}.webp` : '/icons/256/person'
      return { title: person.name, picture, facts: ratings.length > 0 ? ratings : [none] }
    })
  }

  /** The person of an id, a whole name or a sign-in id. */
  find(text: string): Person | undefined {
    const { accounts, world } = this.service
    // A sign-in id wins over a plain id, and a name is tried last, without regard to case. If two
    // people share a name, the first in the map is found.
    const id = accounts.bySignInId(text)?.uid ?? text
    return (
      world.people.get(id) ?? [...world.people.values()].find(({ name }) => name.toLowerCase() === text.toLowerCase())
    )
  }

  private befriend(uid: string, other: string, isFriend: boolean): object | undefined {
    const { accounts, world, topics } = this.service
    const account = accounts.get(uid)
    if (!account || account.isGuest) return { ok: false, errcode: 'guest' }
    const { friends = [] } = account
    // Nothing to do if the list already is as asked. This also keeps an id from being added twice.
    if (friends.includes(other) === isFriend) return undefined
    // The list must be assigned back, because the default `[]` above does not belong to the
    // account.
    account.friends = isFriend ? [...friends, other] : friends.filter(id => id !== other)
    topics.edit(`user#${uid}`, 'allfriends', account.friends, other)
    const person = world.people.get(uid)
    // `Object.assign` changes the person in place, so the world's own record holds this account
    // before the friends are published.
    if (person) world.publishFriends(Object.assign(person, { account }))
    return undefined
  }

  mutesOf(uid: string): string[] {
    return [...(this.mutes.get(uid) ?? [])]
  }

  mute(uid: string, other: string, isMuted: boolean): undefined {
    // A new set is stored only after the check below, so unmuting somebody who was not muted
    // leaves no empty entry.
    const muted = this.mutes.get(uid) ?? new Set()
    if (muted.has(other) === isMuted) return
    this.mutes.set(uid, muted)
    if (isMuted) muted.add(other)
    else muted.delete(other)
    this.service.topics.edit(`user#${uid}`, 'allmutes', [...muted], other)
  }
}

/** Made up from the id, so that they stay the same; guests and newcomers have played nothing. */
export function ratingsOf(uid: string): { id: string; rating: number; games: number }[] {
  const seed = Number(uid)
  // Written as a negation so that an id that is not a number is refused too: NaN fails both
  // comparisons.
  if (!(seed > 0 && seed < FIRST_NEW_ID)) return []
  // Ratings run from 1300 to 2099 and games from 0 to 399. Id 17 gives bridge 1300 + 1649 % 800 =
  // 1349 with 527 % 400 = 127 games. The first game always stays; of the others only those where
  // id plus position is even, so 17 keeps pref (18) and loses chess (19).
  return Object.keys(RATED_GAMES)
    .map((id, index) => ({
      id,
      rating: 1300 + ((seed * 97 + index * 211) % 800),
      games: (seed * 31 + index * 57) % 400,
    }))
    .filter((_, index) => index === 0 || (seed + index) % 2 === 0)
}
