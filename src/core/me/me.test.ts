/*
 * Tests how records are tied to the user they came for, how payments are judged before and after
 * they are known, and how waiting sign-ins are settled. The gate is played by spies: the listener
 * that followGateUser registers is caught, and becomes() calls it to act out a sign-in. The
 * modules keep their state between tests, so the hooks reset the session, the owned members and
 * the payment request around each one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ManualClock } from '../../base/clock'
import { env } from '../../base/env'
import { fillSlot } from '../../base/slots'
import { session } from '../../gate/session'
import type { AuthEvent } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { core } from '../state'
import { fillMine, followGateUser, forgetFormerUser } from './owner'
import { forgetPaysRequest, isClubPayer, isHallPayer, isPremium, paysKnown } from './payments'
import { readPays } from './read'
import { authCompleted, forceWaitAuth } from './sign-in'

let clock: ManualClock
let signIn: (event: AuthEvent) => void
const call = vi.spyOn(wsGate, 'call')

beforeEach(() => {
  clock = new ManualClock()
  call.mockReset().mockResolvedValue({ ok: true })
  vi.spyOn(wsGate, 'on').mockImplementation((name, listener) => {
    if (name === 'auth') signIn = listener as typeof signIn
    return () => {}
  })
  followGateUser()
  forgetPaysRequest(clock)
})
afterEach(() => {
  session.uid = undefined
  env.ISCONNECTED = false
  // Has to follow the clearing of session.uid: with a user still set, forgetFormerUser would keep
  // that user's members for the next test.
  forgetFormerUser()
})

/** What the sign-in chain does with the gate's answer. */
function becomes(uid: string): void {
  signIn({ ok: true, uid, token: 't' })
  session.uid = uid
  env.ISCONNECTED = true
}

describe('a change of user', () => {
  test('takes what belonged to the former one, and leaves what came for the new one already', () => {
    becomes('17')
    fillMine('myFriends', new Map([['5', '']]))
    fillMine('myBans', 'chat')
    fillMine('ADMIN', (env.ADMIN = true))
    becomes('18')
    fillMine('myFriends', new Map([['6', '']]))
    // myFriends was filled again under 18 and stays; myBans and ADMIN still belong to 17 and go
    // back to their empty values.
    forgetFormerUser()
    expect([core.ADMIN, env.ADMIN]).toEqual([false, false])
    expect([[...core.myFriends.keys()], core.myBans]).toEqual([['6'], ''])
    session.uid = undefined
    forgetFormerUser()
    expect(core.myFriends.size).toBe(0)
  })
})

describe('payments', () => {
  const pay = (value: object) => fillMine('pays', readPays(value))

  test('until they are known everybody counts as a payer, and the service is asked once', async () => {
    const reports: string[] = []
    fillSlot('bugReport', text => void reports.push(text))
    expect([isPremium(), isHallPayer('bridge'), isClubPayer()]).toEqual([true, true, true])
    expect(call).not.toHaveBeenCalled()
    becomes('17')
    // Two questions in a row send one getme, because the first sets the asked flag.
    expect([isPremium(), isPremium()]).toEqual([true, true])
    expect(call.mock.calls.map(([line]) => line)).toEqual(['ludrano.DO type=getme'])
    // 3000 ms is the whole grace period; pays is still missing at its end, so the report goes out.
    await clock.advance(3000)
    expect(reports).toEqual(['pays field not received while logged in'])
  })

  test('a premium runs out; halls are paid for one by one', () => {
    becomes('17')
    // One millisecond past its end the premium no longer counts, yet the user is still a club
    // payer, and of the two halls just the listed one is open.
    pay({ premium: clock.now() - 1, halls: ['bridge'] })
    expect([paysKnown(), isPremium(), isClubPayer(), isHallPayer('bridge'), isHallPayer('poker')]).toEqual([
      true,
      false,
      true,
      true,
      false,
    ])
    pay({ premium: String(clock.now() + 1) })
    expect([isPremium(), isHallPayer('poker')]).toEqual([true, true])
    pay({ premium: 0, halls: [] })
    expect([isPremium(), isClubPayer()]).toEqual([false, false])
  })
})

// The difference is added to the premium's end before comparing: now + 5000 >= now is paid, now -
// 5000 is not.
test.each([
  [5000, true],
  [-5000, false],
])("a premium's end is read by the service's clock, %i ms behind ours", (behind, isPaid) => {
  becomes('17')
  fillMine('pays', readPays({ premium: clock.now() }))
  env.TIMESERVERDIFF = behind
  expect(isPremium()).toBe(isPaid)
  env.TIMESERVERDIFF = 0
})

test('what waits for a sign-in is told when something else has taken its place', async () => {
  const [earlier, later] = [forceWaitAuth(), forceWaitAuth()]
  authCompleted()
  expect(await Promise.all([earlier, later])).toEqual([false, true])
})
