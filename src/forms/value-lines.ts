/*
 * Lets a user change the value of a page element in a dialog chosen by the element's
 * `data-datatype`. The dataset is both input and output: an editor reads the present value, limits
 * and title from it, and after confirmation writes the new value and its text back. A dialog that
 * is not confirmed returns before the writing, so the line keeps its old state. Small dialogs
 * share one window builder, while players and distributions come from modules loaded on demand.
 */
import { log } from '../base/log'
import { asWritten, type Markup, markup } from '../base/markup'
import { tabStored } from '../base/storage'
import { API } from '../core/commands/api'
import { User } from '../core/users/user'
import { readJson, recordOf, wordsOf } from '../gate/read'
import { type Content, setContent } from '../lang/phrases'
import { attributes } from '../runtime/attributes'
import { makeBigWindow, toast } from '../runtime/kit/windows'
import { loadModule } from '../runtime/modules/loader'
import { withSpinner } from '../runtime/waiting'
import { ask } from './dialogs'
import { datatypeSetContent, localMinute, multipleText } from './display'
import { selectgameset } from './games'

declare module '../base/storage' {
  interface TabKeys {
    /** The time last picked, in seconds. */
    lastDatetimelocal: string
  }
}

const PICKER_DELAY = 500

/** Runs the dialog of an element's `data-datatype`, which writes the new value and its text into the element. */
export async function editElement(line: HTMLElement): Promise<void> {
  // A missing or unknown datatype does nothing. The promise settles when the dialog is finished.
  await EDITORS.get(line.dataset.datatype ?? '')?.(line)
}

const EDITORS = new Map<string, (line: HTMLElement) => unknown>([
  ['gameset', target => selectgameset({ target })],
  ['selectmultiple', selectMultiple],
  ['selectrange', selectRange],
  ['datetime-local', selectDatetimelocal],
  ['unixtime', selectDatetimelocal],
  ['distribution', selectDistribution],
  ['players', selectPlayers],
])

/** Markup that calls one of these by name hands over a record with the element as `target`. */
type Line = HTMLElement | { target: HTMLElement }
const lineOf = (given: Line) => (given instanceof HTMLElement ? given : given.target)

/**
 * The value and the visible text change together; the value is returned so that an editor can pass
 * it on to its caller.
 */
function write(line: HTMLElement, value: string, shown: Content): string {
  line.dataset.value = value
  setContent(line, shown)
  return value
}

/**
 * The button's `ok` is the answer the editors compare with; its `default` class is how the range
 * editor finds it to disable it.
 */
function inputWindow(repeatid: string, title: string | undefined, fields: Markup, ok = 'Ok') {
  const button = markup`<div class="buttons"><button type="button" class="default" data-closeselect="ok">${ok}</button></div>`
  return makeBigWindow({ repeatid, title: title || '{Select}', compact: true }, markup`${fields}${button}`)
}

export async function selectMultiple(given: Line): Promise<string | undefined> {
  const line = lineOf(given)
  const { values = '', value = '', emptyall, title } = line.dataset
  // Splitting an empty string gives one empty item, which the filter removes.
  const [all = [], before = []] = [values, value].map(text => text.split(' ').filter(Boolean))
  const boxes = all.map(choice => {
    // With no value, the mere presence of `data-emptyall` ticks each box, even if the attribute is
    // empty.
    const checked = value ? before.includes(choice) : emptyall !== undefined
    return markup`<label><input type="checkbox"${attributes({ value: choice, checked })}>${choice}</label>`
  })
  const window = inputWindow('win_selectmultiple', title, markup`<div class="checklist">${boxes}</div>`)
  if ((await ask(window)) !== 'ok') return undefined
  const chosen = [...window.querySelectorAll<HTMLInputElement>(':checked')].map(box => box.value)
  // What the list does not offer is not up for change.
  const kept = [...chosen, ...before.filter(choice => !all.includes(choice))]
  // Chosen items follow the order of the list, then come the ones not offered: values "a b c" and
  // value "c x" with `a` ticked too give "a c x".
  return write(line, kept.join(' '), multipleText(kept, all.length))
}

export async function selectRange(given: Line): Promise<string | undefined> {
  const line = lineOf(given)
  const { min = '', max = '', value = '', postfix, title } = line.dataset
  // "2 .. 7.5" gives "2" and "7.5". A value without ".." gives a single part, and the limits of
  // the line are used as bounds instead.
  const parts = value.replaceAll(' ', '').split('..')
  const bound = (label: string, start: string | undefined) =>
    markup`<label>${label}<span class="flexline"><input class="bound" type="number" step="0.01" min="0" max="100000" required value="${start}">${postfix}</span></label>`
  const [low, high] = parts.length < 2 ? [min, max] : parts
  const window = inputWindow(
    'win_editrange',
    title,
    markup`<div class="bounds">${bound('{Min}', low)}${bound('{Max}', high)}</div>`,
  )
  const inputs = [...window.querySelectorAll('input')]
  window.oninput = () => {
    // Compared as numbers, since as text "10" would come before "9". Equal bounds are allowed.
    const isValid = inputs.every(input => input.validity.valid) && Number(inputs[0]?.value) <= Number(inputs[1]?.value)
    window.querySelector<HTMLButtonElement>('button.default')!.disabled = !isValid
  }
  if ((await ask(window)) !== 'ok') return undefined
  const range = inputs.map(input => input.value).join(' .. ')
  return write(line, range, range)
}

export async function selectDatetimelocal(given: Line): Promise<void> {
  const line = lineOf(given)
  const { unixtime, min, max, title, datatype = '', onchangeapi, name } = line.dataset
  // Missing, zero and non-numeric seconds all give undefined, which lets the next source be tried.
  const shown = (seconds: string | undefined) => (Number(seconds) ? localMinute(Number(seconds)) : undefined)
  // The line's exact time goes first, then its value, then the time last picked in this tab.
  const value = shown(unixtime) ?? shown(line.dataset.value) ?? shown(tabStored.get('lastDatetimelocal'))
  log(`tz ${new Date().getTimezoneOffset()}`)
  log(`Value is ${value}`)
  const field = markup`<input type="datetime-local" required aria-label="{Time}"${attributes({ value, min: shown(min), max: shown(max) })}>`
  const window = inputWindow('win_selectdatetimelocal', title || '{Time}', field, 'OK')
  const input = window.querySelector('input')!
  // Opens the browser's picker half a second after the dialog. An earlier answer clears the timer,
  // so the picker does not open for a dialog already finished.
  const picker = setTimeout(() => showPicker(input), PICKER_DELAY)
  const action = await ask(window)
  clearTimeout(picker)
  if (action !== 'ok') return
  // The button stays enabled here, so an empty or out-of-range time is caught after the press,
  // before anything is written.
  if (!input.validity.valid) return toast('{Invalidformat}')
  // A text without a time zone is read as local time; milliseconds are then turned into seconds.
  const seconds = String(new Date(input.value).getTime() / 1000)
  line.dataset.unixtime = seconds
  // For other datatypes `data-value` stays as it was and the picked time is found in
  // `data-unixtime`.
  if (datatype === 'unixtime') line.dataset.value = seconds
  setContent(line, datatypeSetContent(datatype, seconds) || '⏰')
  tabStored.set('lastDatetimelocal', seconds)
  const origin = line.closest<HTMLElement>('[data-origin]')?.dataset.origin
  // The service gets the local time as the input holds it, not the seconds, and the line already
  // shows the new time while the request runs.
  if (onchangeapi) await API(onchangeapi, { origin, name, value: input.value }, 'internal')
}

function showPicker(input: HTMLInputElement): void {
  try {
    input.showPicker()
  } catch {
    // Browsers refuse it without a fresh gesture; the field has its own button.
  }
}

async function selectPlayers(line: HTMLElement): Promise<void> {
  const { tid, value, query } = line.dataset
  const club = User.setTeam(tid)
  const lists = await withSpinner(line, () => loadModule('mods/usersview'))
  const ids = await lists?.selectUser({
    title: club ? asWritten(club.getShowNameWithFlag) : undefined,
    multiselect: true,
    withme: true,
    selected: wordsOf(value),
    api: 'team_getuserlist',
    team_id: club?.numericid,
    apiOptions: { idonly: true, ...parsed(query) },
  })
  // An empty selection is treated like a cancelled one: the old players stay.
  if (ids?.length) write(line, ids.join(' '), datatypeSetContent('players', ids.join(' ')))
}

async function selectDistribution(line: HTMLElement & { valueJSON?: object }): Promise<void> {
  const dialog = await withSpinner(line, () => loadModule('mods/simulations'))
  const conditions = await dialog?.setupDistribution(parsed(line.dataset.value), {
    button: '{Change}',
    changeonly: true,
  })
  if (!conditions) return
  // No conditions are stored as an empty string rather than "{}", while `valueJSON` keeps the
  // object itself.
  const value = Object.keys(conditions).length > 0 ? JSON.stringify(conditions) : ''
  line.valueJSON = conditions
  write(line, value, datatypeSetContent('distribution', value))
}

/**
 * Undefined is passed on as it is, so that spreading it into the request options adds nothing.
 */
function parsed(json: string | undefined): object | undefined {
  const value = readJson(json ?? '')
  return value === undefined ? undefined : recordOf(value)
}
