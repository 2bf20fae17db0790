import type { GammonLogic, Single } from './logic'

/** A place in the tree of a turn's moves. */
export interface MoveNode {
  /** The digits of the dice still to play: "65", "3333". */
  readonly dices?: string
  /** What can follow; absent where a full move ends. Empty only at the root: the roll cannot be played. */
  readonly moves?: readonly MoveNode[] | undefined
  readonly parent?: MoveNode
  readonly prevmove?: {
    readonly source: number
    readonly dest: number
    readonly dist: number
    readonly kill?: true
  }
}

/** The moves of a started turn; each level is found when it is first read. */
export const lazyTree = (logic: GammonLogic, dices: string): MoveNode => lazyAttach({ dices }, logic, [])

/** Gives a node its `moves`: `steps` lead to it from the start. The engine stands at the start again after each reading. */
export function lazyAttach(node: MoveNode, logic: GammonLogic, steps: readonly Single[]): MoveNode {
  return Object.defineProperty(node, 'moves', {
    enumerable: true,
    configurable: true,
    get() {
      const value = findMoves(node, logic, steps)
      Object.defineProperty(node, 'moves', { value })
      return value
    },
  })
}

function findMoves(node: MoveNode, logic: GammonLogic, steps: readonly Single[]): MoveNode[] | undefined {
  rewind(logic)
  for (const { from, to, die } of steps) logic.play(from, to, [die])
  const singles = logic.complete ? [] : logic.singles()
  rewind(logic)
  if (singles.length === 0 && steps.length > 0) return undefined
  return singles.map(single => {
    const { from: source, to: dest, dist, kill, die } = single
    const prevmove = { source, dest, dist, ...(kill && { kill }) }
    const child = { parent: node, prevmove, dices: node.dices?.replace(String(die), '') ?? '' }
    return lazyAttach(child, logic, [...steps, single])
  })
}

function rewind(logic: GammonLogic): void {
  while (logic.undo());
}
