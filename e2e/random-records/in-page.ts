/* These functions are sent to the page as they stand: they can use nothing from outside their bodies. */

interface TablePage extends HTMLElement {
  classGame: { vgame: { routes: Set<object> } }
}

interface Globals {
  wsGate: { feed(text: string): void }
  historyStr: string
  timers: { hold(): void; pass(ms: number): Promise<void>; release(): void }
}

/**
 * Gives the page lots and timers that are the same in every run. While the timers are held they go by the time that
 * `pass` tells: which of them the next message overtakes must not depend on the speed of the machine.
 */
export function steadyPage(): void {
  // With it a domino score stands where the size of the backs leaves room, and they do not grow again within a deal.
  localStorage.setItem('nickscore', '0')
  let lot = 1
  Math.random = () => (lot = (lot * 48_271) % 2_147_483_647) / 2_147_483_647

  const { setTimeout, clearTimeout, requestIdleCallback, cancelIdleCallback } = window as Window
  const held = new Map<number, { at: number; task: () => void }>()
  const released = new Map<number, number>()
  let time = 0
  let lastId = 1e9
  // The service answers in real time, so a call waits for it in real time.
  const CALL_PATIENCE = 15_000
  const hold = (task: () => void, ms = 0) => {
    if (ms >= CALL_PATIENCE) return setTimeout(task, ms)
    held.set(++lastId, { at: time + Math.max(1, ms || 0), task })
    return lastId
  }
  const { port1, port2 } = new MessageChannel()
  const nextTurn = () =>
    new Promise(resolve => {
      port1.onmessage = resolve
      port2.postMessage(0)
    })
  const drop = (cancel: (id: number) => void) => (id: number) => {
    if (released.has(id)) clearTimeout(released.get(id))
    else if (!held.delete(id)) cancel(id)
  }
  Object.assign(window, { clearTimeout: drop(clearTimeout), cancelIdleCallback: drop(cancelIdleCallback) })
  ;(window as unknown as Globals).timers = {
    hold: () => void Object.assign(window, { setTimeout: hold, requestIdleCallback: (task: () => void) => hold(task) }),
    async pass(ms) {
      const end = time + ms
      for (;;) {
        await nextTurn()
        const [due] = [...held].filter(([, { at }]) => at <= end).sort(([, a], [, b]) => a.at - b.at)
        if (!due) break
        held.delete(due[0])
        time = due[1].at
        due[1].task()
      }
      time = end
    },
    release() {
      Object.assign(window, { setTimeout, requestIdleCallback })
      for (const [id, { at, task }] of held) released.set(id, setTimeout(task, at - time))
      held.clear()
    },
  }
}

/**
 * Feeds messages of the gate, each in a turn of its own, and lets the timers run out that they have set. Gives the
 * failures that the client caught and logged.
 */
export async function feed(messages: string[]): Promise<string[]> {
  const BETWEEN_MESSAGES = 100
  // What a table shows only for a while, such as the result of a deal, is gone by then.
  const SECONDS_AFTER = [0.1, 0.9, 4, 10]
  const page = window as unknown as Globals
  const failures = new Map<string, string>()
  const mark = `mark ${performance.now()}`
  const readLog = () => {
    for (const [failure, place] of page.historyStr
      .split(mark)
      .at(-1)!
      .matchAll(/^.*((?:\n {4}at .*){1,4})/gm)) {
      failures.set(place!, failure.length > 900 ? `${failure.slice(0, 200)}…${place}` : failure)
    }
  }
  page.wsGate.feed(`; ${mark}`)
  page.timers.hold()
  try {
    for (const [index, message] of messages.entries()) {
      await page.timers.pass(BETWEEN_MESSAGES)
      if (index % 8 === 1) await new Promise(requestAnimationFrame)
      page.wsGate.feed(message)
      // The log keeps only its latest part.
      if (index % 20 === 19) readLog()
    }
    for (const seconds of SECONDS_AFTER) {
      await page.timers.pass(seconds * 1000)
      await new Promise(requestAnimationFrame)
    }
  } finally {
    page.timers.release()
  }
  readLog()
  return [...failures.values()]
}

/** The names of all records that a table listens to. */
export function heardRecords(root: string): string[] {
  const { routes } = document.querySelector<TablePage>(root)!.classGame.vgame
  return [...routes].flatMap(table => Object.keys(table))
}

/** Selectors: what is looked at, and what in it tells of the time or of the past rather than of the records. */
export interface View {
  root: string
  passing: string
}

/** What can be seen: a line for each element with its classes and its text; for cards and pieces also where they lie. */
export function drawing({ root, passing }: View): string[] {
  const lines: string[] = []
  const look = (element: Element, path: string) => {
    if (element.matches(passing)) return
    const style = getComputedStyle(element)
    if (style.display === 'none' || style.opacity === '0') return
    const name = element.classList[0] ?? element.localName
    const text = [...element.childNodes].map(node => (node instanceof Text ? node.data : '')).join('')
    const { x, y, width, height } = element.getBoundingClientRect()
    const { str, figcode, color, bone } = (element as HTMLElement).dataset
    const { owner } = element as { owner?: { id: string; cards?: Element[] } }
    const facts = [
      ...[...element.classList].slice(1).sort(),
      // The sign for "all right" is drawn by lot.
      text
        .replace(/[👌👍🆗🙆✅]/u, 'ok')
        .trim()
        .slice(0, 80),
      element.matches('.fig, .bgpip') && `${figcode ?? color} at ${[x, y, width].map(Math.round)}`,
      // The layout of cards and bones avoids needless moves, so their pixels depend on what went before.
      owner?.cards && `${str} in ${owner.id} as ${owner.cards.indexOf(element)}`,
      bone,
      element.matches(':disabled') && 'disabled',
    ]
    // Frames are made when first needed, and stay.
    const isFrame = element.matches('.corner_box, .activity_icons, .battlefield, .cardholder.empty')
    if (style.visibility === 'visible' && width * height > 0 && !isFrame)
      lines.push([`${path}>${name}`, ...facts.filter(Boolean)].join(' '))
    if (element.localName !== 'svg') for (const child of element.children) look(child, name)
  }
  for (const element of document.querySelectorAll(root)) if (element.checkVisibility()) look(element, '')
  return lines.sort()
}
