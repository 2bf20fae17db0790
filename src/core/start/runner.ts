import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { waitFor } from '../../base/latches'
import { petitionUrls, reportFailure } from '../../base/log'
import { hasApi } from '../../base/params'
import { place } from '../../base/place'
import { siteLink } from '../../base/site-link'
import { isGuest, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { openLink, tourEditor } from '../../runtime/actions/features'
import { goLocation } from '../../runtime/history'
import { askConfirm, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { _bigSpinner } from '../../runtime/waiting'
import { checkAuth } from '../me/sign-in'
import { planStartActions, type StartAction, unpackQuery } from './actions'
import { startedAs } from './address'

const SOLO_BOOT_MS = 1500

let tableAsked: Promise<unknown> | undefined
/** The table that the start address shows: nothing else needs to be drawn before it. Resolves with nothing if none opens. */
export const startTable = (): Promise<unknown> | undefined => tableAsked
/** A page that routes by itself tells which it is. */
export const startsWithTable = (opened: Promise<unknown>): void => void (tableAsked = opened)

const BY_API = new Set<StartAction['do']>(['newtournament', 'clonetournament', 'upload', 'uploadavatar'])

/** Does what the start address asks for; a feature that fails leaves the page as it is. */
export function checkStartActions(): void {
  const unpacked = unpackQuery(env.GETparams)
  if (unpacked) env.GETparams = unpacked
  const actions = planStartActions({
    query: env.GETparams,
    isPacked: unpacked !== undefined,
    url: new URL(location.href),
    isRouting: env.ROUTING,
    isOzvena: env.OZVENA,
    isSolo: env.SOLO,
  })
  for (const action of actions) {
    if (!hasApi() && BY_API.has(action.do)) continue
    const done = run(action).catch(failure => reportFailure(failure, `start action ${action.do}`))
    if (showsTable(action)) tableAsked = done
  }
}

/**
 * Shows what an address of ours brings besides a place, in a page that runs already: a deal, a replay, results, a
 * simulation. False when it brings none.
 */
export function showLinked(url: URL): boolean {
  const from = place()
  const unpacked = unpackQuery(url.searchParams)
  const [action] = planStartActions({
    query: unpacked ?? url.searchParams,
    isPacked: unpacked !== undefined,
    url,
    isRouting: env.ROUTING,
    isOzvena: env.OZVENA,
    isSolo: false,
  })
  const show = async () => {
    if (action?.do === 'deal') (await loadModule('mods/solo'))?.soloGo(action.deal, from, url.search)
    else if (action?.do === 'link') await openLink(action.link, from)
    else if (action) await run(action)
  }
  if (!action || !['deal', 'link', 'replay', 'simulation'].includes(action.do)) return false
  void show().catch(failure => reportFailure(failure, `link to a ${action.do}`))
  return true
}

/** As a page of its own; a replay may also stand in a window over the rooms. */
const showsTable = (action: StartAction): boolean =>
  action.do === 'deal' || action.do === 'link' || (action.do === 'replay' && !action.values.bigwindow)

async function run(action: StartAction): Promise<unknown> {
  if ('place' in action && action.place) {
    // Without the lobby, going somewhere loads the page anew.
    if (startedAs()) await waitFor('lobby')
    goLocation(action.place)
  }
  switch (action.do) {
    case 'deal':
      return (await loadModule('mods/solo'))?.soloGo(action.deal).whenReady
    case 'simulation':
      // What comes to the front closes the windows, and writes the address.
      await waitFor('lobby')
      await tableAsked
      return (await loadModule('mods/simulations'))?.initCalculate(action.hash)
    case 'link':
      return openLink(action.link)
    case 'chat':
      return (await loadModule('mods/userinfo'))?.show(action.person, undefined, 'showchat')
    case 'newtournament':
      return (await loadModule(tourEditor()))?.create(action.params)
    case 'clonetournament':
      return (await loadModule(tourEditor()))?.clone(action.id)
    case 'upload':
      return (await loadModule('mods/upload'))?.uploadByLink(action.origin, action.type)
    case 'replay':
      petitionUrls.set('viewprotocol', siteLink())
      return (await loadModule('mods/gameplay'))?.makeProtogame(action.values).whenReady
    case 'solo': {
      const { classList } = document.documentElement
      classList.add('soloboot')
      setTimeout(() => classList.remove('soloboot'), SOLO_BOOT_MS)
      return (await loadModule('mods/solo'))?.onstart()
    }
    case 'command':
      await checkAuth()
      // Anybody can send a link that seats its reader at a table.
      if (!isGuest() && !(await askConfirm('{Tablelink_question}'))) return
      await waitFor('connected')
      return wsGate.sendPlay(action.command, { automatic: true })
    case 'toast':
      return toast(action.text)
    case 'uploadavatar':
      await Bus.next('loggedin')
      return session.uid && (await loadModule('mods/upload'))?.doupload(`user.${session.uid}`, 'avatar')
  }
}

/** For trying out shared links by hand, from the console. */
export const _testintent = openLink

export async function _testshare(url: string): Promise<unknown> {
  _bigSpinner()
  return (await loadModule('mods/intent'))?.intentReceived({ title: null, description: null, type: 'text/plain', url })
}
