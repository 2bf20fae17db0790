/*
 * Turns prepared sheets and fields into the markup of a form. The form's frame holds the sheets
 * and the foot, a sheet holds its lines, and a line takes its control from a table keyed by the
 * kind of field. Values edited in a dialog of their own become buttons that carry in data
 * attributes what the dialog needs. No listeners are attached here: names and data attributes are
 * what other code goes by, so renaming one breaks its users. User values pass through `asWritten`,
 * which keeps them apart from phrases and markup.
 */
import { asWritten, type Markup, markup } from '../base/markup'
import { encodeText } from '../base/text'
import { flagOf, listOf, numberOf, textOf, wordsOf } from '../gate/read'
import { localizePlain } from '../lang/phrases'
import { attributes, dataset } from '../runtime/attributes'
import { hasIcon, icon } from '../runtime/icons'
import { fillMagicIMG } from '../runtime/pictures/images'
import { datatypeSetContent, multipleText } from './display'
import { type Field, type FieldKind, readChoices, type Sheet, valueText } from './model'
import type { ChoiceCard, EditOptions } from './schema'

const CLOSE = markup`<button type="button" class="closebutton" data-closeselect="close" aria-label="{Close}">${icon('close')}</button>`

/** The whole form. Callers' handlers find its parts by `data-labelfor`, `data-sheetdata`, `name` and `default`. */
export function formMarkup(sheets: readonly Sheet[], options: EditOptions): Markup {
  const { preview, okbutton, cancelbutton, infoline, statusline } = options
  // The caller's own width wins; a form with a preview otherwise gets 42em, and any other form
  // sets no maximum. With no options the result is "--form-min:10em".
  const widest = options.maxWidth ?? (preview && '42em')
  const width = `${widest ? `--form-max:${widest};` : ''}--form-min:${options.minWidth ?? '10em'}`
  const cancel =
    cancelbutton && markup`<button type="button" data-closeselect="cancel" data-closebyescape>${cancelbutton}</button>`
  // OK closes the window by itself only when there is neither `ondefault` nor `send`. With one of
  // them the form has to stay open until the handler or the service has dealt with the values.
  const ok =
    okbutton &&
    markup`<button type="button" class="default" default${dataset({ closeselect: !options.ondefault && !options.send && 'ok' })}>${okbutton}</button>`
  // The close cross sits here for a form with a preview and in the head of the first sheet for one
  // without; a cancel button replaces it in both places. A `preview` of plain `true` makes an
  // empty box to be filled later.
  return markup`<div class="formcard" data-role="body" style="${width};${options.style}">${preview && !cancel && CLOSE}
    <div class="formscreen"><div class="slidesheets">${sheets.map(sheet => sheetMarkup(sheet, options))}</div>${
      preview && markup`<div class="preview">${preview !== true && preview}</div>`
    }</div>
    <div class="formfoot hideempty">${Boolean(options.send) && markup`<p class="formproblem hideempty" role="alert"></p>`}${infoline && markup`<div class="infoline">${infoline}</div>`}${
      (ok || cancel) && markup`<div class="buttons">${cancel}${ok}</div>`
    }${statusline && markup`<div class="statusline">${statusline}</div>`}</div></div>`
}

function sheetMarkup({ number, prefix, previous, title, info, fields }: Sheet, options: EditOptions): Markup {
  const isFirst = previous === undefined
  // Picture, subtitle and close cross belong to the form as a whole, so later sheets read them
  // from an empty record and get none.
  const { picture, subtitle_html, cancelbutton, preview } = isFirst ? options : ({} as EditOptions)
  // Each sheet starts hidden, the first one too; showing one is left to the code that runs the
  // form. A missing title becomes a non-breaking space so that the heading is not empty.
  return markup`<div class="sheet display_none"${dataset({ sheet: number, sheetprefix: prefix })}>
    <div class="sheethead">${
      !isFirst &&
      markup`<button type="button" class="sheetback control" data-gosheet="${previous}" aria-label="{Back}">${icon('back')}</button>`
    }${picture && fillMagicIMG(picture, { size: 24, nozoom: true })}<h2>${title || '\u00A0'}</h2>${infoMark(info)}${
      isFirst && !cancelbutton && !preview && CLOSE
    }</div>
    <div class="sheetbody">${subtitle_html && markup`<div class="subtitle">${subtitle_html}</div>`}${fields.map(lineMarkup)}</div></div>`
}

/** No button: a label would take it for its control. */
const infoMark = (info: string | undefined) =>
  info &&
  markup`<span class="infomark control" role="button" tabindex="0" aria-label="{Information}" data-popupinfo="${encodeText(info)}">${icon('info')}</span>`

function lineMarkup(field: Field): Markup {
  const { kind, name, label, description, sheet } = field
  const control = CONTROLS[kind](field)
  // These two stand without caption, error place or label: one shows nothing, the other is a set
  // of buttons of its own.
  if (kind === 'hidden' || kind === 'bigselect') return control
  const { __fade, __hide, __disableif, __info } = description
  // `visible` is left out for a field with `__hide`, which then starts hidden. Without a label the
  // line is marked `bare`.
  const classes = ['formline', `is-${kind}`, __fade ? 'fade' : 'display_none', !__hide && 'visible', !label && 'bare']
  // A line that leads to a sheet carries its number on the whole label, and its information mark
  // is left out here.
  return markup`<label class="${classes.filter(Boolean).join(' ')}"${dataset({
    labelfor: name,
    gosheet: sheet?.number,
    disableif: textOf(__disableif),
  })}><span class="caption hideempty">${label}${!sheet && infoMark(__info)}</span>${control}<span class="fielderror hideempty" aria-live="polite"></span></label>`
}

/** The text of the option that has the field's value, else the value as it was written. */
function shownValue({ options, value }: Field): Markup {
  const text = valueText(value)
  // Compared as text, so a numeric value 8 finds the option "8".
  const option = options.find(each => each.value === text)
  // The option's text is a phrase and is translated first; a bare value is not, so a user's
  // "{Yes}" stays as typed.
  return asWritten(option ? localizePlain(option.text) : text)
}

function valueLine({ name }: Field, datatype: string, value: string, shown: string | Markup, more: object): Markup {
  // `more` is spread last, so an entry there would override the common ones.
  const data = dataset({ name, datatype, value: asWritten(value), editable: 'yes', ...more })
  // Tested as text, so that empty markup also falls back to the prompt.
  return markup`<button type="button" class="valueline"${data}>${String(shown) ? shown : '{Select}'}</button>`
}

const CONTROLS: Record<FieldKind, (field: Field) => Markup> = {
  // The summary is empty at first; a group's change handler finds it by `data-sheetdata` and fills
  // it.
  group: ({ key, sheet }) =>
    markup`<span class="summary"${dataset({ sheetdata: key, gosheet: sheet?.number })}></span><button type="button" class="opensheet control" data-gosheet="${sheet?.number}">${icon('right')}</button>`,
  info: ({ description }) => markup`<span class="note">${description.text as string | Markup}</span>`,
  comment: ({ name, description }) =>
    markup`<span class="note" data-name="${name}">${description.default as string | Markup}</span>`,
  // Shows the option's text but keeps the raw value in `data-value`.
  readonly: field =>
    markup`<span class="fixed" data-name="${field.name}" data-value="${asWritten(valueText(field.value))}">${shownValue(field)}</span>`,
  hidden: ({ name, value }) => markup`<input type="hidden" name="${name}" value="${asWritten(valueText(value))}">`,
  checkbox: ({ name, value }) =>
    markup`<input type="checkbox" role="switch"${attributes({ name, checked: flagOf(value) })}>`,
  text: ({ name, placeholder, value, description }) =>
    markup`<textarea dir="auto"${attributes({ name, placeholder, rows: numberOf(description.rows) ?? 3, maxlength: numberOf(description.__maxlength) })}>${asWritten(valueText(value))}</textarea>`,
  url: field =>
    markup`<input type="url" pattern="https://.*"${attributes({ name: field.name, placeholder: field.placeholder ?? 'https://example.com', value: shownValue(field) })}>`,
  input: inputMarkup,
  number: inputMarkup,
  // An undefined value selects nothing explicitly, and the browser then shows the first option.
  select: ({ name, options, value }) =>
    markup`<select name="${name}">${options.map(
      option =>
        markup`<option${attributes({ value: option.value, selected: value !== undefined && option.value === valueText(value) })}>${option.text}</option>`,
    )}</select>`,
  multiple(field) {
    // The choices travel to the dialog as one text joined by spaces and are split there again, so
    // a choice must not contain a space.
    const all = listOf(field.description.values).map(String)
    const [value, emptyall] = [valueText(field.value), Boolean(field.description.emptyall)]
    // An empty value shows "{All}" if `emptyall` is set; otherwise it stays empty and the line
    // prompts for a selection.
    const shown = value ? multipleText(wordsOf(value), all.length) : emptyall ? '{All}' : ''
    return valueLine(field, 'selectmultiple', value, shown, { values: all.join(' '), emptyall, title: field.label })
  },
  range(field) {
    const { min = 0, max = 0, __postfix } = field.description
    // An empty value starts as the full range: limits 1 and 5 give "1 .. 5", the same form the
    // range dialog writes.
    const value = valueText(field.value) || `${min} .. ${max}`
    return valueLine(field, 'selectrange', value, value, { min, max, postfix: __postfix, title: field.label })
  },
  datatype(field) {
    const { __datatype = '', disabled, tid, min, max, allgames, apiOptions } = field.description
    const value = valueText(field.value)
    const shown = datatypeSetContent(__datatype, value, field.name)
    // A picture brings its own markup and gets no button around it.
    if (__datatype === 'picture') return markup`${shown}`
    const lists = { disabled: valueText(disabled) || undefined, allgames: valueText(allgames) || undefined }
    return valueLine(field, __datatype, value, shown, {
      ...lists,
      tid,
      min,
      max,
      query: valueText(apiOptions) || undefined,
    })
  },
  file: ({ name, description }) =>
    markup`<input type="file" hidden${attributes({ name, accept: textOf(description.__accept) })}><span class="filepart"><span class="filetext hideempty"></span><button type="button" class="choosefile">{Choosefile}</button><button type="button" class="cancelfile control" aria-label="{Cancel}" hidden>${icon('close')}</button></span>`,
  bigselect({ description }) {
    const choices = readChoices(description.values)
    // A rule is drawn after the last popular card. With no popular choice this is undefined,
    // matches no card, and no rule appears.
    const last = choices.findLast(choice => choice.popular)
    return markup`<div class="choices">${choices.map(choice => markup`${choiceMarkup(choice)}${choice === last && markup`<hr>`}`)}</div>`
  },
}

/** A platform field for numbers would show nothing of a value that is none, such as "auto". */
export const numberInput = (value: unknown, min: number | undefined, max: number | undefined, isWhole: boolean) =>
  valueText(value) && numberOf(value) === undefined
    ? { type: 'text', pattern: '\\d+' }
    : { type: 'number', step: isWhole ? 1 : 'any', min, max }

/**
 * Counts up across forms, because an input refers to its suggestions by id and two open forms must
 * not share one.
 */
let suggestionLists = 0

function inputMarkup(field: Field): Markup {
  const { name, kind, placeholder, options, description: about } = field
  const isNumber = kind === 'number'
  // Limits and types may be written with or without underscores; for limits the plain spelling
  // wins.
  const [min, max] = [numberOf(about.min ?? about.__min), numberOf(about.max ?? about.__max)]
  const types = [about.type, about._type, about.__type]
  const hasDigits = isNumber || about.numeric || types.includes('numeric')
  // Without a given size the width follows the digits of the maximum: 30 gives 2, 100 gives 3.
  // With neither, no size is set.
  const size = numberOf(about.size ?? about.__size) ?? (max === undefined ? undefined : String(max).length)
  const list = options.length > 0 && `suggestions-${++suggestionLists}`
  // A number field holding a word such as "auto" becomes a text input here, yet still gets the
  // decimal keyboard. The suggestions follow the input as a `datalist` with the matching id.
  return markup`<input${attributes({
    ...(isNumber
      ? numberInput(field.value, min, max, types.includes('int'))
      : { type: 'text', min, max, pattern: textOf(about.__pattern) }),
    inputmode: hasDigits ? 'decimal' : undefined,
    required: about.required === true,
    name,
    size,
    style: size ? `--size:${size}` : undefined,
    list,
    placeholder,
    maxlength: numberOf(about.__maxlength),
    autocomplete: textOf(about.__autocomplete) ?? 'off',
    value: shownValue(field),
  })}>${list && markup`<datalist id="${list}">${options.map(({ text }) => markup`<option>${text}</option>`)}</datalist>`}`
}

/** A card that closes its window with the action. */
export function choiceMarkup({ action, name, picture, undername }: ChoiceCard, size = 48): Markup {
  // A picture that names a known icon is drawn as that icon; any other goes to the image helper
  // with the given size.
  const image = picture && (hasIcon(picture) ? icon(picture) : fillMagicIMG(picture, { size, nozoom: true }))
  return markup`<button type="button" class="choice imagehead control" data-closeselect="${action}">${
    image && markup`<span class="badge" style="--picture:${size}px">${image}</span>`
  }<span class="textblock"><span class="username">${name}</span>${
    undername && markup`<span class="undername">${undername}</span>`
  }</span></button>`
}
