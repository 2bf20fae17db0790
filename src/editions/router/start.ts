import { Bus } from '../../base/bus'
import { eventStatus } from '../../base/latches'
import { reportFailure } from '../../base/log'
import { coreParams, hasHostedSignIn } from '../../base/params'
import { _routes } from '../../base/registry'
import { fillSlot } from '../../base/slots'
import { supabaseReady } from '../../gate/hosted'
import { makeRightpanel } from '../../panel/rightpanel'
import type { Page } from '../../runtime/shell/page'
import { swiper } from '../../runtime/shell/swiper'
import { cssInject } from '../../runtime/styles'
import { addBridgePages } from './pages'
import { type Route, Router } from './router'
import { Sheets } from './sheets'
import { RouteTable } from './table'

/** Starts the routing edition, in which every place is a path, and opens the page of the address. Called once. */
export async function startRouter(): Promise<void> {
  await cssInject('router')
  const stack = swiper()
  const sheets = new Sheets(stack)
  const router = new Router(new RouteTable(_routes as [string, Route][]), sheets)
  fillSlot('navigate', address => router.navigate(address))
  Bus.on(['goroom', 'golocation'], place => router.navigate(place || '/play'))
  Object.assign(window, {
    route_back(path: string, page: Page | undefined = stack.current) {
      if (path) page?.setAttribute('data-backpath', path)
      else page?.removeAttribute('data-backpath')
    },
  })
  if (coreParams().useRightPanel) {
    stack.shell.checkWide()
    makeRightpanel(sheets.header, stack)
  }
  // The hosted sign-in may have told who is there before the header stood.
  if (hasHostedSignIn()) {
    supabaseReady.then(({ auth }) => auth.getSession()).then(() => Bus.delay('initmyself'), reportFailure)
  }
  performance.mark('router ready')
  // The page around the client may still register routes; a table does not wait for that.
  const isDue = document.readyState === (location.pathname.startsWith('/g/') ? 'interactive' : 'complete')
  if (!isDue && document.readyState !== 'complete') {
    await new Promise(loaded => addEventListener('load', loaded, { once: true }))
  }
  addBridgePages(sheets)
  stack.home = () => {
    // Whoever had opened the table from another page is back there.
    if (!stack.current?.isConnected) router.navigate('/play')
  }
  router.navigate(undefined, true)
  eventStatus('lobby', true)
}
