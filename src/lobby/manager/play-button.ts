import { env } from '../../base/env'
import { coreParams } from '../../base/params'
import { askForName } from '../../core/me/sign-in'
import { isGuest } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import { withSpinner } from '../../runtime/waiting'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/play': PlaySelector
  }
}

/** The play selector, as whoever opens it sees it. */
export interface PlaySelector {
  followQueues(): void
  /** Shows the selector for a hall: "pref". */
  playHall(hall: string): unknown
  /** Lets the user choose a new table's or tournament's game among those of the halls. */
  selectGame(games: unknown, options: Readonly<Record<string, unknown>>): unknown
  /** A table with robots, a study table, or one with people of an earlier game. */
  playRobots(options: { room_id: string }): unknown
  playTeaching(options: { room_id: string }): unknown
  continueCompany(company: unknown, options: { room_id: string }): unknown
}

/** The large button that finds the user a game; undefined where there is none. */
export function makePlayButton(): HTMLElement | undefined {
  if (coreParams().noplaybutton && !env.LOCALTEST) return undefined
  const button = construct('#playbutton.display_none.importantbutton')
  construct('button.mybutton.default {Play}', button, () => void play(button))
  return button
}

/** Who has closed the selector still sees on the button that a seat is being looked for. */
export function markWaiting(isWaiting: boolean): void {
  const label = document.querySelector('#playbutton > .mybutton')
  if (label) setContent(label, isWaiting ? '{Waitingforseat}…' : '{Play}')
}

async function play(button: HTMLElement): Promise<void> {
  if (env.VIZIDOVOVADI && isGuest()) {
    await askForName()
    if (isGuest()) return
  }
  await withSpinner(button, async () => {
    const selector = await loadModule('mods/play')
    await selector?.playHall(button.dataset.hall ?? '')
    button.dataset.hall = ''
  })
}
