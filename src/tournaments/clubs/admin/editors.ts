/** The small editors of a club: name and picture, currency, debt limit. */
import { sleep } from '../../../base/clock'
import { asWritten, markup } from '../../../base/markup'
import { askOnce, askToShow } from '../../../core/commands/asking'
import type { User } from '../../../core/users/user'
import { numberOf } from '../../../gate/read'
import { setContent } from '../../../lang/phrases'
import { icon } from '../../../runtime/icons'
import { hide } from '../../../runtime/kit/elements'
import { type BigWindow, keepForm, toast } from '../../../runtime/kit/windows'
import { loadModule } from '../../../runtime/modules/loader'
import { fillMagicIMG } from '../../../runtime/pictures/images'
import { amountField, checkAmount, fieldOf } from '../amount-field'
import {
  actionButton,
  buttonOf,
  clubOf,
  clubWindow,
  nameOf,
  onActions,
  partOf,
  refreshHints,
  styled,
  symbolArgument,
  symbolOf,
} from '../club'

/**
 * Offered as suggestions in the currency field, which also takes other text of up to three
 * characters.
 */
const SYMBOLS = ['$', '€', '₴', '₺', '₩', '₽']

/** Storing does not wait longer to hear what others have changed. */
const PATIENCE = 3000

/** What an editor stores; nothing where the user has changed nothing, as somebody else may have done. */
type Fields = object | undefined

/** Shows an editor. It stays, with what was typed, until the service has taken its fields. */
async function edit(
  window: BigWindow,
  club: User,
  path: string,
  fields: () => Fields | Promise<Fields>,
  stored: () => unknown,
): Promise<void> {
  // Invalid inputs stop the storing before anything is sent. When `fields` gives undefined, no
  // request is made and the editor still closes and runs `stored`, just as after a success. After
  // a refusal the button works again and the window stays open with the typed text. `release` is
  // also handed over as `overdue`, so the button need not stay locked until a slow reply.
  onActions(window, {
    async store(button) {
      if (![...window.querySelectorAll('input')].every(input => input.reportValidity())) return
      const release = () => (button.disabled = false)
      button.disabled = true
      const changed = await fields()
      const outcome = changed && (await askOnce(path, { team_id: club.numericid, ...changed }, { overdue: release }))
      release()
      if (!outcome || outcome.is === 'done') await Promise.all([hide(window), stored()])
    },
  })
  // The logo is not an input, so its data value is listed beside the typed values; otherwise a new
  // picture alone would not count as a change.
  const release = keepForm(window, () => [
    [...window.querySelectorAll('input')].map(({ value }) => value),
    window.querySelector('img')?.dataset.value,
  ])
  await window.show()
  window.showing?.add(release)
}

export async function baseTeamOptions(given: unknown): Promise<void> {
  const club = clubOf(given)
  if (!club) return
  await styled()
  const logo = fillMagicIMG(club.picture, { size: 128, type: 'logo', editable: 'always', nozoom: true })
  const window = clubWindow(
    `teamstakes_${club.id}`,
    '{Editing}',
    undefined,
    markup`<div class="clublogo">${logo}${icon('camera')}</div>
      <input name="name" required pattern=".*\\S.*" autocomplete="off" aria-label="{Clubname}" value="${asWritten(club.name ?? '')}">
      ${actionButton('store', '{Store}', 'default')}`,
  )
  const [image, name] = [partOf(window, '.clublogo img'), fieldOf(window, 'name')]
  // The picture as it was at opening, against which a new choice is recognised.
  const { value: picture } = image.dataset
  // The service gets picture and name together, so an untouched one must not carry an old value.
  // The club is refreshed first, for at most three seconds: if the user changes the name while
  // another manager replaces the picture, the new name goes out with the refreshed picture.
  const fields = async () => {
    const [isNewPicture, isNewName] = [image.dataset.value !== picture, name.value !== name.defaultValue]
    await Promise.race([club.refresh(), sleep(PATIENCE)])
    return {
      picture: isNewPicture ? image.dataset.value : (club.picture ?? picture),
      name: isNewName ? name.value.trim() : club.name,
    }
  }
  await edit(window, club, '/teamadmin_setbaseoptions', fields, () => club.fetch())
}

export async function renameCurrency(given: unknown): Promise<void> {
  const club = clubOf(given)
  if (!club) return
  if (!club.isCaptain) return void toast('{Onlymanagerrenamescurrency}')
  await styled()
  // A club still on DEMO starts with an empty field, and since the field is required, a symbol has
  // to be entered before storing.
  const symbol = club.currsymbol === 'DEMO' ? '' : asWritten(club.currency ?? '')
  const window = clubWindow(
    'changecurrency',
    markup`${nameOf(club)}. {Currency}`,
    club,
    markup`<input name="currsymbol" required size="6" maxlength="3" list="currencies" autocomplete="off" aria-label="{Currency}" value="${symbol}">
      <datalist id="currencies">${SYMBOLS.map(each => markup`<option>${each}</option>`)}</datalist>
      ${actionButton('store', '{Change}', 'default')}`,
  )
  const fields = () => ({ currsymbol: fieldOf(window, 'currsymbol').value.trim() })
  await edit(window, club, '/teamadmin_renamecurrency', fields, () => {
    // Sets the symbol on the club object at once, before the hints are refreshed.
    club.setFieldValue('currsymbol', fields().currsymbol)
    toast('{Success}')
    return refreshHints()
  })
}

/** How far below zero the members' accounts may go. */
export async function checkMaxLimit(given: unknown): Promise<void> {
  const club = clubOf(given)
  if (!club) return
  const [reply] = await Promise.all([askToShow('/teamadmin_getmaxlimit', { team_id: club.numericid }), styled()])
  if (!reply) return
  // A reply without a limit is taken as 0, meaning that no debt is allowed.
  const loaded = numberOf(reply.maxlimit) ?? 0
  const window = clubWindow(
    'checkmaxlimit',
    markup`${nameOf(club)}. {Maximumminus}`,
    club,
    markup`<p>{Zt_setmaxlimit_before}</p>${amountField('maxlimit', loaded, symbolOf(club), '{Maximumminus}')}
      <p class="explanation soft"></p>${actionButton('store', '', 'default')}`,
  )
  const [field, button] = [fieldOf(window, 'maxlimit'), buttonOf(window, 'store')]
  // Keeps field, explanation and button in step. A typed -20 becomes 0, and a limit of 500 is
  // explained as a balance down to -500. The button says OK while the limit equals the loaded one
  // and is disabled when checkAmount gives no number.
  const check = () => {
    if (Number(field.value) < 0) field.value = '0'
    const limit = checkAmount(field)
    const meaning = limit ? `{Zt_maximumminus_positive,-${limit}${symbolArgument(club)}}` : '{Zt_maximumminus_0}'
    setContent(partOf(window, '.explanation'), meaning)
    setContent(button, limit === loaded ? 'OK' : '{Change}')
    button.disabled = limit === undefined
  }
  window.oninput = check
  // Needed once before showing, because the button is drawn without a caption and the explanation
  // is empty.
  check()
  // Undefined for an unchanged limit: pressing OK sends nothing, yet the steps after storing still
  // run and mark the hint as done.
  const fields = () => (checkAmount(field) === loaded ? undefined : { maxlimit: checkAmount(field) })
  await edit(window, club, '/teamadmin_setmaxlimit', fields, async () => {
    // Replaces the options with a copy that carries the new limit and leaves the other options as
    // they were.
    club.options = { ...club.options, 'accounts.maxlimit': checkAmount(field) }
    const hints = await loadModule('mods/hints')
    hints?.Hint.done(`club_maximumminus_cap${club.isFreetrial ? '_trial' : ''}`)
    await refreshHints()
  })
}
