import type { Clock } from '../../src/base/clock'

/* These functions are sent to the page as they stand: they can use nothing from outside their bodies. */

interface TablePage extends HTMLElement {
  classGame: { clock: Clock; vgame: { routes: Set<object> } }
}

interface Globals {
  wsGate: { feed(text: string): void }
  historyStr: string
}

/** Feeds messages of the gate, each in a turn of its own. Gives the failures that the client caught and logged. */
export async function feed(messages: string[]): Promise<string[]> {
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
  for (const [index, message] of messages.entries()) {
    page.wsGate.feed(message)
    await new Promise(resolve => (index % 8 === 0 ? requestAnimationFrame(resolve) : setTimeout(resolve)))
    // The log keeps only its latest part.
    if (index % 20 === 19) readLog()
  }
  await new Promise(resolve => requestIdleCallback(resolve, { timeout: 200 }))
  readLog()
  return [...failures.values()]
}

/** The names of all records that a table listens to. */
export function heardRecords(root: string): string[] {
  const { routes } = document.querySelector<TablePage>(root)!.classGame.vgame
  return [...routes].flatMap(table => Object.keys(table))
}

/** What a table shows only for some seconds, such as the result of a deal, passes in a moment. */
export function hurryTable(root: string): void {
  const game = document.querySelector<TablePage>(root)!.classGame
  const { clock } = game
  game.clock = { ...clock, after: (ms, task) => clock.after(ms / 20, task) }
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
