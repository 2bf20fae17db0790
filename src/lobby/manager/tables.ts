import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { leavePlace, place } from '../../base/place'
import type { Scope } from '../../base/scope'
import type { OpenGame } from '../../core/game-items'
import { checkAuth } from '../../core/me/sign-in'
import { headFor } from '../../core/places/location'
import { commandLine } from '../../gate/protocol/command-line'
import { flagOf } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { closeBigWindows } from '../../runtime/kit/windows'
import type { Page } from '../../runtime/shell/page'
import type { Sheets } from '../../runtime/shell/sheets'
import type { AskedTable } from '../tables/table-tile'
import type { MoveNotifier } from './move-notifier'
import { findItem, loadItems } from './open-tables'

/** Opens tables, and brings them or the lobby to the front. */
export class Tables {
  /** The table that the user asked for last, and where they were. */
  private wish: { item: string; from: Scope } | undefined

  constructor(
    private readonly stack: Sheets,
    private readonly lobby: Page,
    private readonly moves: MoveNotifier,
  ) {
    Bus.on('userasktable', tile => void this.ask(tile))
    stack.home = () => {
      headFor(undefined)
      stack.replace(lobby)
    }
  }

  bobUp(game: OpenGame | 'room' | '' | undefined, reason = ''): void {
    log(`bobUP ${reason}`)
    this.stack.act(typeof game === 'object' ? game.holder : this.lobby)
    this.moves.check()
  }

  /** Opens the game item, or shows the table that is open already. */
  async open(given: string, module = 'game'): Promise<void> {
    const known = findItem(given)?.game
    if (known) return this.bobUp(known, 'subscribeGame')
    const item = given.split('#')[0]!
    this.wish = { item, from: place() }
    headFor(item)
    log(`Subscribe ${item} (${module})`)
    const vgame = (await loadItems())?.set(item, module)
    if (!vgame) return log('Vgame not created')
    const game = await vgame.whenReady
    log(`Subscribe completed: ${item}`)
    const isWanted = this.wish.item === item && !this.wish.from.ended
    if (game && isWanted) {
      this.stack.act(game.holder)
      closeBigWindows()
    } else if (game?.holder !== this.stack.current && !session.isPlaying(item)) game?.holder.onRelocate?.()
    this.moves.check()
  }

  /** The user has clicked a table in the hall. */
  private async ask(tile: AskedTable): Promise<void> {
    const { gameItem: item, module, isbridge, freeKibi, askCome } = tile
    if (!item) return
    const known = findItem(item)
    if (known?.game) return this.bobUp(known.game, 'userasktable')
    if (!known && !module) return
    leavePlace()
    const from = place()
    if (known) return this.open(item, module)
    if (isbridge && !freeKibi) await checkAuth()
    if (askCome && (session.uid || !freeKibi)) {
      const { failure, word, allow } = await wsGate.sendCommand(commandLine('askcome', { item }))
      // Without an answer the table itself tells whether one may come.
      if (failure === undefined && word !== '' && !flagOf(allow) && !env.LOCALTEST) return
    }
    if (from.ended) return
    void this.open(item, module)
    this.leaveWatched()
  }

  /** Whoever goes to another table no longer watches the last one. */
  private leaveWatched(): void {
    const watched = this.stack.allPages().findLast(({ classGame }) => classGame && !classGame.isPlayer)
    if (!watched) return
    watched.onRelocate?.()
    void this.stack.removePage(watched)
  }
}
