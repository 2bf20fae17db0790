import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { toRoute } from '../../core/places/routes'
import { core } from '../../core/state'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { getHiresIcon } from '../../runtime/pictures/addresses'
import type { Room } from './room'

/** The user's teams that are no clubs. A role is "<letters>$<currency><balance>", and "c" marks a club. */
export const myTeamIds = (): string[] =>
  [...core.myTeamsMap].filter(([, role]) => !role.split('$')[0]?.includes('c')).map(([id]) => id)

let door: HTMLElement | undefined

/** The home room has a door to the user's teams, for those who have any. */
export function checkMyDoor(area: HTMLElement, room: Room | undefined): void {
  const isHome = room?.id === 'room_9' || room?.full.location === 'home'
  if (!isHome || env.OZVENA || env.ZENTOLA || myTeamIds().length === 0) {
    door?.remove()
    return
  }
  if (!door) {
    door = construct('a.roomdoor.grayhover')
    door.setAttribute('href', `/${toRoute('my-teams')}`)
    const picture = markup`<img class="picture" alt="" src="${getHiresIcon('team', 192)}">`
    setContent(
      door,
      markup`<span class="sign">${picture}</span><span class="text"><span class="title">{Myteams}</span></span>`,
    )
  }
  area.append(door)
}
