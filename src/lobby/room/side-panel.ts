import { getHiresIcon } from '../../runtime/pictures/addresses'
import type { Manager } from '../manager/manager'
import type { Room } from './room'

/** What the side panel does for the lobby while that is in front. */
export class SidePanel {
  private readonly registration: ReturnType<NonNullable<Manager['rightpanel']>['register']>

  constructor(private readonly manager: Manager) {
    this.registration = manager.rightpanel?.register(manager.mainArea)
  }

  /** The panel's chat follows the room, and writes to it. */
  showChat({ full, type, chatItem, subId }: Room): void {
    const isClub = type === 'team' && !full.chatchannel
    const key = isClub ? '' : (full.chatchannel ?? chatItem)
    const title = full.title ?? ''
    const icon = full.icon && getHiresIcon(full.icon, 64)
    this.registration?.setChat({ key, recipient: full.chatid ?? subId, title, kind: 'room', icon })
    this.manager.rightpanel?.setRoomChannel(key, title, this.manager.mainArea)
  }

  /** A club's room shows who is online of the club. */
  showClub({ tid }: Room): void {
    this.manager.rightpanel?.selectGroup(tid)
  }
}
