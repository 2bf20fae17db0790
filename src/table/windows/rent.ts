/*
 * Draws the window of a table's rent and runs the queue for a grandmaster's table. The rent window
 * is made anew at each call and redraws its price line through a watcher. `Challenge` keeps the
 * queue and the prices last shown; its routes store what arrives, and `refresh` brings the strip
 * and the window to the same state. A press is compared with the shown prices before its command
 * goes out, so `fill` must record them whenever it draws the terms.
 */
import { core } from '../../core/state'
/** What a table costs: the window of its rent, and that of a grandmaster who takes on all comers. */

import { markup } from '../../base/markup'
import { phraseWith } from '../../base/text'
import { checkAuth } from '../../core/me/sign-in'
import { User } from '../../core/users/user'
import { numberOf, readText, recordOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { session } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { crells } from '../../runtime/badges/amounts'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { hide, makeVisible, show, whenHidden } from '../../runtime/kit/elements'
import { type BigWindow, makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import type { Routes } from '../routes'

const price = (amount: unknown) => crells(readText(amount))

export async function showRentInfo(game: Game): Promise<void> {
  const { stakes, phase, roles, commands, watcher } = game
  const isPaying = stakes.founderPaysRent
  // The switch is offered to the founder alone, before the start, and not at a grandmaster's
  // table.
  const mayPay = phase.gameState === 'notstarted' && roles.isFounder && !stakes.gross
  const window = makeBigWindow(
    { repeatid: 'rentinfo', title: '{Rent}', simple: true, closeonclick: 'empty' },
    markup`<div class="rentinfo column"><p class="myrent"></p>
      <p class="soft">{Youhave}: ${price(Math.floor(core.mycrells.value || 0))}</p>
      ${mayPay && markup`<label class="switchline"><input type="checkbox" ${isPaying && 'checked'}>{Payforeveryone}</label>`}
      <div class="buttons"><button type="button" class="default" data-buy="crells">{Buycrells}</button></div></div>`,
  )
  window.dataset.byorigin = game.item
  const line = window.querySelector('.myrent')!
  const tell = () =>
    setContent(
      line,
      markup`{Rent}: ${price(stakes.myRent)}/{game}${stakes.rentMultText && ` (${stakes.rentMultText})`}`,
    )
  tell()
  const payLine = window.querySelector('label')
  // A handler of its own keeps the window from closing before the box has changed.
  if (payLine) payLine.onclick = () => {}
  // `isPaying` is the state at the opening, so a change sends its opposite: '0' if the founder was
  // paying for all, '1' if not. Hiding the window after one change keeps the old value from being
  // used again.
  payLine?.addEventListener('change', () => {
    void commands.send('payrentforall', isPaying ? '0' : '1')
    void hide(window)
  })
  await cssInject('tablewindows')
  await window.show()
  // The watch begins at once, since the argument is evaluated before the window hides; what it
  // returns is run after the hiding.
  void whenHidden(window).then(watcher.watch('rent', tell))
}

/** "Queue: 👤🧑👤" for a short queue, where 🧑 is the user; numbers for a long one. */
export function queueText(queue: readonly string[], me: string | undefined, isSeatFree: boolean): string {
  // Gives -1 for a user who is not in the queue, which the lines below rely on.
  const mine = queue.indexOf(me ?? '')
  if (queue.length === 0) return isSeatFree ? '{Waiting}' : ''
  if (queue.length <= 5) return `{Queue}: ${queue.map((_, at) => (at === mine ? '🧑' : '👤')).join('')}`
  if (mine < 0) return `{Queue}: ${queue.length}`
  // The third of eight sees "#3/8"; the last sees just "#8", as the total would repeat the number.
  return `{Queue}: #${mine + 1}${mine + 1 < queue.length ? `/${queue.length}` : ''}`
}

const RECORDS = {
  // A blank text gives an empty queue and "5;7;" gives two entries: empty pieces are dropped, so
  // no entry is ever ''.
  waitinglist: (raw: unknown) => readText(raw).trim().split(';').filter(Boolean),
  // Anything but an array becomes undefined, which shows the invitation instead of signs; an empty
  // array shows no signs.
  grosshistory: (raw: unknown) => (Array.isArray(raw) ? raw.map(game => numberOf(recordOf(game).winner)) : undefined),
}

/**
 * Keyed by the `winner` of a past game. A winner that is not listed here, or undefined, gets no
 * sign.
 */
const OUTCOMES = new Map<number | undefined, readonly [sign: string, hint: string]>([
  [-1, ['⚪\uFE0F', '{Draw}']],
  [0, ['🟢', '{Grandmaster}']],
  [1, ['🔴', '{Challenger}']],
])

/** The strip under a grandmaster's table, and the window of his terms: both show the queue and let the user join it. */
export class Challenge implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  private queue: readonly string[] = []
  private window: BigWindow | undefined
  /** The prices that the window has shown last. */
  private shown = ''

  constructor(private readonly game: Game) {}

  /**
   * The three prices in one string, so that a change in one of them makes it differ from `shown`.
   */
  private get prices(): string {
    const { rent, draw, defeat } = this.game.stakes.gross ?? {}
    return [rent, draw, defeat].map(readText).join(' ')
  }

  start(): void {
    const { areas, scope } = this.game
    // A press on the queue text opens the window; all others go to `press`, which ignores whatever
    // is not a named button.
    areas.grossInfo.onclick = event =>
      (event.target as Element).closest('.queue') ? void this.open() : void this.press(event)
    scope.add(() => this.window?.remove())
    // Puts the invitation in the strip until a history arrives.
    this.route_grosshistory(undefined)
    this.refresh()
    void show(areas.grossInfo)
  }

  async open(): Promise<void> {
    // The window is made once and refilled at every opening, so it never reopens with old terms.
    this.window ??= makeBigWindow({
      id: `challenge_${this.game.item}`,
      title: '{Grandmaster}',
      simple: true,
      closeonclick: 'empty',
    })
    this.window.dataset.byorigin = this.game.item
    this.fill(this.window)
    await this.window.show()
  }

  /** The terms change with the game's record. */
  route_game(): void {
    // A closed window is left alone on purpose: refilling it would set `shown` to prices that
    // nobody has seen, and `press` would then let them through.
    if (this.window?.open) this.fill(this.window)
  }

  private fill(window: BigWindow): void {
    const { uin, fio, rank, first, rent, draw, defeat, minmoves } = this.game.stakes.gross ?? {}
    // The rank becomes part of a phrase key, so everything but letters, digits and underscores is
    // removed.
    const title = readText(rank).replace(/\W/g, '')
    const person = User.set(readText(uin))
    const badge = fillPlayerHTML(person, {
      size: 64,
      nofio: true,
      name: readText(fio) || undefined,
      undername: title && markup`<b>${title.toUpperCase()}</b> {?rank_${title}}`,
    })
    this.shown = this.prices
    window.body(markup`<div class="challenge column">${badge}
      <p>${phraseWith('Gross_invitesinfo', readText(first) || readText(fio) || (person?.getShowName ?? ''))}</p><hr>
      <b>{Price}:</b>
      <div class="prices"><span>{Gross_grosswon}</span>${price(rent)}<span>{Draw}</span>${price(draw)}<span>{Gross_challengerwon}</span>${price(defeat)}</div><hr>
      <p class="soft small">🟢 ${phraseWith('Gross_rulemivemoves', readText(minmoves))}</p>
      <div class="buttons" data-decides="${this.shown}"><span class="queue"></span>
        <button type="button" class="default display_none" data-name="wantplay">{Iwanttochallenge}</button>
        <button type="button" class="display_none" data-name="cancelplay">{Cancel}</button></div></div>`)
    // The new body has new buttons, an empty queue text and both buttons hidden, so the handler is
    // set again and `refresh` must follow.
    window.querySelector<HTMLElement>('.buttons')!.onclick = event => void this.press(event)
    this.refresh()
  }

  route_waitinglist(queue: readonly string[]): void {
    this.queue = queue
    this.refresh()
  }

  route_players(): void {
    this.refresh()
  }

  route_grosshistory(winners: readonly (number | undefined)[] | undefined): void {
    const signs = winners?.map(winner => {
      const [sign, hint] = OUTCOMES.get(winner) ?? []
      return sign && markup`<span title="${hint}">${sign}</span>`
    })
    setContent(this.game.areas.grossInfo.querySelector('.history')!, signs ? markup`${signs}` : '{Gross_invites}')
  }

  private refresh(): void {
    const { areas, seats } = this.game
    // Without a user id this looks for '', which the reader of the queue has filtered out, so the
    // answer is no.
    const isQueued = this.queue.includes(session.uid ?? '')
    for (const place of [areas.grossInfo, this.window]) {
      const text = place?.querySelector('.queue')
      if (text) setContent(text, queueText(this.queue, session.uid, !seats.getUser(1)))
      for (const button of place?.querySelectorAll<HTMLElement>('button[data-name]') ?? []) {
        // "wantplay" is for those who are neither queued nor playing; the other button shows only
        // while the user is queued.
        void makeVisible(button, button.dataset.name === 'wantplay' ? !isQueued && !seats.isPlayer : isQueued)
      }
    }
  }

  private async press({ target }: MouseEvent): Promise<void> {
    const button = (target as Element).closest<HTMLElement>('button[data-name]')
    if (!button?.dataset.name) return
    // Taken before the wait: if the window is refilled during the sign-in, `this.shown` already
    // matches the new prices and the change would go unnoticed.
    const { shown } = this
    await checkAuth()
    // The button under the table names no price, and a sign-in takes its time.
    if (button.dataset.name === 'wantplay' && shown !== this.prices) return this.open()
    // Hidden at once against a second press. After a refusal `refresh` brings back whichever
    // button fits the queue.
    void hide(button)
    if (isRefusal(await this.game.commands.send(button.dataset.name))) this.refresh()
  }
}
