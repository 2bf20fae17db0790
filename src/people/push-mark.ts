import { slot } from '../base/slots'
import { session } from '../gate/session'
import { setLabel } from '../lang/phrases'
import { icon } from '../runtime/icons'
import { toast } from '../runtime/kit/toast'

declare module '../base/slots' {
  interface Slots {
    /** The user has refused notifications for good. */
    pushDenied(): boolean
  }
}
declare module '../base/bus' {
  interface BusEvents {
    /** The user allowed or refused notifications. */
    pushstate: string
  }
}

/** Marks the user's own entry inside `root` while friends cannot reach them by notifications. */
export function markPushOff(root: ParentNode): void {
  const me = session.uid
  const entry = me && root.querySelector(`[data-origin="user_${CSS.escape(me)}"]`)
  if (!entry) return
  const mark = entry.querySelector('.pushoff')
  if (!slot('pushDenied')?.()) mark?.remove()
  else if (!mark) {
    const warning = document.createElement('span')
    warning.className = 'pushoff'
    setLabel(warning, '{Notificationsoff}', 'title')
    warning.innerHTML = icon('alert').html
    warning.onclick = event => {
      event.stopPropagation()
      toast('{Notificationsoff}')
    }
    entry.append(warning)
  }
}
