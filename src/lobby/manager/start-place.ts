import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { tabStored } from '../../base/storage'
import { startTable } from '../../core/start/runner'
import { core } from '../../core/state'
import { openLink } from '../../runtime/actions/features'
import { toast } from '../../runtime/kit/windows'
import type { Page } from '../../runtime/shell/page'
import type { Sheets } from '../../runtime/shell/sheets'
import type { LocationRoad } from './location-road'

declare module '../../base/storage' {
  interface TabKeys {
    /** The game that this tab showed before it was loaded again. */
    view: string
  }
}
declare module '../../base/bus' {
  interface BusEvents {
    /** The place of the start address: the rooms begin there when they are first shown. */
    setroomnow: string
  }
}

const SHARED_LINK = /^d.{32}$/
/** After so long without the table of a link, the rooms show. */
const TABLE_PATIENCE = 10_000

/** Takes the client to where the page was opened. The lobby stands in the stack whatever is shown first. */
export function startLocate(stack: Sheets, lobby: Page, road: LocationRoad): void {
  const code = core.itemCode ?? ''
  const isGame = road.goGame(code || tabStored.get('view') || '')
  core.itemCode = undefined
  if (!isGame && SHARED_LINK.test(code)) {
    stack.addPage(lobby, true)
    // A link that opens nothing must not leave the page empty.
    void openLink(code).finally(() => stack.current || road.show(''))
    return
  }
  const table = isGame ? undefined : startTable()
  if (table) {
    Bus.fire('setroomnow', code)
    stack.addPage(lobby, true)
    const showRooms = () => stack.current?.isConnected || road.show(code)
    // It may have been closed already, before there was a lobby to go to.
    systemClock.after(stack.current ? 0 : TABLE_PATIENCE, showRooms)
    void table.then(game => game || showRooms())
    return
  }
  if (!isGame) {
    Bus.fire('setroomnow', code)
    road.show(code)
  }
  stack.addPage(lobby, isGame)
  if (env.STRAYED) toast('{Placenotfound}', 'long')
}
