import type { TourRecord } from './topic/records'

/** Daily pools against robots; the page around the client may bring it. */
interface RobotsPool {
  dayTitle?(record: object): string
  myTable?(): unknown
  play?(): unknown
}

export const robotsPool = (): RobotsPool | undefined => (globalThis as { ozuRobots?: RobotsPool }).ozuRobots

/** A daily pool is called after its day. */
export const dayTitle = ({ isPool, given }: TourRecord): string | undefined =>
  isPool && given.weekday !== undefined && given.weekday !== null ? robotsPool()?.dayTitle?.(given) : undefined
