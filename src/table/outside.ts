import type { Game } from './game'

/** Objects that the pages of some editions offer to tables. */
declare global {
  interface Window {
    ozuRobots?: {
      isPoolTable?(item: string): boolean
      /** Under what name, and in which event, the tournament service files a pool's table. */
      poolRefOf?(item: string): string | undefined
      poolTourOf?(item: string): string | number | undefined
      dayTitle?(): string
      chooseRobot?(): void
      /** Opens the next table with robots. */
      play?(): void
    }
    ozuGameIntro?: {
      check?(game: Game): void
      /** Markup of a menu entry. */
      menuItem?(game: Game): string | undefined
      show?(kind: unknown, asked: boolean): void
      kindOf?(game: Game): unknown
    }
    ozuTableInvite?(item: string, ids: string[], options: { seat?: number; mode?: string }): Promise<unknown>
  }
}
