import { slot } from '../../base/slots'
import type { MyTable } from '../manager/my-games'
import { TableTile } from './table-tile'

/** A tile that follows its game itself, and so has no brief to wait for. */
class MyTile extends TableTile {
  override connectedCallback(): void {
    super.connectedCallback()
    this.classList.remove('loading')
  }

  end(): void {
    this.dropGame()
    this.setItem(undefined)
    this.classList.add('removed')
    this.remove()
  }
}
if (!customElements.get('ozu-mytable')) customElements.define('ozu-mytable', MyTile)

/** One of the user's running games; it lights up when the user is to move. */
export class Table implements MyTable {
  readonly holder = new MyTile()
  id = ''

  get module(): string {
    return this.holder.module
  }

  set module(name: string) {
    this.holder.module = name
  }

  setItem(item: string, subscribe: boolean): void {
    this.id = item
    this.holder.setItem(item, subscribe)
  }

  release(): void {
    if (this.holder.classList.contains('removed')) slot('bugReport')?.(`Table ${this.id} already removed`)
    else this.holder.end()
  }
}
