import { log } from '../base/log'
import { isSeen } from '../runtime/queries'

const PRESSED = '.likeabutton, button, .suitcode, .clickable'
const EXCUSED = '.nooverlapcheck'

/**
 * Finds buttons that something else covers, for whoever lays out a screen. The report has one line for each covered
 * corner; with `mark` the elements are marked on the page too.
 */
export function checkOverlap(mark = false, root: ParentNode = document): string {
  if (mark) for (const name of ['overlapper', 'overlapped']) unmark(name)
  const lines: string[] = []
  for (const element of root.querySelectorAll<HTMLElement>(PRESSED)) {
    if (!canBePressed(element) || element.closest(EXCUSED)) continue
    for (const [x, y] of corners(element.getBoundingClientRect())) {
      const top = document.elementFromPoint(x, y)
      if (!top) break
      if (!covers(top, element, root)) continue
      lines.push(`Element ${describe(element)} overlapped by ${top.tagName}[${data(top)}](${top.className})`)
      if (mark) markPair(element, top)
    }
  }
  if (lines.length === 0) return ''
  log(lines.join('\n'))
  return [...lines, `${lines.length} elements checked`].join('\n')
}

function canBePressed(element: HTMLElement): boolean {
  return isSeen(element)
}

/** Four points, a quarter of the size in from each corner. */
function corners({ left, top, width, height }: DOMRect): [number, number][] {
  const across = [left + width / 4, left + (width * 3) / 4]
  const down = [top + height / 4, top + (height * 3) / 4]
  return down.flatMap(y => across.map((x): [number, number] => [x, y]))
}

function covers(top: Element, element: Element, root: ParentNode): boolean {
  if (top.contains(element) || element.contains(top)) return false
  if (root instanceof Element && root.contains(top)) return false
  return !top.closest(`${EXCUSED}, .bigwindow, .table_statusbar`)
}

const data = (element: Element): string => JSON.stringify({ ...(element as HTMLElement).dataset })
const describe = (element: Element): string => `${data(element)}(${element.className})`

function markPair(element: HTMLElement, top: Element): void {
  element.classList.add('overlapped')
  top.classList.add('overlapper')
  for (const each of [element, top]) each.setAttribute('data-rect', JSON.stringify(each.getBoundingClientRect()))
}

function unmark(name: string): void {
  for (const element of document.querySelectorAll(`.${name}`)) element.classList.remove(name)
}
