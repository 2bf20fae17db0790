import { env } from '../../../base/env'
import { slot } from '../../../base/slots'
import { prepareData } from '../../../forms/model'
import { listOf, recordOf, textOf } from '../../../gate/read'
import { toast } from '../../../runtime/kit/windows'
import { loadModule } from '../../../runtime/modules/loader'
import { pressOnce } from '../../../runtime/waiting'
import { askOnce, askToShow } from '../../asking'
import { clubOf, isClub, nameOf } from '../club'
import { moneySettings, PLAIN_SETTINGS } from './settings-schema'

/** The club's settings form, opened at its first sheet or at a group's. */
export async function teamSettings(given: unknown, startsheet?: string): Promise<void> {
  const club = clubOf(given)
  if (!club) return
  if (!isClub(club)) return void slot('bugReport')?.(`teamsettings check: settings for non-club ${club.id}`)
  const team_id = club.numericid
  await pressOnce(`settings ${club.id}`, async () => {
    const [tools, reply] = await Promise.all([loadModule('mods/tools'), askToShow('/teamadmin_startedit', { team_id })])
    if (!reply) return
    const isStored = typeof reply.result === 'object' && reply.result !== null
    const { currsymbol: _, ...stored } = isStored
      ? prepareData(reply.result)
      : ({ games: 'pref poker' } as Record<string, unknown>)
    const host = textOf(recordOf(reply.domain_data).host) || textOf(stored['domain.host'])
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
      values: { ...stored, 'domain.host': host },
      async send({ submit: _submit, ...params }) {
        const outcome = await askOnce('/teamadmin_edit', { team_id, params })
        if (outcome.is === 'done') toast('{Success}')
        return outcome.is === 'done'
      },
    })
  })
}
