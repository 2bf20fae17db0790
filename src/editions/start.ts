import { hasHostedSignIn } from '../base/params'
import { fillSlot } from '../base/slots'
import { supabaseLoaded } from '../gate/hosted'
import { restoreSession } from '../gate/session'
import { defineModules, loadModule } from '../runtime/modules/loader'
import { hostedModules } from './modules'

/** Loads the client of the hosted service. Whoever asks before it has come waits for it. */
export function startHosted(): void {
  defineModules(hostedModules)
  const started = loadModule('mods/supa').then(module => module!.start())
  supabaseLoaded(started.then(({ client }) => client))
  fillSlot('hostedCall', async (name: string, args: object) => (await started).client.call(name, args))
  if (!hasHostedSignIn()) return
  restoreSession()
  fillSlot('checkAuth', async () => (await started).signIn?.authorize())
  fillSlot('ensureAnonymous', async () => (await started).signIn?.ensureAnonymous())
}

/** The phone app puts its end of the bridge into the page before any script runs. */
export const isInPhoneApp = (): boolean =>
  'androidBridge' in window ||
  Boolean((window as { webkit?: { messageHandlers?: { bridge?: unknown } } }).webkit?.messageHandlers?.bridge)
