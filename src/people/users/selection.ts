/*
 * Keeps the set of chosen ids and redraws whatever shows it. A click on a face in the strip,
 * toggle and set all change the same set, then mark the cards concerned, draw the strip and the
 * button, and call changed last. The cards map belongs to the view and is only read here.
 */
import { asWritten, markup } from '../../base/markup'
import { User } from '../../core/users/user'
import { setContent } from '../../lang/phrases'
import { toast } from '../../runtime/kit/toast'
import { fullid } from './list'
import type { UsersviewOptions } from './options'

/** Who is chosen in a list of several choices, as its cards, the window's strip and its button show it. */
export class Selection {
  /**
   * A set keeps the order of insertion, so the strip shows faces in the order they were chosen.
   */
  readonly ids = new Set<string>()
  private readonly strip: HTMLElement | null | undefined

  constructor(
    private readonly options: UsersviewOptions,
    private readonly cards: ReadonlyMap<string, HTMLElement>,
    private readonly window: HTMLElement | undefined,
    private readonly changed: () => void,
  ) {
    this.strip = window?.querySelector<HTMLElement>('.selectedavatars')
    this.strip?.addEventListener('click', ({ target }) => {
      const id = (target as Element).closest<HTMLElement>('ozu-person')?.dataset.id
      if (id) this.toggle(id)
    })
  }

  toggle(id: string): void {
    const { max = 0 } = this.options
    // Deleting comes first, so an id can be taken out even when the maximum is reached. A max of 0
    // sets no limit.
    if (!this.ids.delete(id)) {
      if (max > 0 && this.ids.size >= max) {
        toast(`{Maximum}: ${max}`)
        return
      }
      this.ids.add(id)
    }
    this.mark(id)
    this.draw()
  }

  /**
   * Replaces the whole choice without checking max; ids that are 0 or empty are skipped.
   */
  set(ids: Iterable<string | number>): void {
    const before = [...this.ids]
    this.ids.clear()
    for (const id of ids) if (id) this.ids.add(String(id))
    // The former ids are marked too, or cards that have dropped out would keep their green mark.
    for (const id of [...before, ...this.ids]) this.mark(id)
    this.draw()
  }

  mark(id: string): void {
    const card = this.cards.get(id)
    const box = card?.querySelector('.checkbox')
    if (!card || !box) return
    card.ariaChecked = String(this.ids.has(id))
    box.textContent = this.ids.has(id) ? '🟢' : '◯'
  }

  private draw(): void {
    const ids = [...this.ids]
    const faces = ids.map(
      id =>
        markup`<ozu-person data-id="${id}" data-origin="${fullid(id)}" data-size="48" data-caption="none" data-noinfo="1"></ozu-person>`,
    )
    if (this.strip) setContent(this.strip, markup`${faces}`)
    const button = this.window?.querySelector<HTMLButtonElement>('.doselect')
    if (button) {
      // One person with a known name gives ": Anna", three people give " 3👤", nobody gives no
      // label and a disabled button.
      const name = ids.length === 1 && User.get(ids[0])?.getShowName
      const label = name ? markup`: ${asWritten(name)}` : ids.length > 0 && ` ${ids.length}👤`
      button.disabled = ids.length === 0
      setContent(button, markup`${this.options.selectText ?? '{Select}'}${label}`)
    }
    this.changed()
  }
}
