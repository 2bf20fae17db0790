import { findAll, isSeen } from '../../runtime/queries'

const MAX_ANCHORS = 60

/** The assistant is told in English, whatever the user's language. The first that fits path and hash holds. */
const PLACES: readonly [RegExp, string][] = [
  [/^\/g\//, 'at a game table'],
  [/^\/t\//, 'on a tournament page'],
  [/^\/tournaments/, 'in the tournaments list'],
  [/^\/play/, 'in the hall (list of game tables)'],
  [/^\/simulations.*#/, 'in a simulation (setting up hands and conditions, or its results)'],
  [/^\/simulations/, 'on the Simulations page (list of my simulations)'],
  [/^\/puzzle/, 'in Puzzles'],
  [/^\/p\//, 'on a player card'],
  [/^\/(?:persons|clubs|c\/)/, 'in the players or clubs directory'],
  [/^\/me(?:#|$)/, 'in own profile'],
  [/^\/(?:#|$)/, 'on the home page'],
]

export const whereNow = ({ pathname, hash }: { pathname: string; hash: string } = location): string =>
  PLACES.find(([form]) => form.test(pathname + hash))?.[1] ?? pathname

export function isShown(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect()
  return width > 0 && height > 0 && isSeen(element)
}

/** The controls that the assistant may point at now. */
export function visibleAnchors(): string[] {
  const names = findAll('[data-help]').flatMap(element => (isShown(element) && element.dataset.help) || [])
  return [...new Set(names)].slice(0, MAX_ANCHORS)
}
