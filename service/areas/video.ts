/*
 * Lets browsers at one table find each other for video, passing their letters on without touching
 * sound or picture. A command hands out a token, and `serve` takes it back in two ways: one
 * request stays open as a stream of JSON lines to the guest, and each POST carries one letter from
 * the guest. `grants` ties a token to a person and a table, while `rooms` holds the open streams
 * by table and person. What guests report about themselves is gathered by `publish` into the
 * table's topic.
 */
import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { DUPLICATE } from '../../src/table/video/room-client'
import { type Area, type Commands, type Controls, NOT_FOUND, NOT_NOW } from '../area'
import type { Host } from '../games/host'
import { readBody } from '../http'
import type { Service } from '../service'
import type { Letter, Member, News } from '../video/wire'
import { Tables } from './tables'

const TOKEN_SECONDS = 3600
/** Behind a bridge screen each sees one opponent, never the partner. */
const SCREEN = ['01', '23']

/**
 * What a token stands for; `exp` is in seconds, unlike the clock, which gives milliseconds.
 */
interface Grant {
  item: string
  identity: string
  canPublish: boolean
  exp: number
}

interface Guest extends Member {
  readonly token: string
  readonly stream: ServerResponse
  /** What the client reported: "va". */
  flags: string
}

const base64 = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
const tell = ({ stream }: Guest, news: News) => stream.write(`${JSON.stringify(news)}\n`)
/**
 * Picks out what others may see: the token and the stream must not get into the news.
 */
const memberOf = ({ identity, name, sending }: Guest): Member => ({ identity, name, sending })

/** Video at tables: tokens, who publishes, and the rooms through which the browsers of this machine find each other. */
export class Video implements Area {
  private readonly grants = new Map<string, Grant>()
  private readonly rooms = new Map<string, Map<string, Guest>>()

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    livekit_gettoken: ({ item }, uid) => {
      const table = this.hostOf(item)?.table
      if (!table?.extra.media) return NOT_NOW
      // Players, the teacher and the founder may send; anybody else gets a token with which to
      // watch.
      const canPublish = table.seatOf(uid) >= 0 || uid === table.extra.teacher || uid === table.extra.founder
      const exp = Math.floor(this.service.clock.now() / 1000) + TOKEN_SECONDS
      const payload = { sub: uid, exp, video: { room: table.item, roomJoin: true, canPublish } }
      // Has the three parts of a JWT, so a client can read the payload. Here the whole text is
      // only a key into `grants`, and the random last part keeps two tokens of one person apart
      // even within a second.
      const token = `${base64({ alg: 'none' })}.${base64(payload)}.${randomUUID()}`
      this.grants.set(token, { item: table.item, identity: uid, canPublish, exp })
      return { ok: true, token }
    },
    livekit_publish: ({ item, data = '' }, uid) => {
      const room = this.hostOf(item)?.table.item
      // Flags belong to an open stream, so somebody who has not joined the room gets NOT_NOW.
      const guest = room && this.rooms.get(room)?.get(uid)
      if (!guest) return NOT_NOW
      guest.flags = data
      return void this.publish(room)
    },
    media: ({ item, data: mode }, uid) => {
      const table = this.hostOf(item)?.table
      if (!table) return NOT_FOUND
      if (table.extra.founder !== uid || !table.extra.mediacontrol) return NOT_NOW
      // "off" removes the mode, after which `livekit_gettoken` refuses new tokens for this table.
      // Streams that are open stay open.
      table.extra = { ...table.extra, media: mode === 'off' ? undefined : { mode } }
      this.service.world.publishTable(table)
      return void this.service.topics.set(table.item, 'mediagroups', mode === 'screen' ? SCREEN : [])
    },
  }

  readonly controls: Controls = {
    /** Names a real media server ("wss://..."), whose client the pages then load in place of the stand-in. */
    mediaServer: url => this.service.topics.set('core', 'media', { on: 1, ...(url ? { livekit: { url } } : {}) }),
    /** Every room loses its participants. */
    dropVideo: () => {
      // Destroying a stream makes it close, and the close handler set in `admit` then takes the
      // guest out of the room.
      for (const room of this.rooms.values()) for (const { stream } of room.values()) stream.destroy()
    },
  }

  async serve(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
    if (url.pathname !== '/_livekit') return false
    const token = request.headers.authorization?.replace('Bearer ', '') ?? ''
    const grant = this.grants.get(token)
    // A letter comes by POST; any other method opens the stream, for which the token must not have
    // expired.
    if (grant && request.method === 'POST') {
      this.pass(grant, token, JSON.parse(String(await readBody(request))))
      response.writeHead(204).end()
    } else if (grant && grant.exp * 1000 > this.service.clock.now()) this.admit(grant, token, response)
    else response.writeHead(401).end()
    return true
  }

  private admit({ item, identity }: Grant, token: string, stream: ServerResponse): void {
    const room = this.rooms.get(item) ?? new Map<string, Guest>()
    this.rooms.set(item, room)
    const leave = (guest: Guest) => {
      // Runs twice for a guest who was replaced, once directly and once when the old stream
      // closes. By then the identity belongs to the new guest, whom the late call would otherwise
      // remove.
      if (room.get(identity) !== guest) return
      room.delete(identity)
      for (const other of room.values()) tell(other, { type: 'left', identity })
      this.publish(item)
    }
    // A person has one stream in a room, and the newest wins. The old one is told why, ended and
    // taken out before the new guest is announced, so the others see "left" and then "joined".
    const double = room.get(identity)
    if (double) {
      tell(double, { type: 'closed', reason: DUPLICATE })
      double.stream.end()
      leave(double)
    }
    const guest = {
      identity,
      name: this.service.accounts.get(identity)?.name ?? '',
      sending: {},
      token,
      stream,
      flags: '',
    }
    // Marked as encoded, so that nothing on the way holds lines back to compress them.
    stream.writeHead(200, {
      'Content-Type': 'application/x-ndjson',
      'Content-Encoding': 'identity',
      'Cache-Control': 'no-store',
    })
    // The guest enters the room only after these two messages, so the welcome lists just the
    // others, and nobody hears of their own arrival.
    tell(guest, { type: 'welcome', room: item, identity, members: [...room.values()].map(memberOf) })
    for (const other of room.values()) tell(other, { type: 'joined', member: memberOf(guest) })
    room.set(identity, guest)
    stream.on('close', () => leave(guest))
  }

  private pass(
    { item, identity, canPublish }: Grant,
    token: string,
    { to, letter }: { to?: string; letter: Letter },
  ): void {
    const room = this.rooms.get(item)
    const sender = room?.get(identity)
    // Letters count only from the stream that is now open: after a second tab has taken over with
    // a token of its own, those of the first are dropped.
    if (!room || sender?.token !== token) return
    if (letter.sending && !canPublish) {
      this.service.fault('a viewer published to a video room')
      return
    }
    // A letter that does not mention `sending` leaves it as it was. It is kept so that later
    // guests learn it from their welcome.
    sender.sending = letter.sending ?? sender.sending
    for (const other of room.values()) {
      // With `to` the letter reaches that one person, without it everybody but the sender.
      if (to ? other.identity === to : other !== sender) tell(other, { type: 'letter', from: identity, letter })
    }
  }

  private publish(item: string): void {
    // Also called when the last guest has gone, and then both lists are empty.
    const guests = [...(this.rooms.get(item)?.values() ?? [])]
    // A guest with the flags "va" is in both lists, one with "a" only in the audio.
    const sending = (flag: string) => guests.filter(({ flags }) => flags.includes(flag)).map(guest => guest.identity)
    // Streams may close after the table's topic has ended, and then nothing is written.
    if (this.service.topics.has(item))
      this.service.topics.set(item, 'mediapublished', { video: sending('v'), audio: sending('a') })
  }

  private hostOf(item: string | undefined): Host | undefined {
    return this.service.area(Tables).hostOf(item)
  }
}
