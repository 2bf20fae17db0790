/*
 * Shows the calls as cards in four lines, one for each seat, with an arrow to the seat that is to
 * call. The `auction_b` record goes into the `data-auction` attribute, whose change leads to
 * `read`; news of the dealer and the view's `parse` lead there too. `read` parses the text into
 * the model, brings the cards in step with it, and then has `explain` put the notes on them and
 * `check` turn the arrow. Clicks are passed on to the view.
 */
import { env } from '../../base/env'
import { type Markup, markup } from '../../base/markup'
import { Auction, type Bid } from '../../cards/deal/auction'
import { readText } from '../../gate/read'
import type { Change } from '../../gate/types'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { slideUp } from '../../table/effects/motion'
import type { DealInfo } from '../../table/records'
import { firstAlert } from './explanations'
import { isPartner, NOTE_RECORDS, type NoteList, Notes, splitNote } from './notes'
import { isLevelBid, issamebidstyle, shortestTurn } from './tray-rules'
import type AuctionView from './view'

/**
 * In degrees with the clock, as CSS `rotate` counts. A position without an entry hides the arrow.
 */
const ANGLES: Readonly<Record<string, number>> = { top: 0, right: 90, bottom: 180, left: 270 }
const FACES: Readonly<Record<string, Markup>> = {
  double: markup`<b>X</b>`,
  redouble: markup`<b>X</b><b>X</b>`,
  // A plain card, which has to be told to whoever listens.
  pass: markup`<b role="img" aria-label="{Pass}"></b>`,
}
const SIGNS: Readonly<Record<string, string>> = { s: '♠\uFE0E', h: '♥\uFE0E', d: '♦\uFE0E', c: '♣\uFE0E', n: '{NT}' }

/**
 * Splits the width into two rims and five cards: 500 gives rims of 13 and cards of 94.8 pixels. A
 * width of 0 leaves the earlier sizes in place.
 */
export function traySizes(element: HTMLElement, width: number): void {
  if (!width) return
  const rim = Math.round(width * 0.026)
  element.style.setProperty('--rim', `${rim}px`)
  element.style.setProperty('--bidwidth', `${(width - 2 * rim) / 5}px`)
}

/** The auction as bidding cards on a wooden tray, each seat's calls along its edge. */
export class Tray extends HTMLElement {
  static readonly observedAttributes = ['data-auction']
  private view!: AuctionView
  private notes!: Notes
  private readonly model = new Auction({ game: 'bridge' })
  private readonly lines = [0, 1, 2, 3].map(seat => construct(`.tray_line[data-id=tray_${seat}]`))
  private readonly arrow = construct('.tray_arrow.fade')
  private bids: HTMLElement[] = []
  private dealer: number | undefined
  private angle = 0

  /**
   * Trays are made here, since `view` and `notes` stay unset until `attach` has run.
   */
  static make(view: AuctionView): Tray {
    const tray = new Tray()
    tray.attach(view)
    return tray
  }

  private attach(view: AuctionView): void {
    const { game } = view
    this.view = view
    this.notes = new Notes(game)
    this.className = 'floatingauction'
    this.onclick = event => this.onClick(event)
    setContent(this.arrow, icon(env.OZVENA ? 'arrowBig' : 'arrowUp'))
    this.append(this.arrow, ...this.lines)
    game.areas.topPanel.append(this)
    const observer = new ResizeObserver(([entry]) => traySizes(this, entry?.borderBoxSize[0]?.inlineSize ?? 0))
    observer.observe(this)
    game.scope.add(() => observer.disconnect())
    game.attachObject(this.listener(), 'BridgeTray')
    this.onlayout()
  }

  /** An element has too many members for the table to search them for handlers. */
  private listener(): object {
    return {
      records: { ...NOTE_RECORDS, auction_b: readText },
      route_deal: ({ dealer }: DealInfo) => {
        this.dealer = dealer
        this.read()
      },
      route_auction_b: (text: string) => this.setAttribute('data-auction', text),
      ondealend: () => this.removeAttribute('data-auction'),
      route_bidexplain: (list: NoteList, _name: string, change: Change) =>
        this.notes.take(list, change) && this.explain(),
      watch_firstalert: (bidno: number) => firstAlert(this.bids[bidno]),
      onlayout: () => this.onlayout(),
      onrightschanged: () => {
        this.notes.forget()
        this.explain()
      },
    }
  }

  attributeChangedCallback(_name: string, old: string | null, text: string | null): void {
    if (old !== text) this.read()
  }

  onlayout(): void {
    for (const [seat, line] of this.lines.entries()) {
      const { position = '', orientation = '' } = this.view.game.seats.getPlayer(seat) ?? {}
      Object.assign(line.dataset, { position, orientation })
    }
    this.check()
  }

  /** Turns the arrow to the seat that is to call. */
  check(): void {
    // Without a next seat, or without its position, there is no target: the arrow keeps its angle
    // and is hidden.
    const target = ANGLES[this.lines[this.model.getNext ?? -1]?.dataset.position ?? '']
    // The angle may pass 360: from 270 to the top it becomes 360, a quarter turn on, where 0 would
    // turn the arrow back by three quarters.
    if (target !== undefined) this.angle = shortestTurn(this.angle, target)
    this.arrow.style.rotate = `${this.angle}deg`
    void makeVisible(this.arrow, target !== undefined && !this.model.isdone)
  }

  /** The calls with their explanations come in a record of their own. Where that is behind, the auction itself counts. */
  read(): void {
    const { model, lines } = this
    const { allBids, bidPlr } = this.view.calls
    model.setDealer(this.dealer)
    model.parse(this.dataset.auction)
    // The view's calls are put back into text, with the first seat in front and the next to call
    // at the end, such as `0c1,d1,2`.
    if (allBids.length > model.length)
      model.parse([allBids[0]!.plno + allBids.map(({ bid }) => bid).join(), bidPlr].join())
    const counts = [0, 0, 0, 0]
    const made: HTMLElement[] = []
    this.bids = model.bids.flatMap(({ plno, bid }, bidno) => {
      if (plno === undefined) return []
      const place = counts[plno]!++
      // A card that is already there is used again, so `made` holds just the new ones.
      let element = lines[plno]!.children[place] as HTMLElement | undefined
      if (!element) made.push((element = construct('.tray_bid', lines[plno])))
      element.style.setProperty('--i', String(place))
      element.dataset.bidno = String(bidno)
      drawFace(element, bid)
      return [element]
    })
    for (const [seat, line] of lines.entries()) {
      for (const spare of [...line.children].slice(counts[seat])) spare.remove()
      // The middle of the line counted in cards: three cards have the places 0 to 2 and the centre
      // 1.
      line.style.setProperty('--center', String((counts[seat]! - 1) / 2))
    }
    this.explain()
    this.classList.toggle('longauction', this.bids.length > (env.LOCALTEST ? 4 : 16))
    // A single new card slides in; several at once, as when a whole auction arrives, appear
    // without motion.
    if (made.length === 1) slideUp(made[0]!)
    this.check()
  }

  private explain(): void {
    const listed = new Map(this.notes.list)
    for (const [bidno, element] of this.bids.entries()) {
      const bid = this.model.bids[bidno]!
      // The partner's call shows a note only if the notes are private and the list has one for
      // that call; a note in the auction itself is held back too.
      const isHidden = isPartner(this.view.game, bid.plno) && !(this.notes.isPrivate && listed.get(bidno))
      // The list goes before the note in the auction. An empty text in the list counts as well and
      // leaves the card without a note.
      const { isAlert, text } = splitNote(isHidden ? '' : (listed.get(bidno) ?? noteOf(bid)))
      element.classList.toggle('alert', isAlert)
      element.classList.toggle('explain', text !== '')
      if (text) element.dataset.expl = text
      else delete element.dataset.expl
    }
  }

  private onClick(event: MouseEvent): void {
    const { bidno, code } = (event.target as Element).closest<HTMLElement>('.tray_bid')?.dataset ?? {}
    // Between the cards `bidno` is undefined and the number NaN, which finds no call and so no
    // note.
    if (this.view.beginsPlay(event, Number(bidno))) return
    if (bidno) this.view.bidClick({ bidno: Number(bidno), code })
    else this.view.trayClick()
  }
}

const noteOf = ({ alert, explain = '' }: Bid) => (alert ? '!' : '') + explain

function drawFace(element: HTMLElement, code: string): void {
  const before = element.previousElementSibling as HTMLElement | null
  // Set before the early return: the card in front may have changed though this one has not.
  // `read` draws a line from its first card on, so the code in front is already the new one.
  element.classList.toggle('samebidstyle', issamebidstyle(before?.dataset.code, code))
  if (element.dataset.code === code) return
  element.dataset.code = code
  element.classList.toggle('regularbid', isLevelBid(code))
  setContent(element, FACES[code] ?? markup`<b>${code.slice(1)}</b><i>${SIGNS[code.charAt(0)]}</i>`)
}

customElements.define('ozu-tray', Tray)
