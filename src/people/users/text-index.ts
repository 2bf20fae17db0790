import type { Index } from 'flexsearch'
import { importTry } from '../../runtime/modules/loader'

/** Shorter texts are not indexed. */
export const SHORTEST_SEARCH = 3

const loadLibrary = () => import('flexsearch')
const texts = new Map<string, string>()
let index: Index | undefined
let isAsked = false

async function load(): Promise<void> {
  const { Index } = await importTry(loadLibrary, 'text index')
  index = new Index({
    tokenize: 'full',
    resolution: 7,
    cache: true,
    context: true,
    encoder: { minlength: SHORTEST_SEARCH },
  })
  for (const [id, text] of texts) index.add(id, text)
}

/** The page's one index of what listed items can be found by. */
export const textIndex = {
  add(id: string, text: string): void {
    if (texts.get(id) === text) return
    texts.set(id, text)
    index?.update(id, text)
    if (isAsked) return
    isAsked = true
    load().catch(() => {
      isAsked = false
    })
  },

  /** The ids, best first; undefined when the index cannot tell. Numbers must stand in the text as typed. */
  search(text: string): string[] | undefined {
    if (!index || texts.size === 0 || text.length < SHORTEST_SEARCH) return undefined
    const numbers = text.match(/\d+/g) ?? []
    const found = index.search(text, { limit: texts.size, context: false }).map(String)
    return found.filter(id => numbers.every(number => texts.get(id)?.includes(number)))
  },

  empty(): void {
    texts.clear()
    index?.clear()
  },
}
