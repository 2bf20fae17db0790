import { dayString, nameDay } from '../../runtime/badges/days'
import { construct } from '../../runtime/kit/elements'

/** One line of a chat. */
export interface Line {
  readonly body: HTMLElement
  /** In seconds. */
  readonly time: number
  /** Neighbours of one group share a block; a line without a group stands alone. */
  readonly group?: { key: string; makeBlock(): HTMLElement } | undefined
  /** The block that the line has opened. */
  block?: HTMLElement
}

/** So near to its end, px, a list counts as read to the end. */
const NEAR_END = 80
const NEAR_TOP = 60
/** Lines lie in parts of this size, and old parts wait outside the page: a long chat costs no more than a short one. */
const PART_LINES = 100
const PARTS_IN_PAGE = 5
const HEAP = 50

/** The scrolling lines of a chat. It stays at its end while the reader does, and keeps the reader's place otherwise. */
export class MessageList<L extends Line = Line> {
  readonly element = construct('.chat_text[role=log][tabindex=0]')
  readonly lines: L[] = []
  onNearTop: (() => void) | undefined
  onAtEnd: (() => void) | undefined
  private readonly content = construct('.chat_lines', this.element)
  private parked: Element[] = []
  private isAtEnd = true
  private lastTop = 0
  private isStale = false
  /** Where the next line goes. */
  private tail: { part?: HTMLElement; count: number; day?: string; key?: string; bodies?: Element } = { count: 0 }

  constructor(private readonly showsDays: () => boolean = () => true) {
    this.element.addEventListener('scroll', () => this.scrolled(), { passive: true })
    const sizes = new ResizeObserver(() => {
      if (this.isAtEnd) this.toEnd()
      // There is no way up to the older lines as long as these do not fill the list.
      const { clientHeight, scrollHeight } = this.element
      if (clientHeight > 0 && scrollHeight <= clientHeight) this.onNearTop?.()
    })
    sizes.observe(this.element)
    sizes.observe(this.content)
  }

  add(line: L, at = this.lines.length): void {
    const isLast = at === this.lines.length
    this.lines.splice(at, 0, line)
    if (!isLast) this.redrawSoon()
    else if (!this.isStale) this.draw(line)
  }

  /** More is known of a line that is here: it goes where it belongs among the others. Tells whether it moved. */
  move(line: L, placeOf: (from: number) => number): boolean {
    const from = this.lines.indexOf(line)
    if (from < 0) return false
    this.lines.splice(from, 1)
    const at = placeOf(from)
    this.lines.splice(at, 0, line)
    if (at !== from) this.redrawSoon()
    return at !== from
  }

  remove(line: L | undefined): void {
    const at = line ? this.lines.indexOf(line) : -1
    if (!line || at < 0) return
    this.lines.splice(at, 1)
    const block = line.body.closest('.message_holder')
    const part = line.body.closest('.chat_part')
    line.body.remove()
    if (block && !block.querySelector('.message_body')) {
      if (block.contains(this.tail.bodies ?? null)) delete this.tail.key
      block.remove()
    }
    if (part !== this.tail.part && !part?.querySelector('.message_body, .message_system')) part?.remove()
  }

  /** Drops the oldest lines of more than `kept`, unless the reader is among them; tells whether any went. */
  trim(kept: number): boolean {
    if (!this.isAtEnd || this.lines.length <= kept) return false
    // All that stays moves up and is painted anew, so they go in heaps.
    while (this.lines.length > kept - HEAP) this.remove(this.lines[0])
    this.parked = this.parked.filter(part => part.querySelector('.message_body, .message_system'))
    // What goes above moves the rest up, which is not the reader's doing.
    this.follow()
    return true
  }

  clear(): void {
    this.lines.length = 0
    this.isAtEnd = true
    this.redraw()
  }

  /** Goes to the end when the page is next laid out, and stays there. */
  follow(): void {
    this.isAtEnd = true
    requestAnimationFrame(() => this.toEnd())
  }

  /** Hides the blocks of these writers, and shows all others. */
  hideWriters(isHidden: (id: string | undefined) => boolean): void {
    for (const block of [...this.parked, this.content].flatMap(part => [
      ...part.querySelectorAll<HTMLElement>('.message_holder'),
    ])) {
      block.classList.toggle('nodisplay', isHidden(block.dataset.author))
    }
  }

  private toEnd(): void {
    this.element.scrollTop = this.element.scrollHeight
    this.lastTop = this.element.scrollTop
  }

  private scrolled(): void {
    const { scrollTop, scrollHeight, clientHeight } = this.element
    const isNearEnd = scrollHeight - scrollTop - clientHeight <= NEAR_END
    // Lines that came since our own scrolling are not the reader's leaving.
    if (isNearEnd || scrollTop < this.lastTop) this.isAtEnd = isNearEnd
    this.lastTop = scrollTop
    if (scrollTop <= NEAR_TOP && this.parked.length > 0) this.unpark()
    else if (scrollTop <= NEAR_TOP) this.onNearTop?.()
    else if (isNearEnd) this.onAtEnd?.()
  }

  private park(): void {
    while (this.isAtEnd && this.content.childElementCount > PARTS_IN_PAGE) {
      this.parked.push(this.content.removeChild(this.content.firstElementChild!))
    }
  }

  private unpark(): void {
    const { scrollTop, scrollHeight } = this.element
    this.content.prepend(this.parked.pop()!)
    this.element.scrollTop = scrollTop + this.element.scrollHeight - scrollHeight
  }

  /** History comes in heaps: one drawing serves them all. */
  private redrawSoon(): void {
    if (this.isStale) return
    this.isStale = true
    queueMicrotask(() => this.redraw())
  }

  private redraw(): void {
    this.isStale = false
    const topOf = (element: Element) => element.getBoundingClientRect().top
    const edge = this.isAtEnd ? undefined : topOf(this.element)
    const anchor =
      edge === undefined ? undefined : this.lines.find(({ body }) => body.isConnected && topOf(body) >= edge)
    const before = anchor ? topOf(anchor.body) : 0
    this.content.replaceChildren()
    this.parked = []
    this.tail = { count: 0 }
    for (const { body } of this.lines) body.remove()
    for (const line of this.lines) this.draw(line)
    if (anchor) this.element.scrollTop += topOf(anchor.body) - before
  }

  private draw(line: L): void {
    const { tail } = this
    if (!tail.part || tail.count >= PART_LINES) {
      tail.part = construct('.chat_part', this.content)
      this.park()
      tail.count = 0
      delete tail.key
    }
    tail.count++
    if (!line.group) {
      delete tail.key
      tail.part.append(line.body)
      return
    }
    const day = this.showsDays() ? dayString(line.time * 1000) : undefined
    if (day && day !== tail.day) {
      tail.day = day
      delete tail.key
      tail.part.append(dayTitle(day))
    }
    if (line.group.key !== tail.key) {
      line.block ??= line.group.makeBlock()
      tail.part.append(line.block)
      tail.key = line.group.key
      tail.bodies = line.block.lastElementChild!
    }
    tail.bodies?.append(line.body)
  }
}

function dayTitle(day: string): HTMLElement {
  const title = construct('.listdaytitle')
  title.dataset.day = day
  nameDay(title, day)
  return title
}
