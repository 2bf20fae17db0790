/*
 * Binds AutoJump to the running page: questions go out through wsGate, the user's state is read
 * from core and session at each check, and a found place is handed to front() in a callback that
 * opens it.
 */
import { systemClock } from '../../base/clock'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { goLocation } from '../../runtime/history'
import { toast } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
import { core } from '../state'
import { AutoJump } from './auto-jump'

/** The page's one automatic jump. */
export const autoJump = new AutoJump({
  clock: systemClock,
  ask: request => wsGate.sendCommand(request, { shows: 'reply' }),
  isBusy: () => Object.keys(core.plays).length > 0,
  isReged: event => session.isReged(event),
  isPlaced: event => Boolean(core.tourPlacing.get(event)),
  currentPlace: () => core.location,
  go: place =>
    front().expect('jump', () => {
      // "game_31" brings the toast, a bare number such as "31" does not.
      if (!/^\d+$/.test(place)) toast('{Jump}!')
      goLocation(place)
    }),
})
