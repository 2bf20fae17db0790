/** Bidding exercises, as the rest of the client meets them: by three events of the bus. */
import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { Storage } from '../../base/storage'
import { wsGate } from '../../gate/ws-gate'
import { construct } from '../../runtime/kit/elements'
import { Vgame } from '../../table/vgame'
import { type PracticeKeys, Ruler } from './practice'

declare module '../../base/bus' {
  interface BusEvents {
    /** The script of an exercise has come; without `data` it is fetched from the script store. */
    fetched: { name: string; data?: string }
    /** The user's move at an exercise's table. */
    sendmove: { name: string; move: string }
  }
}
declare module '../../base/params' {
  interface CoreParams {
    /** The address of the store of exercises. */
    bridgeAPI?: string
  }
}

/**
 * One entry for each name. A script that comes again for a known name goes to the ruler already
 * there, with no second table.
 */
const exercises = new Map<string, { ruler: Ruler; shortCut: HTMLElement }>()
const store = new Storage<PracticeKeys>(() => globalThis.localStorage)

export const find = (name: string): Ruler | undefined => exercises.get(name)?.ruler
/**
 * A known exercise is returned as it is. An unknown one is returned at once, while its script is
 * still being fetched.
 */
export const set = (name: string): Ruler => find(name) ?? load(name)

function load(name: string, script?: string): Ruler {
  const { ruler, shortCut } = exercises.get(name) ?? create(name)
  const start = (text: string) => {
    ruler.goData(text)
    shortCut.textContent = ruler.script.title || name
    // A script without boards gets no shortcut, though its table has been opened by `create`.
    if (ruler.script.boards.length > 0) wsGate.setLocal('_shortcut', { exercise: { shortCut } })
  }
  // An empty script counts as none and is fetched too.
  if (script) start(script)
  else fetchScript(name).then(start, () => log(`Failed fetch data for ruler ${name}`))
  return ruler
}

function create(name: string) {
  // The data, when given, is the move, and otherwise the command: `move('bid', 'n1')` fires "n1".
  // It reaches the ruler by way of the `sendmove` listener below, as moves from elsewhere do.
  const move = (command: string, data?: unknown) => Bus.fire('sendmove', { name, move: String(data ?? command) })
  const vgame = new Vgame({ id: name, type: 'cards', solo: { move } })
  const ruler = new Ruler(name, { clock: systemClock, store, log, output: text => Bus.fire('fromserver', text) })
  const exercise = { ruler, shortCut: construct('button.shortcut[type=button]', () => void vgame.show()) }
  // Entered before the table is shown, so that a move from it finds its ruler.
  exercises.set(name, exercise)
  void vgame.show()
  return exercise
}

async function fetchScript(name: string): Promise<string> {
  const base = coreParams().bridgeAPI
  // Without a store's address there is no request, and the missing answer ends in the same error
  // as a refused one, which `load` logs.
  const answer = base ? await fetch(`${base}/memget/${encodeURIComponent(name)}`) : undefined
  if (!answer?.ok) throw new Error('no script')
  return answer.text()
}

Bus.on('fetched', ({ name, data }) => void load(name, data))
Bus.on('sendmove', ({ name, move }) => {
  // Empty moves and moves for names without an exercise are dropped.
  if (move) find(name)?.move(move)
})
