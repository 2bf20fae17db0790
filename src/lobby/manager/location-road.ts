import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { leavePlace } from '../../base/place'
import { autoJump } from '../../core/places/auto-jump-live'
import { headFor } from '../../core/places/location'
import { homeRoom } from '../../core/places/routes'
import { showLinked } from '../../core/start/runner'
import { core } from '../../core/state'
import { textOf } from '../../gate/read'
import { isOwnUrl } from '../../runtime/actions/links'
import { openExternalLink } from '../../runtime/client-pages'
import { loadModule } from '../../runtime/modules/loader'
import type { Page } from '../../runtime/shell/page'
import type { Sheets } from '../../runtime/shell/sheets'
import { gameItemOf, type Here, isGamePlace, readLocation, resolveHome } from './location'
import type { Tables } from './tables'

declare module '../../base/env' {
  interface Env {
    /** The embedding page does without the gate: no place can be shown. */
    NOSOCKET?: boolean
  }
}

const here = (): Here => ({
  root: env.domainData?.root,
  start: textOf(core.params.default),
  home: homeRoom(),
  shown: core.location,
  aliases: core.aliases,
})

/** Takes the user to places: a game opens as a table, everything else is for the rooms. */
export class LocationRoad {
  constructor(
    private readonly stack: Sheets,
    private readonly lobby: Page,
    private readonly tables: Tables,
  ) {
    Bus.on('golocation', place => this.go(place))
  }

  /** The user goes there. */
  go(given: unknown): void {
    leavePlace()
    this.show(given)
  }

  show(given: unknown): void {
    log(`Manager golocation ${given}`)
    if (env.EXTERNALDOMAIN && !env.domainData) {
      log(`Waiting for domain data for ${location.hostname}`)
      return
    }
    const code = readLocation(textOf(given) ?? '', here())
    headFor(code)
    if (code === undefined || env.NOSOCKET) {
      this.showLobby()
      return
    }
    this.stack.beforeRelocate()
    this.stack.current?.onRelocate?.()
    log(`Manager golocation 1 ${code}`)
    autoJump.set()
    const place = resolveHome(code, here())
    if (isGamePlace(place)) {
      this.goGame(place)
      return
    }
    Bus.fire('goroom', place)
    this.showLobby()
  }

  /** Follows an address: inside the client where it is ours. */
  navigate(address?: string): void {
    const url = address === undefined ? undefined : isOwnUrl(address)
    if (address === undefined) nameThisEntry()
    else if (url) {
      // It may bring an invitation.
      void loadModule('mods/links').then(links => links?.takeLink(url))
      if (showLinked(url)) return
      const path = url.pathname.slice(1)
      const hall = path + url.hash
      this.go(core.aliases.has(hall) ? hall : path)
    } else openExternalLink(address)
  }

  /** Opens the game that the code names; false when it names none. */
  goGame(code: string): boolean {
    log(`Manager goGame ${code}`)
    const item = gameItemOf(code)
    if (!item || item === 'room') return false
    void this.tables.open(item)
    return true
  }

  /** Whoever asks for a room wants to see it, also from a table that stays open. */
  private showLobby(): void {
    if (this.lobby.isConnected) this.stack.act(this.lobby)
  }
}

/** A step back with nothing to go back to: the entry now in front gets the place that is shown; the next step leaves. */
function nameThisEntry(): void {
  history.replaceState(history.state, '', document.body.dataset.location || '/')
}
