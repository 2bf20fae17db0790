import { systemClock } from '../../base/clock'
import { appInfo } from '../../base/phone-app'
import { stored } from '../../base/storage'
import { isTestAudience } from '../../base/test-audience'
import { LayoutPass } from './pass'
import { LayoutStats } from './settle'
import { newLayout } from './switches'

export type { PassName, SettleSummary } from './settle'
export type { LaidOutGame, LaidOutTable, TableWatcher } from './table'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1" uses the new layout pass at every table of this browser, "0" at none. */
    layoutpass: string
  }
}

let isInAudience = false

export const layoutStats: LayoutStats = new LayoutStats({
  clock: systemClock,
  passOf: game => layoutPass.passOf(game),
  hook: (game, name, argument) => void layoutPass.hook(game, name, argument),
  newLayout,
})

export const layoutPass: LayoutPass = new LayoutPass({
  clock: systemClock,
  stats: layoutStats,
  choice: () => stored.get('layoutpass'),
  isTestApp: () => appInfo()?.debug === true,
  isTestAudience: () => isInAudience,
})

/** Keeps what the address says of the layout pass, and finds out whether this page tests it. */
export function startLayout(query: URLSearchParams): void {
  const choice = query.get('layoutpass')
  if (choice === '0' || choice === '1') stored.set('layoutpass', choice)
  void isTestAudience(0).then(isIn => {
    isInAudience = isIn
  })
}
