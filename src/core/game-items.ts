import type { Page, TableOnPage } from '../runtime/shell/page'

/** A game table as the lobby sees it. The table floor's class has all of it and more. */
export interface OpenGame extends TableOnPage {
  /** The table's page. */
  readonly holder: Page
}

/** A game item that is open, or being opened. */
export interface GameItem {
  /** The table, once it is built. */
  readonly game?: OpenGame | undefined
  /** Resolves with the table; with nothing when the item ended first. */
  readonly whenReady: Promise<OpenGame | undefined>
}

/** The class of game items: one object for each item. Items are named "game_31" or "31". */
export interface GameItems {
  new (options: { id: string; type?: string; autoshow?: boolean }): GameItem
  find(item: string): GameItem | undefined
  findGame(item: string): OpenGame | undefined
  /** In the order in which they were opened. */
  all(): readonly GameItem[]
  /** Opens the item, or gives the one that is open; nothing for a module that plays no game. */
  set(item: string, module: string): GameItem | undefined
}
