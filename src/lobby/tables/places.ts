import type { End } from '../../base/scope'
import { wsGate } from '../../gate/ws-gate'
import type { ListItem } from './list-item'

/** A service that is still on its way to the first answer. */
const FIRST_ANSWER = 8000
/** Once answers come, a table that says nothing keeps the others waiting no longer than this. */
const REST = 800

/**
 * Lets items learn their places from their own topics, which nobody follows afterwards: so a large hall whose list tells
 * no places stands in its order from the first screen on.
 */
export function learnPlaces(items: readonly ListItem[], done: () => void): End {
  const asked = items.map(item => ({
    item,
    topic: wsGate.subscribe(item.dataset.topic ?? '', () => answered(item)),
  }))
  const silent = new Set(items)
  const end = () => {
    clearTimeout(timer)
    for (const { topic } of asked) topic.release()
  }
  const finish = () => {
    for (const { item, topic } of asked) item.takePlace?.(topic.state)
    done()
    end()
  }
  let timer = setTimeout(finish, FIRST_ANSWER)

  const answered = (item: ListItem) => {
    if (!silent.delete(item)) return
    clearTimeout(timer)
    // The last one's other records come in the same turn.
    timer = setTimeout(finish, silent.size > 0 ? REST : 0)
  }
  return end
}
