import { Bus } from '../base/bus'
import { env } from '../base/env'
import { isOwnUrl } from './actions/links'
import { closeTopBigwindow, stepBack } from './kit/closing'
import { shopping } from './shopping'

/** Listens to the messages posted to the page: its own delayed events, and what pages in frames ask for. */
export function startMessages(): void {
  window.addEventListener('message', onMessage)
}

function onMessage(event: MessageEvent): void {
  const { data, origin, source } = event
  if (typeof data !== 'string') return
  const isOwn = origin === location.origin
  // A foreign page that frames the client could otherwise fire any event of it. The origin of a data: or sandboxed
  // frame is "null", which as an address would be a path of ours.
  const isFromParent = source === window.parent && URL.canParse(origin) && isOwnUrl(origin) !== undefined
  const isFromClientPage = env.CLIENTHOST !== '' && origin === URL.parse(env.CLIENTHOST)?.origin
  if (!isOwn && !isFromParent && !isFromClientPage) return
  if (data === 'key_escape') {
    if (stepBack()) event.stopPropagation()
  } else if (data.startsWith('openurl ')) {
    if (!closeTopBigwindow()) return
    event.stopPropagation()
    openPath(data.slice('openurl '.length))
  } else if (isOwn || isFromParent) Bus.received(data, event)
}

/** "/shop/premium" opens the shop for it, "/tour/77" goes to the tournament. */
function openPath(path: string): void {
  if (path.startsWith('/shop')) shopping(path.slice('/shop'.length).replace(/^\//, ''))
  else Bus.fire('golocation', path.replace('/tour/', ''))
}
