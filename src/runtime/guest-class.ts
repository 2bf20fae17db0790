import { Bus } from '../base/bus'
import { isGuest } from '../gate/session'

/** Style rules tell guests from people by the page's class `isguest`. */
export function followGuest(): void {
  const sync = () => void document.documentElement.classList.toggle('isguest', isGuest())
  Bus.on(['sessionchanged', 'loggedin', 'loggedout'], sync)
  sync()
}
