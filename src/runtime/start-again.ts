import { Bus } from '../base/bus'
import { isPageNeeded } from './page-needed'

declare global {
  /** Loads the page anew once the server has it and `mayGo` agrees; the start page brings it. */
  var __startAgain: ((mayGo: () => boolean) => void) | undefined
}
declare module '../base/bus' {
  interface BusEvents {
    /** The page loads itself anew, at the address that it shows when this has been heard. */
    startsagain: undefined
  }
}

/** For whatever reloads the page by itself: never into a dead line, nor over what was begun while it was dead. */
export function startAgain(): void {
  const mayGo = () => {
    if (isPageNeeded()) return false
    Bus.fire('startsagain')
    return true
  }
  if (globalThis.__startAgain) globalThis.__startAgain(mayGo)
  else if (mayGo()) location.reload()
}
