/** What a path has brought along: the named pieces of its pattern, and what stood behind "#". */
export interface RouteParams {
  readonly [name: string]: unknown
  hash?: string
  hashObject?: Record<string, string>
}

/** "t/:id" takes one piece, "club/:id/:tab?" may take another; all other characters stand for themselves. */
export function pathToRegExp(pattern: string): RegExp {
  const source = pattern.replace(/\/:(\w+)\?|:(\w+)|[^\w]/g, (sign, optional?: string, name?: string) => {
    if (optional) return `(?:/(?<${optional}>[^/]+))?`
    return name ? `(?<${name}>[^/]+)` : `\\${sign}`
  })
  return new RegExp(`^${source}$`)
}

/** The routes that the page has registered so far; more may come at any time. */
export class RouteTable<Spec> {
  private readonly compiled: { pattern: string; data: Spec; expression: RegExp }[] = []

  constructor(private readonly registered: (readonly [string, Spec])[]) {}

  findRoute(path: string): { data: Spec; params: RouteParams; pattern: string } | undefined {
    for (const [pattern, data] of this.registered.splice(0)) {
      this.compiled.push({ pattern, data, expression: pathToRegExp(pattern) })
    }
    for (const { pattern, data, expression } of this.compiled) {
      const match = expression.exec(path) ?? expression.exec(`/${path}`)
      if (match) return { data, params: { ...match.groups }, pattern }
    }
    return undefined
  }
}

/** The service calls places by their items: "event_77", or "T77" for short. */
const ITEMS: readonly (readonly [RegExp, string])[] = [
  [/^(?:g\/)?game[_.]/, 'g/'],
  [/^(?:event[_.]|T)(?=\d)/, 't/'],
  [/^(?:team[_.]|C)(?=\d)/, 'c/'],
  [/^user[_.](?=\d)/, 'p/'],
]

const SIGN_IN_RETURN = ['access_token', 'refresh_token', 'error_description']

/** "/game_5?a=1#kibi=free": the name that routes match ("g/5"), the path to show, and the fragment's parameters. */
export function readPath(given: string): { name: string; path: string; params: RouteParams } {
  const [, address = '', hash = ''] = /^[/?]?([^#]*)#?(.*)$/s.exec(given) ?? []
  const place = ITEMS.reduce((path, [item, page]) => path.replace(item, page), address)
  const name = place.split('?')[0]!
  const hashObject = Object.fromEntries(new URLSearchParams(hash))
  if (!hash || SIGN_IN_RETURN.some(key => key in hashObject)) return { name, path: place, params: {} }
  return { name, path: `${place}#${hash}`, params: { hash, hashObject } }
}
