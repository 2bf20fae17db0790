import { childrenOf, destOf, getNodeId, movesFrom, pathTo } from './paths'
import { barOf, type Colour, other } from './position'
import type { Surface } from './surface'
import type { MoveNode } from './tree'

/** A place in the tree of one turn. The checkers follow every step down and up. */
export class Walk {
  current: MoveNode
  /** The two dice; a click on a checker plays the first. */
  readonly diceSorted: number[]
  /** Where each action began: a step back undoes a whole action. */
  private movePath: MoveNode[] = []

  constructor(
    readonly root: MoveNode,
    readonly colour: Colour,
    private readonly surface: Pick<Surface, 'step'>,
  ) {
    this.current = root
    this.diceSorted = [...(root.dices ?? '').slice(0, 2)].map(Number)
  }

  get id(): string {
    return getNodeId(this.current)
  }

  get isAtRoot(): boolean {
    return this.current === this.root
  }

  get isComplete(): boolean {
    return childrenOf(this.current).length === 0
  }

  /** The end of the steps that leave no choice. */
  get forced(): MoveNode | undefined {
    const node = endOfOnlyWay(this.current)
    return node === this.current ? undefined : node
  }

  /** The whole turn could be played in one way only, and has been. */
  get wasForced(): boolean {
    return !this.current.moves && endOfOnlyWay(this.root) === this.current
  }

  doMove(node: MoveNode): void {
    this.movePath.push(this.current)
    for (const { prevmove } of pathTo(node, this.current)) {
      if (prevmove) this.surface.step(prevmove.source, prevmove.dest, prevmove.kill)
    }
    this.current = node
  }

  /** False at the root. */
  stepUp(): boolean {
    if (this.isAtRoot) return false
    const target = this.movePath.pop() ?? this.current.parent
    while (this.current !== target && !this.isAtRoot) this.undoStep()
    return true
  }

  /** The checkers were put back by other hands. */
  restart(): void {
    this.current = this.root
    this.movePath = []
  }

  /** Goes as far towards the node with this id as the tree allows. */
  goTo(id: string): void {
    this.movePath = []
    while (!this.isAtRoot && !`${id}-`.startsWith(`${this.id}-`)) this.undoStep()
    for (const [, from, to] of id.slice(this.id.length).matchAll(/(\d+)-(\d+)/g)) {
      const node = movesFrom(this.current, Number(from)).find(move => destOf(move) === Number(to))
      if (!node) return
      this.doMove(node)
    }
  }

  private undoStep(): void {
    const { source, dest, kill } = this.current.prevmove!
    this.surface.step(dest, source)
    if (kill) this.surface.step(barOf(other(this.colour)), dest)
    this.current = this.current.parent!
  }
}

function endOfOnlyWay(from: MoveNode): MoveNode {
  let node = from
  while (node.moves?.length === 1) node = node.moves[0]!
  return node
}
