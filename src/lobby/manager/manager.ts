/*
 * Puts the lobby together and connects its parts: the header, the user's own tables, the stack of
 * open tables, the road to places and the rooms. The parts are built in the order in which they
 * need each other, and the start place is looked up last, when the slots are filled and the room
 * exists. Afterwards the page reacts to the stack's changes and to the state of the connection.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { coreParams } from '../../base/params'
import { fillSlot } from '../../base/slots'
import { core } from '../../core/state'
import { makeRightpanel, type Rightpanel } from '../../panel/rightpanel'
import { construct } from '../../runtime/kit/elements'
import type { Page } from '../../runtime/shell/page'
import { swiper } from '../../runtime/shell/swiper'
import { makeHeader } from '../header/header'
import { createRoom } from '../room/view'
import { LocationRoad } from './location-road'
import { findGame } from './open-tables'
import { makeOwnThings } from './own-things'
import { makePlayButton } from './play-button'
import { startLocate } from './start-place'
import { Tables } from './tables'

/** What the rooms, and pages around the client, get of the manager. */
export interface Manager {
  readonly mainArea: Page
  readonly myGames: HTMLElement
  readonly findGame: typeof findGame
  readonly bobUp: Tables['bobUp']
  readonly rightpanel: Rightpanel | undefined
}

/** Builds the lobby's page and takes the client to its start place. Called once. */
export function createManager(): Manager {
  const stack = swiper()
  const header = makeHeader()
  const mainArea: Page = construct('.mainarea')
  mainArea.dataset.swipeid = 'room'
  // The callback reaches tables, which is declared further down, so it must not run before that
  // line has.
  const { moves, games, shortcuts } = makeOwnThings(stack, mainArea, game => tables.bobUp(game, 'jumpNextAction'))
  const quickPanel = construct('.fade.fastregpanel.hideempty')
  const playButton = makePlayButton()
  core.panel_fastReg = quickPanel
  // The play button may be missing, and append would write undefined as text, so it is spread from
  // a list.
  mainArea.append(header, moves.element, games, shortcuts, ...(playButton ? [playButton] : []), quickPanel)

  const tables = new Tables(stack, mainArea, moves)
  const road = new LocationRoad(stack, mainArea, tables)
  fillSlot('goLocation', place => road.go(place))
  if (!env.OZVENA) fillSlot('navigate', address => road.navigate(address))

  const rightpanel = coreParams().useRightPanel ? makePanel(header) : undefined
  const manager: Manager = {
    mainArea,
    myGames: games,
    findGame,
    bobUp: (game, reason) => tables.bobUp(game, reason),
    rightpanel,
  }
  // The room receives the finished manager, so this object has to be complete before it.
  const room = createRoom(mainArea, manager)
  mainArea.onSwiperChange = on => {
    room.onShow(on)
    if (on) room.checkActive()
  }
  followConnection(mainArea)
  // Not awaited: without a wait for domain data the start place is looked up before createManager
  // returns, otherwise after it.
  void start(() => startLocate(stack, mainArea, road))
  return manager
}

function makePanel(header: HTMLElement): Rightpanel {
  const stack = swiper()
  stack.shell.checkWide()
  return makeRightpanel(header, stack)
}

/** A host of its own tells its home a moment later. */
async function start(locate: () => void): Promise<void> {
  // Until the domain data is there, LocationRoad.show only logs and returns, so a place asked for
  // earlier would be lost.
  if (env.EXTERNALDOMAIN && !env.domainData) await Bus.next('domaindataready')
  locate()
}

function followConnection(lobby: HTMLElement): void {
  Bus.on('disconnected', () => lobby.classList.add('disconnected'))
  Bus.on('connected', () => lobby.classList.remove('disconnected'))
}
