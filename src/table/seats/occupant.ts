import { env } from '../../base/env'
import { User } from '../../core/users/user'
import { isGuest, isMe } from '../../gate/session'
import { type AnonymousPlayer, parseAnon, readSeat } from '../../lobby/tables/seat-string'

/** Who is on a seat, and what the seat shows of them. */
export interface Occupant {
  readonly kind: 'free' | 'none' | 'anonymous' | 'guest' | 'person'
  /** The person's id; of an anonymous player, the whole seat string. */
  readonly uid?: string | undefined
  readonly user?: User | undefined
  readonly anon?: AnonymousPlayer
  /** The id that the seat is kept for. */
  readonly reserved?: string | undefined
  readonly invited?: boolean
  /** The user may not know who it is. */
  readonly hidden?: boolean
  /** The name that the table may use. */
  readonly showName: string
  /** The name on the seat. */
  readonly nick: string
  /** The seat says "You" instead. */
  readonly isYou?: boolean
  /** The field of the person's record that the name follows. */
  readonly nameField?: 'firstname' | 'showname' | 'official' | undefined
  readonly region?: string | undefined
}

export const NOBODY: Occupant = { kind: 'none', showName: '', nick: '' }

/** Reads a seat string. `official`: the game calls people by their family names. */
export function occupantOf(text: string, official: boolean): Occupant {
  const seat = readSeat(text)
  switch (seat.kind) {
    case 'free':
    case 'none':
      return { ...NOBODY, kind: seat.kind }
    case 'hidden':
    case 'anonymous':
      return { ...NOBODY, kind: 'anonymous', uid: text, anon: parseAnon(text), hidden: true }
    case 'guest':
      return { kind: 'guest', showName: seat.name, nick: seat.name }
    case 'person': {
      const user = User.set(seat.person) ?? undefined
      const held = { reserved: seat.reserved ? (user?.id ?? seat.person) : undefined, invited: seat.invited }
      const hasOfficialName = /^(?:[^:]*:){3}[^:]+:/.test(seat.person)
      return { ...NOBODY, kind: 'person', ...held, ...(user && personOf(user, official || hasOfficialName)) }
    }
  }
}

function personOf(user: User, official: boolean): Partial<Occupant> {
  const { isrobot, getShowName, officialName } = user
  const words = getShowName.trim().split(/\s+/)
  const showName = (official && (officialName || words.at(-1))) || words[0] || ''
  const isOwn = isMe(user.id) && !isrobot
  const person = { uid: user.id, user, showName }
  if (env.VIZIDOVOVADI && isGuest() && !isrobot && !isOwn) return { ...person, hidden: true }
  if (isOwn && (!user.name || user.name.startsWith('@') || (env.OZVENA && isGuest()))) return { ...person, isYou: true }
  if (isrobot) return { ...person, nick: getShowName, nameField: 'showname' }
  if (!official) return { ...person, nick: showName, nameField: 'firstname' }
  return { ...person, nick: showName, nameField: officialName ? 'official' : 'showname', region: user.regionEmoji }
}
