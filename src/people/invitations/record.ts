import { flagOf, numberOf, recordOf, textOf } from '../../gate/read'

/** What the service says of an invitation. */
export interface InvitationRecord {
  /** "tourpair.57.18.17": the kind, what it is about, the sender and the recipient. */
  id: string
  type: string
  origin: string
  sender: Peer
  recipient: Peer
  accepted: boolean
  removed: boolean
  time: number | undefined
  /** What the invitation is for: its name, its place ("tour_57") and its start. */
  data: { name: string | undefined; id: string | undefined; starttime: number | undefined }
  name: string | undefined
  game: string | undefined
  isfriend: boolean
  viewed: boolean
  /** What the sender pays the recipient, in crells. */
  paycrells: number | undefined
  /** The recipient may take less. */
  choosesFee: boolean
  payforpartner: boolean
  iplay: boolean
  expertLevel: string | undefined
}

export interface Peer {
  uin: string
  nick: string | undefined
  name: string | undefined
  picture: string | undefined
}

export function readInvitation(value: unknown): InvitationRecord | undefined {
  const given = recordOf(value)
  const id = textOf(given.id)
  // The id goes back into command lines.
  if (!id || !/^[\w.-]+$/.test(id)) return undefined
  const [type = '', origin = '', sender = '', recipient = ''] = id.split('.')
  const data = recordOf(given.data)
  return {
    id,
    type,
    origin,
    sender: readPeer(given.sender, sender),
    recipient: readPeer(given.recipient, recipient),
    accepted: given.state === 'accepted',
    removed: flagOf(given.removed),
    time: numberOf(given.time),
    data: { name: textOf(data.name), id: textOf(data.id), starttime: numberOf(data.starttime) },
    name: textOf(given.name),
    game: textOf(given.game),
    isfriend: flagOf(given.isfriend),
    viewed: flagOf(given.viewed),
    paycrells: numberOf(given.paycrells) || undefined,
    choosesFee: given.basefee !== undefined && given.basefee !== null,
    payforpartner: flagOf(given.payforpartner),
    iplay: flagOf(given.iplay),
    expertLevel: textOf(recordOf(given.expert).level),
  }
}

/** Where the invitation leads. A tournament's bare number would not do: small ones are rooms. */
export const placeOf = ({ data }: InvitationRecord): string | undefined => data.id?.replace(/^tour_/, 'T')

/** The number of the tournament that the invitation is for. */
export const tourOf = ({ data }: InvitationRecord): string | undefined => /^tour_(.+)/.exec(data.id ?? '')?.[1]

function readPeer(value: unknown, fromId: string): Peer {
  const { uin = value, nick, name, picture, magicid } = recordOf(value)
  return { uin: textOf(uin) || fromId, nick: textOf(nick), name: textOf(name), picture: textOf(picture ?? magicid) }
}
