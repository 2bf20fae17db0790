import { construct, show } from '../../runtime/kit/elements'
import type { Game } from '../game'

/** Builds the players' boxes of a board game in `parent`, or fills them anew. The seat count must be set. */
export function createBoardPlayers(game: Game, parent: Element): void {
  const { seats, view } = game
  if (!view.boardPlayers) game.sizing.measureSheets()
  const boxes = (view.boardPlayers ??= [])
  for (let seat = seats.maxPlayers - 1; seat >= 0; seat--) {
    const player = seats.checkPlayer(seat)
    const { holder } = (boxes[seat] ??= { holder: construct(`.boardplayer[data-plno=${seat}]`, parent) })
    const names = holder.querySelector('.nick2lines') ?? construct('.column.nick2lines')
    const line = names.querySelector('.subline') ?? construct('.flexline.subline')
    line.append(player.elregion, player.elcolorbox, player.elrating)
    names.append(player.elnick, line)
    holder.append(player.elavatar, player.eltimer, player.elmatchscore, player.elsitin, names)
    player.elavatar.append(player.elbubble)
    player.timer.setOptions({ visibility: 'always' })
    void show(player.elcolorbox)
  }
  view.checkboardplayerspos()
  // The corner in which a greeting is offered at other tables is a plate's here.
  game.areas.buttons.say.classList.add('fastbutton')
  game.screen.placeFastButtons()
}
