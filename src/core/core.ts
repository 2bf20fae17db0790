import { type Storage, type StoredKeys, stored } from '../base/storage'
import { isGuest, session } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { showSettings } from '../runtime/actions/info'
import { shopping } from '../runtime/shopping'
import { API } from './commands/api'
import { doFromOutside, playFromOutside } from './commands/outside'
import { showResponse } from './commands/show-response'
import { setAuth } from './me/identity'
import { fillMine, isToldMine } from './me/owner'
import { canpayfor, isClubPayer, isHallPayer, isPremium, paysKnown } from './me/payments'
import { checkAuth } from './me/sign-in'
import { addOffer, hideOffers, showOffers } from './offers'
import { refreshAliases, setAlias, storeAliases } from './places/aliases'
import { autoJump } from './places/auto-jump-live'
import { goBack, setBack } from './places/back'
import { checkLocation, setLocation } from './places/location'
import { fromRoute, toRoute } from './places/routes'
import { core } from './state'

/** Any key of this origin's store, for pages around the client; our own features name theirs in `StoredKeys`. */
const anyStored = stored as Storage<StoredKeys & Record<string, string>>

export const countPlayTables = (): number => Object.keys(core.plays).length
/** Another account would lose them the seat. */
export const isGuestPlaying = (): boolean => isGuest() && countPlayTables() > 0
export const isReged = (id: string | number): boolean => session.isReged(id)
export const getTourPlace = (event: string | number): string | undefined => core.tourPlacing.get(String(event))
/** The user's place in a club ("D$USD-12.5"); undefined for clubs that are not the user's. */
export const getMyTeam = (club: string | number): string | undefined => core.myTeamsMap.get(String(club))
export const isFriend = (id: string | number): boolean => core.myFriends.has(String(id))
/** Nobody is a friend of the user's, which is certain once it was told. */
export const isFriendless = (): boolean => isToldMine('myFriends') && core.myFriends.size === 0
export const isMute = (id: string | number | null | undefined): boolean => !!id && core.myMutes.has(String(id))

/** Mutes a person on this page, until the service sends its own list. */
export const mute = (id: string | number): void => fillMine('myMutes', new Map(core.myMutes).set(String(id), ''))

/**
 * The core object: the user's state as the service tells it, and what can be done about it. It is what the page around
 * the client sees; our own code imports the functions that it needs.
 */
export const kobrCore = Object.assign(core, {
  do: doFromOutside,
  sendPlay: playFromOutside,
  showResponse,
  checkAlive: (ms: number): void => wsGate.checkAlive(ms),
  registerInGame: (game: string): Promise<unknown> => doFromOutside(`register g=${game}`),
  apiRequest: API,
  setAutoJump: autoJump.set,
  shopping,
  addOffer,
  showOffers,
  hideOffers,

  paysKnown,
  isPremium,
  isHallPayer,
  isClubPayer,
  canpayfor,
  isReged,
  isRegistered: isReged,
  getTourPlace,
  countPlayTables,
  getMyTeam,
  isFriend,
  isMute,
  mute,

  setAuth,
  login: checkAuth,
  showSettings,

  fromRoute,
  toRoute,
  checkLocation,
  setLocation,
  setAlias,
  storeAliases,
  refreshAliases,
  setBack,
  goBack,

  getStorage: (key: string): string | undefined => anyStored.get(key),
  setStorage: (key: string, value?: string | number | boolean | null): void => {
    if (value === undefined || value === null) anyStored.remove(key)
    else anyStored.set(key, String(value))
  },
})
