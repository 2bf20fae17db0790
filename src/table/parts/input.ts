import { loadModule } from '../../runtime/modules/loader'
import type { Draginfo, DragTable } from '../drag/draginfo'
import type { Game } from '../game'

/** The table's one input of moves by drag and click, loaded with the first move. */
export class MoveInput {
  dragInfo: Draginfo | undefined

  constructor(private readonly game: Game) {}

  /** Undefined when the input could not be loaded, or the table has gone meanwhile. */
  async getDragInfo(kind?: string): Promise<Draginfo | undefined> {
    const module = await loadModule('mods/dragmaster_old')
    if (!module || this.game.DONE) return undefined
    return (this.dragInfo ??= new module.Draginfo(this.dragTable(), kind))
  }

  initMove(): void {
    this.dragInfo?.clear()
  }

  /** What an input needs of this table. */
  dragTable(): DragTable {
    const { scope, clock, isSolo, seats } = this.game
    const isMyTimeRunning = () => {
      const timer = seats.getPlayer(seats.myPlace)?.timer
      return !timer?.holder?.textContent || timer.dir < 0
    }
    return { scope, clock, isSolo, isMyTimeRunning }
  }
}
