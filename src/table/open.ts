import { log } from '../base/log'
import { place } from '../base/place'
import { tabStored } from '../base/storage'
import { flagOf, recordOf, textOf } from '../gate/read'
import { isGuest, playsOf, session } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { closeBigWindows, toast } from '../runtime/kit/windows'
import { front } from '../runtime/shell/front'
import { isMyTable } from '../runtime/shell/page'
import { swiper } from '../runtime/shell/swiper'
import { wakeLock } from '../runtime/wake-lock'
import type { Player } from './seats/player'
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
  const from = place()
  const holder = (await openGame(route)?.whenReady)?.holder
  if (!holder) return
  if (from.ended && holder !== swiper().current) {
    if (!isMyTable(holder)) holder.onRelocate?.()
    return
  }
  performance.mark('table to page')
  sheets.open({ sheet: holder, nobg: true, header: { back: '', title: 'Profile', picture: 'tuvalk' } })
  closeBigWindows()
}

/** "cards.BRIDGE" is played by "cards". Where the text names no kind, the table's own record will. */
function kindOfPlay(game: string): string {
  const [kind = '', variant] = game.split('.')
  if (variant === 'POKER') return 'poker'
  return isValidType(kind) ? kind : 'game'
}

/** How a game has ended may be told after the list of games; after an outage it comes with all other records. */
const RESULT_PATIENCE = 3000

let knownPlays: readonly string[] = []
/** Who plays there. */
let player: string | undefined
let wasGuest = false
let isFirst = true
/** Ends the tables that are no longer listed and may yet be told their result. */
const endings = new Set<() => void>()

/** Opens the tables that the user plays at, and drops those that the service no longer lists. */
function followPlays(value: unknown): void {
  const plays = playsOf(value)
  // Only at the first telling, even if nothing is played yet: a game that begins later calls.
  const isArriving = isFirst && front().isArriving
  isFirst = false
  const former = knownPlays
  knownPlays = Object.keys(plays)
  for (const item of former) if (!knownPlays.includes(item)) drop(item, former)
  // Whoever plays on, or signs in next, is not kept at the last table.
  if (player !== session.uid || knownPlays.some(item => !former.includes(item))) for (const end of endings) end()
  player = session.uid
  wasGuest = isGuest()
  if (knownPlays.length === 0) {
    log('wakeLock release')
    void wakeLock.release()
    return
  }
  // The next round may be played at a table that is open since the last one.
  const begun = knownPlays
    .filter(item => !former.includes(item) || !Vgame.find(item))
    .map(item => {
      const { game, withrobots } = recordOf(plays[item])
      return { vgame: Vgame.set(item, kindOfPlay(textOf(game) ?? '')), withRobots: flagOf(withrobots) }
    })
  // There the tab bar finds a game that was never in front.
  for (const { vgame } of begun) void vgame?.whenReady.then(game => game && swiper().keepBehind(game.holder))
  if (begun.length === 0 || isArriving) return
  // After a reload all games come at once, and the table that was in front stays there.
  const viewed = former.length === 0 && knownPlays.find(item => item === tabStored.get('view') && !isOver(item))
  // People wait, robots do not.
  const urgent = (begun.findLast(({ withRobots }) => !withRobots) ?? begun[0])?.vgame
  const chosen = viewed ? Vgame.find(viewed) : urgent
  void chosen?.whenReady.then(game => game && front().begins(game, () => void chosen.show()))
}

const isOver = (item: string) => Vgame.findGame(item)?.phase.isfinished === true

function drop(item: string, former: readonly string[]): void {
  const vgame = Vgame.find(item)
  if (!vgame) return
  const { game } = vgame
  const owner = player
  // Whoever is moved to another table sees that.
  const isExpected = () =>
    knownPlays.some(other => !former.includes(other)) || session.uid !== owner || game?.leaving.isWanted
  const end = () => {
    endings.delete(end)
    if (knownPlays.includes(item)) return
    if (isOver(item)) return log(`vgame: ${item} gone from my plays — finished, table stays open`)
    log(`vgame: ${item} gone from my plays — dropping`)
    const isTold = game && !isExpected()
    vgame.release()
    if (isTold) toast(`{Seatlost}: ${game.title.text || '{Table}'}`)
  }
  // Whoever was led to a game of theirs does not come back.
  const isLeft = () => knownPlays.length > 0 && Vgame.otherPageShown(vgame)
  const isCompany = ({ offersSeat, user, uid, isRobot }: Player) => offersSeat || (user && uid !== owner && !isRobot)
  // The guest who signs in still stands at the table to which a link has led them, if there are people or a seat for them.
  if (wasGuest && owner !== session.uid && !Vgame.otherPageShown(vgame) && !isOver(item))
    game?.scope.after(
      vgame.clock,
      RESULT_PATIENCE,
      () => knownPlays.includes(item) || (!isLeft() && game.seats.all.some(isCompany)) || vgame.release(),
    )
  else if (!game || isOver(item) || isExpected()) end()
  else {
    endings.add(end)
    game.scope.after(vgame.clock, RESULT_PATIENCE, end)
  }
}

Object.assign(window, { kobrVgame: Vgame })
wsGate.subscribePrivate('plays', followPlays)
