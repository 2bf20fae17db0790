/*
 * Checks the back step, the client's own history entry and the sender rules for messages against
 * the real history of a browser page. The listeners start once, and the tests then share one
 * history, `env` and set of slots, so their order counts: a test expects the entry 'my' in front
 * when it begins. The router's test has to stay last, since it leaves the lower entry in front and
 * `routed` is never cleared.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { Bus } from '../base/bus'
import { env } from '../base/env'
import { markup } from '../base/markup'
import { fillSlot } from '../base/slots'
import { goBack, replaceLocation, setHash, setMyLocation, startHistory } from './history'
import { closeDropDown, dropDownMenu } from './kit/dropdown'
import { closeBigWindows, makeBigWindow } from './kit/windows'
import { startMessages } from './messages'

const address = location.href
const back = vi.fn(() => true)

beforeAll(() => {
  fillSlot('goBackInCore', back)
  startHistory()
  startMessages()
})
afterEach(() => {
  closeBigWindows(true)
  back.mockClear()
})
afterAll(() => history.replaceState(null, '', address))

test('a back step closes the top window first, then leads back in the client, and the place is written after it', async () => {
  const window = makeBigWindow('One')
  await window.show()
  setMyLocation('/t/7')
  history.back()
  // The browser steps back and forward again after the call has returned, hence the poll: the
  // lower entry is in front until onStep() has closed the window and returned to 'my'.
  await expect.poll(() => [window.open, history.state, location.pathname]).toEqual([false, 'my', '/t/7'])
  expect(back).not.toHaveBeenCalled()
  history.back()
  await expect.poll(() => [back.mock.calls.length, history.state, location.pathname]).toEqual([1, 'my', '/t/7'])
  // While this runs the lower entry is in front, so '/t/8' waits in `pending` and is written when
  // the step forward reaches 'my'. Written at once, it would land on the wrong entry.
  back.mockImplementationOnce(() => {
    setMyLocation('/t/8')
    return true
  })
  history.back()
  await expect.poll(() => [history.state, location.pathname]).toEqual(['my', '/t/8'])
})

test('after a back step that led nowhere, whoever goes on has the next one for the client', async () => {
  back.mockReturnValueOnce(false)
  history.back()
  await expect.poll(() => history.state).not.toBe('my')
  // The refused step left the lower entry in front and a click listener that runs once; this click
  // takes the page back to 'my'.
  document.body.click()
  await expect.poll(() => history.state).toBe('my')
})

test('a page that is loaded again has one entry of its own, as before', () => {
  const { length, state } = history
  // The state is 'my' already, so no entry is pushed, and the same `onStep` added twice still
  // listens once.
  startHistory()
  expect([state, history.length]).toEqual(['my', length])
})

test('a back step closes an open menu and goes no further', () => {
  dropDownMenu(markup`<button>One</button>`)
  expect([goBack(), closeDropDown(), back.mock.calls.length]).toEqual([true, false, 0])
})

test('the hash changes in place and leaves the place of the client writable', () => {
  const { length } = history
  setHash('frame_5')
  expect(location.hash).toBe('#frame_5')
  setHash('')
  setMyLocation('/t/9')
  expect([location.hash, location.pathname, history.length]).toEqual(['', '/t/9', length])
})

test('an address that is opened with another hash is no step back, and leads to its place', async () => {
  const navigate = vi.fn()
  fillSlot('navigate', navigate)
  // The browser adds an entry with the state null. onStep() keeps its full address, goes back from
  // it and sets up both entries anew, which drops the one with the hash; then `navigate` gets the
  // address.
  location.hash = 'crells'
  await expect.poll(() => navigate.mock.calls).toEqual([[expect.stringMatching(/#crells$/)]])
  expect([history.state, location.hash, back.mock.calls.length]).toEqual(['my', '', 0])
})

test('a window that waits for an answer keeps the back step to itself', async () => {
  const window = makeBigWindow({ id: 'asks' }, '')
  window.innerHTML = '<button data-closeselect="cancel"></button>'
  await window.show()
  expect([goBack(), window.open, back.mock.calls.length]).toEqual([true, true, 0])
})

test('messages are taken by their sender', () => {
  env.CLIENTHOST = 'https://client.ludrano.localhost'
  const fired = vi.spyOn(Bus, 'received')
  const post = (data: unknown, origin: string) => dispatchEvent(new MessageEvent('message', { data, origin }))
  post('loggedin', location.origin)
  post('signout', 'https://evil.example')
  // The client host's pages may only close windows and open places.
  post('signout', 'https://client.ludrano.localhost')
  dispatchEvent(new MessageEvent('message', { data: 'signout', origin: 'null', source: window.parent }))
  expect(fired.mock.calls.map(([name]) => name)).toEqual(['loggedin'])
  fired.mockRestore()
})

test('a page in a frame leaves by a place', async () => {
  const went = vi.fn()
  const end = Bus.on('golocation', went)
  const post = () => dispatchEvent(new MessageEvent('message', { data: 'openurl /tour/77', origin: location.origin }))
  post()
  const window = makeBigWindow('Frame')
  await window.show()
  post()
  // The same message was posted without a window and with one, yet one call is expected, and the
  // window is closed after it.
  expect([went.mock.calls, window.open]).toEqual([[['77']], false])
  end()
})

test('where a router writes the address, a back step leads back on its page, and from home nowhere', async () => {
  const navigate = vi.fn((address: string) => address === '-1' && replaceLocation('/'))
  fillSlot('navigate', navigate as (address?: string) => unknown)
  Object.assign(env, { ROUTING: true, _rootPath: '' })
  back.mockReturnValue(false)
  replaceLocation('/t/77')
  expect([history.state, location.pathname]).toEqual(['my', '/t/77'])
  // For '/t/77' `routed.isHome` is false, so `navigate` gets '-1' and writes '/', which waits in
  // `pending` until 'my' is in front. At '/' it is true, and the next step stays on the lower
  // entry without asking `navigate`.
  history.back()
  await expect.poll(() => [history.state, location.pathname]).toEqual(['my', '/'])
  history.back()
  await expect.poll(() => history.state).not.toBe('my')
  expect(navigate.mock.calls).toEqual([['-1']])
  env.ROUTING = false
})
