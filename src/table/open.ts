import { log } from '../base/log'
import { tabStored } from '../base/storage'
import { flagOf, recordOf, textOf } from '../gate/read'
import { session } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { closeBigWindows, toast } from '../runtime/kit/windows'
import { front } from '../runtime/shell/front'
import { swiper } from '../runtime/shell/swiper'
import { wakeLock } from '../runtime/wake-lock'
import { isValidType, Vgame } from './vgame'

export { Vgame }

export interface GameRoute {
  id: string
  /** The parameters behind the link's "#". */
  hashObject?: Readonly<Record<string, string>>
}

/** Opens the item of a link, whose kind is not known yet. */
export function openGame({ id, hashObject }: GameRoute): Vgame | undefined {
  const known = Vgame.find(id)
  if (known?.game) return known
  log(`vgame: subscribe ${id} (game) `)
  return Vgame.set(id, 'game', undefined, { freeKibi: hashObject?.kibi === 'free' })
}

/** The same for a page that routes by itself and shows tables as its sheets. */
export async function routeGame(route: GameRoute, sheets: { open(sheet: object): unknown }): Promise<void> {
  const game = await openGame(route)?.whenReady
  if (!game) return
  performance.mark('table to page')
  sheets.open({ sheet: game.holder, nobg: true, header: { back: '', title: 'Profile', picture: 'tuvalk' } })
  closeBigWindows()
}

/** "cards.BRIDGE" is played by "cards". Where the text names no kind, the table's own record will. */
function kindOfPlay(game: string): string {
  const [kind = '', variant] = game.split('.')
  if (variant === 'POKER') return 'poker'
  return isValidType(kind) ? kind : 'game'
}

let knownPlays: readonly string[] = []
/** Who plays there. */
let player: string | undefined
let isFirst = true

/** Opens the tables that the user plays at, and drops those that the service no longer lists. */
function followPlays(value: unknown): void {
  const plays = recordOf(value)
  // Only at the first telling, even if nothing is played yet: a game that begins later calls.
  const isArriving = isFirst && front().isArriving
  isFirst = false
  // After a reload all games come at once, and the table that was in front stays there.
  const viewed = knownPlays.length === 0 ? tabStored.get('view') : undefined
  // Whoever is moved to another table sees that.
  const isMoved = Object.keys(plays).some(item => !knownPlays.includes(item))
  for (const item of knownPlays) if (!Object.hasOwn(plays, item)) drop(item, isMoved)
  knownPlays = Object.keys(plays)
  player = session.uid
  if (knownPlays.length === 0) {
    log('wakeLock release')
    void wakeLock.release()
    return
  }
  const opened = knownPlays
    .filter(item => !Vgame.find(item))
    .map(item => {
      const { game, withrobots } = recordOf(plays[item])
      return { vgame: Vgame.set(item, kindOfPlay(textOf(game) ?? '')), withRobots: flagOf(withrobots) }
    })
  // There the tab bar finds a game that was never in front.
  for (const { vgame } of opened) void vgame?.whenReady.then(game => game && swiper().keepBehind(game.holder))
  if (opened.length === 0 || isArriving) return
  // People wait, robots do not.
  const urgent = (opened.findLast(({ withRobots }) => !withRobots) ?? opened[0])?.vgame
  const chosen = viewed && knownPlays.includes(viewed) ? Vgame.find(viewed) : urgent
  void chosen?.whenReady.then(game => {
    if (game)
      front().expect(
        game,
        () => void chosen.show(),
        () => !game.DONE && !game.phase.isfinished,
      )
  })
}

function drop(item: string, isMoved: boolean): void {
  const vgame = Vgame.find(item)
  if (!vgame) return
  const { game } = vgame
  if (game?.phase.isfinished) {
    log(`vgame: ${item} gone from my plays — finished, table stays open`)
    return
  }
  log(`vgame: ${item} gone from my plays — dropping`)
  const isExpected = isMoved || session.uid !== player || game?.leaving.isWanted
  vgame.release()
  if (game && !isExpected) toast(`{Seatlost}: ${game.title.text || '{Table}'}`)
}

Object.assign(window, { kobrVgame: Vgame })
wsGate.subscribePrivate('plays', followPlays)
