/*
 * Checks how an id is masked and which returns from the provider count as a sign-in. The second
 * test works through one tab's storage, so its steps depend on their order.
 */
import { expect, test } from 'vitest'
import { installCoreParams } from '../base/params'
import { memoryStorage, type TabKeys } from '../base/storage'
import { providerAddress, readReturn } from './provider'
import { maskID } from './remembered'

test.each([
  ['anna', 'anna'],
  ['anna@site.example', 'a...@s..e.example'],
  ['анна.к@почта.рф', 'а.....@п...а.рф'],
  ['a@b.cc', 'a@b.cc'],
  ['.anna@site.example', '.anna@site.example'],
])('%s is remembered as %s', (id, masked) => expect(maskID(id)).toBe(masked))

test('only the answer to a request of this tab signs in through the provider, and only once', () => {
  installCoreParams({ id: 'ludr', webClientId: 'client-1' })
  const tab = memoryStorage<TabKeys>()
  const state = new URL(providerAddress(tab, 'https://www.site.example')!).searchParams.get('state')!
  const back = (given: string) => new URLSearchParams({ access_token: 'a', state: given })
  // A return on another path is turned down without using up the state: the next step still
  // succeeds with it.
  expect(readReturn('/other', back(state), tab)).toBeUndefined()
  expect(readReturn('/googleauth', back(state), tab)).toEqual({
    provider: 'google',
    type: 'online',
    result: { access_token: 'a', state },
  })
  expect(readReturn('/googleauth', back(state), tab)).toBeUndefined()
  // A new request is opened first, so the forged state fails with a request pending.
  providerAddress(tab, 'https://www.site.example')
  expect(readReturn('/googleauth', back('forged'), tab)).toBeUndefined()
})
