import { Bus } from './bus'

/** What the client and the pages around it offer each other by name. */
export const modules: Record<string, unknown> = {}

export function addModule(name: string, module: unknown): void {
  modules[name] = module
  Bus.fire('newmodule', name)
}

/** Pages of an edition that routes by itself: each a pattern of paths and what is shown there. */
export const _routes: (readonly [pattern: string, page: unknown])[] = []

export function route(pattern: string, page: unknown): void {
  _routes.push([pattern, page])
}
