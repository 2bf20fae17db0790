import { env } from '../../base/env'
import { appInfo } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { stored } from '../../base/storage'
import { testLot } from '../../base/test-audience'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1" switches the feature on in this browser, "0" off; the address may say so too. */
    newlayout: string
    handplaces: string
  }
}
declare module '../../base/slots' {
  interface Slots {
    /** Whether the service has said that the user pays for nothing. */
    paysNothing(): boolean
  }
}

const LAYOUT_SHARE = 100
const PLACES_SHARE = 20

/** The newer way of laying tables out. */
export const newLayout = (): boolean => chosen('newlayout') ?? (isTestBuild() || isDrawn(LAYOUT_SHARE))

/** Places for the hands at card tables; they need the new layout. */
export function handPlaces(): boolean {
  if (!newLayout()) return false
  const choice = chosen('handplaces')
  if (choice !== undefined) return choice
  if (isTestBuild()) return true
  return env.VIZIDOVOVADI && slot('paysNothing')?.() === true && isDrawn(PLACES_SHARE)
}

function chosen(name: 'newlayout' | 'handplaces'): boolean | undefined {
  const value = stored.get(name)
  return value === '1' || value === '0' ? value === '1' : undefined
}

const isTestBuild = () => location.hostname.startsWith('test.') || appInfo()?.debug === true

function isDrawn(share: number): boolean {
  const lot = testLot()
  return lot !== undefined && lot < share
}
