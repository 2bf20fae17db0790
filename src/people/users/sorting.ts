/*
 * Holds how a list is sorted and whether its zeros are hidden, and remembers both under the
 * window's id. A click on a button changes the state, which is then stored, drawn on the buttons
 * and reported through changed. The list asks back card by card with hides and orderOf, both of
 * which read the card's sortvalue, and tells its length through counted.
 */
import { stored } from '../../base/storage'

declare module '../../base/storage' {
  interface StoredKeys {
    /** By the window's id: "usersview_members_sort", "usersview_members_nulls". */
    [key: `usersview_${string}`]: string
  }
}

export type SortMode = 'none' | 'down' | 'up'
const NEXT: Readonly<Record<SortMode, SortMode>> = { none: 'down', down: 'up', up: 'none' }
/** Shorter lists show their zeros. */
const FEW = 10

/** The two buttons of a list of balances: its order, and whether zeros are shown. */
export class Sorting {
  mode: SortMode = 'none'
  private hidesZeros = false
  private isLong = false

  constructor(
    private readonly buttons: HTMLElement | undefined,
    private readonly windowId: string | undefined,
    private readonly changed: () => void,
  ) {
    // Without buttons nothing is read from storage, and the list keeps its own order.
    if (!buttons) return
    // A stored value other than "up" or "down" counts as "none".
    const kept = windowId && stored.get(`usersview_${windowId}_sort`)
    this.mode = kept === 'up' || kept === 'down' ? kept : 'none'
    this.hidesZeros = !!windowId && stored.get(`usersview_${windowId}_nulls`) === '1'
    this.draw()
    buttons.addEventListener('click', ({ target }) => {
      if ((target as Element).closest('.sort')) this.setSort(NEXT[this.mode])
      else if ((target as Element).closest('.nulls')) this.setNulls(!this.hidesZeros)
    })
  }

  setSort(mode: SortMode): void {
    this.mode = mode
    this.keep('sort', mode)
  }

  setNulls(on: boolean): void {
    this.hidesZeros = on
    this.keep('nulls', on ? '1' : '0')
  }

  /**
   * With 9 cards zeros are shown and their button is hidden; from 10 on the kept choice takes
   * effect. It does not call changed.
   */
  counted(count: number): void {
    this.isLong = count >= FEW
    this.draw()
  }

  /**
   * Compares text, so only a value written exactly "0" is hidden, not "0.00".
   */
  hides(card: HTMLElement): boolean {
    return this.hidesZeros && this.isLong && card.dataset.sortvalue === '0'
  }

  /** Undefined while the list keeps its own order. */
  orderOf(card: HTMLElement): number | undefined {
    if (this.mode === 'none') return undefined
    // With "down", 50 becomes -50 and 20 becomes -20, so ascending order puts 50 first. A missing
    // or unreadable value counts as 0.
    return (Number(card.dataset.sortvalue) || 0) * (this.mode === 'up' ? 1 : -1)
  }

  private keep(name: string, value: string): void {
    if (this.windowId) stored.set(`usersview_${this.windowId}_${name}`, value)
    this.draw()
    this.changed()
  }

  private draw(): void {
    const [sort, nulls] = ['.sort', '.nulls'].map(name => this.buttons?.querySelector<HTMLElement>(name))
    sort?.classList.toggle('selected', this.mode !== 'none')
    sort?.classList.toggle('up', this.mode === 'up')
    nulls?.classList.toggle('selected', this.hidesZeros)
    nulls?.toggleAttribute('hidden', !this.isLong)
  }
}
