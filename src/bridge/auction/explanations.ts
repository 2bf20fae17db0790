/*
 * Puts alerts and explanations on bridge bids and lets the user give or request them. Notes arrive
 * either as a list, which passes through `Notes` to decide whether it counts, or one at a time;
 * both end in `store`, which writes the note to the call's entry and marks its cell in the grid.
 * The bid shown at a player's seat is marked separately, from the explanation on that seat's last
 * call, so the entry has to be updated first. Clicks go the other way: `showExplain` either alerts
 * at once or opens a window whose answer is sent as a command.
 */
import { log } from '../../base/log'
import { asWritten, markup } from '../../base/markup'
import { innerFields } from '../../gate/protocol/command-line'
import { isRefusal } from '../../gate/reply'
import type { Change } from '../../gate/types'
import { setChat } from '../../lang/chat-text'
import { hide } from '../../runtime/kit/elements'
import { collectParams } from '../../runtime/kit/fields'
import { type BigWindow, makeBigWindow } from '../../runtime/kit/windows'
import { puff } from '../../table/effects/motion'
import type { Routes } from '../../table/routes'
import type { BidEntry } from './calls'
import { isPartner, NOTE_RECORDS, type NoteList, Notes, splitNote } from './notes'
import type AuctionView from './view'

declare module '../../table/watcher' {
  interface TableEvents {
    /** The user has alerted the bid of this number. */
    firstalert: number
  }
}

const WINDOW_ID = 'bidexplain'
/**
 * A text of 10 characters is not yet long; one of 11 is.
 */
const LONG = 10

/** Marks a bid as alerted or explained. The text goes into `line`, or without one into the tooltip. */
export function setExplain(element: HTMLElement | undefined, note: string | undefined, line?: HTMLElement): void {
  // "!weak" sets both classes and shows "weak", while "!" sets the alert alone. An undefined note
  // counts as empty, so the same call also clears earlier marks.
  if (!element) return
  const { isAlert, text } = splitNote(note)
  element.classList.toggle('alert', isAlert)
  element.classList.toggle('hasexplanation', text !== '')
  if (line) {
    setChat(line, text)
    line.classList.toggle('long', text.length > LONG)
  } else if (text) element.title = text
  else element.removeAttribute('title')
}

/**
 * Marks the alert without touching any text, so it can run before the service has answered.
 */
export function firstAlert(element: HTMLElement | undefined): void {
  if (!element) return
  element.classList.add('alert')
  puff(element)
}

/** Alerts and explanations of bridge bids: showing them, giving them and asking for them. */
export class Explanations implements Routes<typeof NOTE_RECORDS> {
  readonly records = NOTE_RECORDS
  private readonly notes: Notes

  constructor(private readonly view: Pick<AuctionView, 'game' | 'calls' | 'cells'>) {
    this.notes = new Notes(view.game)
  }

  route_bidexplain(list: NoteList, _name: string, change: Change): void {
    // Has to be read before `take`, which replaces the list; the loop below needs the old one to
    // find notes that are gone.
    const former = this.notes.list
    if (!this.notes.take(list, change)) return
    // A bid that was taken back leaves no note to the one in its place.
    const listed = new Map(list)
    for (const [bidno] of former) {
      const entry = this.view.calls.allBids[bidno]
      if (entry && !listed.has(bidno)) this.store(entry, undefined)
    }
    this.checkBiddingExplain()
  }

  route_onebidexplain(note: { bidno: number; text: string } | undefined): void {
    if (!note) return
    const { calls, cells } = this.view
    const entry = calls.allBids[note.bidno]
    if (!entry) return void log('Bid in auction not found')
    // An alert made here has already stored "!", so the same text coming back ends here without a
    // second effect.
    if (note.text === (entry.explanation ?? '')) return
    if (!entry.explanation) puff(cells[entry.index]!)
    // An empty text passes too and clears the note, which is why the seat's bid is then refreshed
    // with `force`.
    this.store(entry, note.text)
    this.setLastBidExplain(entry.plno, true)
  }

  /** Whoever read all explanations may have become somebody's partner. */
  onrightschanged(): void {
    const { game, calls } = this.view
    // Also empties the list, so `checkBiddingExplain` below finds no notes to put back and just
    // refreshes the seats from what the entries still hold.
    this.notes.forget()
    for (const entry of calls.allBids) if (isPartner(game, entry.plno)) this.store(entry, undefined)
    this.closeWindow()
    this.checkBiddingExplain()
  }

  checkBiddingExplain(): void {
    const { game, calls } = this.view
    for (const [bidno, text] of this.notes.list) {
      const entry = calls.allBids[bidno]
      // The rest waits for the auction to catch up.
      if (!entry) break
      // Partner's notes are withheld while the list is the public one. A private list, sent for
      // the user's own seat, may show them.
      this.store(entry, !this.notes.isPrivate && isPartner(game, entry.plno) ? undefined : text)
    }
    for (let seat = 0; seat < calls.columns; seat++) this.setLastBidExplain(seat, true)
  }

  /**
   * Without `force` a missing note leaves the seat's marks as they are; with it they are cleared.
   */
  setLastBidExplain(seat: number, force = false): void {
    const player = this.view.game.seats.getPlayer(seat)
    if (!player?.bid) return
    const last = this.view.calls.lastBids[seat]
    // The seat may show something other than its last recorded call, and that call's note must not
    // land on it.
    const note = last?.bid === player.bid ? last.explanation : undefined
    if (note || force) setExplain(player.elbid, note, player.bidExplain)
  }

  /** A click on a bid; false when it means nothing here. */
  showExplain(bidno: number): boolean {
    const { game, calls } = this.view
    if (!game.info.isbridge) return false
    const entry = calls.allBids[bidno]
    if (!entry) {
      log(`Not found bid ${bidno} for explanation`)
      return false
    }
    // In a puzzle no bid counts as the user's own, so a click can read a note but not give one.
    const isOwn = game.roles.canPlayfor(entry.plno) && !game.solo?.ispuzzle
    const { text } = splitNote(entry.explanation)
    // Somebody else's pass is never explained, and partner's bid opens only if its text is already
    // known here.
    if (!isOwn && (entry.bid === 'pass' || (!text && isPartner(game, entry.plno)))) return false
    // The first click on an own bid alerts it. That leaves "!" as its explanation, so the next
    // click opens the window to add a text. An own pass goes straight to the window.
    if (isOwn && !entry.explanation && entry.bid !== 'pass') void this.alert(entry)
    else void this.openWindow(entry, text, isOwn)
    return true
  }

  closeWindow(): void {
    const window = this.view.game.areas.playZone.querySelector(`#${WINDOW_ID}`)
    if (window) void hide(window)
  }

  private store(entry: BidEntry, note: string | undefined): void {
    entry.explanation = note
    setExplain(this.view.cells[entry.index], note)
  }

  private async alert(entry: BidEntry): Promise<void> {
    const { game, cells } = this.view
    const { bid, index: bidno, plno } = entry
    const player = game.seats.getPlayer(plno)
    // Set before the request is awaited, so that a second click meanwhile opens the window instead
    // of sending another alert.
    entry.explanation = '!'
    if (player?.bid === bid) firstAlert(player.elbid)
    firstAlert(cells[bidno])
    const data = { bid, bidno, explanation: '!' }
    const within = game.moments.deal
    const isRefused = isRefusal(
      await game.commands.send('addexplain', game.isSolo ? data : innerFields(data), { within }),
    )
    // The answer may come after the deal has ended, when these cells and seats must no longer be
    // changed.
    if (within.ended) return
    // A refusal takes back just the bare "!"; an explanation that arrived during the wait stays.
    if (!isRefused) game.watcher.call('firstalert', bidno)
    else if (entry.explanation === '!') {
      this.store(entry, undefined)
      this.setLastBidExplain(plno, true)
    }
  }

  /**
   * `text` is the explanation already known, shown above the field, while `typed` refills the
   * field after a refusal. An accepted text is not stored here: the entry changes when a record
   * brings the note.
   */
  private async openWindow(entry: BidEntry, text: string, isOwn: boolean, typed = ''): Promise<void> {
    const { game } = this.view
    const { bid, index } = entry
    const within = game.moments.deal
    // Asking makes sense only while no text is known, and needs a real seat at a table that is not
    // solo.
    const canAsk = !text && game.seats.isRealPlayer && !game.isSolo
    const prompt = text ? '{Additional}' : '{Explanation}'
    const controls = isOwn
      ? markup`<input name="explanation" required maxlength="200" autocomplete="off" placeholder="${prompt}"
          aria-label="${prompt}" value="${asWritten(typed)}"><button class="default" value="ok">Ok</button>`
      : canAsk && markup`<button class="default" value="pleaseexplain">{Pleaseexplain}</button>`
    const window: BigWindow = makeBigWindow(
      {
        repeatid: WINDOW_ID,
        parent: game.areas.playZone,
        compact: true,
        title: markup`<span class="suitcode"></span>`,
      },
      markup`<form class="explainform"><input type="hidden" name="bid" value="${bid}">
        <input type="hidden" name="bidno" value="${index}"><p class="hideempty"></p>${controls}</form>`,
    )
    const form = window.querySelector<HTMLFormElement>('.explainform')!
    game.contracts.setContract(window.querySelector<HTMLElement>('.suitcode')!, bid)
    form.querySelector('p')!.textContent = text
    // The pressed button's value closes the window as its answer, "ok" or "pleaseexplain", which
    // the lines below tell apart.
    form.onsubmit = ({ submitter }) => void hide(window, (submitter as HTMLButtonElement | null)?.value)
    const answer = await window.promiseShow(within)
    const data = collectParams(form, { serverstr: true })
    if (answer === 'pleaseexplain') void game.commands.send(answer, data, { within })
    if (answer !== 'ok') return
    const isRefused = isRefusal(await game.commands.send('addexplain', data, { within }))
    // What was refused is there again, unless the user has gone on.
    if (isRefused && !within.ended && !window.open)
      void this.openWindow(entry, text, isOwn, form.querySelector<HTMLInputElement>('[name=explanation]')?.value)
  }
}
