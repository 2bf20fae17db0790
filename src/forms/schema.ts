import type { Markup } from '../base/markup'
import type { Scope } from '../base/scope'
import type { Content } from '../lang/phrases'
import type { FieldValues } from '../runtime/kit/fields'
import type { BigWindow } from '../runtime/kit/stack'
import type { Editform } from './editform'

/** What handlers see while the form is open: checkboxes are true or false. */
export type LiveValues = FieldValues

/** The values by their dotted names, checkboxes as 1 or 0; `submit` is the action that closed the form. */
export type EditResult = Record<string, string | number> & { submit: string }

/** A value that is also its own text, or [value, text]. */
export type EditOption = string | number | readonly (string | number)[]

/** A card of a "bigselect". */
export interface ChoiceCard {
  action: string
  name?: Content
  /** A picture id, or the name of one of our icons. */
  picture?: string | undefined
  undername?: Content
  /** A line follows the last popular choice. */
  popular?: unknown
  __order?: number | undefined
}
export type Choice = string | readonly string[] | ChoiceCard

export type FieldHandler = (values: LiveValues, line: HTMLElement, name: string, form: Editform) => unknown
export type FormHandler = (values: LiveValues, target: HTMLElement, form: Editform) => unknown

/** Describes a field; a group has its fields among these entries, or in `fields`. */
export interface EditField {
  /** "checkbox", "url", "input", "numeric", "int", "bigselect", "select"; "tab", "info", "multiple", "text", "range" … */
  type?: string | undefined
  _type?: string
  /** Also "file", "smarttimer", "reservtimer", "bridgedistribution". */
  __type?: string
  default?: unknown
  options?: readonly EditOption[] | Readonly<Record<string, EditOption>> | undefined
  /** "picture", "players", "distribution", "gameset", "unixtime", "datetime-local". */
  __datatype?: string
  __caption?: Content
  __title?: Content
  __info?: string | undefined
  __order?: number
  __visibleif?: (values: LiveValues, field: EditField, line: HTMLElement) => unknown
  __onchange?: FieldHandler
  /** Of a group: writes what its sheet holds into its line. */
  __setbrief?: (summary: HTMLElement, values: LiveValues, group: EditField) => unknown
  __inline?: EditSchema
  fields?: EditSchema
  [entry: string]: unknown
}

/** True or false is a checkbox, a number or a text an input, "@gameset" a datatype, a list a drop-down. */
export type EditEntry = EditField | readonly EditOption[] | string | number | boolean | Markup | null | undefined

/**
 * The fields of a form in their order. A key is "name#label#placeholder"; "_name" is hidden, "*" a comment, and
 * "__name" a setting: { 'title#{Name}': '', rated: true, _room: 9 } .
 */
export interface EditSchema {
  __onchange?: FormHandler
  [key: string]: EditEntry | FormHandler
}

export interface EditOptions {
  /**
   * Settings that are in force; nested records count by their dotted names. What nobody touches comes back as it was
   * given, also where the form offers nothing like it.
   */
  values?: object | undefined
  /** The values were entered elsewhere, and not sent: the form counts as begun. */
  isBegun?: boolean | undefined
  /** What was chosen another time: only what the form still offers counts. */
  remembered?: object | undefined
  /** The completed values are kept under this id, and start the next form that is given none. */
  id?: string | undefined
  title?: Content
  picture?: string | undefined
  subtitle_html?: Content
  /** Without it the form has no OK button. */
  okbutton?: Content
  cancelbutton?: Content
  /** What the form is about: it closes when that ends. */
  within?: Scope | undefined
  /** Takes over the OK button; closing the window is then its task. */
  ondefault?: ((values: LiveValues, form: Editform) => unknown) | undefined
  /**
   * Sends the completed values. The form stays open, with all that was typed, until this says that they were taken; false
   * when the user knows why not, else the reason. `touched` names what the user has changed.
   */
  send?: ((result: EditResult, touched: ReadonlySet<string>) => Promise<boolean | Content>) | undefined
  onchange?: FormHandler | undefined
  onclick?: ((event: MouseEvent) => unknown) | undefined
  onvalidate?: ((window: BigWindow) => unknown) | undefined
  /** A sheet's number or a group's full name. */
  startsheet?: string | number | undefined
  preview?: boolean | Markup | undefined
  maxWidth?: string
  minWidth?: string
  style?: string
  infoline?: Content
  statusline?: Content
  editable?: readonly string[] | undefined
  noteditable?: readonly string[] | undefined
  /** Keys that are left out. */
  disable?: readonly string[] | undefined
  nodemo?: boolean | undefined
  fieldNames?: Readonly<Record<string, string>> | undefined
  /** Is filled with the shown texts of the chosen options. */
  resultNames?: Record<string, string> | undefined
  prefix?: string | undefined
  __prefix?: string | undefined
  /** Without effect: choices keep their own order. */
  storeid?: string | undefined
}
