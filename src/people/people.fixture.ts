/*
 * Fills the user registry for page tests: openUsers gets a manual clock and stubbed page hooks, of
 * which only announce acts, turning updates into document events that elements such as ozu-person
 * can hear.
 */
import { ManualClock } from '../base/clock'
import { env } from '../base/env'
import { openUsers, User } from '../core/users/user'

/** People as lists write them ("17:Anna"), without a service behind them. */
export function openPeople(...people: string[]): void {
  env.IMGPATH = env.IMGEMBEDPATH = env.MAGICSTORAGE = '/pics'
  openUsers({
    clock: new ManualClock(),
    fetchHeads: async () => undefined,
    isHosted: () => false,
    faceAddress: id => `/faces/${id}`,
    page: {
      nextFrame: () => {},
      refresh: () => {},
      redrawPicture: () => {},
      announce: (event, user) => void document.dispatchEvent(new CustomEvent(event, { detail: user })),
    },
  })
  for (const person of people) User.set(person)
}
