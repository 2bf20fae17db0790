/*
 * Runs Updates and Push in made-up worlds, where the plugins are fakes, the storage is in memory
 * and time moves only when a test advances the clock. Each case builds a fresh object and
 * overrides just the members it is about. What is checked is mostly the list of calls that reached
 * the fakes, so their order and number matter as well as their presence.
 */
import { describe, expect, test, vi } from 'vitest'
import { ManualClock } from '../../base/clock'
import { deployment } from '../../base/deployment'
import { memoryStorage } from '../../base/storage'
import type { Bundle, PushNotice, PushPlugin, Updater } from './plugins'
import { Push, type PushWorld } from './push'
import { signedDescriptor } from './signing.fixture'
import { Updates, type UpdateWorld } from './updates'

describe('an update', () => {
  const GOOD = signedDescriptor('release', '10', 'aa')

  // The columns are the title, the changed members of the world, the descriptor's text, the
  // checksum the updater claims for the downloaded file, the result and the updater's steps in
  // order. In the third row the descriptor is signed for "aa" while the download reports "bb", so
  // the bundle is fetched and then deleted.
  test.each<[string, Partial<UpdateWorld>, string, string, unknown, string[]]>([
    ['that is signed runs at the next start', {}, GOOD, 'aa', true, ['download', 'next']],
    ['is not looked for when the build is as new', { build: 10 }, GOOD, 'aa', 'noupdates', []],
    ['with other bytes is deleted', {}, GOOD, 'bb', undefined, ['download', 'delete']],
    ['signed as another build is refused', {}, signedDescriptor('release', '8', 'aa'), 'aa', undefined, []],
    ['is refused where no key is set', { key: undefined }, GOOD, 'aa', undefined, []],
    [
      'is offered at once in a test build',
      { channel: 'debug' },
      signedDescriptor('debug', '10', 'aa'),
      'aa',
      true,
      ['download', 'next', 'offer'],
    ],
  ])('%s', async (_, differences, descriptor, checksum, result, expected) => {
    const steps: string[] = []
    const bundle: Bundle = { id: 'new', version: '10', status: 'success', checksum }
    // Notes its name when it is called, not when it is made. The bundle it returns matters for
    // download, the one step here whose type promises a bundle.
    const step = (name: string) => async () => {
      steps.push(name)
      return bundle
    }
    const updater: Updater = {
      addListener() {},
      notifyAppReady: async () => {},
      current: async () => ({ bundle: { id: 'old', version: '9', status: 'success' } }),
      list: async () => ({ bundles: [] }),
      download: step('download'),
      delete: step('delete'),
      next: step('next'),
      set: step('set'),
    }
    // The world is on build 9 and the server offers 10, so there is something to fetch unless a
    // row says otherwise, as the one with build 10 does.
    const updates = new Updates({
      clock: new ManualClock(),
      updater,
      build: 9,
      channel: 'release',
      folder: '/',
      key: deployment.bundleKey,
      // One fake serves both files: the build number, with a line break after it, and the
      // descriptor for any other address.
      getText: async address => (address.includes('build.txt') ? '10\n' : descriptor),
      showState() {},
      offer: async () => void steps.push('offer'),
      ...differences,
    })
    expect([await updates.checkAppUpdate(), steps]).toEqual([result, expected])
  })
})

describe('push', () => {
  const DAY = 86_400_000

  // Starts a Push whose system permission is the given one, both when it is looked up and when it
  // is requested. The differences are spread last, so they replace the spies too.
  async function start(receive: string, differences: Partial<PushWorld> = {}) {
    const clock = new ManualClock()
    // Holds one listener per event, which is enough because Push adds one for each.
    const listeners: Record<string, (value: never) => void> = {}
    const delivered: PushNotice[] = [{ id: '1' }, { id: '2' }]
    const plugin = {
      addListener: (event, listener) => (listeners[event] = listener),
      checkPermissions: async () => ({ receive }),
      requestPermissions: async () => ({ receive }),
      register: async () => {},
      getDeliveredNotifications: async () => ({ notifications: delivered }),
      removeDeliveredNotifications: vi.fn(async () => {}),
      removeAllDeliveredNotifications: async () => {},
    } satisfies PushPlugin
    const spies = {
      call: vi.fn(async (_method: string) => ({ ok: true })),
      ask: vi.fn(async () => false),
      showNotice: vi.fn(),
    }
    const push = new Push({
      clock,
      plugin,
      stored: memoryStorage(),
      person: () => '17',
      language: () => 'en',
      stateChanged() {},
      isChatInFront: async id => id === '18',
      tapped() {},
      openSettings: undefined,
      adviseSettings() {},
      ...spies,
      ...differences,
    })
    await push.start()
    // Plays an event of the plugin. Advancing by 0 moves no time, but awaiting it gives the
    // promises that the listener has started a turn.
    const tell = (event: string, value: object) => {
      listeners[event]?.(value as never)
      return clock.advance(0)
    }
    return { push, clock, plugin, tell, ...spies }
  }

  test.each([
    ['prompt', 7],
    ['denied', 14],
  ])('in state %s the user is left alone for %i days', async (state, days) => {
    const { push, clock, ask } = await start(state)
    // The pauses add up: for 7 days the questions fall on days 0, 6 and 8. Day 0 asks, day 6 is
    // too early, and day 8 asks again, which makes two. For 14 days they fall on 0, 13 and 15.
    for (const pause of [0, days - 1, 2]) {
      await clock.advance(pause * DAY)
      await push.askPushPermission('queue')
    }
    expect(ask).toHaveBeenCalledTimes(2)
  })

  test('the service hears of a device once, and never of a guest', async () => {
    for (const [person, methods] of [
      ['17', ['register', 'report', 'unregister']],
      [undefined, []],
    ] as const) {
      // The token causes "register" and, through the new state, "report". The login repeats
      // neither, as person, token, language and state are unchanged. A guest gets past none of the
      // checks for a person, and the logout finds nothing to take back.
      const { push, tell, call } = await start('granted', { person: () => person })
      await tell('registration', { value: 'token' })
      await push.loggedIn()
      push.loggedOut()
      expect(call.mock.calls.map(([method]) => method)).toEqual(methods)
    }
  })

  test('a device whose user left without a line is taken off the list by the next page', async () => {
    const stored: PushWorld['stored'] = memoryStorage()
    const { push, tell, call } = await start('granted', { stored })
    await tell('registration', { value: 'token' })
    // Set only now, so that the registration has succeeded and just the sign-out fails. The token
    // then stays in the storage as pushLeft.
    call.mockRejectedValue(new Error('not connected'))
    push.loggedOut()
    // Both rounds share the storage. The first page finds the token, and the answer to its call
    // removes it, so the second has nothing to send.
    for (const methods of [['unregister'], []]) {
      const next = await start('granted', { stored, person: () => undefined })
      await next.clock.advance(0)
      expect(next.call.mock.calls.map(([method]) => method)).toEqual(methods)
    }
  })

  test('a device whose registration got no answer is taken off the list, however late that comes', async () => {
    const stored: PushWorld['stored'] = memoryStorage()
    const { push, tell, call, clock } = await start('granted', { stored })
    let answer = (_: { ok: boolean }) => {}
    // The first call, which is "register", waits for the test to answer it; the later ones are
    // never answered.
    call.mockReturnValueOnce(new Promise(resolve => (answer = resolve))).mockReturnValue(new Promise(() => {}))
    await tell('registration', { value: 'token' })
    push.loggedOut()
    // The answer comes after the sign-out has cleared the registered key. Push must then leave
    // pushLeft alone, or the device would stay on the list of somebody who has left.
    answer({ ok: true })
    await clock.advance(0)
    expect([call.mock.lastCall?.[0], stored.get('pushLeft')]).toEqual(['unregister', 'token'])
  })

  test('who signs in next, or again, is registered anew', async () => {
    let person = '17'
    const { push, tell, call } = await start('granted', { person: () => person })
    await tell('registration', { value: 'token' })
    // Clearing drops the calls made so far, the sign-out's "unregister" among them, and keeps the
    // spy's answer.
    const told = async () => {
      call.mockClear()
      await push.loggedIn()
      return call.mock.calls.map(([method]) => method)
    }
    person = '18'
    expect(await told()).toEqual(['register', 'report'])
    push.loggedOut()
    // The sign-out forgets the registration but not the last report, so the same person in the
    // same state causes no second "report".
    expect(await told()).toEqual(['register'])
    expect(await told()).toEqual([])
  })

  test('a token that does not come is reported', async () => {
    const { push, clock } = await start('granted')
    // As long as Push waits for a token after the permission is granted; a shorter step would
    // leave the state unset.
    await clock.advance(20_000)
    expect(push.state).toBe('timeout')
  })

  test('a message is shown unless its chat is in front, and goes when the chat is opened', async () => {
    const { push, tell, showNotice, plugin } = await start('granted')
    await tell('pushNotificationReceived', { id: '1', title: 'Boris', data: { collapse: 'chat_18' } })
    await tell('pushNotificationReceived', { id: '2', title: 'Bob', body: 'Hi', data: { collapse: 'chat_19' } })
    // Chat 18 was in front, so its notice was never put among the waiting ones and opening it
    // removes nothing. Chat 19 removes notice 2 alone, though both are delivered.
    for (const key of ['chat_18', 'chat_19']) await push.originOpened(key)
    expect(showNotice.mock.calls).toEqual([['Bob; Hi']])
    expect(plugin.removeDeliveredNotifications.mock.calls).toEqual([[{ notifications: [{ id: '2' }] }]])
  })
})
