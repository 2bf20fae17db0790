/** The place that a path names: "/g/31" is "game_31", "/my/games" is "my-games". */
export function fromRoute(_path: string): string {
  throw new Error('routes: being built')
}

/** The path of a place: ("event_77", "spring") gives "t/spring". */
export function toRoute(_item: string, _code?: string): string {
  throw new Error('routes: being built')
}
