import { log } from '../base/log'
import { markup } from '../base/markup'
import { place } from '../base/place'
import { type End, Scope } from '../base/scope'
import { keepOwn, ownOf } from '../core/me/own'
import { recordOf, textOf } from '../gate/read'
import { setContent } from '../lang/phrases'
import { goSheet } from '../runtime/actions/sheets'
import { hide, makeVisible, whenHidden } from '../runtime/kit/elements'
import { collectParams } from '../runtime/kit/fields'
import { type BigWindow, keepForm, makeBigWindow, toast } from '../runtime/kit/windows'
import { cssInject } from '../runtime/styles'
import { pressOnce, setSpinner, withSpinner } from '../runtime/waiting'
import { showFieldErrors } from './errors'
import { isUntouched, keepUntouched } from './kept'
import { type Field, isEditable, prepareData, readOptions, readSchema, type Sheet, sentValue } from './model'
import type { EditField, EditOptions, EditResult, EditSchema, LiveValues } from './schema'
import { SUB_FORMS } from './sub-forms'
import { editElement } from './value-lines'
import { formMarkup } from './view'

declare module '../base/storage' {
  interface OwnKeys {
    /** What the form of this id was last completed with. */
    [key: `editform_${string}`]: string
  }
}

const PREPARED_MS = 5000
const pool: Editform[] = []

/** A window that shows a schema as a form. Forms are kept, and a free one serves the next edit. */
export class Editform {
  readonly big: BigWindow = makeBigWindow({ closeable: true })
  createparams: EditSchema = {}
  options: EditOptions = {}
  /** The starting values by their dotted names. */
  stored: Record<string, unknown> = {}
  localid: string | undefined
  preview: HTMLElement | undefined
  /** Since when the window waits for its schema. */
  waiting: number | undefined
  /** Ends when the user closes the waiting window, or goes elsewhere: the form is to open no more. */
  wanted = new Scope()
  private sheets: readonly Sheet[] = []
  /** What the fields held before anybody touched them. */
  private opened: Record<string, unknown> = {}
  private editing = false
  private blocked = false
  private opening: Promise<void> | undefined
  private patience: ReturnType<typeof setTimeout> | undefined

  /** The given form while it waits, else one that nobody uses. */
  static getfreeform(form?: Editform): Editform | undefined {
    return form?.waiting ? form : pool.find(each => !each.editing && !each.waiting && !each.big.open)
  }

  /** The shown text of a field's option, else the value. */
  static getValue(field: EditField, value: unknown): unknown {
    return readOptions(field.options).find(option => option.value === String(value))?.text ?? value
  }

  /** The form that waits for its schema, if any. */
  static get prepared(): Editform | undefined {
    return pool.find(form => form.waiting)
  }

  constructor() {
    pool.push(this)
    this.big.classList.add('formwindow')
    this.big.onchange = event => this.onchange(event)
    this.big.oninput = () => this.checkFields()
    this.big.addEventListener('click', event => this.click(event))
    this.big.addEventListener('keydown', pressMark, { capture: true })
  }

  /** Shows the form; gives its values, or nothing when it was abandoned. */
  async edit(schema: EditSchema, options: EditOptions = {}): Promise<EditResult | undefined> {
    this.endWaiting()
    this.editing = true
    let release: End | undefined
    try {
      const from = place()
      await cssInject('edit')
      if (from.ended) return undefined
      this.build(schema, options)
      release = keepForm(this.big, () => collectResult(this.big), options.isBegun)
      const submit = await this.big.promiseShow(options.within)
      return submit === 'cancel' || submit === 'close' ? undefined : this.complete(submit)
    } finally {
      release?.()
      this.editing = false
    }
  }

  /** Shows the window while its schema is fetched. */
  prepareEdit(): this {
    const wanted = (this.wanted = place().child())
    this.waiting = Date.now()
    void cssInject('edit')
    setContent(this.big, markup`<div class="formwait" data-role="body" role="status" aria-label="{Loading}"></div>`)
    this.opening = this.big.show()
    void whenHidden(this.big).then(() => {
      if (this.waiting && wanted === this.wanted) wanted.end()
    })
    setSpinner(this.big.firstElementChild as HTMLElement, true)
    this.patience = setTimeout(() => this.cancelEdit(), PREPARED_MS)
    return this
  }

  cancelEdit(): void {
    this.endWaiting()
    void hide(this.big)
    void this.opening?.then(() => {
      if (!this.editing && !this.waiting) void hide(this.big)
    })
  }

  /** Everything that follows the values is brought up to date. */
  onchange(from?: Event | HTMLElement): void {
    const target = (from instanceof Event ? (from.target as HTMLElement) : from) ?? this.big
    const values = this.liveValues()
    call(this.createparams.__onchange, values, target, this)
    this.options.onchange?.(values, target, this)
    for (const [{ description, kind }, line] of this.lines()) {
      const { __visibleif, __setbrief } = description
      if (typeof __visibleif === 'function') void makeVisible(line, __visibleif(values, description, line))
      if (kind === 'group') call(__setbrief, line.querySelector<HTMLElement>('[data-sheetdata]')!, values, description)
    }
    this.checkFields()
  }

  /** The values as they stand, with what the fields' own handlers make of them. */
  liveValues(): LiveValues {
    const values = collectParams(this.big)
    for (const [{ description, name }, line] of this.lines()) call(description.__onchange, values, line, name, this)
    return collectParams(this.big)
  }

  /** Turns to the sheet of a number or of a group's full name. */
  goSheet(id: string | number): void {
    this.options.onvalidate?.(this.big)
    this.turnTo(id)
  }

  getLabel(name: string): HTMLElement | undefined {
    return this.big.querySelector<HTMLElement>(`[data-labelfor="${CSS.escape(name)}"]`) ?? undefined
  }

  isEditable(name: string): boolean {
    return isEditable(name, this.options)
  }

  private endWaiting(): void {
    clearTimeout(this.patience)
    this.waiting = undefined
  }

  private build(schema: EditSchema, options: EditOptions): void {
    const { big } = this
    this.createparams = schema
    this.options = options
    this.localid = options.id ?? textOf(schema.localid)
    const remembered = () => options.remembered ?? (this.localid && ownOf(`editform_${this.localid}`))
    this.stored = prepareData(options.values ?? remembered())
    this.sheets = readSchema(schema, options, this.stored, SUB_FORMS)
    this.blocked = false
    setContent(big, formMarkup(this.sheets, options))
    big.ariaLabel = big.querySelector('h2')?.textContent ?? null
    this.preview = big.querySelector<HTMLElement>('.formscreen > .preview') ?? undefined
    this.onchange()
    this.opened = collectResult(big)
    this.turnTo(options.startsheet ?? 0)
    options.onvalidate?.(big)
    this.keepFocus()
  }

  private turnTo(id: string | number): void {
    const sheet = this.sheets.find(({ number, prefix }) => String(number) === String(id) || prefix === id)
    goSheet(this.big, String(sheet?.number ?? 0))
  }

  /** What had the focus may be gone with its sheet. */
  private keepFocus(): void {
    if (!this.big.open || (this.big.contains(document.activeElement) && document.activeElement?.checkVisibility()))
      return
    this.big.focus({ preventScroll: true })
  }

  private lines(): [Field, HTMLElement][] {
    return this.fields().flatMap(field => {
      const line = field.kind !== 'hidden' && this.getLabel(field.name)
      return line ? [[field, line] as [Field, HTMLElement]] : []
    })
  }

  private fields(): Field[] {
    return this.sheets.flatMap(sheet => sheet.fields)
  }

  /** Handlers may switch the button off for reasons of their own, so only a change of validity touches it. */
  private checkFields(): void {
    const blocked = showFieldErrors(this.big)
    const button = this.big.querySelector<HTMLButtonElement>('button[default]')
    if (button && (blocked || this.blocked)) button.disabled = blocked
    this.blocked = blocked
  }

  private async click(event: MouseEvent): Promise<void> {
    const target = event.target as Element
    const valueLine = target.closest<HTMLElement>('[data-datatype][data-editable]')
    const fileButton = target.closest('.choosefile, .cancelfile')
    if (valueLine || fileButton) {
      event.stopPropagation()
      event.preventDefault()
    }
    if (valueLine) {
      await editElement(valueLine)
      this.onchange(valueLine)
      return
    }
    if (fileButton) useFileButton(fileButton)
    if (target.closest('[data-gosheet]')) setTimeout(() => this.keepFocus())
    const ok = target.closest<HTMLElement>('button[default]')
    if (ok) await this.options.ondefault?.(this.liveValues(), this)
    if (ok) await this.send(ok, this.options)
    this.options.onclick?.(event)
  }

  private async send(button: HTMLElement, { send }: EditOptions): Promise<void> {
    const { showing } = this.big
    if (!send) return
    const problem = this.big.querySelector('.formproblem')
    if (problem) setContent(problem, '')
    const answer = await pressOnce(button, () => withSpinner(button, () => send(this.complete('ok'), this.touched())))
    // By the time of the answer the window may be closed, or serve another form.
    if (answer === true && !showing?.ended) void hide(this.big, 'ok')
    if (typeof answer === 'boolean') return
    if (showing?.ended) toast(answer, 'long')
    else if (problem) setContent(problem, answer)
  }

  /** The given values that can come back: not those of locked fields, nor what a field has taken over. */
  private givenTexts(): Record<string, string | number> {
    const boxes = this.fields().filter(({ kind }) => kind === 'checkbox')
    const taken = this.fields().filter(({ kind }) => kind !== 'group')
    const given = Object.entries(this.options.values ? this.stored : {}).filter(
      ([name]) =>
        this.isEditable(name) &&
        !boxes.some(box => box.name === name) &&
        !taken.some(field => name.startsWith(`${field.name}.`)),
    )
    return Object.fromEntries(given.map(([name, value]) => [name, sentValue(value)]))
  }

  private touched(): ReadonlySet<string> {
    const now = collectResult(this.big)
    return new Set(Object.keys(now).filter(name => !isUntouched(name, now, this.opened)))
  }

  private complete(submit: string): EditResult {
    // Enter completes the form before the field has told of its change.
    this.liveValues()
    const values = keepUntouched(collectResult(this.big), this.opened, this.givenTexts())
    const { resultNames } = this.options
    for (const { key, name, options } of this.fields()) {
      const chosen = name === key && options.find(option => option.value === values[name])
      if (resultNames && chosen) resultNames[name] = chosen.text
    }
    log(`Completed editform ${JSON.stringify(values)}`)
    if (this.localid) keepOwn(`editform_${this.localid}`, values)
    return { ...values, submit }
  }
}

/** Schemas also come from the service, where a handler's place may hold anything. */
function call<A extends unknown[]>(handler: ((...given: A) => unknown) | undefined, ...given: A): void {
  if (typeof handler === 'function') handler(...given)
}

function pressMark(event: KeyboardEvent): void {
  const mark = (event.target as Element).closest<HTMLElement>('.infomark')
  if (!mark || (event.key !== 'Enter' && event.key !== ' ')) return
  event.preventDefault()
  event.stopPropagation()
  mark.click()
}

function useFileButton(button: Element): void {
  const input = button.closest('label')?.querySelector('input')
  if (button.matches('.choosefile')) input?.click()
  else if (input) {
    input.value = ''
    input.dispatchEvent(new Event('change', { bubbles: true }))
  }
}

function collectResult(window: HTMLElement): Record<string, string | number> {
  const [hidden, shown]: [Record<string, string | number>, Record<string, string | number>] = [{}, {}]
  for (const field of window.querySelectorAll<HTMLInputElement>('[name], [data-name]:not(.fixed)')) {
    const name = field.getAttribute('name') || field.dataset.name || ''
    const value =
      field.type === 'checkbox' ? Number(field.checked) : (field.dataset.value ?? textOf(recordOf(field).value))
    if (value === undefined || name.startsWith('__') || name.includes('.__')) continue
    ;(field.type === 'hidden' ? hidden : shown)[name] = value
  }
  return { ...hidden, ...shown }
}
