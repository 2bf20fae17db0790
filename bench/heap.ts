import type { Page } from 'playwright-core'

export type HeapPart = 'code' | 'log' | 'data'

/**
 * Kilobytes of the page's script memory: what the engine has compiled, the session log, which grows up to its limit,
 * and all else, where a leak would show.
 */
export async function heapOf(page: Page): Promise<Record<HeapPart, number>> {
  const { snapshot, nodes, edges, strings } = await snapshotOf(page)
  const {
    node_fields: nodeFields,
    node_types: [nodeTypes],
    edge_fields: edgeFields,
    edge_types: [edgeTypes],
  } = snapshot.meta
  const count = nodes.length / nodeFields.length
  const field = (node: number, name: string) => nodes[node * nodeFields.length + nodeFields.indexOf(name)]!
  const firstEdges = [0]
  for (let node = 0; node < count; node++) firstEdges.push(firstEdges[node]! + field(node, 'edge_count'))
  const linksOf = (node: number) =>
    Array.from({ length: field(node, 'edge_count') }, (_, index) => {
      const at = (firstEdges[node]! + index) * edgeFields.length
      const type = edgeTypes[edges[at]!]
      return { type, name: type === 'property' ? strings[edges[at + 1]!] : '', to: edges[at + 2]! / nodeFields.length }
    }).filter(({ type }) => type !== 'weak')

  const sums = { code: 0, log: 0, data: 0 }
  const starts: Record<HeapPart, number[]> = { data: [0], log: [], code: [] }
  const seen = new Set([0])
  // What both the data and another part hold counts as data.
  for (const part of ['data', 'log', 'code'] as const) {
    for (const node of starts[part]) {
      const links = linksOf(node)
      const type = nodeTypes[field(node, 'type')]
      // The build shortens the names of classes, but not of their fields.
      const isLog = links.some(({ name }) => name === 'lastElapsed')
      if (part === 'data' && (isLog || type === 'code')) {
        starts[isLog ? 'log' : 'code'].push(node)
        continue
      }
      if (type !== 'native') sums[part] += field(node, 'self_size') / 1024
      for (const { to } of links) {
        if (seen.has(to)) continue
        seen.add(to)
        starts[part].push(to)
      }
    }
  }
  return sums
}

interface Snapshot {
  snapshot: { meta: Record<'node_fields' | 'edge_fields', string[]> & Record<'node_types' | 'edge_types', [string[]]> }
  nodes: number[]
  edges: number[]
  strings: string[]
}

async function snapshotOf(page: Page): Promise<Snapshot> {
  const devtools = await page.context().newCDPSession(page)
  const chunks: string[] = []
  devtools.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk))
  await devtools.send('HeapProfiler.takeHeapSnapshot')
  await devtools.detach()
  return JSON.parse(chunks.join(''))
}
