import { type Course, distance } from './geometry'
import type { MoveNode } from './tree'

type TreeStep = NonNullable<MoveNode['prevmove']>

/** The letter of each cell. A destination in lower case is a hit. */
export const CELL_LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ@^'

export const getbgcell = (letter: string): number => CELL_LETTERS.indexOf(letter.toUpperCase())

/** Steps are named "0" to "9", then "A" and on. */
const stepIndex = (name: string): number => name.charCodeAt(0) - (name <= '9' ? 48 : 55)

function readAlphabet(text: string, course: Course): TreeStep[] {
  return (text.match(/../g) ?? []).map(([from = '', to = '']) => {
    const [source, dest] = [getbgcell(from), getbgcell(to)]
    return { source, dest, dist: distance(course, source, dest), ...(/[a-x]/.test(to) && { kill: true }) }
  })
}

/**
 * Reads "w65MSMRRXSX[0[3]1[2]]": colour and roll, the steps as pairs of cell letters, then the tree of their names.
 * `onFault` hears of a step that does not exist, or that no die covers.
 */
export function parseTree(text: string, dices: string, course: Course, onFault: () => void): MoveNode {
  let at = text.includes('[') ? text.indexOf('[') : text.length
  const alphabet = readAlphabet(text.slice(3, at), course)

  function readChildren(parent: MoveNode): MoveNode {
    const moves: MoveNode[] = []
    for (let name = text[at++]; name && name !== ']'; name = text[at++]) {
      if (name === '[') continue
      const prevmove = alphabet[stepIndex(name)]
      const child: MoveNode = prevmove ? { parent, prevmove } : {}
      if (prevmove) moves.push(child)
      else onFault()
      if (text[at] !== '[') continue
      const left = parent.dices ?? ''
      const die = [...left].sort().find(digit => Number(digit) >= (prevmove?.dist ?? 0))
      if (die) Object.assign(child, { dices: left.replace(die, '') })
      else onFault()
      readChildren(child)
    }
    return Object.assign(parent, { moves })
  }
  return readChildren({ dices })
}
