import { markup } from '../../base/markup'
import type { End } from '../../base/scope'
import { phrases } from '../../lang/active'
import { setContent } from '../../lang/phrases'
import { construct, hide, html, isVisible, makeVisible, show } from '../../runtime/kit/elements'
import type { Game } from '../game'
import type { Routes } from '../routes'
import { ARROWS, getPosRelative } from '../seats/positions'
import { type Compact, type ContractWriter, plateOf } from './plate'

export interface TableContract {
  declarer: number
  /** Without the declarer: "s4*". */
  bid: string
  suit: string
  /** The tricks to take. */
  level: number
  doubled: boolean
  redoubled: boolean
  /** As the service wrote it: "2s4*". */
  str: string
}

/** An element that shows a plate; its text goes into `contentBody` where it has one. */
export type PlateElement = HTMLElement & { code?: string | null; contentBody?: HTMLElement }

/** A plate that fades out keeps its text for so long. */
const FADE_MS = 200

export function readContract(str: string, isBridge: boolean): TableContract | undefined {
  if (!str) return undefined
  const level = (Number(str[2]) || 0) + (isBridge ? 6 : 0)
  const [doubled, redoubled] = [/[*X]/.test(str), /\*\*|XX/.test(str)]
  return { declarer: Number(str[0]), bid: str.slice(1), suit: str[1] ?? '', level, doubled, redoubled, str }
}

/** Writes bids and contracts into plates, and shows the table's contract and trump. */
export class Contracts implements Routes {
  dealInitial = ''
  trump = ''
  trumpBadge: HTMLElement | undefined
  contractCorner: HTMLElement | undefined
  private text = ''
  private readonly writers: ContractWriter[] = []
  private readonly clearing = new WeakMap<HTMLElement, End>()

  constructor(private readonly game: Game) {}

  start(): void {
    this.game.areas.contractBlock.onclick = () => this.game.ext.auction_center?.contractClick?.()
  }

  get contract(): TableContract | undefined {
    return readContract(this.text, this.game.info.isbridge)
  }

  addWriter(writer: ContractWriter): void {
    this.writers.push(writer)
    this.draw()
    // A game's writer is loaded late: the seats may have their plates already.
    for (const { elbid, elstate } of this.game.seats.all) {
      for (const plate of [elbid, elstate] as PlateElement[]) if (plate.code) this.write(plate, plate.code, false)
    }
  }

  /** Whether the plate shows; an empty code hides it. */
  setContract(element: PlateElement | undefined, code: string | undefined, compact: Compact = false): boolean {
    if (!element) return false
    if (!code) {
      this.clear(element)
      return false
    }
    this.clearing.get(element)?.()
    this.clearing.delete(element)
    this.write(element, code, compact)
    void show(element)
    return true
  }

  private write(element: PlateElement, code: string, compact: Compact): void {
    const { game, writers } = this
    const { id, type } = game.info.gameInfo
    const plate = plateOf(code, { id, type, writers, hasPhrase: key => phrases.dictionary?.has(key) ?? false }, compact)
    element.code = code
    setContent(element.contentBody ?? element, plate.content, { game })
    mark(element, plate)
  }

  private clear(element: PlateElement): void {
    const wasWritten = Boolean(element.code)
    element.code = null
    void hide(element)
    if (!wasWritten) return
    const empty = () => {
      this.clearing.delete(element)
      ;(element.contentBody ?? element).replaceChildren()
      mark(element, {})
    }
    this.clearing.set(element, this.game.scope.after(this.game.clock, FADE_MS, empty))
  }

  /** Shows where a seat is, by letter or arrow; the element follows later changes of the view. */
  writeSide(element: HTMLElement, seat: number | undefined): void {
    const { seats, view } = this.game
    const isSeat = seat !== undefined && seat >= 0 && seats.maxPlayers > 0
    element.dataset.arrowsymbol = isSeat ? String(seat) : ''
    const position = isSeat && getPosRelative(view.getpov, seat, seats.maxPlayers)
    element.textContent = isSeat ? view.arrowSymbol(seat) || (position ? ARROWS[position] : String(seat + 1)) : ''
  }

  route_contract(text: string): void {
    if (text === this.text) return
    this.text = text
    this.draw()
    if (this.game.info.isbridge) for (const hand of this.game.hands.all) hand.resort()
  }

  route_dealinitial(code: string): void {
    this.dealInitial = code
    this.draw()
  }

  /** Which of them shows depends on the game, whose record may come later. */
  route_game(): void {
    if (this.text || this.dealInitial) this.draw()
  }

  route_trump(trump: string): void {
    if (trump === this.trump) return
    this.trump = trump
    this.trumpBadge ??= construct('.fade.bid.suitcode.trump', this.game.areas.topPanel)
    this.setContract(this.trumpBadge, trump)
    this.checkTrumpVisible()
    this.game.kind.checkTrumpPlace?.()
  }

  /** At durak the trump card itself lies under the stock, while there is one. */
  checkTrumpVisible(): void {
    if (!this.trumpBadge) return
    const { info, hands } = this.game
    const bid = this.contractCorner?.querySelector('.bid')
    const isShownElsewhere = (bid && isVisible(bid)) || (info.gameInfo.type === 'durak' && hands.stock?.count)
    void makeVisible(this.trumpBadge, this.trump && !isShownElsewhere)
  }

  private draw(): void {
    const { contract } = this
    const { areas, info, ext } = this.game
    this.fill(areas.contractBlock, contract?.bid, contract?.declarer)
    void makeVisible(areas.contractBlock, contract)
    if (info.isbridge || info.is1000) {
      this.contractCorner?.remove()
      this.contractCorner = undefined
    } else if (contract || this.dealInitial || this.contractCorner) {
      this.contractCorner ??= html(
        markup`<div class="contract"><span class="bid suitcode clickable display_none"></span>
          <span class="who hideempty"></span><span class="prognosis hideempty"></span></div>`,
        areas.topPanel,
        () => ext.auction_center?.contractClick?.(),
      )!
      // Preferans shows the contract at the declarer's seat.
      if (info.ispref && contract) this.fill(this.contractCorner, '', undefined)
      else this.fill(this.contractCorner, contract?.bid ?? this.dealInitial, contract?.declarer)
    }
    this.checkTrumpVisible()
  }

  private fill(display: HTMLElement, code: string | undefined, declarer: number | undefined): void {
    const bid = display.querySelector<HTMLElement>('.bid')!
    this.setContract(bid, code)
    bid.classList.toggle('doublefontsize', bid.dataset.code?.length === 1)
    this.writeSide(display.querySelector<HTMLElement>('.who')!, declarer)
  }
}

function mark(element: HTMLElement, marks: Partial<Record<'code' | 'suit' | 'doubled', string | undefined>>): void {
  for (const name of ['code', 'suit', 'doubled'] as const) {
    const value = marks[name]
    if (value === undefined) delete element.dataset[name]
    else element.dataset[name] = value
  }
}
