/*
 * Plays whole video calls on a test table, with an in-memory client in place of the real one and a
 * clock that the tests advance. Apart from the one on a late camera, the tests get their table
 * from videoTable, feed it records, wait in joined for the expected number of clients, and check
 * what was sent, what the client was asked for or what stands on the page. Spies and stored
 * choices are undone when a test finishes, since they would reach into the next.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { tabStored } from '../../base/storage'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { defineModules } from '../../runtime/modules/loader'
import { makeTable } from '../table.fixture'
import * as join from './join'
import { LivekitRoom } from './livekit-room'
import { FakeRoom } from './room.fixture'
import { DUPLICATE } from './room-client'
import '../../styles/video.css'

/**
 * Feeding this plain game after one with media switches video off.
 */
const GAME = { id: 'bridge', type: 'bridge', sides: 4 }
const WITH_VIDEO = { game: { ...GAME, media: { mode: 'all' } } }

/** The user is 7, on seat 1. */
async function videoTable(players = '6,7,8,9', speaking: readonly string[] = []) {
  const t = await makeTable({ uid: '7', records: { game: GAME, players } })
  const clients: FakeRoom[] = []
  class Client extends FakeRoom {
    constructor() {
      super()
      clients.push(this)
      // Published before anybody can listen, so the room gets no event for these speakers and has
      // to find them by itself.
      for (const id of speaking) this.publish(id, 'audio')
    }
  }
  // The module's own functions stay; only the loading of the client is replaced.
  defineModules({ 'mods/livekit': async () => ({ ...join, loadClient: async () => Client }) })
  // A real EventTarget, so that a test can change the state and dispatch the change to whoever
  // listens.
  const permission = Object.assign(new EventTarget(), { state: 'granted' })
  const query = vi.spyOn(navigator.permissions, 'query').mockResolvedValue(permission as PermissionStatus)
  onTestFinished(() => {
    query.mockRestore()
    tabStored.remove('mediaMine')
  })
  // The payload goes in the middle part, with exp in seconds, whereas the clock counts
  // milliseconds.
  const issue = (seconds: number, canPublish = true) => {
    t.reply = { token: `x.${btoa(JSON.stringify({ exp: t.clock.now() / 1000 + seconds, video: { canPublish } }))}.y` }
  }
  const joined = async (count: number) => {
    // Waits for the exact number of clients, so one room too many fails as surely as one too few.
    await expect.poll(() => clients.length === count && t.game.video.mediaRoom?.isConnected).toBe(true)
    await t.settle()
    return clients.at(-1)!
  }
  issue(3600)
  return {
    t,
    issue,
    joined,
    permission,
    video: t.game.video,
    tokens: () => t.sent.filter(line => line.includes('gettoken')).length,
  }
}

test('a token about to expire is asked for once more, and then not until video is switched off and on', async () => {
  const { t, issue, joined, tokens } = await videoTable()
  // Nine seconds are less than the margin of ten in isTokenExpired, so this token is turned down
  // and another asked for; eleven would do.
  issue(9)
  await t.feed(WITH_VIDEO)
  await expect.poll(tokens).toBe(2)
  await t.settle()
  issue(11)
  // A usable token is now on offer, yet a mere change of the game must not ask for it.
  await t.feed({ game: { ...WITH_VIDEO.game, title: 'again' } })
  expect(tokens()).toBe(2)
  await t.feed({ game: GAME })
  await t.feed(WITH_VIDEO)
  const client = await joined(1)
  await t.feed({ game: GAME })
  expect([client.isConnected, document.querySelector('.videoholder')]).toEqual([false, null])
})

test('a lost room is joined again, but not the sixth time in a minute', async () => {
  const { t, joined, tokens, video } = await videoTable()
  await t.feed(WITH_VIDEO)
  for (let loss = 1; loss <= 6; loss++) {
    await (await joined(loss)).disconnect('SIGNAL_CLOSE')
    await t.clock.advance(2000)
  }
  // Six tokens are the first entry and five returns; the sixth loss brings no seventh.
  expect([tokens(), video.mediaRoom]).toEqual([6, undefined])
})

test('whoever joins again hears those who speak there already, and is heard', async () => {
  const { t, joined } = await videoTable('6,7,8,9', ['8'])
  await t.feed(WITH_VIDEO)
  await (await joined(1)).disconnect('SIGNAL_CLOSE')
  await t.clock.advance(2000)
  const client = await joined(2)
  expect([client.asked, client.isSending('audio')]).toEqual([['take audio 8'], true])
})

test('while I am in the call from another window the table waits, and takes over when told to', async () => {
  const { t, joined, tokens, video } = await videoTable()
  await t.feed({ ...WITH_VIDEO, mediapublished: { video: ['7'], audio: [] } })
  expect([tokens(), video.isElsewhere]).toEqual([0, true])
  video.useHere()
  await (await joined(1)).disconnect(DUPLICATE)
  // Well past the 2000 ms within which the other losses are answered, so an unwanted return would
  // have shown.
  await t.clock.advance(5000)
  expect([tokens(), video.isElsewhere]).toEqual([1, true])
  video.useHere()
  // Still one: taking over connects again without a second client having been made.
  await joined(1)
  expect(video.isElsewhere).toBe(false)
})

test('with camera and microphone blocked the room waits, and is entered once the browser allows them', async () => {
  const { t, joined, permission, video } = await videoTable()
  permission.state = 'denied'
  await t.feed(WITH_VIDEO)
  await expect.poll(() => video.mediaRoom?.cameraDenied).toBe(true)
  expect(video.mediaRoom?.isConnected).toBe(false)
  permission.state = 'granted'
  permission.dispatchEvent(new Event('change'))
  await joined(1)
  expect([video.myRoom?.myCamera, video.myRoom?.myMicrophone, video.myRoom?.cameraDenied]).toEqual([true, true, false])
})

test.each([
  ['a microphone alone', ['audio'], /livekit_publish .* data="a"$/],
  ['neither camera nor microphone', [], /livekit_publish item=\d+$/],
])('whoever has %s joins with that', async (_, owned, published) => {
  const { t, joined, permission } = await videoTable()
  permission.state = 'prompt'
  const open = async (kinds: object) => {
    // Asking for both kinds fails if one is missing, so joining has to get by with what is left.
    if (Object.keys(kinds).every(kind => owned.includes(kind))) return new MediaStream()
    throw new DOMException('', 'NotFoundError')
  }
  const media = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(open as never)
  // Opens the device first, so that a missing one fails here too instead of being published.
  const publish = vi.spyOn(FakeRoom.prototype, 'setDevice').mockImplementation(async function (this: FakeRoom, kind) {
    await open({ [kind]: true })
    this.publish(this.identity, kind)
  })
  onTestFinished(() => [media, publish].forEach(spy => spy.mockRestore()))
  await t.feed(WITH_VIDEO)
  await joined(1)
  expect(t.sent.at(-1)).toMatch(published)
  expect(document.querySelector('.toast')?.textContent).not.toContain('Video_nodevice')
})

test('a device that the user has switched off stays off, whatever the browser allows meanwhile', async () => {
  const { t, joined, permission, video } = await videoTable()
  await t.feed(WITH_VIDEO)
  const client = await joined(1)
  const room = video.mediaRoom!
  await room.setMyStream('audio', false)
  // It opens once the user has answered the browser, and by then they have thought better of it.
  const answer = Promise.withResolvers<void>()
  // Taken before the spy replaces it, or the call below would reach the mock itself.
  const { setDevice } = FakeRoom.prototype
  const open = vi.spyOn(FakeRoom.prototype, 'setDevice').mockImplementation(async function (this: FakeRoom, kind, on) {
    if (on) await answer.promise
    await setDevice.call(this, kind, on)
  })
  onTestFinished(() => open.mockRestore())
  // Neither is awaited yet: the switching on still hangs on the answer when the switching off and
  // the permission change arrive.
  const switched = [room.setMyStream('audio', true), room.setMyStream('audio', false)]
  permission.dispatchEvent(new Event('change'))
  answer.resolve()
  await Promise.all(switched)
  await t.settle()
  expect([client.isSending('audio'), client.isSending('video')]).toEqual([false, true])
})

test('a camera that opens only after the end of a call is closed at once', async () => {
  // A canvas yields a real video track without a camera, and its readyState shows whether it was
  // stopped.
  const [track] = document.createElement('canvas').captureStream().getVideoTracks()
  const media = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(new MediaStream([track!]))
  onTestFinished(() => media.mockRestore())
  // This room was never connected, which stands for a call already over.
  await new LivekitRoom().setDevice('video', true)
  expect([media.mock.calls.length, track!.readyState]).toEqual([1, 'ended'])
})

test('a viewer publishes nothing, and gets a new room on sitting down, and another on getting up', async () => {
  const { t, issue, joined } = await videoTable('6,*,8,9')
  issue(3600, false)
  await t.feed(WITH_VIDEO)
  expect((await joined(1)).isSending('audio')).toBe(false)
  issue(3600)
  await t.feed({ players: '6,7,8,9' })
  const seated = await joined(2)
  expect(t.sent.at(-1)).toMatch(/^type=livekit_publish .* data="va"$/)
  issue(3600, false)
  await t.feed({ players: '6,*,8,9' })
  expect((await joined(3)).isSending('audio')).toBe(false)
  expect(seated.isConnected).toBe(false)
})

test('whoever signs out leaves the room, and the next person joins in their own name', async () => {
  const { t, issue, joined } = await videoTable('6,5,8,9')
  issue(3600, false)
  await t.feed(WITH_VIDEO)
  const former = await joined(1)
  Bus.fire('loggedout')
  expect(former.isConnected).toBe(false)
  session.uid = '10'
  Bus.fire('loggedin')
  await joined(2)
})

test('the screen and the silence stop what must not come, and the silence is not kept as a choice', async () => {
  const { t, joined, video } = await videoTable()
  await t.feed(WITH_VIDEO)
  const client = await joined(1)
  // In the seat order 6, 7, 8, 9 the groups 02 and 13 put 8 behind the screen and leave 9 with the
  // user; 50 has no seat.
  for (const id of ['8', '9', '50']) for (const kind of ['video', 'audio'] as const) client.publish(id, kind)
  await t.feed({ mediagroups: ['02', '13'] })
  // Sound stops at once, the picture only 320 ms later, when its tile has faded.
  expect(client.asked).toEqual(['pause audio 8'])
  await t.clock.advance(500)
  expect(client.asked.splice(0)).toEqual(['pause audio 8', 'pause video 8'])
  expect([...document.querySelectorAll<HTMLElement>('.videoholder[data-out]')].map(tile => tile.dataset.id)).toEqual([
    '8',
  ])

  video.mediaRoom!.nearbyMute(true, '9')
  await t.clock.advance(150)
  // 8 is missing here because its sound was paused already and is not paused twice.
  expect([client.isSending('audio'), client.asked.splice(0)]).toEqual([false, ['pause audio 9', 'pause audio 50']])
  await video.mediaRoom!.setMyStream('video', false)
  // The microphone is silent now, but mic stays true: only the camera was switched off by choice.
  expect(tabStored.json('mediaMine')).toEqual({ cam: false, mic: true })
  await video.mediaRoom!.setMyStream('audio', true)
  await t.clock.advance(150)
  // Switching the microphone on ends the silence for 9 and 50, while 8 stays paused behind the
  // screen.
  expect([client.isSending('audio'), client.asked]).toEqual([true, ['resume audio 9', 'resume audio 50']])
})

test('who becomes the teacher hears every group at once', async () => {
  const { t, joined } = await videoTable()
  await t.feed({ ...WITH_VIDEO, mediagroups: ['02', '13'] })
  const client = await joined(1)
  client.publish('8', 'audio')
  // Drops what was asked while 8 was still behind the screen, so that only the effect of the new
  // teacher is left to see.
  client.asked.length = 0
  await t.feed({ game: { ...WITH_VIDEO.game, teacher: '7' } })
  expect(client.asked).toEqual(['resume audio 8'])
})

test('the screen still stands when video is switched off and on', async () => {
  const { t, joined, video } = await videoTable()
  await t.feed({ ...WITH_VIDEO, mediagroups: ['02', '13'] })
  await joined(1)
  await t.feed({ game: GAME })
  // The groups are not fed again, so they must have been kept while video was off.
  await t.feed(WITH_VIDEO)
  await joined(2)
  expect(['8', '9'].map(id => video.mediaRoom!.allows(id, 'audio'))).toEqual([false, true])
})

test('a microphone that was off stays off when the silence beside a neighbour ends', async () => {
  const { t, joined, video } = await videoTable()
  await t.feed(WITH_VIDEO)
  const client = await joined(1)
  await video.mediaRoom!.setMyStream('audio', false)
  for (const isQuiet of [true, false]) {
    video.mediaRoom!.nearbyMute(isQuiet, '9')
    await t.clock.advance(150)
  }
  expect([client.isSending('audio'), client.isSending('video')]).toEqual([false, true])
})

test('whoever signs out while the token is on its way joins no room', async () => {
  const { t, video, tokens } = await videoTable()
  // The usable token prepared by videoTable is held back and delivered only after the sign-out.
  const { reply } = t
  const answer = Promise.withResolvers<Reply>()
  t.reply = answer.promise
  await t.feed(WITH_VIDEO)
  await expect.poll(tokens).toBe(1)
  Bus.fire('loggedout')
  answer.resolve(await reply)
  await t.settle()
  expect(video.mediaRoom).toBeUndefined()
})
