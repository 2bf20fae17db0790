/*
 * Shows a shield icon, a panel tab and a window at a card table, from what the service sends.
 * Records arrive in the `route_` methods, are kept in fields and redraw the icon, while the fuller
 * status is asked for when the panel comes on screen or the icon is pressed. A change of seat, a
 * purchase or a switching off drops both the status and the request under way, so that a late
 * reply is not drawn. Buttons of the panel and of the window end alike in `act`, which goes by
 * their `data-shield` value.
 */
import { env } from '../../base/env'
import { type Markup, markup } from '../../base/markup'
import type { Cards } from '../../cards/tricks/cards'
import { unansweredPayment } from '../../core/commands/pay-once'
import { recordOf, textOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { construct, hide, makeVisible } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import { embedded } from '../../runtime/pictures/addresses'
import { shopping } from '../../runtime/shopping'
import { cssInject } from '../../runtime/styles'
import { bounce, puff, shake } from '../../table/effects/motion'
import type { Game } from '../../table/game'
import { TABLE_RECORDS } from '../../table/records'
import type { Routes } from '../../table/routes'
import {
  analysisOf,
  badgeOf,
  type LastDeal,
  messageOf,
  readLastDeal,
  readShield,
  readStatus,
  type Shield,
  type Status,
  shieldButton,
  shieldPicture,
} from './shield-texts'

/**
 * Each record passes through its reader before the route of the same name gets it.
 * `profshield_msg` gets plain fields, so its route checks their types itself.
 */
const RECORDS = { ...TABLE_RECORDS, professor: readLastDeal, profshield: readShield, profshield_msg: recordOf }

/** By this its payment is known. */
const SHIELD = 'professor'

/**
 * The second picture in the window, by the status's state. A state without an entry, such as
 * `none` or `bought`, leaves the Master's picture alone there.
 */
const WINDOW_PICTURES = new Map([
  ['inactive', 'shield_mark'],
  ['active', 'shield_mark_green'],
  ['used', 'shield_mark_green'],
  ['nocrells', 'shield_red'],
])

const pictureOf = (name?: string) => (name ? embedded(`svg/icons/${name}.svg`) : `${env.IMGPATH}/icons/256/professor`)
/**
 * A press may land on something inside a button, hence `closest`. Outside such buttons the result
 * is undefined, on which `act` does nothing.
 */
const choiceOf = ({ target }: Event) => (target as Element).closest<HTMLElement>('[data-shield]')?.dataset.shield

/**
 * Only these two states lead to a purchase. Undefined for the others lets `iconClick` put a
 * closing button in its place.
 */
function offerOf(state: string | undefined): Markup | undefined {
  if (state === 'nocrells') return shieldButton('deposit', '{Buycrells}', 'default')
  return state === 'none' ? shieldButton('turnon', '{Turnon}', 'default') : undefined
}

/** The Master's shield at a card table: its icon, its panel and its window. The service decides everything. */
export class Professor implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  private readonly game: Game
  /**
   * Made when the icon is first to be shown, so methods that draw must allow for its absence.
   */
  private view: { icon: HTMLElement; box: HTMLElement } | undefined
  /**
   * The address last shown, empty while the icon is hidden: by it `refreshIcon` tells a change of
   * picture from a first showing.
   */
  private picture = ''
  private shield = readShield(undefined)
  private lastDeal: LastDeal
  private status: Status | undefined
  /**
   * Also the mark of what is current: a reply counts only while its own promise still stands here.
   */
  private request: Promise<Status | undefined> | undefined
  private isOnScreen = false
  private isListed = false
  /**
   * Kept because the removal is given the same object that was added.
   */
  private tab: Parameters<Game['panels']['addPanelTab']>[0] | undefined

  constructor(private readonly cards: Cards) {
    this.game = cards.game
    this.game.attachObject(this)
  }

  route_game(): void {
    if (this.game.info.gameInfo.raw.canuseprofessor) this.refreshIcon()
  }

  /** What the Master said was about the mistakes of the former seat. */
  onplacechanged(): void {
    // Clearing the request as well makes a reply still on its way fail the comparison in
    // `askStatus`, so it cannot bring back the former seat's mistakes.
    this.status = this.request = undefined
    this.drawBadge()
    this.refreshIcon()
    if (this.isOnScreen) void this.askStatus()
  }

  route_profshield(shield: Shield): void {
    this.shield = shield
    this.refreshIcon()
    if (this.isOnScreen) void this.askStatus()
  }

  route_professor(lastDeal: LastDeal): void {
    this.lastDeal = lastDeal
    if (lastDeal) this.refreshIcon()
    else this.showIcon(false)
    if (this.isOnScreen) void this.askStatus()
    this.drawBadge()
  }

  route_profshield_msg({ type, card: code, change }: Readonly<Record<string, unknown>>): void {
    // A missing, empty or non-text code means no card. The message may still make the icon puff
    // when its type is `fixed`.
    const card = typeof code === 'string' && code ? this.cards.holders.cards.getCard(code) : null
    if (type === 'oppmistake' && card) card.dataset.mistake = textOf(change) ?? ''
    if (type !== 'fixed') return
    if (card) shake(card)
    if (this.view) puff(this.view.icon)
  }

  /** The Master says something; gives the value of the button that closed the window. */
  async says(text: Markup, buttons: Markup, picture?: string): Promise<string> {
    await cssInject('teaching')
    const window = makeBigWindow(
      { repeatid: 'professor', title: '{Professor}', picture: 'professor' },
      markup`<div class="speaker column"><div class="flexline">
        <div class="shield_master"><img alt="" src="${pictureOf()}">${picture && markup`<img alt="" src="${pictureOf(picture)}">`}</div>
        <div class="speech shield_text">${text}</div></div><div class="buttons">${buttons}</div></div>`,
    )
    window.onclick = event => {
      const choice = choiceOf(event)
      if (choice) void hide(window, choice)
    }
    return window.promiseShow()
  }

  private refreshIcon(): void {
    const { shield, game } = this
    // An empty state is what `readShield` gives when no record has come, so the icon stays away
    // until then, and also for those who do not play.
    if (!game.seats.isRealPlayer || !shield.state) {
      this.showIcon(false)
      return
    }
    if (!this.view) {
      this.view = this.makeView()
      // The deal's record may have come before the shield's, or before the user sat down.
      this.drawBadge()
    }
    const { icon } = this.view
    const picture = pictureOf(shieldPicture(shield))
    const isMisere = game.contracts.contract?.bid === 'misere'
    // Zero is worth showing except in a misere: 2 gives "2", 0 gives "0" or nothing, and -1, which
    // stands for an absent number, gives nothing.
    const text = shield.tricks > 0 || (shield.tricks === 0 && !isMisere) ? String(shield.tricks) : ''
    setContent(icon, markup`<img alt="" src="${picture}"><b>${text}</b>`)
    icon.classList.toggle('withtext', text !== '')
    // Bounces only from one shown picture to another. After hiding, `picture` is empty and the
    // icon comes back quietly.
    if (this.picture && this.picture !== picture) bounce(icon)
    this.picture = picture
    this.showIcon(true)
    this.drawPanel()
  }

  private drawBadge(): void {
    const { lastDeal, view, game } = this
    // The two fields land in `data-badge` and `data-badgestyle`. Without a view nothing is lost:
    // `refreshIcon` calls this again once it has made one.
    if (lastDeal && view) Object.assign(view.icon.dataset, badgeOf(lastDeal, game.seats.myPlace))
  }

  private showIcon(on: boolean): void {
    // Stands before the early return, so the picture is forgotten even when there is no view or
    // the icon is already hidden.
    if (!on) this.picture = ''
    // `refreshIcon` calls this at every record; without the comparison each call would add another
    // tab.
    if (!this.view || on === this.isListed) return
    this.isListed = on
    const { icon, box } = this.view
    const { panels } = this.game
    void makeVisible(icon, on)
    if (on) panels.addPanelTab((this.tab = { object: box, icon, caption: '{Professor}' }))
    else if (this.tab) panels.removePanelTab(this.tab)
  }

  private makeView() {
    const { areas, scope } = this.game
    void cssInject('teaching')
    const icon = construct(
      'button.badge.little_icon.chip.round.shield_icon.display_none[type=button][title={Professor}]',
      () => void this.iconClick(icon),
    )
    const box = construct('.shield_panel.shield_text', event => void this.act(choiceOf(event)))
    areas.littleIcons.append(icon)
    const observer = new IntersectionObserver(entries => {
      // One call may bring several changes in order of time, and the last tells how things stand
      // now.
      this.isOnScreen = entries.at(-1)?.isIntersecting ?? false
      if (this.isOnScreen) void this.askStatus()
    })
    observer.observe(box)
    // The observer is cut off together with the game's scope, or it would go on asking for the
    // status.
    scope.add(() => observer.disconnect())
    return { icon, box }
  }

  /** Whoever asks while a request is on its way shares its answer. */
  private askStatus(): Promise<Status | undefined> {
    if (this.request) return this.request
    // The promise is compared with the field when the reply comes. If `forgetStatus` or a change
    // of seat has cleared the field, the inner call joins a newer request or sends one, and the
    // first caller receives that answer.
    const request = this.game.commands.send('professor').then(reply => {
      // Something has changed meanwhile: whoever asked is told what is true now.
      if (this.request !== request) return this.askStatus()
      // Cleared before the reply is judged, so a failed one does not block the next question.
      // After a failure the former status stays in place.
      this.request = undefined
      if (!reply?.ok) return undefined
      const status = readStatus(reply)
      // What is not there yet is not offered again.
      const isBeingBought = status.state === 'none' && unansweredPayment(SHIELD)?.isUnderWay
      // `bought` is a state made here: `offerOf` has no button for it and `messageOf` tells that
      // the payment is under way.
      this.status = isBeingBought ? { ...status, state: 'bought' } : status
      this.drawPanel()
      return this.status
    })
    this.request = request
    return request
  }

  /** It changes: until the service tells it anew, a second press would buy again. */
  private forgetStatus(): void {
    this.status = this.request = undefined
    this.drawPanel()
  }

  private get text(): Markup | undefined {
    const analysis = analysisOf(this.status, this.lastDeal, Number(this.game.info.dealInfo.number) || 0, env.LOCALTEST)
    // Until a status is there the shield's record speaks. It has no cost, so for `none` it yields
    // no message rather than an offer without a price.
    const message = messageOf(this.status ?? this.shield)
    return (analysis || message) && markup`${analysis}${message}`
  }

  private drawPanel(): void {
    const box = this.view?.box
    if (!box) return
    const text = this.text ?? markup`<p class="soft">{Professor}</p>`
    box.dataset.decides = String(this.status?.cost ?? '')
    setContent(box, markup`${text}${offerOf(this.status?.state)}`)
  }

  private async iconClick(icon: HTMLElement): Promise<void> {
    icon.dataset.badge = ''
    // Where the icon stands as a tab, asking redraws the panel and no window is opened.
    const isTab = icon.closest('ozu-tabs')
    const status = await this.askStatus()
    // The reply may fail or the table may close during the wait, and then there is nothing to
    // show.
    if (isTab || !status || this.game.scope.ended) return
    const { state } = status
    // `none` gets the offer and a refusal, `nocrells` only the way to a deposit, and the others a
    // plain closing button. `close` matches no branch of `act`.
    const buttons = markup`${offerOf(state) ?? shieldButton('close', '{Gotit}', 'default')}${state === 'none' && shieldButton('close', '{Nothanx}')}`
    await this.act(await this.says(this.text ?? markup`{Professor}`, buttons, WINDOW_PICTURES.get(state)))
  }

  private async act(choice: string | undefined): Promise<void> {
    const { commands } = this.game
    if (choice === 'deposit') await shopping('crells')
    else if (choice === 'subscribe') {
      void commands.send('professor_subscribe')
      await shopping('premium', 'professor')
    } else if (choice === 'turnon' || choice === 'turnoff') {
      // Before the command goes out, so that the panel drops its offer at once and not when the
      // reply comes.
      this.forgetStatus()
      if (choice === 'turnoff') await commands.send('professor_turnoff')
      else await commands.pay(SHIELD, 'professor_buy')
      // A second time, because a status asked for while the command was on its way may describe
      // the time before it took effect.
      this.forgetStatus()
      if (this.isOnScreen) await this.askStatus()
    }
  }
}
