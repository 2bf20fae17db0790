import type { OpenGame } from '../../core/game-items'
import { recordOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { construct } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import type { Sheets } from '../../runtime/shell/sheets'
import { MoveNotifier } from './move-notifier'
import { MyGames } from './my-games'

/**
 * What is the user's own, wherever they are: the tables that wait for them, their games and invitations, and exercises that
 * they have left open. Each edition gives it a place above its pages; `show` brings a table to the front.
 */
export function makeOwnThings(stack: Sheets, holder: HTMLElement, show: (game: OpenGame) => void) {
  const moves = new MoveNotifier(stack, show)
  const games = new MyGames(holder).element
  const shortcuts = construct('.shortcuts.hideempty')
  for (const record of ['invites', 'invitation']) {
    wsGate.subscribePrivate(
      record,
      value => value && void loadModule('custom/invitations').then(all => all?.Invitation.checkPopup()),
    )
  }
  wsGate.subscribe('_shortcut', value => {
    const { shortCut } = recordOf(value)
    if (shortCut instanceof Element) shortcuts.append(shortCut)
  })
  return { moves, games, shortcuts }
}
