import type { RoomClientClass } from './room-client'

/** `#video-stand-in` of a deployment that has a media server; the local one gets the local service's room instead. */
export const StandInRoom: RoomClientClass | undefined = undefined
