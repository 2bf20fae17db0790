/*
 * Turns the questions of the service into two panels of buttons and sends back the action that the
 * user clicks. Dialogs are kept by addressee, and the latest one that concerns this user becomes
 * the current one; an inquiry goes straight to its own panel. Both pass through begin, which gives
 * each new question a scope that ends when another takes its place, and then through fill, which
 * draws the buttons and announces the question once. So begin has to run before fill. A cut is the
 * exception: it has a slider of its own and is answered with a move.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { numberOf, readText, recordOf, textOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import type { Change } from '../../gate/types'
import { setContent } from '../../lang/phrases'
import { announce } from '../../runtime/kit/announce'
import { construct, hide, html, isVisible, makeVisible, show } from '../../runtime/kit/elements'
import type { Game } from '../game'
import { readFields } from '../records'
import type { Routes } from '../routes'
import { type DialogSet, dialogSet } from './dialog-sets'

/**
 * How a question is put, apart from its words: fill writes style and type onto the panel, and
 * captionOf turns the offerer into an arrow or a name.
 */
interface Manner {
  /** The seat that asks. */
  readonly offerer?: number | undefined
  readonly style?: string | undefined
  readonly type?: string | undefined
}

export interface Dialog extends Manner {
  readonly code: string
  readonly data?: unknown
}

interface Inquiry extends Manner, DialogSet {}

declare module '../watcher' {
  interface TableEvents {
    /** A dialog or an inquiry came or went. */
    question: undefined
  }
}

/**
 * A missing offerer stays undefined here, and captionOf then takes -1, which stands for nobody.
 */
function readManner(raw: unknown): Manner {
  const { offerer, style, type } = recordOf(raw)
  return { offerer: numberOf(offerer), style: textOf(style), type: textOf(type) }
}

/**
 * The record may be a set of fields or bare text. Bare text is taken as the code alone, without
 * data or offerer, and empty text means that there is no question.
 */
function readDialog(raw: unknown): Dialog | undefined {
  const fields = readFields(raw)
  if (fields) return { ...readManner(fields), code: readText(fields.code), data: fields.data }
  return readText(raw) ? { code: readText(raw) } : undefined
}

/**
 * The two codes handled first have fixed buttons and carry no manner, so their captions do not
 * point at a seat. Other inquiries bring their own buttons, or get yes and no.
 */
function readInquiry(raw: unknown): Inquiry | undefined {
  const fields = readFields(raw)
  if (!fields) return undefined
  if (fields.code === 'acceptconventions') return { buttons: { agree: '{Accept}' } }
  if (fields.code === 'double') {
    return { title: '{Double}!', buttons: { agree: `{Accept} ${readText(fields.cube)}`, resign: 'resign' } }
  }
  const set = readFields(fields.buttons) ?? { agree: '{yes}', disagree: '{no}' }
  // The set mixes buttons with settings. From title, _showscore, agree and disagree, the last two
  // become buttons; the others steer the caption.
  const actions = Object.keys(set).filter(key => key !== 'title' && !key.startsWith('_'))
  return {
    ...readManner(fields),
    title: readText(fields.caption) || readText(set.title ?? set._title),
    showsScore: Boolean(set._showscore),
    buttons: Object.fromEntries(actions.map(action => [action, readText(set[action])])),
  }
}

const RECORDS = {
  dialog: readDialog,
  inquiry: readInquiry,
  // The type of this record serves as the code of a dialog, see route_waitcontinue.
  waitcontinue: (raw: unknown) => readText(recordOf(raw).type),
}

/** What the service asks the people at a table: the choices of a phase, and the questions of other players. */
export class Dialogs implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  /**
   * The dialog chosen by ask for this user. It is compared by identity, so an answer can tell
   * whether the service has replaced it meanwhile.
   */
  currentDialog: Dialog | undefined
  private inquiry: Inquiry | undefined
  /** By whom they are put to: a seat, "operator", or "" for all who play. */
  private readonly asked = new Map<string, Dialog>()
  /**
   * The control for cutting, built at the first cut and used again for later ones.
   */
  private cutHolder: HTMLElement | undefined
  /** What each panel asks, and for how long: an answer is for that question only. */
  private readonly questions = new Map<HTMLElement, { text: string; lasts: Scope; isTold?: boolean }>()
  /** What writes each panel's caption. */
  private readonly captions = new Map<HTMLElement, () => void>()

  constructor(private readonly game: Game) {}

  /**
   * One handler on each panel serves whatever buttons fill puts there later.
   */
  start(): void {
    const { dialog, inquiry } = this.game.areas
    for (const panel of [dialog, inquiry]) panel.onclick = event => void this.answer(event, panel)
    inquiry.dataset.asks = ''
  }

  get getVisibleDialog(): HTMLElement | null {
    const { dialog } = this.game.areas
    return isVisible(dialog) ? dialog : null
  }

  /** What the user has yet to answer. */
  get openQuestion(): object | undefined {
    // During a cut the dialog panel is hidden though its question is stored under it, so the
    // visible cut control counts as well.
    return this.openOn(this.game.areas.dialog, this.cutHolder)
  }

  /** What another player has asked them; also whether the game shall start, which may be asked before all have come. */
  get openInquiry(): unknown {
    const { areas, kind } = this.game
    const isStart = this.getVisibleDialog !== null && this.currentDialog?.code === 'start'
    return this.openOn(areas.inquiry) ?? kind.openOffer ?? (isStart ? this.questions.get(areas.dialog) : undefined)
  }

  /** Not what they may choose while people are still to come; but also what the sheet after a game asks in its place. */
  private openOn(panel: HTMLElement, other = panel): object | undefined {
    const { phase, seats } = this.game
    const isOpen = [panel, other].some(({ classList }) => classList.contains('visible'))
    return isOpen && (phase.gameState !== 'notstarted' || seats.areAllHere) ? this.questions.get(panel) : undefined
  }

  /** The user has buttons to answer with, where their arrow would stand. */
  get isAsking(): boolean {
    return this.game.extensions.isBidboxVisible || this.getVisibleDialog !== null
  }

  /**
   * Hides the panel and nothing more: currentDialog and the stored question remain.
   */
  dialogHide(): void {
    void hide(this.game.areas.dialog)
  }

  route_dialog(dialog: Dialog | undefined, _: string, { secret = '' }: Change): void {
    this.ask(secret, dialog)
  }

  /**
   * Shares the "operator" place with dialogs addressed so, and the later of them replaces the
   * earlier. An empty code takes the question away.
   */
  route_waitcontinue(code: string): void {
    this.ask('operator', code ? { code } : undefined)
  }

  route_inquiry(inquiry: Inquiry | undefined, _: string, { secret = '' }: Change): void {
    // An inquiry meant for somebody else counts as none, and so clears what this panel showed
    // before.
    this.showInquiry(this.isForMe(secret) ? inquiry : undefined)
  }

  private ask(whom: string, dialog: Dialog | undefined): void {
    // Deleting first moves the addressee to the end of the map; setting an existing key would keep
    // its old place, and findLast below would no longer find the latest question.
    this.asked.delete(whom)
    if (dialog) this.asked.set(whom, dialog)
    // When the latest question is taken back, an earlier one that still stands and concerns the
    // user comes up again. If "" was asked and then "2", removing "2" brings back that of "".
    const mine = [...this.asked].findLast(([each]) => this.isForMe(each))?.[1]
    if (mine !== this.currentDialog) this.showDialog(mine)
  }

  /**
   * A number is a seat, and whoever may handle it is asked. Otherwise an operator is asked in
   * either case, and a player unless the question is for "operator".
   */
  private isForMe(whom: string): boolean {
    const { roles, seats } = this.game
    const seat = numberOf(whom)
    if (seat !== undefined) return roles.canHandle(seat)
    return roles.canOperate || (whom !== 'operator' && seats.isPlayer)
  }

  /** After a lost connection the same question may be told again. */
  private begin(panel: HTMLElement, question: unknown): void {
    // JSON.stringify gives undefined for undefined, so "no question" is kept as empty text and can
    // be compared like the others.
    const text = JSON.stringify(question) ?? ''
    const former = this.questions.get(panel)
    if (former?.text === text) return
    // Ends the wait for an answer to the former question, which answer has tied to this scope.
    former?.lasts.end()
    this.questions.set(panel, { text, lasts: new Scope() })
    panel.dataset.decides = text
  }

  /**
   * Also called by answer to put an inquiry back. The text is then the same, so begin keeps the
   * scope and fill does not announce it again.
   */
  private showInquiry(inquiry: Inquiry | undefined): void {
    const { areas, watcher } = this.game
    this.begin(areas.inquiry, inquiry)
    this.inquiry = inquiry
    if (inquiry) this.fill(areas.inquiry, inquiry, inquiry)
    else void hide(areas.inquiry)
    watcher.call('question')
  }

  /** A caption points at who asks, and the seats may have moved since. */
  onafterlayout(): void {
    for (const writeCaption of this.captions.values()) writeCaption()
  }

  /** While the user is asked, what their seat said before is in the way. */
  checkMyBubbleAndBid(): void {
    const { seats } = this.game
    const me = seats.getPlayer(seats.myPlace)
    if (!me || !this.isAsking) return
    me.setObject('bubble', '')
    me.setBid('')
    me.hideArrow()
  }

  private showDialog(dialog: Dialog | undefined): void {
    const { areas, ext, watcher, turn, seats } = this.game
    this.begin(areas.dialog, dialog)
    this.currentDialog = dialog
    ext.auction_center?.checkShow?.()
    // A cut control left from the former dialog goes first; makecut below shows it again if the
    // new dialog is a cut too.
    if (this.cutHolder) void hide(this.cutHolder)
    if (dialog?.code && dialog.code !== 'makecut') this.offer(dialog)
    else this.dialogHide()
    if (dialog?.code === 'makecut') this.makecut(dialog)
    // After a lost connection the empty record comes while the old bidding box still shows.
    if (dialog) this.checkMyBubbleAndBid()
    else turn.checkArrow(seats.myPlace)
    watcher.call('question')
  }

  private offer(dialog: Dialog): void {
    const { areas, seats, contracts, watcher, newLayout } = this.game
    const { code, data } = dialog
    // Takes the bids off the seats, except the declarer's. The dialog's data names the declarer,
    // or else the contract does.
    if (code === 'selectwhisthand' || recordOf(data).dummywhist) {
      const declarer = numberOf(recordOf(data).declarer) ?? contracts.contract?.declarer
      for (const player of seats.all) if (player.place !== declarer) player.setBid('')
    }
    const set = dialogSet(code, data)
    this.fill(areas.dialog, set, dialog)
    areas.dialog.dataset.code = code
    // The banner's visibility has to be tested before the next line may hide it.
    if (newLayout && isVisible(areas.elbigstate)) watcher.call('layout:request', 'inquiry')
    if (set.hidesBanner) void hide(areas.elbigstate)
  }

  private fill(panel: HTMLElement, set: DialogSet, { offerer, style = '', type }: Manner): void {
    const { game } = this
    const row = panel.querySelector('.buttons')!
    // Buttons are found again by their action, so a repeated question keeps its elements and just
    // has their captions rewritten.
    const known = new Map([...row.querySelectorAll('button')].map(button => [button.dataset.action, button]))
    const buttons = Object.entries(set.buttons).map(([action, caption]) =>
      this.button(known.get(action), action, caption),
    )
    // A question that is repeated leaves the focus where it is.
    if (buttons.length !== known.size || buttons.some((button, at) => row.children[at] !== button)) {
      row.replaceChildren(...buttons)
    }
    // Kept as a function because onafterlayout runs it again: the arrow for the same offerer may
    // differ once the seats have moved.
    const writeCaption = () => setContent(panel.querySelector('.caption')!, this.captionOf(set, offerer), { game })
    writeCaption()
    this.captions.set(panel, writeCaption)
    panel.dataset.textstyle = style
    if (type) panel.setAttribute('type', type)
    else panel.removeAttribute('type')
    panel.setAttribute('buttons', String(buttons.length))
    void show(panel)
    // A question put back after a refused answer, or told again after a reconnection, is still
    // marked as told and stays silent.
    const question = this.questions.get(panel)
    if (!question || question.isTold) return
    question.isTold = true
    const words = [panel.querySelector('.caption')!, ...buttons].map(({ textContent }) => textContent)
    announce(asWritten(words.filter(Boolean).join(', ')))
  }

  /**
   * A title wins over the score. With an offerer, the arrow to their seat precedes the title;
   * where there is no arrow, their name and a colon do.
   */
  private captionOf({ title, showsScore }: DialogSet, offerer = -1): string | Markup {
    const { view, seats, scores } = this.game
    if (!title) return showsScore && scores.getMyScore ? `{Score}: ${scores.getMyScore}` : ''
    const name = seats.getUserName(offerer)
    const who = offerer < 0 ? '' : view.arrowSymbol(offerer) || (name && `${name}:`)
    return who ? markup`${asWritten(who)} ${title}` : title
  }

  /**
   * The caption "arrow_3" is written as side 3. An empty caption falls back to the action's name.
   */
  private button(known: HTMLElement | undefined, action: string, caption: string): HTMLElement {
    const { contracts } = this.game
    const button = known ?? construct('button.suitcode.ingame_button')
    button.dataset.action = action
    button.classList.toggle('default', action === 'start')
    const side = /^arrow_(\d+)$/.exec(caption)
    if (side) contracts.writeSide(button, Number(side[1]))
    else contracts.setContract(button, caption || action)
    return button
  }

  private async answer(event: MouseEvent, panel: HTMLElement): Promise<void> {
    // A click on the caption or between the buttons finds no action and is ignored.
    const action = (event.target as Element).closest<HTMLElement>('.ingame_button')?.dataset.action
    if (!action) return
    // The service chose the action's name: the page's own actions must not see it.
    event.stopPropagation()
    const { areas, commands, turn } = this.game
    // Held from before the wait, because new records may change both fields until the reply comes.
    const { currentDialog: dialog, inquiry } = this
    const [hadDialog, hadInquiry] = [areas.dialog, areas.inquiry].map(each => each === panel || isVisible(each))
    for (const each of [areas.dialog, areas.inquiry]) void hide(each)
    turn.acted()
    // The wait ends with the deal's moment, or earlier when another question takes over this
    // panel.
    const within = this.game.moments.deal.child()
    this.questions.get(panel)?.lasts.add(() => within.end())
    const isRefused = isRefusal(await commands.send('dialog', action, { within }))
    if (this.game.DONE) return
    // The answer was to one of them. The other comes back, unless the service has taken it off meanwhile.
    const isOpen = (asked: HTMLElement) => isRefused || asked !== panel
    // A refused answer brings back both panels, an accepted one just the panel that was not
    // clicked. Either returns only if its question is still the same object.
    if (hadDialog && isOpen(areas.dialog) && dialog === this.currentDialog) this.showDialog(dialog)
    if (hadInquiry && isOpen(areas.inquiry) && inquiry === this.inquiry) this.showInquiry(inquiry)
  }

  private makecut(dialog: Dialog): void {
    const { areas, commands } = this.game
    // Built once, but the limits, the value and the handlers below are set anew each time, so they
    // belong to the latest dialog.
    const holder = (this.cutHolder ??= html(
      markup`<div class="ingame cut display_none"><div class="caption">{Cut}</div>
        <input type="range" aria-label="{Cut}"><button class="default"></button></div>`,
      areas.moveControls,
    )!)
    const slider = holder.querySelector('input')!
    const button = holder.querySelector('button')!
    const data = recordOf(dialog.data)
    const [min, max] = [numberOf(data.min) ?? 0, numberOf(data.max) ?? 100]
    // Both limits can come up: with min 4 and max 32, a random 0.5 gives 4 + 14 = 18.
    const value = data.default === 'random' ? min + Math.round(Math.random() * (max - min)) : numberOf(data.default)
    // The limits must be set before the value, since a range input clamps its value at once: 120
    // would become 100 while max is still 100.
    Object.assign(slider, { min, max, value: value ?? 0 })
    const name = () => setContent(button, `{Cut} ${slider.value}`)
    name()
    slider.oninput = name
    button.onclick = async () => {
      void hide(holder)
      const reply = await commands.send('move', `cut ${slider.value}`)
      // After a refusal the slider returns, unless another dialog has become current meanwhile.
      if (isRefusal(reply)) void makeVisible(holder, dialog === this.currentDialog)
    }
    void show(holder)
  }
}
