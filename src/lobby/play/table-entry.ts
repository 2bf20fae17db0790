import { env } from '../../base/env'
import { hasHostedSignIn } from '../../base/params'
import { slot } from '../../base/slots'
import { keepOwn } from '../../core/me/own'
import { checkAuth, ensureSession } from '../../core/me/sign-in'
import type { User } from '../../core/users/user'
import type { EditResult } from '../../forms/schema'
import { isGuest, session } from '../../gate/session'
import type { EntryRecord } from './catalogue'
import { readDefinition } from './definition'
import { openTable } from './open-table'
import { type PlayOptions, Reger } from './reger'
import { askSettings, type TableSettings } from './settings-form'
import { friendgameCommand } from './table-command'

declare module '../../base/storage' {
  interface OwnKeys {
    /** The table last made in a club or a hall: {serveraction, picture, title, subtitle}. */
    [key: `last_${string}_${string}`]: string
  }
}

/** A game of which the user can open a table. It stands in its hall's pickers after `update`. */
export class TableEntry extends Reger {
  constructor(readonly createparams: EntryRecord) {
    super('', readDefinition(createparams)!)
  }

  async click({ team, room_id, _extra }: PlayOptions = {}): Promise<void> {
    if (this.isBarred()) return
    if (this.params.execute) {
      if (await this.admits(team)) await this.runAction(team)
      return
    }
    const settings = await askSettings(this.createparams, this.params.gamedef, team)
    if (!settings || !(await signInToPlay(team)) || this.askFeeIfNeeded()) return
    const { game, result } = settings
    const { params, __recent: recentKeys, hallid } = this.createparams
    const order = { game, room: room_id, values: result, params, extra: _extra, recentKeys, recent: session.recent }
    const serveraction = friendgameCommand(order)
    if (result)
      keepOwn(`last_newgame_${team?.numericid ?? hallid}`, { serveraction, ...this.summary(result, settings) })
    await openTable(serveraction)
  }

  private summary(result: EditResult, { captions }: TableSettings) {
    const match = result.mtype && result.mtype !== '1' ? ` ${captions.mtype}` : ''
    const terms = captions.stake ?? captions.BB ?? (result.time ? `⏱️${captions.time ?? result.time}` : '')
    return {
      picture: this.picture,
      title: this.createparams.custom?.shortTitle?.(result, captions) ?? `${this.title}${match}`,
      // A press there pays again.
      subtitle: [terms, result.payforeveryone && '{payforeveryone}'].filter(Boolean).join(' · '),
    }
  }
}

/** Whether there is somebody to make a table for. A demonstration club and the hosted sign-in make do with a guest. */
export async function signInToPlay(team: User | undefined): Promise<boolean> {
  if (team?.isDemoclub) {
    if (!session.uid) await slot('checkAuthGuest')?.({ force: true })
    return true
  }
  if (env.OZVENA && hasHostedSignIn() && isGuest() && (await ensureSession())) return true
  await checkAuth()
  return !!session.uid
}
