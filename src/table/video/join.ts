import { StandInRoom } from '#video-stand-in'
import { webAddress } from '../../base/deployment'
import { env } from '../../base/env'
import { core } from '../../core/state'
import { recordOf, textOf } from '../../gate/read'
import { importTry } from '../../runtime/modules/loader'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import { MediaRoom } from './media-room'
import type { RoomClientClass } from './room-client'
import { isTokenExpired } from './token'

const namedServer = (): string | undefined => textOf(recordOf(recordOf(core.mediaServer).livekit).url) || undefined

/** The client is large, and comes only when a room is about to be joined. */
export async function loadClient(): Promise<RoomClientClass> {
  await cssInject('video')
  if (StandInRoom && !namedServer()) return StandInRoom
  return (await importTry(() => import('./livekit-room'), 'livekit')).LivekitRoom
}

/** No room is made for a token that has expired. */
export function joinGame(game: Game, token: string, Client: RoomClientClass): MediaRoom | undefined {
  if (isTokenExpired(token, game.clock.now())) return undefined
  const address = namedServer() ?? `${webAddress(`www.${env.DOMAIN}`)}/_livekit`
  return new MediaRoom(game, new Client(), token, address.replace(/^http/, 'ws'))
}
