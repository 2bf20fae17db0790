/** Forms and small dialogs in one import. */
import { log } from '../base/log'
import { place } from '../base/place'
import { addModule } from '../base/registry'
import { API } from '../core/commands/api'
import { refusalOf } from '../core/commands/refusal'
import { recordOf, textOf } from '../gate/read'
import { isRefusal } from '../gate/reply'
import type { Content } from '../lang/phrases'
import type { SelectUserOptions } from '../people/select-window'
import { loadModule } from '../runtime/modules/loader'
import { askMenu, selectItem } from './dialogs'
import { Editform } from './editform'
import { selectgame, selectgameset } from './games'
import { readChoices } from './model'
import type { Choice, EditOptions, EditResult, EditSchema } from './schema'
import { selectDatetimelocal } from './value-lines'

export { askMenu, makeTabsWindow, selectFrom, selectItem } from './dialogs'
export { datatypeSetContent } from './display'
export { Editform } from './editform'
export { getGamePhrase, selectgame, selectgameset } from './games'
export { prepareData } from './model'
export type * from './schema'
export { editElement, selectDatetimelocal, selectMultiple, selectRange } from './value-lines'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'mods/tools': typeof import('./tools')
  }
}

const freeForm = (prepared?: Editform) => Editform.getfreeform(prepared) ?? new Editform()

/** Asks for the values of a schema: edit({ 'title#{Name}': '' }, { okbutton: '{Save}' }). Nothing when abandoned. */
export async function edit(
  schema: EditSchema,
  options?: EditOptions,
  prepared?: Editform,
): Promise<EditResult | undefined> {
  const { type, _type, __type, values } = recordOf(schema.action)
  const [only, second] = (type ?? _type ?? __type) === 'bigselect' ? readChoices(values) : []
  if (!only || second) return freeForm(prepared).edit(schema, options)
  if (prepared?.waiting) prepared.cancelEdit()
  return { submit: only.action }
}

/** Asks for one of the choices, each a large card. */
export async function select(values: readonly Choice[], options?: EditOptions): Promise<string | undefined> {
  const result = await edit({ action: { type: 'bigselect', values } }, options)
  log(`tools select result: ${JSON.stringify(result)}`)
  return result?.submit
}

/** Shows an empty form at once; `edit` fills it when its schema has come. */
export const prepareEdit = (): Editform => freeForm().prepareEdit()

export function cancelEdit(form?: Editform): void {
  ;(form instanceof Editform ? form : Editform.prepared)?.cancelEdit()
}

/** A form that the service describes and takes back; an element names it in `data-edit`. */
export async function editapi(given: HTMLElement | string | { target: HTMLElement }): Promise<void> {
  const element = typeof given === 'string' ? undefined : given instanceof HTMLElement ? given : given.target
  const origin = element ? element.dataset.edit : given
  const from = place()
  const sample = { ok: true, title: 'TEST!', editparams: { words: '' } }
  const reply = recordOf(origin === 'TEST' ? sample : await API('/edit_start', { origin }, 'internal'))
  if (!reply.ok || from.ended) return
  await edit(recordOf(reply.editparams) as EditSchema, {
    title: element?.dataset.title || textOf(reply.title) || '{Editing}',
    okbutton: textOf(reply.okbutton) || '{Edit}',
    send: params => submitTo('/edit_done', { origin, params }),
  })
}

/** Sends what a form holds to the HTTP API: true, or why it was not taken; false when the user was led elsewhere for it. */
export async function submitTo(path: string, fields: object): Promise<boolean | Content> {
  let end: boolean | undefined
  const reply = await API(path, fields, 'internal', { diverted: () => (end = false), left: () => (end = true) })
  return end ?? ((reply && !isRefusal(reply)) || refusalOf(reply))
}

/** Picks members of a club; gives their ids. */
export async function selectUser(options: SelectUserOptions): Promise<string[] | undefined> {
  return (await loadModule('mods/usersview'))?.selectUser(options)
}

addModule('tools', {
  edit,
  select,
  askMenu,
  selectgame,
  selectgameset,
  selectdatetimelocal: selectDatetimelocal,
  selectItem,
})
