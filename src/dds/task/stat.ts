/*
 * Adds up the posts of several runners into sums and averages per board, and offers both as trees
 * built from their dotted names. A tree is built when first asked for and kept until the next post
 * with boards discards it.
 */
import type { Progress } from '../simulation'

export interface MetricTree {
  [part: string]: MetricTree | number
}

/** "contract.5sN.tricks" becomes the field `tricks` of the record `5sN` of the record `contract`. */
export function unflattenMetric(metrics: ReadonlyMap<string, number>): MetricTree {
  const tree: MetricTree = {}
  for (const [name, value] of metrics) {
    const parts = name.split('.')
    const last = parts.pop()!
    parts.reduce((node, part) => (node[part] ??= {}) as MetricTree, tree)[last] = value
  }
  return tree
}

export const getmetric = (tree: MetricTree, path: string): MetricTree | number | undefined =>
  path
    .split('.')
    .reduce<MetricTree | number | undefined>((node, part) => (typeof node === 'object' ? node[part] : undefined), tree)

/** The sums of all runners of one simulation. */
export class GlobalStat {
  count = 0
  readonly sums = new Map<string, number>()
  readonly averages = new Map<string, number>()
  private trees: { averages?: MetricTree; sums?: MetricTree } = {}

  get parsed(): MetricTree {
    return (this.trees.averages ??= unflattenMetric(this.averages))
  }

  get parsedSums(): MetricTree {
    return (this.trees.sums ??= unflattenMetric(this.sums))
  }

  addMetric({ metrics, metric_count }: Pick<Progress['result'], 'metrics' | 'metric_count'>): void {
    // A post without boards is dropped along with its sums, which also avoids a division by zero.
    if (!metric_count) return
    this.count += metric_count
    for (const [name, value] of Object.entries(metrics)) {
      const sum = (this.sums.get(name) ?? 0) + value
      this.sums.set(name, sum)
      // Posts of 100 over 10 boards and 260 over 30 average 360 / 40 = 9, not the mean of their
      // two averages.
      this.averages.set(name, sum / this.count)
    }
    this.trees = {}
  }
}
