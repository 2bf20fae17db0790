/** The ways into a tournament: whom each of them asks, and what it costs. */
import { commandLine, encoded, type Fields, json, quoted } from '../gate/protocol/command-line'
import { flagOf, readText, recordOf } from '../gate/read'
import type { Reply, SendOptions } from '../gate/types'
import { wsGate } from '../gate/ws-gate'
import type { Entrance } from './entering'
import type { Price } from './prices'

/** As what somebody enters. Whoever invites a partner enters with them, once they accept. */
export type Choice =
  /** Alone or again, and in a pair with a robot. */
  | { as: 'player'; code?: string | undefined; robot?: { uid: string; system: string } }
  /** Without a partner they look for one; `isLooking`: the partner does. */
  | { as: 'host'; partner?: string | number | undefined; isLooking?: boolean; terms?: Fields }
  /** Whom `from` has invited in the lobby service. */
  | { as: 'partner'; from: string }
  /** `isPaid`: whoever has invited them pays. */
  | { as: 'invited'; id: string; fee?: number | string | undefined; isPaid: boolean }
  | { as: 'linked'; code: string }
  /** Who has lost all chips at this table. */
  | { as: 'loser'; table: string }
  | Team

/** A team of the tournament, or one of the user's clubs: without a number the service says which there are. */
export type Team = { as: 'team'; team: string | undefined } | { as: 'clubteam'; team: string | undefined }

type Tour = Pick<Entrance, 'tour' | 'full' | 'price' | 'reentryPrice'>

export interface Way {
  price: Price | undefined
  send(how: SendOptions): Promise<Reply>
}

export function wayIn(choice: Exclude<Choice, Team>, { tour: event, full, price, reentryPrice }: Tour): Way {
  const service = readText(full.service)
  const isLobby = flagOf(recordOf(wsGate.get(`event_${event}.lobby`)).open)
  const main = (type: string, fields: Fields): Way => ({
    price,
    send: how => wsGate.sendCommand(commandLine(type, fields), how),
  })
  const by = (name: string, method: string, fields: Fields): Way => ({
    price,
    send: () => wsGate.askService(name, method, { event, ...fields }),
  })
  switch (choice.as) {
    case 'player': {
      const { code, robot } = choice
      if (isLobby && robot) {
        return by('lobby', 'register', { robot: 1, prefs: robot.system ? json({ system: robot.system }) : undefined })
      }
      if (service) return by(service, 'reg', { on: 1, robot: robot?.uid })
      return main('register', { event, on: 1, invitationcode: code })
    }
    case 'host': {
      const { partner, isLooking, terms } = choice
      if (isLobby) return isLooking ? by('lobby', 'link', { to: partner }) : by('lobby', 'register', { with: partner })
      if (service && !partner) return by(service, 'lookingpartner', { on: 1 })
      if (service) return by(service, 'invite', { user: quoted(String(partner)), action: 'make' })
      return main('invite', { invtype: 'tourpair', tourid: event, user: partner, ...terms, action: 'make' })
    }
    case 'partner':
      return by('lobby', 'answer', { from: choice.from, answer: 'accept' })
    case 'invited': {
      const way = main('invite', { id: choice.id, viewed: 1, action: 'accept', fee: choice.fee })
      return choice.isPaid ? { ...way, price: undefined } : way
    }
    case 'linked':
      return main('register', { invitationcode: choice.code, tour: event })
    case 'loser': {
      const line = commandLine('move', { item: choice.table, data: encoded('reentry') })
      return { price: reentryPrice, send: how => wsGate.sendPlay(line, how) }
    }
  }
}
