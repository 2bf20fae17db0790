/** Tells the parts of a table what happens there. */
export interface TableWatcher {
  watch(name: string, handler: (argument: unknown) => void): void
  call(name: string, argument?: unknown): void
}

/** What the layout pass needs to know of a game table. */
export interface LaidOutGame {
  watcher?: TableWatcher | undefined
  isdomino?: boolean | undefined
  ispoker?: boolean | undefined
  /** The game uses the new layout; undefined while it does not say. */
  newLayout?: boolean | undefined
  cardsModule?: { layoutStale?(): boolean; spotsOn?: boolean } | undefined
}

/** The part of a table that places hands, tricks and seats. */
export interface LaidOutTable {
  game: LaidOutGame | undefined
  /** One pass of the new layout; the reasons are joined by ",". */
  layoutStep(reasons: string): void
  /** A text that changes whenever a rectangle of the layout does. */
  layoutRects(): string
  /** The old way of asking for a layout. */
  layoutRequest?(reason: string): void
}
