import { markup } from '../../base/markup'
import type { CardCode } from '../../cards/deal/cards'
import { missingCards } from '../../cards/deal/cardset'
import type { Card } from '../../cards/deck/card'
import { Cardholder } from '../../cards/holder/cardholder'
import { cardsKind } from '../../cards/tricks/cards-kind'
import { recordOf } from '../../gate/read'
import { construct, html, makeVisible } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import { Layouts } from './layouts'
import type { Solo } from './solo'
import { fieldText } from './start-data'
import { type Area, type CardShift, swapMarked } from './swap'

/** Builds a deal on the table: marked cards move between the hands and the spare cards in the middle. */
export class Editor {
  isEditing = false
  /** The play that waits for the end of the editing, as long as no card has changed its hand. */
  takenBack: string | undefined
  private spare: Cardholder | undefined
  private hint: HTMLElement | undefined
  private isChoosing = false

  constructor(private readonly solo: Solo) {}

  start(): void {
    const { deal, play, frames } = this.solo
    if (this.isEditing) return
    if (!deal.hasKnownCards) return void this.newBoard()
    this.isEditing = true
    this.takenBack = deal.trick.history_str || undefined
    play.reinit()
    frames.set({ arrows: '', bidbox: '' })
    this.draw()
  }

  end(): void {
    if (!this.isEditing) return
    this.isEditing = false
    this.draw()
    const { takenBack } = this
    this.takenBack = undefined
    if (takenBack) this.solo.turnTo(this.solo.boardIndex)
    else this.solo.startPhase()
  }

  /** Asks for a deal: pasted, from a file, or empty to be edited. */
  async newBoard(): Promise<void> {
    const { solo } = this
    if (this.isChoosing) return
    this.isChoosing = true
    const asking = loadModule('mods/selectboards').then(sources => sources?.open({ solo }))
    const answer = await asking.finally(() => (this.isChoosing = false))
    // The window may have shown a pasted deal on the table.
    solo.deal.sendHands()
    // It may have been put aside for a game, and answered over that one's table.
    if (answer) void solo.vgame?.show()
    if (answer === 'edit') {
      await solo.sources.begin({ payload: {}, source: 'manual' }, { inEditor: true })
      return
    }
    const text = fieldText(recordOf(answer), 'data')
    if (text && (await solo.sources.import(text, { source: 'manual' }))) return
    if (solo.deal.hasKnownCards || this.isEditing) return
    if (text) await this.newBoard()
    else solo.remove()
  }

  /** Hears the click before the card does, which would pass it on to its holder. */
  private markCard(event: MouseEvent): void {
    const card = this.isEditing && (event.target as Element).closest<Card>('.solid_card')
    if (!card || this.areaOf(card.owner) === undefined) return
    event.stopPropagation()
    card.classList.toggle('marked')
  }

  /** Any other click in the play area while editing. */
  click(event: MouseEvent): void {
    const area = event.isTrusted ? this.areaAt(event.target as Element) : undefined
    if (area === undefined) return
    const marked = new Map<CardCode, Area>()
    for (const each of this.markedCards) {
      const from = this.areaOf(each.owner)
      if (from !== undefined) marked.set(each.str, from)
    }
    this.shift(marked.size > 0 ? swapMarked(marked, area) : this.completion(area))
  }

  draw(): void {
    const { game } = this.solo
    const cards = game && cardsKind(game)
    if (!game || !cards || (!this.spare && !this.isEditing)) return
    if (!this.spare) {
      const holder = construct('.sparecards.display_none', cards.panel)
      const options = { holder, prefix: 'all_', align: 'l', sort: 'always', multiline: true, noresize: true } as const
      this.spare = new Cardholder(cards.table, 'allcards', options)
      game.scope.listen<MouseEvent>(game.areas.playArea, 'click', event => this.markCard(event), { capture: true })
      this.hint = cards.panel.appendChild(html(markup`<p class="edithint display_none">{Edithint}</p>`)!)
    }
    for (const card of this.markedCards) card.classList.remove('marked')
    game.areas.playArea.classList.toggle('editing', this.isEditing)
    for (const element of [this.spare.holder, this.hint!]) void makeVisible(element, this.isEditing)
    this.spare.setStr(this.isEditing ? this.spareCards.join('') : '')
    cards.layoutRequest('editing')
    this.solo.positionChanged()
  }

  private get markedCards(): Card[] {
    return [...(this.solo.game?.areas.playArea.querySelectorAll<Card>('.solid_card.marked') ?? [])]
  }

  private get spareCards(): CardCode[] {
    return missingCards(this.solo.deal.hands.filter(hand => hand !== undefined))
  }

  private areaOf(holder: Cardholder | null | undefined): Area | undefined {
    return holder?.isHand ? Number(holder.id) : holder && holder === this.spare ? 'spare' : undefined
  }

  /** Cards cover most of a hand, so its seat's plate stands for it too. */
  private areaAt(target: Element): Area | undefined {
    const holder = target.closest<Cardholder['holder']>('[data-cardholderid]')?.cardHolder
    return this.areaOf(holder) ?? this.solo.game?.seats.all.find(({ elbox }) => elbox.contains(target))?.place
  }

  /** Three full hands leave the rest to the fourth. */
  private completion(to: Area): CardShift[] {
    const { fullSeats } = this.solo.deal
    const isFourth = fullSeats.length === 3 && to !== 'spare' && !fullSeats.includes(to)
    return isFourth ? this.spareCards.map(card => ({ card, from: 'spare', to })) : []
  }

  private shift(shifts: readonly CardShift[]): void {
    const { deal, robots } = this.solo
    if (shifts.length === 0) return
    this.takenBack = undefined
    const layout = deal.layouts.current
    for (const { card, from, to } of shifts) {
      if (from !== 'spare') layout.hands[from]?.remove(card)
      const hand = to === 'spare' ? undefined : layout.hands[to]
      if (hand?.closedCount) hand.clear()
      hand?.add(card)
    }
    layout.keepAsDealt()
    deal.layouts = new Layouts(layout)
    // The user's own hand gives no card to another hand until it has let go of it.
    deal.sendHands([...new Set(shifts.flatMap(({ from }) => (from === 'spare' ? [] : from)))])
    deal.sendHands()
    this.solo.keepEditedDeal()
    robots.dropTable()
    void robots.ddTable()
    this.draw()
  }
}
