/*
 * Describes composite form fields whose several inputs make up one value: two kinds of clock and a
 * source of deals. A clock builder splits the written value into defaults for its inputs and
 * returns an `__onchange` that joins them again, storing the value and a readable summary on the
 * group's line. The deal source instead attaches an asynchronous file reader, which remembers the
 * latest file of each line so that a slow read cannot overwrite a newer choice.
 */
import { asWritten, type Markup, markup } from '../base/markup'
import { numberOf, readText } from '../gate/read'
import { setContent } from '../lang/phrases'
import { toast } from '../runtime/kit/toast'
import { loadModule } from '../runtime/modules/loader'
import { setSpinner } from '../runtime/waiting'
import type { SubForms } from './model'
import type { EditField, FieldHandler } from './schema'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    /** Reads a file of deals; `text` tells what is in it. */
    'bridge/dealfile': { analyze(file: File): Promise<{ source: string; text?: string | undefined } | undefined> }
  }
}

/** A time control as the service takes it, and as its line shows it. */
export interface ClockText {
  value: string
  summary: string | Markup
}

/**
 * `fischer` has no sign because the code below leaves that word out; a delay without a sign is
 * shown by its own word.
 */
const DELAY_SIGNS: Readonly<Record<string, string>> = { simple: '♻️', bronstein: '🤓' }

/**
 * The delay counts only together with an increment. 3, 2, bronstein and hourglass give the value
 * "3+2 bronstein hourglass" and the summary "3+2 🤓⌛"; 5, 0, bronstein and hourglass give just "5
 * hourglass".
 */
function smartTimerText(main: unknown, add: unknown, delay: unknown, hourglass: unknown): ClockText {
  let [value, summary] = [`${main}`, `${main}{min}`]
  if (Number(add) > 0) {
    value = summary = `${main}+${add}`
    if (delay !== 'fischer') {
      value += ` ${delay}`
      summary += ` ${DELAY_SIGNS[String(delay)] ?? delay}`
    }
  }
  return hourglass ? { value: `${value} hourglass`, summary: `${summary}⌛` } : { value, summary }
}

function reservTimerText(deal: unknown, reserv: unknown): ClockText {
  // Written as a negation so that a missing or non-numeric reserve, which turns into NaN, lands
  // here together with zero.
  if (!(Number(reserv) > 0)) return { value: `${deal}`, summary: `${deal}{min}` }
  return { value: `${deal} addon ${reserv}`, summary: `${deal}+${reserv}` }
}

/**
 * The group's line carries the one value that is made of its fields. One that was given and says more than the fields
 * can stays as it was written, until somebody changes them.
 */
function composing(given: string, compose: (part: (key: string) => unknown) => ClockText): FieldHandler {
  // What the fields made on the first call, so that call has to come with the opening values.
  // Given "5 simple", the fields make "5" and the line keeps "5 simple"; with 7 minutes it becomes
  // "7", and going back to 5 brings "5 simple" again.
  let opened: string | undefined
  return (values, line, name) => {
    const made = compose(key => values[`${name}.${key}`])
    opened ??= made.value
    const isForeign = given && made.value === opened && made.value !== given
    const { value, summary } = isForeign ? { value: given, summary: asWritten(given) } : made
    Object.assign(line.dataset, { name, value })
    setContent(line.querySelector('[data-sheetdata]') ?? line, summary)
  }
}

/** A chess clock: "3+2 bronstein hourglass". */
export function fillSmartTimer(value: unknown): EditField {
  const given = readText(value)
  // An empty value opens as two minutes without increment. "3+2 bronstein hourglass" splits into
  // the times "3+2" and two words, of which the first that is not `hourglass` becomes the delay.
  const [times = '', ...words] = (given || '2').split(' ')
  const [main, add] = times.split('+')
  return {
    __title: '{Time}',
    __onchange: composing(given, part =>
      smartTimerText(part('main') || 2, part('add'), part('delay'), part('hourglass')),
    ),
    main: { title: '{Minutes}', min: 1, max: 30, default: numberOf(main) ?? 2 },
    add: { title: '{Secondspermove}', min: 0, max: 30, default: Number(add) || 0 },
    delay: {
      title: '{Type}',
      options: [
        ['fischer', '{Fisher}'],
        ['simple', '♻️ {Simpledelay}'],
        ['bronstein', '🤓 {Bronstein}'],
      ],
      default: words.find(word => word !== 'hourglass') ?? 'fischer',
    },
    hourglass: { title: '{Hourglass}', default: words.includes('hourglass') },
  }
}

/** Time for each deal, and a reserve for the game: "2 addon 3". */
export function fillReservTimer(value: unknown): EditField {
  const given = readText(value)
  const [deal, reserv] = given.split(' addon ')
  // A pair of option value and text: 3 gives "3" and "3{min}".
  const minutes = (count: number) => [String(count), `${count}{min}`]
  return {
    __title: '{Time}',
    __onchange: composing(given, part => reservTimerText(part('deal'), part('reserv'))),
    deal: { options: [minutes(1), ['1m30s', '1½{min}'], minutes(2), minutes(3)], default: deal },
    reserv: { title: '{Reserve}', options: [3, 4, 5].map(minutes), default: reserv },
  }
}

/** Where the deals come from: conditions, a range of boards, or a file. */
export function fillBridgeDistribution(_value: unknown, field: EditField): EditField {
  return {
    __title: '{Source}',
    distribution: field.__nodistribution ? undefined : '@distribution',
    range: field.__usediap ? '' : undefined,
    file: { __type: 'file', __accept: '.pbn, .lin', __onchange: (_, line) => readDealFile(line) } satisfies EditField,
  }
}

/**
 * Keyed by the line's element, so an entry does not keep a removed line in memory. No entry and no
 * file look alike, so a first call without a file does nothing.
 */
const readFiles = new WeakMap<HTMLElement, File | undefined>()

async function readDealFile(line: HTMLElement): Promise<void> {
  const input = line.querySelector<HTMLInputElement & { hiddenvalue?: string | undefined }>('input')!
  const text = line.querySelector('.filetext')!
  const file = input.files?.[0]
  // The change event sent at the end may lead back here; the same file then stops at this check
  // instead of being read again.
  if (file === readFiles.get(line)) return
  readFiles.set(line, file)
  input.hiddenvalue = undefined
  line.querySelector<HTMLElement>('.choosefile')!.hidden = file !== undefined
  line.querySelector<HTMLElement>('.cancelfile')!.hidden = !file
  setContent(text, file && '{Loading}...')
  setSpinner(line, file !== undefined)
  if (!file) return
  const read = await loadModule('bridge/dealfile')
    .then(reader => reader?.analyze(file))
    .catch(() => undefined)
  // Another file was chosen, or this one cancelled, during the wait; the spinner and the text now
  // belong to that later call.
  if (readFiles.get(line) !== file) return
  setSpinner(line, false)
  // A module that did not load, a reader that threw and a file without a result all end as
  // undefined and share one message.
  if (read) {
    input.hiddenvalue = read.source
    setContent(text, markup`<b>${asWritten(file.name)}</b> ${read.text || 'Not recognized'}`)
  } else {
    input.value = ''
    toast('{Pbnunreadable}')
  }
  // Setting `hiddenvalue` or clearing the input by script fires no event, so listeners have to be
  // told.
  input.dispatchEvent(new Event('change', { bubbles: true }))
}

export const SUB_FORMS: SubForms = {
  smarttimer: fillSmartTimer,
  reservtimer: fillReservTimer,
  bridgedistribution: fillBridgeDistribution,
}
