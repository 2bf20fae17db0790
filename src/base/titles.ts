type TitleMap = (title: string) => string

let own: TitleMap | undefined

/** What a title shows: an edition may call some places and games its own way. */
export const mapTitle: TitleMap = title => own?.(title) ?? title

/** Takes the function that the page of an edition has declared before the client came. */
export function takeTitleMap(declared: unknown): void {
  if (typeof declared === 'function') own = declared as TitleMap
}
