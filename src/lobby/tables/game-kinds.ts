import { log, reportFailure } from '../../base/log'
import type { GameSign } from '../../runtime/game-signs'
import { gameLoaders } from '../../runtime/modules/game-modules'
import { loadModule } from '../../runtime/modules/loader'
import { cssInject } from '../../runtime/styles'

const CARDS = ['CD', 'R', 'RP', 'RD', 'RB', 'RF', 'RK', 'RT']
const OTHERS: Readonly<Record<string, string>> = { D: 'domino', H: 'chipoker', P: 'poker', MATCH: 'match' }

/** The module that plays a game: "RB" is played by "cards"; empty when nobody knows the code. */
export function moduleByCode(code: string): string {
  if (code.startsWith('X')) return 'board'
  if (code.startsWith('G')) return 'bg'
  return CARDS.includes(code) ? 'cards' : (Object.hasOwn(OTHERS, code) && OTHERS[code]) || ''
}

type GameLook = readonly [sign: GameSign, name: string]

/** By game code, and by module for the codes that say no more. */
const LOOKS = new Map<string, GameLook>([
  ['RB', ['bridge', '{Bridge}']],
  ['RP', ['pref', '{Prefgame}']],
  ['RD', ['belote', '{Belot}']],
  ['RF', ['durak', '{Durak}']],
  ['XC', ['chess', '{Chess}']],
  ['XD', ['checkers', '{Checkers}']],
  ['cards', ['cards', '{Cards}']],
  ['board', ['board', '{Boardgame}']],
  ['bg', ['bg', '{Gammon}']],
  ['domino', ['domino', '{Domino}']],
  ['poker', ['poker', '{Poker}']],
  ['chipoker', ['poker', '{Chipoker}']],
  ['match', ['cup', '{Match}']],
])

export const lookOfGame = (code: string): GameLook | undefined => LOOKS.get(code) ?? LOOKS.get(moduleByCode(code))

const warmed = new Set<string>()

/** Loads what a click on a table of this kind will need. */
export function preloadGameModule(module: string): void {
  if (!module || warmed.has(module)) return
  if (warmed.size === 0) {
    warm(gameLoaders.promiseGameModule('game'))
    warm(loadModule('mods/vgame'))
    void cssInject('game')
    log('tableitem: warmed the table framework ahead of click')
  }
  warmed.add(module)
  log(`tableitem: warmed game module for type '${module}' ahead of click`)
  warm(warmKind(module))
}

/** With the style sheets that its first table waits for. */
async function warmKind(kind: string): Promise<void> {
  const module = (await gameLoaders.promiseGameModule(kind)) as { ready?: () => Promise<unknown> } | undefined
  await module?.ready?.()
}

/** The click loads it again and tells the user. */
function warm(loading: Promise<unknown> | null): void {
  loading?.catch(failure => reportFailure(failure, 'tableitem: warming'))
}
