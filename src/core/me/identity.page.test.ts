import { expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { login, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { followIdentity } from './identity'

test.each([
  ['-5', { type: 'uuid' }, ['leave item=game_31', 'logout']],
  // They may go on playing on another device.
  ['18', {}, ['logout']],
])('who was here as %s tells the service, before somebody else signs in, that %j: %j', (uid, raw, expected) => {
  followIdentity()
  const sent: string[] = []
  vi.spyOn(wsGate, 'uid', 'get').mockReturnValue(uid)
  vi.spyOn(wsGate, 'login').mockImplementation(() => wsGate)
  vi.spyOn(wsGate, 'call').mockImplementation(async line => sent.push(line.replace(/^.* type=| focus=.*$/g, '')))
  login({ uid, provider: 'socket', raw })
  // The service may name a table by its number alone.
  session.dynamic.plays = { 31: {} }
  Bus.fire('authjson', { uid: '17', token: 't' })
  expect(sent).toEqual(expected)
})
