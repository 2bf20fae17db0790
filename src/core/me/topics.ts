import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { commandLine } from '../../gate/protocol/command-line'
import { mapOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import type { RecordHandler } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { loadModule } from '../../runtime/modules/loader'
import type { GameItems } from '../game-items'
import { core } from '../state'
import { forgetEndedRegistrations } from './ended-registrations'
import { fillMine } from './owner'
import { readGames } from './read'
import { checkAuth } from './sign-in'

declare module '../../base/bus' {
  interface BusEvents {
    /** The user's registrations changed; the value is the record's name when one event told of itself. */
    regerschanged: string | undefined
    tourplacingchanged: undefined
  }
}
declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/vgame': GameItemModule
  }
}

/** What the table framework offers to callers that open a game item by name. */
export interface GameItemModule {
  Vgame: GameItems
  openGame: typeof import('../../table/open').openGame
  routeGame: typeof import('../../table/open').routeGame
}

/** Records about the user's own session: on the user's topic, and those that the gate keeps apart as commands. */
const hearUserRecord: RecordHandler = (value, record, { secret }) => {
  if (secret !== undefined && secret !== session.uid) return log(`Not me: ${secret}, Iam ${session.uid}`)
  if (record === 'forcepetition') slot('bugReport')?.(textOf(value) ?? '')
  else if (record === 'logout') void wsGate.sendCommand(commandLine('iamhere'), { shows: 'reply' })
  else if (record && core.auth.info) {
    core.auth.info[record] = value
    Bus.delay('saveauthinfo')
  }
}

/** The user's own public records; other people's topics look the same and are left alone. */
const mirrorMyPublicTopic: RecordHandler = (value, record, { postfix }) => {
  if (!record || !session.uid || postfix !== session.uid) return
  if (record === 'bans') fillMine('myBans', textOf(value) ?? '')
  else if (record === 'regers') Bus.fire('regerschanged', undefined)
  else if (record === 'games') openMyGames(value)
  else if (record === 'tourplacing') {
    fillMine('tourPlacing', new Map(mapOf(value)))
    Bus.fire('tourplacingchanged')
  } else if (record.startsWith('event_')) Bus.fire('regerschanged', record)
}

/** Opens an item for each game that is new; a game that went keeps its table until it is closed. */
function openMyGames(value: unknown): void {
  if (!(value instanceof Map)) return
  const games = readGames(mapOf(value))
  const fresh = games.filter(({ id }) => !core.myGames.has(id))
  fillMine('myGames', new Map(games.map(({ id, type }) => [id, type])))
  for (const game of fresh) {
    void loadModule('mods/vgame').then(module => module && new module.Vgame({ ...game, autoshow: true }))
  }
}

/** Hears what the service says to and about the user. */
export function followMyTopics(): void {
  wsGate.addParser('command', { authorize: () => void checkAuth() })
  wsGate.addParser('user', hearUserRecord)
  wsGate.addParser('_command', { forcepetition: hearUserRecord, logout: hearUserRecord })
  wsGate.addParser('user_*', mirrorMyPublicTopic)
  forgetEndedRegistrations()
  Bus.on('regerschanged', followQueues)
  Bus.on('loggedin', () => {
    log(`user_*: remirror own topic after login, UIN=${session.uid}`)
    wsGate.removeParser('user_*', mirrorMyPublicTopic)
    wsGate.addParser('user_*', mirrorMyPublicTopic)
  })
}

/** Who waits for a seat hears of it in every edition, also when the page has been loaded again. */
function followQueues(): void {
  if (mapOf(session.dynamic.regers).size > 0) void loadModule('mods/play').then(selector => selector?.followQueues())
}

/** Hears what the service says of itself. */
export function followService(): void {
  wsGate.subscribe('core', {
    full: value => {
      core.full = value
    },
    media: value => {
      core.mediaServer = value
    },
  })
}
