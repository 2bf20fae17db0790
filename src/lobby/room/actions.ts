/*
 * Carries out what the buttons of a room stand for, from setting up tables and tournaments to
 * invitations, puzzles and results. Much of the work is in modules loaded at the press, under a
 * spinner on the button; if a module does not come, the optional call after it does nothing. New
 * tables and tournaments may first put a question in a window, and its answer decides whether and
 * how they go on. Those questions are awaited before the spinner starts.
 */
import { deployment } from '../../base/deployment'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { asWritten, type Markup, markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import { place } from '../../base/place'
import { stored } from '../../base/storage'
import { fixedEncodeURIComponent } from '../../base/text'
import { getMyTeam } from '../../core/core'
import type { User } from '../../core/users/user'
import { execute } from '../../runtime/actions/execute'
import { tourEditor } from '../../runtime/actions/features'
import { makeBigWindow } from '../../runtime/kit/windows'
import { loadHere, loadModule } from '../../runtime/modules/loader'
import { withSpinner } from '../../runtime/waiting'
import type { Room } from './room'

/**
 * Adds the key to the storage's own list of keys, so that `stored` accepts it with its type.
 */
declare module '../../base/storage' {
  interface StoredKeys {
    /** The user has read what a tournament is for. */
    infoshowed_tournamentcreate: string
  }
}

/** What a control of the room does; the button shows that it is busy. */
export type RoomAction = (room: Room, button: HTMLElement) => unknown

/** Lets the user set up a table here; the captain of an empty club is first asked to invite somebody. */
export const makeNewGame: RoomAction = async (room, button) => {
  const { full, team } = room
  log(`Make new game for ${JSON.stringify(full)}`)
  // Either permission is enough; without both, the press does nothing more.
  if (!full.autotables && !full.mayplay) return
  // A missing or unreadable number of members counts as 0. So '1' and undefined both mean alone,
  // and '2' does not. In a local test anybody is treated like the captain.
  const isAlone = team && (env.LOCALTEST || team.isCaptain) && (Number(team.members) || 0) <= 1
  // Any answer other than `invite`, such as `notnow`, goes on to the choice of a game.
  if (isAlone && (await askToInvite(room)) === 'invite') {
    await inviteMembers(room, button)
    return
  }
  await withSpinner(button, async () => {
    // The letters of a role stand before the first `$`: of 'ca$x' just 'ca' is looked at.
    const role = room.club && getMyTeam(room.club)?.split('$')[0]
    // Both the club's right and the role are required; otherwise the selector gets no
    // `settings_cb` at all.
    const maySet = team?.canAdmin && role?.includes('c')
    const selector = await loadHere('mods/play')
    // The club's own games come first, then the room's list, its single game and at last the hall.
    // An empty list still counts as given, since `??` passes over null and undefined alone.
    await selector?.selectGame(team?.games ?? full.games ?? full.game ?? full.hall, {
      team,
      room_id: room.subId,
      ...(maySet && { settings_cb: async () => (await loadModule('mods/teamadmin'))?.teamSettings(team) }),
    })
  })
}

function askToInvite({ full, team }: Room): Promise<unknown> {
  // The name becomes a parameter inside a phrase, where a raw comma or brace could be read as part
  // of the phrase itself.
  const name = fixedEncodeURIComponent(team?.getShowName ?? '')
  return makeBigWindow(
    {
      repeatid: 'newgamenoplayers',
      title: markup`${plainName(team)}. 🤷 {Noplayers}`,
      ...(full.picture && { picture: full.picture }),
    },
    markup`<p>{Newgamenoplayers,${name}}</p><div class="buttons">
      <button class="control" data-closeselect="notnow">{Notnow}</button>
      <button class="default" data-closeselect="invite">{Invite}</button>
    </div>`,
  ).promiseShow()
}

export const createTournament: RoomAction = async (room, button) => {
  const { full, team } = room
  if (!stored.get('infoshowed_tournamentcreate')) {
    const answer = await makeBigWindow(
      {
        id: 'info_tournamentcreate',
        title: '{Newtournament}',
        ...(team?.getPicture && { picture: team.getPicture }),
      },
      markup`<p>{Biginfo_tournamentcreate}</p><div class="buttons">
        <button class="default" data-closeselect="create">{Createtourney}</button>
      </div>`,
    ).promiseShow()
    // Leaving the window in another way stores nothing, so the explanation comes again at the next
    // press.
    if (answer !== 'create') return
    stored.set('infoshowed_tournamentcreate', '1')
  }
  const game = full.game ?? coreParams().defaultgame
  await withSpinner(button, async () => {
    // With a game known, from the room or from the default, the editor opens directly. Otherwise
    // the selector asks for one first and is told by `newtour` what the choice is for.
    if (game) {
      const editor = await loadHere(tourEditor())
      await editor?.create({ game, team_id: full.tid, noauth: team?.isDemoclub })
      return
    }
    const selector = await loadHere('mods/play')
    await selector?.selectGame(team?.games ?? full.games ?? full.hall, { action: 'newtour', team })
  })
}

/** Opens the editor at once, without a word of explanation. */
export const createTour: RoomAction = ({ full }, button) =>
  execute(null, button, { execute: 'touredit.create', game: full.game, team_id: full.tid })

/** Invites somebody into a team by e-mail. */
export const inviteTeam: RoomAction = ({ full, club }) =>
  makeBigWindow(
    { repeatid: 'inviteteam', title: '{Inviteinateam}' },
    markup`<input type="email" name="email" maxlength="50" placeholder="Email" aria-label="Email" required>
      <input type="hidden" name="team" value="${full.team ?? club ?? ''}">
      <div class="buttons"><button type="button" class="default" data-apirequest="invite">{Invite}</button></div>`,
  ).show()

/**
 * Also the way on from `makeNewGame` when a captain without members chooses to invite.
 */
export const inviteMembers: RoomAction = ({ team }, button) =>
  withSpinner(button, async () => (await loadHere('mods/teamadmin'))?.teamInvite(team))

export const showPlayers: RoomAction = ({ team }, button) =>
  withSpinner(button, async () => (await loadHere('mods/teamadmin'))?.teamMembers(team, { showChatCounter: true }))

/**
 * `place()` is read after the module has loaded, so it gives where the user is by then, not where
 * the button was pressed.
 */
export const startAnalysis: RoomAction = (_, button) =>
  withSpinner(button, async () => (await loadHere('mods/solo'))?.soloGo({ id: 'analysis', game: 'bridge' }, place()))

export const showPuzzles: RoomAction = (_, button) =>
  withSpinner(button, async () => (await loadHere('mods/solo'))?.showPuzzles())

/**
 * As with the analysis, the place is read once the module is there.
 */
export const showEventResults: RoomAction = (_, button) =>
  withSpinner(button, async () => (await loadHere('mods/intent'))?.intent(deployment.featuredEvent, place()))

export const createClub: RoomAction = (_, button) =>
  withSpinner(button, async () => (await loadHere('mods/team'))?.createClub())

/** A club's name between phrases: braces in it are braces. */
export const plainName = (club: User | undefined): Markup => asWritten(club?.getShowName ?? '')
