import { messageOf } from '../../base/failure'
import { slot } from '../../base/slots'
import { listOf, recordOf, textOf } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import { makeSelectWindow, type SelectWindowOptions } from '../../people/select-window'
import type { ItemRecord, Usersview } from '../../people/users-view'
import { hide } from '../../runtime/kit/elements'
import type { BigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'

/** A procedure of the hosted database; `failure` is set when it gave no answer. */
export async function callHosted(name: string, params: object = {}): Promise<{ data?: unknown; failure?: string }> {
  try {
    const { data, error } = recordOf(await slot('hostedCall')?.(name, params))
    if (!error) return { data }
    // Only an answer has a status; what else went wrong the browser tells in its own words.
    const { status, message } = recordOf(error)
    return { failure: status ? (textOf(message) ?? '') : localizePlain('{Noanswertryagain}') }
  } catch (failure) {
    return { failure: messageOf(failure) }
  }
}

export const rowsOf = ({ data }: { data?: unknown }) => listOf(data).map(recordOf)

/** The rows that a procedure finds; none when it fails. */
export const hostedRows = async (name: string, params?: object) => rowsOf(await callHosted(name, params))

/** Asks what is to be played. Gives the chosen line, or a fixed action as a line with that id. */
export async function pickSource(
  options: SelectWindowOptions,
  fill: (view: Usersview, window: BigWindow) => unknown,
): Promise<ItemRecord | undefined> {
  await cssInject('deal')
  let chosen: ItemRecord | undefined
  const [window, view] = makeSelectWindow({
    title: '{Whatareweplaying}',
    independent: true,
    // The ids are not people's: the user's own must not be left out.
    withme: true,
    keep: true,
    classes: 'dealsources',
    onclick: (_event, _card, item) => {
      chosen = item
      void hide(window, 'chosen')
    },
    ...options,
  })
  void fill(view, window)
  const action = await window.promiseShow()
  window.remove()
  return chosen ?? (options.fixed?.some(fixed => fixed.action === action) ? { id: action } : undefined)
}
