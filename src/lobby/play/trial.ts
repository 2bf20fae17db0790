/*
 * Offers a trial in two places: as a bar above a hall, and as a question before a rated game. Both
 * learn through `hallInfo()` whether the user is new, and both lead to `askTrial()`, which shows
 * the choice and opens the table when the answer is `start`. `renderTrial()` also stores the
 * room's list of games, from which a guest's information is made, so before it has run a guest has
 * no games to try there. Answers are kept per room until a new list arrives, the request fails or
 * a guest has signed in.
 */
import { commandLine } from '../../gate/protocol/command-line'
import { wsGate } from '../../gate/ws-gate'
/** A newcomer to a hall may try its games against robots first. */

import { sleep } from '../../base/clock'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { hasHostedSignIn } from '../../base/params'
import { isTestHost } from '../../base/test-audience'
import { capitalize } from '../../base/text'
import { checkAuth, ensureSession } from '../../core/me/sign-in'
import { flagOf, listOf, recordOf, textOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { localizePlain } from '../../lang/phrases'
import { attributes } from '../../runtime/attributes'
import { construct } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { openTable } from './open-table'
import { friendgameCommand } from './table-command'

/** {id, slug, short, title} in a hall's list; {id, slug, played, trial} in what is known of the user. */
type TrialGame = Readonly<Record<string, unknown>>

interface Newcomer {
  isNewbie: boolean
  games: readonly TrialGame[]
  /** Made here for a guest, of whom the service knows nothing. */
  guest: boolean
}

const PATIENCE = 3000

const trialLists = new Map<string, readonly TrialGame[]>()
/**
 * Holds the promise and not its result, so callers that come while the request is under way share
 * it.
 */
const newcomers = new Map<string, Promise<Newcomer | undefined>>()
const renderings = new WeakMap<HTMLElement, { bar?: HTMLElement }>()

const allowed = (): boolean => env.KOBRINA || isTestHost()

/** Puts the offer on top of a hall while the user is new to it; an empty list takes it away. */
export async function renderTrial(hall: HTMLElement, offers: readonly unknown[], room: string): Promise<void> {
  // This comes before every early return, so an empty room or list also clears the bar.
  renderings.get(hall)?.bar?.remove()
  const rendering: { bar?: HTMLElement } = {}
  // The new object marks this call as the latest for the hall. An earlier call that is still
  // waiting finds another object here afterwards and adds no bar.
  renderings.set(hall, rendering)
  if (!room) return
  const games = offers.map(recordOf)
  trialLists.set(room, games)
  // A guest's information was made from the former list, so it must be made again from this one.
  newcomers.delete(room)
  if (games.length === 0 || !allowed()) return
  const [info] = await Promise.all([hallInfo(room), cssInject('reger')])
  // During the wait the hall may have been rendered again or taken off the page.
  if (renderings.get(hall) !== rendering || !info?.isNewbie || !hall.isConnected) return
  rendering.bar = construct('.trialbar')
  construct('button.default {Trialgame}', rendering.bar, () => void askTrial(games, room, false))
  ;((env.KOBRINA && hall.parentElement) || hall).prepend(rendering.bar)
  log(`trial: offered in ${room} (${games.map(({ id }) => id).join()})`)
}

/** Offers a trial before the first rated game; true when the rated one must not start. */
export async function offerBeforeRated(
  game: { id: string; slug?: string } | undefined,
  room: string,
): Promise<boolean> {
  if (!allowed() || !game || !room) return false
  // What was made up for a guest no longer holds once the user has signed in; the service is asked
  // instead.
  if ((await hallInfo(room))?.guest && !isGuest()) newcomers.delete(room)
  const known = (await hallInfo(room))?.games.find(
    ({ id, slug }) => textOf(id) === game.id || (game.slug && slug === game.slug),
  )
  // With no information, as after a failed request, the rated game simply goes ahead.
  if (!known || flagOf(known.played) || !flagOf(known.trial)) return false
  log(`trial: offered before rated ${game.id} in ${room}`)
  // The hall's entry is preferred because it has the titles that `gameTitle()` looks for.
  const listed = trialLists.get(room)?.find(({ id }) => id === known.id)
  // Any answer but `rated` holds the rated game back, `start` included.
  return (await askTrial([listed ?? known], room, true)) !== 'rated'
}

function hallInfo(room: string): Promise<Newcomer | undefined> {
  const known = newcomers.get(room)
  if (known) return known
  const asking = fetchInfo(room)
  newcomers.set(room, asking)
  // A failure is forgotten so that the next caller asks again. The comparison spares a newer
  // request that has taken this one's place in the meantime.
  void asking.then(info => info || newcomers.get(room) !== asking || newcomers.delete(room))
  return asking
}

async function fetchInfo(room: string): Promise<Newcomer | undefined> {
  if (isGuest()) {
    // Marked as not played and open to trial, each listed game passes the test in
    // `offerBeforeRated()`.
    const games = (trialLists.get(room) ?? []).map(({ id, slug }) => ({ id, slug, played: 0, trial: 1 }))
    return { isNewbie: true, games, guest: true }
  }
  // A game that somebody has asked for does not wait longer.
  const answer = wsGate.sendPlay(commandLine('newbie', { room }), { shows: 'nothing' })
  // If the wait ends first, the missing value is turned into a failed reply; an answer that comes
  // later is ignored.
  const reply = (await Promise.race([answer, sleep(PATIENCE)])) ?? { ok: false, error: 'no answer' }
  log(`trial: newbie ${room} ${reply.error ? `failed ${reply.error}` : `→ ${JSON.stringify(reply)}`}`)
  if (!flagOf(reply.ok)) return undefined
  return { isNewbie: flagOf(reply.newbie), games: listOf(reply.games).map(recordOf), guest: false }
}

/**
 * Takes the first name that is not empty: short, title, slug, then id. A name that is wholly one
 * phrase, such as `{chess}` or `{?chess}`, is looked up as `{?chess}` and gets a capital first
 * letter; if that gives nothing, the next name has its turn.
 */
function gameTitle({ short, title, slug, id }: TrialGame): string {
  const names = [short, title].map(given => {
    const text = textOf(given) ?? ''
    const key = /^\{\??([^{}]+)\}$/.exec(text)?.[1]
    if (!key) return text
    const found = localizePlain(`{?${key}}`)
    return found.charAt(0) && capitalize(found.charAt(0)) + found.slice(1)
  })
  return names.find(Boolean) ?? (textOf(slug) || textOf(id) || '')
}

async function askTrial(games: readonly TrialGame[], room: string, isBeforeRated: boolean): Promise<string> {
  await cssInject('reger')
  const chips = games.map(
    (game, at) =>
      markup`<label class="chip"><input type="radio" name="game"${attributes({ value: at, checked: at === 0 })}>${gameTitle(game)}</label>`,
  )
  const window = makeBigWindow(
    { repeatid: 'trialgame', title: '{Trialgame}', head: 'standard', compact: true },
    markup`<p>{Trialgame_about}</p>${
      games.length > 1 && markup`<fieldset class="chips"><legend>{Selectgame}</legend>${chips}</fieldset>`
    }<div class="buttons">${
      isBeforeRated
        ? markup`<button type="button" data-closeselect="rated">{Rated}</button>`
        : markup`<button type="button" data-closeselect="cancel">{Cancel}</button>`
    }<button type="button" class="default" data-closeselect="start">{Start}</button></div>`,
  )
  const answer = await window.promiseShow()
  // The radio's value is the index in `games`. With a single game there are no radios, and 0 picks
  // it.
  const chosen = games[Number(window.querySelector<HTMLInputElement>('input:checked')?.value ?? 0)]
  if (answer === 'start') await startTrial(textOf(chosen?.id) ?? '', room)
  return answer
}

async function startTrial(game: string, room: string): Promise<void> {
  if (!(await ensureSession()) && !hasHostedSignIn()) await checkAuth()
  // Whichever way the sign-in went, no table is asked for without a user id.
  if (!session.uid) return
  log(`trial: start ${game} in ${room}`)
  const reply = await openTable(friendgameCommand({ game, room, params: 'robogame=1 trial=1' }))
  if (!reply.jump) log(`trial: friendgame reply ${JSON.stringify(reply)}`)
}
