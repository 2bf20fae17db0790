/*
 * Leads a user from a wish to create, clone or edit a tournament to an open editor, which the
 * caller supplies as `open`. Both paths put up a waiting window, then send the request and load
 * the styles side by side, and afterwards either hand reply and window to `open` or cancel the
 * window and tell why. A new tournament first needs a name for the user, and a payment model
 * before its editor opens.
 */
import { env } from '../../base/env'
import { clubPlace, place } from '../../base/place'
import { stored } from '../../base/storage'
import { phraseWith } from '../../base/text'
import { API } from '../../core/commands/api'
import { showRefusal, wireId } from '../../core/commands/asking'
import { askForName } from '../../core/me/sign-in'
import { cancelEdit, type Editform, prepareEdit, selectgame } from '../../forms/tools'
import { listOf, readText, recordOf } from '../../gate/read'
import { isGuest } from '../../gate/session'
import { localBrowser } from '../../runtime/client-pages'
import { toast } from '../../runtime/kit/windows'
import { goLater } from '../../runtime/shell/front'
import { cssInject } from '../../runtime/styles'
import { type EditStartReply, wordsOf } from './draft'
import { selectPaymodel } from './pay-windows'

/** What callers know of a new tournament; an element's data attributes and an address's parameters may be among it. */
export type CreateParams = Readonly<Record<string, unknown>>

/** Shows an editor; `waiting` is the window that stood there meanwhile. */
export type Opener = (reply: EditStartReply, waiting?: Editform) => void

/**
 * Callers may hand over a whole set of data attributes or address parameters; only these names go
 * on to the service.
 */
const PASSED_ON = ['team_id', 'tid', 'type', 'clone', 'initial', 'paymodel', 'opened', 'open', 'vugraph']

const styles = () => Promise.all([cssInject('edit'), cssInject('touredit')])

/** The ways into an editor. */
export function entryPoints(open: Opener) {
  return {
    async create(given: string | CreateParams): Promise<void> {
      const params = typeof given === 'string' ? { game: given } : given
      // The picker appears only when no game is named; if it yields none, nothing is started.
      const game = readText(params.game) || (await selectgame({ games: readText(params.games) }))
      if (game) await startNew({ ...params, game, tid: params.tid ?? params.team_id }, open)
    },
    clone: (tourid: string | number): Promise<void> => startNew({ clone: wireId(String(tourid)) }, open),
    edit: ({ tourid }: { tourid?: unknown }): Promise<void> => startEdit(readText(tourid), open),
  }
}

async function startNew(params: CreateParams, open: Opener): Promise<void> {
  // Runs before any window opens, so a user who remains a guest leaves no waiting window behind.
  if (!params.noauth) {
    await askForName()
    if (isGuest()) return
  }
  // Noted before the wait, so that it is the place where the user began.
  const from = place()
  const waiting = prepareEdit()
  // Parameters that are empty or 0 are dropped. Neither `action` nor `game` is on the list, so the
  // spread below cannot replace them.
  const passed = Object.fromEntries(PASSED_ON.filter(name => params[name]).map(name => [name, params[name]]))
  const [reply] = await Promise.all([
    API('startedittour', { action: 'new', game: params.game, ...passed }, 'internal'),
    styles(),
  ])
  // Checked before the reply is looked at: once the window has ended, neither an editor nor a
  // refusal appears.
  if (waiting.wanted.ended) return cancelEdit(waiting)
  if (!reply || reply.error) {
    cancelEdit(waiting)
    showRefusal(reply)
    const club = params.target ? '' : readText(params.tid)
    if (reply?.tourid) goLater(from, `T${readText(reply.tourid)}`)
    else if (club) goLater(from, clubPlace(club))
    return
  }
  const model = reply.game ? await choosePayModel(reply) : undefined
  // Later spreads win: the reply overrides remembered settings, and the chosen model overrides the
  // reply.
  if (model) return open({ ...lastSettings(readText(params.game)), ...reply, ...model }, waiting)
  cancelEdit(waiting)
  // Without a game in the reply something went wrong; with one, the user declined a model and
  // needs no message.
  if (!reply.game) toast('{Internalerror}')
}

/** Testers need not enter the same tournament again and again. */
function lastSettings(game: string): EditStartReply {
  if (!env.DEBUG) return {}
  const { common } = recordOf(stored.json(`lastcreatetournament_${game}`))
  if (!common) stored.remove(`lastcreatetournament_${game}`)
  return common ? { common } : {}
}

/** Undefined when the user was asked and chose none. */
async function choosePayModel({
  paid,
  paymodel,
  paymodels,
  allowedmodels,
}: EditStartReply): Promise<EditStartReply | undefined> {
  const offered = wordsOf(paymodels)
  // No question is asked when the reply already settles the model or offers none; `paid` takes
  // precedence, and "demo" is the last resort.
  if (paid || paymodel || !offered) return { paymodel: paid || paymodel || 'demo' }
  const id = await selectPaymodel(offered)
  if (id === 'cancel') return undefined
  // If the reply has no details for the chosen id, a bare object with that id stands in.
  return { paymodel: id, model: listOf(allowedmodels).find(each => recordOf(each).id === id) ?? { id } }
}

async function startEdit(tourid: string, open: Opener): Promise<void> {
  const waiting = prepareEdit()
  const [reply] = await Promise.all([
    API('startedittour', { action: 'edit', tourid: wireId(tourid) }, 'internal'),
    styles(),
  ])
  if (waiting.wanted.ended) return cancelEdit(waiting)
  if (reply && !reply.error) return open(reply, waiting)
  cancelEdit(waiting)
  // A reply with a backup address leads there, in place of the refusal message.
  if (reply?.backupurl) localBrowser(readText(reply.backupurl))
  else showRefusal(reply)
}

export const tellNoSuchGame = (path: string): void => toast(phraseWith('Notournamentsofgame', path))
