import { deployment } from './deployment'
import { env } from './env'
import { coreParams } from './params'
import { bridge } from './phone-app'
import { type StoredKeys, stored } from './storage'

declare module './storage' {
  interface StoredKeys {
    /** "1" takes part in every test, "0" in none, "lot:<n>" fixes this browser's draw. */
    testaudience: string
  }
}

/** Keeps what the address says of this browser's switches: "?testaudience=1" takes part from now on, "0" does not. */
export function keepSwitches(query: URLSearchParams, names: readonly (keyof StoredKeys & string)[]): void {
  for (const name of names) {
    const value = query.get(name)
    if (value === '0' || value === '1') stored.set(name, value)
  }
}

const draw = Math.floor(Math.random() * 100)
let testBuild: Promise<boolean> | undefined

const fixedLot = (): number | undefined => {
  const lot = /^lot:(\d+)$/.exec(stored.get('testaudience') ?? '')?.[1]
  return lot === undefined ? undefined : Number(lot)
}

/** This page's lot from 0 to 99, by which it takes part in tests; undefined in browsers that take part in none. */
export const testLot = (): number | undefined => (stored.get('testaudience') === '0' ? undefined : (fixedLot() ?? draw))

/**
 * Whether this page belongs to the test audience of a feature that `share` percent of page loads take part in;
 * 0 means testers only.
 */
export async function isTestAudience(share = 10): Promise<boolean> {
  const choice = stored.get('testaudience')
  if (choice === '0') return false
  const lot = fixedLot()
  if (lot !== undefined) return lot < share
  const { id } = coreParams()
  if (
    choice === '1' ||
    deployment.trialsForAll ||
    env.TESTER ||
    env.ZENTOLA ||
    env.OZVENA ||
    id === 'zt' ||
    id === 'ozu'
  )
    return true
  testBuild ??= isTestBuild()
  return (await testBuild) || draw < share
}

async function isTestBuild(): Promise<boolean> {
  if (isTestHost()) return true
  try {
    return (await bridge()?.appId())?.endsWith('.test') ?? false
  } catch {
    return false
  }
}

/** Whether the page is a developer's or on a test host. */
export const isTestHost = (): boolean => env.LOCALTEST || Boolean(globalThis.location?.hostname.startsWith('test.'))
