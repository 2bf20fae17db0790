import type { Rolldown } from 'vite'

const ENTRY = 'src/boot/main.ts'
const WORKER = 'src/dds/worker.ts'

/** What the first screen loads by name; the page asks for it at once, not when the code before it has run. */
export const FIRST_SCREEN = [
  'src/lobby/manager/manager.ts',
  'src/lobby/tables/list.ts',
  'src/lobby/tables/table-item.ts',
  'src/people/liveusers.ts',
  'src/people/person.ts',
  'src/runtime/tabs/tabs.ts',
]

/**
 * The file for a module that the first screen needs, which so comes in few files; all others are split by their use. The
 * entry stands alone: the start page may ask for it by a second address, and what others import must not run twice. What a
 * worker needs too stands beside them, or the worker would load the whole client for it.
 */
export function firstScreenChunk(id: string, graph: Rolldown.ChunkingContext): string | null {
  if (id.endsWith(ENTRY)) return null
  if (isImportedBy([ENTRY], id, graph)) return isImportedBy([WORKER], id, graph) ? 'basics' : 'client'
  return isImportedBy(FIRST_SCREEN, id, graph) ? 'lobby' : null
}

/** Whether loading one of the roots loads the module too. */
function isImportedBy(roots: readonly string[], id: string, graph: Rolldown.ChunkingContext): boolean {
  const importers = new Set([id])
  for (const module of importers) {
    if (roots.some(root => module.endsWith(root))) return true
    for (const importer of graph.getModuleInfo(module)?.importers ?? []) importers.add(importer)
  }
  return false
}
