/*
 * Draws the score book as a small panel with an icon: a line of totals, then a table with a row
 * for each seat. `parse` rebuilds it from a record and keeps that record, because the rows also
 * show names: on `checkplayers` the same record is drawn again.
 */
import { markup } from '../../base/markup'
import { listOf, numberOf } from '../../gate/read'
import { localizePlain, setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, html } from '../../runtime/kit/elements'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../../table/game'
import { readFields } from '../../table/records'

/** The score book of Greek preferans. */
export class Kitapi {
  readonly holder = construct('.kitapi')
  readonly icon = html(
    markup`<button class="kitapi_icon" title="{Prefa_kitapi}" aria-label="{Prefa_kitapi}" hidden>${icon('sheet')}</button>`,
  )!
  private record: unknown

  constructor(private readonly game: Game) {
    void cssInject('pool')
    game.panels.installLittle('kitapi', this, true)
    game.scope.add(game.watcher.watch('checkplayers', () => this.parse(this.record)))
  }

  parse(record: unknown): void {
    const { seats, panels } = this.game
    const book = readFields(record)
    // Stored even when it holds no book, so that a later redraw does not bring back an earlier
    // one.
    this.record = record
    panels.showLittleIcon('kitapi', book !== undefined)
    if (!book) return
    setContent(
      this.holder,
      markup`<p><span>{Prefa_bank}: <b>${numberOf(book.bank)}</b></span> <span>{Prefa_deals}: <b>${numberOf(book.deals)}</b></span></p>
        <table><tr><td></td><th>{Prefa_kasa}</th><th>{Prefa_metrita}</th><th>{Prefa_result}</th></tr></table>`,
    )
    const table = this.holder.querySelector('table')!
    const [kasa, metrita, result] = [listOf(book.kasa), listOf(book.metrita), listOf(book.result)]
    // A seat without a name shows its number counted from one: seat 2 becomes "3".
    const nameOf = (seat: number) =>
      seat === seats.myPlace ? localizePlain('{You}') : seats.getPlayer(seat)?.nick || String(seat + 1)
    // At least three rows; four results make four, and a missing number leaves its cell blank
    // while a 0 is written.
    for (let seat = 0; seat < Math.max(3, kasa.length, result.length); seat++) {
      const row = table.insertRow()
      row.classList.toggle('mine', seat === seats.myPlace)
      row.insertCell().textContent = nameOf(seat)
      for (const column of [kasa, metrita, result]) row.insertCell().textContent = String(numberOf(column[seat]) ?? '')
    }
  }
}
