/*
 * Shows a tournament's settings as a form in a window and redraws what depends on them after each
 * input. open looks up the game's fields and creates a Touredit, which makes a Draft and serves as
 * its view: the draft reads the fields through groups, calls draw when its estimate, pay model or
 * block changes, and close when it is done. The entered values live in the form's elements, and
 * draw derives tabs, locks and buttons from them anew. Changes may also start an estimate, and
 * clicks are told apart by the button's data attributes.
 */
import { env } from '../../base/env'
import { asWritten, markup } from '../../base/markup'
import { HOUR_MS } from '../../base/time'
import { isWrongInput, showFieldErrors } from '../../forms/errors'
import { cancelEdit, type Editform } from '../../forms/tools'
import { readText } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { hide } from '../../runtime/kit/elements'
import { type BigWindow, keepForm, makeBigWindow } from '../../runtime/kit/windows'
import { put } from '../drawing'
import { switchEditor } from './choice'
import { Draft, type DraftView, type EditStartReply, wordsOf } from './draft'
import { type GameParams, gameParams } from './fields'
import { canRegular, type FormSheet, FormSheets, rightsOf, tabButton } from './form-sheets'
import { entryPoints, tellNoSuchGame } from './opening'
import { canChangePaymodel } from './pay-models'
import { modelWords, selectPaymodel } from './pay-windows'
import { type Groups, groupValues, holds, localTime, roundsAreIdle } from './request'

export { selectPaymodel }
/**
 * open is a function declaration and therefore hoisted, so it can be handed over here before its
 * place in the file.
 */
export const { create, clone, edit } = entryPoints(open)
export default edit

export function open(reply: EditStartReply, waiting?: Editform): void {
  if (waiting) cancelEdit(waiting)
  const path = readText(reply.gamepath) || readText(reply.game)
  // The whole reply serves as the flags that add or take away fields.
  const params = gameParams(path, reply)
  if (params) void new Touredit(reply, params).show()
  else tellNoSuchGame(path)
}

/** A demo tournament begins within this time. */
const DEMO_START = 2 * HOUR_MS
const GENDER_SIGNS: Readonly<Record<string, string>> = { m: '♂', w: '♀' }

type Control = HTMLInputElement | HTMLSelectElement

/** The form editor: all settings on sheets with a row of tabs, and what follows each change. */
export class Touredit implements DraftView {
  /** The card in the page's one window; a later editor takes the window and leaves this one its own card. */
  readonly window: HTMLElement
  private readonly dialog: BigWindow
  private readonly draft: Draft
  private readonly sheets: readonly FormSheet[]
  private current = 'main'

  constructor(reply: EditStartReply, params: GameParams) {
    // The draft gets this view before window and dialog exist, so its constructor must not use
    // them at once. Its currency update runs from a promise, after this constructor has ended. The
    // sheets need the draft, and the dialog needs the sheets.
    const draft = (this.draft = new Draft(reply, this))
    const { team, tourid, isTeams } = draft
    this.sheets = new FormSheets(draft, params).all
    this.dialog = makeBigWindow(
      { repeatid: 'touredit' },
      markup`<div class="formcard touredit" data-role="body"><div class="sheethead"><div class="column"><h2 id="touredit-title"><span class="kind">${
        isTeams ? '{Teamed}' : '{Tournament}'
      } ·</span> ${draft.caption(params.phrase)} <span class="marks"></span></h2>${
        team && markup`<span class="soft small" data-name="${team.id}.showname">${asWritten(team.getShowName)}</span>`
      }</div><button type="button" class="closebutton" data-closeselect="close" aria-label="{Close}">${icon('close')}</button></div>
      <div class="tabrow">${this.sheets.map(tabButton)}</div>
      <div class="panes" data-sheet="0">${this.sheets.map(({ id, body }) => markup`<div class="sheetbody" data-pane="${id}">${body}</div>`)}</div>
      <div class="formfoot">${Draft.infoLine}<div class="buttons">
        <button type="button" data-closeselect="cancel" data-closebyescape>{Cancel}</button>
        <button type="button" class="default" data-action="submit">${tourid ? '{Change}' : '{Create}'}</button></div>
        <button type="button" class="control switch" data-action="switch">{Trynewinterface}</button></div></div>`,
    )
    this.dialog.classList.add('formwindow')
    this.dialog.setAttribute('aria-labelledby', 'touredit-title')
    this.window = this.dialog.querySelector('.touredit')!
    // The handlers sit on the card and rely on bubbling, so they serve the fields of all sheets.
    // Typing only redraws; an estimate waits for the change event.
    this.window.onchange = ({ target }) => this.onFormChange(target as Control)
    this.window.oninput = () => this.draw()
    this.window.onclick = ({ target }) => void this.clicked(target as Element)
  }

  async show(): Promise<void> {
    this.draw()
    // Not awaited, so the window opens without waiting for the service; the answer redraws it
    // through the draft.
    void this.draft.estimate()
    const release = keepForm(this.dialog, () => this.groups(), this.draft.isBegun)
    await this.dialog.show()
    this.dialog.showing?.add(release)
  }

  close(): void {
    // A later editor may have taken the dialog and detached this card. Without the check, a draft
    // that finishes late would hide that editor's window.
    if (this.window.isConnected) void hide(this.dialog)
  }

  groups(): Groups {
    // Selecting by name also finds disabled fields, which form data would leave out, and the pay
    // model button, whose value is set in selectPayModel.
    const values = this.all<Control>('[name]').map(field => [
      field.name,
      field.type === 'checkbox' ? (field as HTMLInputElement).checked : field.value,
    ])
    const logo = this.find('[data-name="common.logo"]')?.dataset.magicid
    const groups = groupValues({ ...Object.fromEntries(values), logo })
    // Without this group drawTabs hides the tab. It stays when the service already holds a regular
    // tournament, even if this one may no longer be made regular.
    if (!canRegular(this.draft) && !this.draft.held('regular.on')) delete groups.regular
    return groups
  }

  draw(): void {
    const groups = this.groups()
    const { draft } = this
    draft.drawInfo()
    this.drawTabs(groups)
    this.drawLocks()
    this.fade('[data-labelfor="common.rounds"]', () => roundsAreIdle(groups, draft.isDemo))
    this.fade('[data-disableif]', line => holds(groups, line.dataset.disableif ?? ''))
    const regular = this.field('regular.on') as HTMLInputElement | null
    if (regular) {
      regular.disabled = !canRegular(draft)
      // The checkbox has to stand outside the fieldset or in its legend, or unticking it would
      // lock it for good.
      this.find<HTMLFieldSetElement>('fieldset')!.disabled = regular.disabled || !regular.checked
    }
    const main = this.find<HTMLButtonElement>('[data-action=submit]')!
    // Only an empty list hides the button; a missing one means that nothing is restricted.
    main.hidden = rightsOf(draft).editable?.length === 0
    main.disabled = draft.isBlocked
    this.find<HTMLButtonElement>('[data-action=switch]')!.disabled = draft.isBlocked
    showFieldErrors(this.window)
  }

  private drawTabs({ access = {}, regular = {}, conventions }: Groups): void {
    const { draft, sheets } = this
    const marks = `${access.fixfio ? '✅' : ''}${GENDER_SIGNS[readText(access.gender)] ?? ''}`
    // Says which tabs are marked as filled in. A schedule counts only when it is on and has a
    // time. For the conventions only the fields on that sheet are asked, because the group can
    // also hold fields of the main sheet.
    const isSet: Record<string, unknown> = {
      players: Object.values(access).some(Boolean),
      regular: regular.on && regular.time,
      conventions: this.all<Control>('[data-pane=conventions] [name]').some(
        ({ name }) => conventions[name.split('.')[1]!] !== '',
      ),
    }
    const reachable = sheets.filter(
      ({ id, isHidden, isLocked }) =>
        !isHidden && !(isLocked && draft.hasDemoLocks) && (id !== 'regular' || 'on' in regular),
    )
    // The current sheet can become unreachable while open, for instance when the pay model turns
    // into a demo and the sheet is locked.
    if (!reachable.some(({ id }) => id === this.current)) this.current = 'main'
    for (const sheet of sheets) {
      const tab = this.find(`[data-tab=${sheet.id}]`)!
      tab.hidden = !reachable.includes(sheet)
      tab.ariaPressed = String(sheet.id === this.current)
      tab.classList.toggle('isset', Boolean(isSet[sheet.id]))
      // Hidden sheets stay in the document, so groups still reads their fields, but inert keeps
      // focus and clicks away from them.
      this.find(`[data-pane=${sheet.id}]`)!.inert = sheet.id !== this.current
    }
    this.find('.tabrow')!.hidden = reachable.length < 2
    for (const place of this.all('h2 .marks, [data-tab=players] .marks')) put(place, marks)
  }

  private drawLocks(): void {
    const { isDemo, hasDemoLocks } = this.draft
    for (const option of this.all<HTMLOptionElement>('option[data-nodemo]')) {
      // This runs on every redraw, so the text is changed only when the lock sign and the state
      // disagree; otherwise locks would pile up.
      if (option.text.startsWith('🔒') !== hasDemoLocks)
        option.text = hasDemoLocks ? `🔒${option.text}` : option.text.replace('🔒', '')
    }
    for (const select of this.all<HTMLSelectElement>('select')) {
      // A club's demo shows the lock signs but refuses nothing, hence isDemo here. The message
      // must be cleared in the other case, or the select would stay invalid after a change of
      // model.
      select.setCustomValidity(isDemo && isLocked(select) ? localizePlain('{Notavailableindemo}') : '')
    }
  }

  private fade(lines: string, isIdle: (line: HTMLElement) => boolean): void {
    for (const line of this.all(lines)) line.classList.toggle('idle', isIdle(line))
  }

  private onFormChange(field: Control): void {
    // Runs before the redraw because it may put back the start time.
    const isRefused = this.draft.isDemo && this.breaksDemo(field)
    if (field.name === 'regular.on') this.proposeSchedule()
    this.draw()
    // No estimate is asked here after a refusal: explainModel asks for one itself once a model is
    // chosen.
    if (isRefused) void this.draft.explainModel('{Notavailableindemo}')
    else if (field.matches('select, [type=checkbox], [name^=conventions]')) void this.draft.estimate()
  }

  private breaksDemo(field: Control): boolean {
    if (field instanceof HTMLSelectElement) return isLocked(field)
    const latest = Date.now() + DEMO_START
    // The comparison is negated as a whole because an empty or unreadable date gives NaN, which is
    // never greater, and so passes without being replaced.
    if (field.name !== 'starttime' || env.ADMIN || !(new Date(field.value).getTime() > latest)) return false
    // At 12:00 a start at 15:00 is put back to 14:00.
    field.value = localTime(latest)
    return true
  }

  /** A weekly tournament is first held at the time and on the weekday of its start. */
  private proposeSchedule(): void {
    const time = this.field('regular.time')!
    const start = this.field('starttime')?.value
    if (time.value || !start) return
    // From 2026-03-05T19:30 the slice takes 19:30. getDay counts from Sunday as 0, the day fields
    // from Monday: that Thursday is 4, and (4 + 6) % 7 gives day3.
    time.value = start.slice(11, 16)
    ;(this.field(`regular.day${(new Date(start).getDay() + 6) % 7}`) as HTMLInputElement).checked = true
  }

  private async clicked(target: Element): Promise<void> {
    // The click may land on an icon inside the button; outside any button the dataset falls back
    // to an empty object and nothing happens.
    const button = target.closest('button')
    const { tab, action } = button?.dataset ?? {}
    if (tab) this.turnTo(tab)
    else if (action === 'paymodel') await this.draft.explainModel()
    else if (action === 'submit') await this.submit()
    else if (button?.name === 'entry.paymodel') await this.selectPayModel(button)
    else if (action === 'switch') {
      this.close()
      // asReply reads the fields only now, after closing, so it relies on the hidden card keeping
      // them.
      await switchEditor('new', this.draft.asReply)
    }
  }

  private turnTo(sheet: string): void {
    this.current = sheet
    this.draw()
  }

  private async submit(): Promise<void> {
    const { draft } = this
    // Locked choices are explained by the pay models before the inputs are checked, since that
    // check looks at inputs and not at selects.
    if (draft.isDemo && this.all<HTMLSelectElement>('select').some(isLocked))
      return draft.explainModel('{Notavailableindemo}')
    const wrong = this.all<HTMLInputElement>('input').find(isWrongInput)
    if (!wrong) return draft.submit()
    // The order matters: an inert sheet cannot take focus, and turnTo redraws at once, which makes
    // the sheet with the wrong field active.
    this.turnTo(wrong.closest<HTMLElement>('[data-pane]')?.dataset.pane ?? 'main')
    wrong.focus()
  }

  private async selectPayModel(button: HTMLButtonElement): Promise<void> {
    const { reply, team, model } = this.draft
    // The service's list wins; without one the offer depends on whether a club holds the
    // tournament. The set drops duplicates.
    const offered = [
      ...new Set(wordsOf(reply.paymodels) ?? (team ? ['freegtd1m', 'subscription'] : ['demo', 'max20', 'max100'])),
    ]
    const id = await selectPaymodel(offered, model?.id)
    if (id === 'cancel') return
    // The button carries the choice as a named value, so groups picks it up with the fields.
    button.value = id
    button.hidden = !canChangePaymodel(id, offered)
    put(this.find('.modeltext')!, modelWords(id).join('. '))
    put(this.find('.kind')!, '{Opened}')
  }

  private field(name: string): Control | null {
    return this.find<Control>(`[name="${name}"]`)
  }

  private find<E extends HTMLElement = HTMLElement>(selector: string): E | null {
    return this.window.querySelector<E>(selector)
  }

  private all<E extends HTMLElement = HTMLElement>(selector: string): E[] {
    return [...this.window.querySelectorAll<E>(selector)]
  }
}

/**
 * With nothing selected there is no first option, and the comparison with true turns that into
 * false.
 */
const isLocked = (select: HTMLSelectElement) => select.selectedOptions[0]?.hasAttribute('data-nodemo') === true
