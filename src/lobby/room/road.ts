import { env } from '../../base/env'
import { log } from '../../base/log'
import { isTestAudience } from '../../base/test-audience'
import { checkLocation } from '../../core/places/location'
import { homeRoom } from '../../core/places/routes'
import { core } from '../../core/state'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { prefixMe, roomIn } from './ids'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    /** The pages that take the room's place: the user's own teams and games, the shop, the messages. */
    'mods/mypages': MyPages
  }
}

type MyPages = typeof import('../mypages/host')

const HOME = 'room_9'

/** Which of the new pages this visitor sees. */
export interface Audience {
  myPages: boolean
  tester: boolean
}

export async function decideAudience(): Promise<Audience> {
  const myPages = !env.OZVENA && (!env.ZENTOLA || (await isTestAudience(60)))
  return { myPages, tester: myPages && (await isTestAudience(0)) }
}

/** Tells the pages of the user's own from rooms, and finds the room that a location means. */
export class RoomRoad {
  pages: MyPages | undefined
  /** The user's own lists are offered to this visitor; false until that is decided. */
  hasMyPages = false
  /** The last request; an earlier one that is still being resolved leads nowhere. */
  private turn = 0
  private resolving: { location: string; done: Promise<void> } | undefined

  constructor(
    private readonly holder: HTMLElement,
    private readonly audience: Promise<Audience>,
    private readonly showRoom: (id: string) => void,
  ) {
    void audience.then(({ myPages }) => (this.hasMyPages = myPages))
  }

  /** A place was asked for and is not shown yet. */
  get isUnderWay(): boolean {
    return this.resolving !== undefined
  }

  /** What was asked for before is no longer wanted. */
  forget(): void {
    this.turn++
    this.resolving = undefined
  }

  /** Whoever asks again for the same place waits for the same answer. */
  go(location: string): Promise<void> {
    if (this.resolving?.location !== location) this.resolving = { location, done: this.resolve(location, ++this.turn) }
    return this.resolving.done
  }

  private async resolve(location: string, turn: number): Promise<void> {
    if (await this.showPage(location, turn)) {
      if (turn === this.turn) this.resolving = undefined
      return
    }
    const found = await checkLocation(location)
    log(`Catched goroom ${location}, resolved as ${found}`)
    if (turn !== this.turn) return
    this.resolving = undefined
    const room = roomIn(found) ?? HOME
    if (isLost(location, room)) toast('{Placenotfound}', 'long')
    this.showRoom(room)
  }

  private async showPage(location: string, turn: number): Promise<boolean> {
    const place = /^(?:my[-/]\w|messages(?:[-/]|$)|shop(?:-[\w,]+)?$)/.test(location) && location.replace('/', '-')
    if (!place) return false
    if (place.startsWith('my-') && !(await this.audience).myPages) return false
    if (place.startsWith('messages') && env.OZVENA) return false
    this.pages = await loadModule('mods/mypages')
    return (await this.pages?.show(place, this.holder, () => turn === this.turn)) ?? false
  }
}

/** Nobody knew the place, and the user is home instead. */
function isLost(location: string, room: string): boolean {
  const asked = location.replace(/^\//, '')
  const isHome = asked === 'home' || core.aliases.get(asked) === room || prefixMe(asked.replace('.', '_')) === room
  return Boolean(asked) && room === homeRoom() && !isHome
}
