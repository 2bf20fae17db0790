import { faceUrl } from '../../base/domains'
import { env } from '../../base/env'
import { asWritten } from '../../base/markup'
import { bridge } from '../../base/phone-app'
import type { Scope } from '../../base/scope'
import { User } from '../../core/users/user'
import { textOf } from '../../gate/read'
import { makeSelectWindow, type SelectWindowOptions } from '../select-window'
import type { FirstItems, ItemRecord } from '../users-view'
import { type ShareOptions, shareUrl } from './share'

type Club = User | string | number | null | undefined

export interface InviteOptions extends SelectWindowOptions, ShareOptions, FirstItems {
  /** The club whose members are offered. */
  team?: Club
  /** Begins the id of the window. */
  prefix?: string | undefined
  /** Until when there is somebody to invite. */
  within?: Scope | undefined
}

const HOSTED_SEARCH = {
  filterapi: 'rpc:search_person',
  filterparam: 'search_text',
  prepareData: preparePerson,
  independent: true,
  person: 'full',
}

/** Asks whom to invite. Gives the people when several may be chosen, else an id or a fixed action; nothing when closed. */
export async function invite(options: InviteOptions): Promise<User[] | string | undefined> {
  const link = options.url ? [{ action: 'link', caption: bridge() ? '{Sendinvitation}' : '{Invitationlink}' }] : []
  const chosen = await selectTeamMembers(options.team, {
    multiselect: Number(options.max) > 1,
    ...options,
    ...(env.OZVENA ? HOSTED_SEARCH : { apiFetch: options.team ? 'team_getuserlist' : 'fast_getlist' }),
    fixed: [...(options.fixed ?? []), ...link],
  })
  if (chosen === 'link') await shareUrl(options)
  return chosen === 'link' || chosen === 'close' ? undefined : chosen
}

/** The select window over a club's members, or over friends and recent partners. */
export async function selectTeamMembers(
  given: Club,
  options: InviteOptions = {},
): Promise<User[] | string | undefined> {
  const team = given instanceof User ? given : User.setTeam(given)
  const { prefix = 'members', multiselect, title, heading, text, apiOptions } = options
  const [window, view] = makeSelectWindow({
    picture: team?.getPicture,
    selectText: '{Invite}',
    ...options,
    id: `${team ? `${prefix}_${team.id}` : 'invitefriends'}_${multiselect ? 'multi' : 'one'}`,
    title: title || heading || text,
  })
  // The window serves tables and tournaments in turn: what one wrote on the cards is not for the next.
  view.clear()
  Object.assign(view.options, { objecttype: options.objecttype, fullname: options.fullname })
  view.onEmpty(options.filterapi ? '{Typetosearchpeople}' : '{Noplayers}')
  void view.beforeShow({ ...options, apiOptions: { team_id: team?.numericid, ...apiOptions } })
  const action = await window.promiseShow(options.within, false)
  if (action === 'doselect') return [...view.selected].flatMap(id => User.set(id) ?? [])
  return action === 'cancel' ? undefined : action
}

/** A person of the hosted database as an item of a list. */
export function preparePerson(row: Readonly<Record<string, unknown>>): ItemRecord {
  const joined = (separator: string, ...parts: unknown[]) => parts.map(textOf).filter(Boolean).join(separator)
  const [face, place] = [textOf(row.picture_id), joined(', ', row.city, row.country)]
  return {
    ...row,
    name: textOf(row.display_name) || joined(' ', row.first_name, row.last_name),
    picture: face ? faceUrl(face, 96).url : undefined,
    undername: place && asWritten(place),
  }
}
