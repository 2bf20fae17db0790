/*
 * Decides whether optional features are on: a "1" or "0" stored in this browser wins over the
 * fallback, which is the test audience by default, but the ban on the side panel wins over both.
 */
import { env } from '../../base/env'
import { coreParams } from '../../base/params'
import { stored } from '../../base/storage'
import { isTestAudience } from '../../base/test-audience'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1" switches the feature on in this browser, "0" off. */
    smoothside: string
    dealwave: string
    nickscore: string
    sidepanel: string
  }
}

/** The browser's own choice; without one, what `otherwise` says. */
export async function isSwitchedOn(
  name: 'smoothside' | 'dealwave' | 'nickscore' | 'sidepanel',
  otherwise: () => boolean | Promise<boolean> = isTester,
): Promise<boolean> {
  const choice = stored.get(name)
  // Any other value, or none, leaves the answer to `otherwise`, which is not called when the
  // choice is clear.
  return choice === '1' || (choice !== '0' && (await otherwise()))
}

export const isTester = (): Promise<boolean> => isTestAudience(0)

export const sidePanelBanned = (): boolean => env.ZENTOLA || env.VIZIDOVOVADI || coreParams().id === 'zt'

export async function isSidePanelAllowed(): Promise<boolean> {
  return !sidePanelBanned() && isSwitchedOn('sidepanel', () => env.OZVENA || coreParams().id === 'ozu' || isTester())
}
