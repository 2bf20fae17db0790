/*
 * Opens a club's settings in the general editor and sends back what the user stores. The form's
 * module and the current settings are fetched together, and the settings are brought into one
 * shape by `settingsOf` before the schema and the form use them. On storing, the settings are read
 * a second time and pass through the same function, so that fields the user left alone go back
 * with their newest values. The whole runs under one press key for the club.
 */
import { sleep } from '../../../base/clock'
import { env } from '../../../base/env'
import { slot } from '../../../base/slots'
import { API, type ApiReply } from '../../../core/commands/api'
import { askOnce, askToShow } from '../../../core/commands/asking'
import { prepareData, sentValue } from '../../../forms/model'
import { listOf, recordOf, textOf } from '../../../gate/read'
import { toast } from '../../../runtime/kit/windows'
import { loadModule } from '../../../runtime/modules/loader'
import { pressOnce } from '../../../runtime/waiting'
import { clubOf, isClub, nameOf } from '../club'
import { moneySettings, PLAIN_SETTINGS } from './settings-schema'

/** Saving does not wait longer to hear what others have changed. */
const PATIENCE = 3000

/** The settings that an answer holds, by their dotted names. */
function settingsOf({ result, domain_data }: ApiReply): Record<string, unknown> {
  // An answer without stored settings starts the form with the games 'pref poker'.
  const isStored = typeof result === 'object' && result !== null
  const given: Record<string, unknown> = isStored ? prepareData(result) : { games: 'pref poker' }
  // The service keeps the commission of preferans by either name.
  const { currsymbol: _, 'rake.prefgame.comission': comission, ...stored } = given
  // The plain name wins if both hold a value. A lone 'rake.prefgame.comission' of 5 becomes
  // 'rake.prefgame': 5, the name that the form's field has.
  if (comission !== undefined) stored['rake.prefgame'] ??= comission
  // An empty text counts as no host here, so the stored one gets its turn.
  const host = textOf(recordOf(domain_data).host) || textOf(stored['domain.host'])
  return { ...stored, ...(host !== undefined && { 'domain.host': host }) }
}

/** The club's settings form, opened at its first sheet or at a group's. */
export async function teamSettings(given: unknown, startsheet?: string): Promise<void> {
  const club = clubOf(given)
  if (!club) return
  if (!isClub(club)) return void slot('bugReport')?.(`teamsettings check: settings for non-club ${club.id}`)
  const team_id = club.numericid
  await pressOnce(`settings ${club.id}`, async () => {
    const [tools, reply] = await Promise.all([loadModule('mods/tools'), askToShow('/teamadmin_startedit', { team_id })])
    if (!reply) return
    const values = settingsOf(reply)
    const host = textOf(values['domain.host'])
    const currency = club.currency || textOf(reply.currsymbol) || ''
    const schema = env.ZENTOLA
      ? moneySettings({ currency, isDemo: club.isDemoclub, domainData: reply.domain_data, host })
      : PLAIN_SETTINGS
    const noteditable = listOf(reply.noteditable).map(String)
    await tools?.edit(schema, {
      title: nameOf(club),
      picture: club.getPicture,
      okbutton: '{Store}',
      startsheet,
      noteditable,
      values,
      async send({ submit: _submit, ...params }, touched) {
        // Somebody else may have stored other settings since the form was opened.
        const now = await Promise.race([API('/teamadmin_startedit', { team_id }, 'internal'), sleep(PATIENCE)])
        // If the pause ends first or the reading fails, there is nothing to merge and the form
        // goes out as it stands. Names that the form did not hold are not added, and a touched
        // field keeps the user's value.
        for (const [name, value] of Object.entries(now?.ok ? settingsOf(now) : {}))
          if (name in params && !touched.has(name)) params[name] = sentValue(value)
        const outcome = await askOnce('/teamadmin_edit', { team_id, params })
        if (outcome.is === 'done') toast('{Success}')
        // The editor is told whether the settings were stored, so a refusal is reported as false.
        return outcome.is === 'done'
      },
    })
  })
}
