import type { Robot } from '../topic/records'

const SYSTEMS = new Map([
  ['21', '2 over 1'],
  ['sayc', 'SAYC'],
  ['gib', 'GIB (BBO)'],
])

/** What the robot partner is called: after its engine. */
export function robotFace(robots: readonly Robot[]): string {
  const engine = robots.find(robot => robot.engine)?.engine
  return engine ? engine.charAt(0).toUpperCase() + engine.slice(1) : 'Ben'
}

/** What tells a robot from the others of its system. */
export function modelName({ name, bidder, system }: Robot, group: readonly Robot[]): string {
  if (bidder && bidder === system) return '{Standard}'
  let common = 0
  while (common < name.length && group.every(other => other.name[common] === name[common])) common++
  return name.slice(common).trim() || name || bidder
}

/** Robots by bidding system: the well-known systems first, the others as they come. */
export function bySystem(robots: readonly Robot[]): { system: string; caption: string; robots: Robot[] }[] {
  return [...new Set([...SYSTEMS.keys(), ...robots.map(({ system }) => system)])]
    .map(system => ({
      system,
      caption: SYSTEMS.get(system) ?? (system || '?'),
      robots: robots.filter(robot => robot.system === system),
    }))
    .filter(group => group.robots.length > 0)
}
