/*
 * Moves a clock by hand and checks which presses still reach a click handler after what stands
 * under the pointer has changed. A typical test shows a control, calls `beforeChange` so that
 * press.ts pictures it, puts something else in its place and waits a frame, which dates the
 * picture. Then it moves `now` and sends a pointerdown and a click; what `judge` swallows never
 * gets to `heard`. The pictures and the last counted press live in press.ts and outlast a test, so
 * time alone keeps the tests apart.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { wsGate } from '../../gate/ws-gate'
import { beforeChange, watchPresses } from './press'
import { makeBigWindow } from './windows'

const scope = new Scope()
const heard = vi.fn<(words: string) => void>()
let now = 0
beforeAll(() => watchPresses(scope))
afterAll(() => scope.end())
// The jump is longer than LONGEST_PRESS_MS, 10,000, so the next `beforeChange` drops the pictures
// left over, and longer than DOUBLE_MS, so no earlier press has its other half here.
beforeEach(() => {
  // What a former test has pressed is long over.
  now += 60_000
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => now)
})
afterEach(() => {
  vi.restoreAllMocks()
  heard.mockReset()
  document.body.replaceChildren()
})

const frame = () => new Promise(resolve => requestAnimationFrame(() => resolve(0)))

/** All stand at one place: "Check" is a button, "<A" a card, "" nothing. */
function put(text: string, marks = 'data-decides'): void {
  const tag = text.startsWith('<') ? 'i draggable_old' : 'button'
  const place = 'style="position:fixed;display:block;left:0;top:0;width:80px;height:40px"'
  document.body.innerHTML =
    text && `<div ${marks}><${tag} ${place}>${text.replace('<', '')}</${tag.split(' ')[0]}></div>`
  document.querySelector('button')?.addEventListener('click', event => heard((event.target as Element).textContent))
}

async function change(text: string, marks?: string): Promise<void> {
  // The picture must be taken before the new text stands there. Its frame callback is requested
  // before that of `frame`, so `shownAt` is set once this resolves.
  beforeChange()
  put(text, marks)
  await frame()
}

const target = () => document.elementFromPoint(20, 20) ?? document.body
const down = () => target().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
/**
 * The detail is 1 because `judge` takes an untrusted click with 0 for one made by code and lets it
 * pass.
 */
const up = (detail = 1, pointerType = 'mouse') =>
  target().dispatchEvent(new PointerEvent('click', { bubbles: true, detail, pointerType, clientX: 20, clientY: 20 }))
const press = (...hand: Parameters<typeof up>) => [down(), up(...hand)]

/**
 * Over an empty place the picture holds no spot, so `read` stays empty and the press counts after
 * 1 ms. A card gives one spot with an empty meaning, which differs from that of "Yes", so 100 ms
 * are too few.
 */
const CHANGES: [what: string, before: string, after: string, ms: number, counts: boolean][] = [
  ['says something else', 'Check', 'Call', 290, false],
  ['says something else and could be read', 'Check', 'Call', 310, true],
  ['says the same', 'Check', 'Check', 1, true],
  ['appears where nothing could be pressed', '', 'Call', 1, true],
  ['covers a card', '<A', 'Yes', 100, false],
]
test.each(CHANGES)('a control that %s', async (_, before, after, ms, counts) => {
  put(before)
  await change(after)
  now += ms
  press()
  expect(heard.mock.calls).toEqual(counts ? [[after]] : [])
})

test('in a page that never rests, too, a control counts as soon as it could be read', async () => {
  put('Check')
  await change('Call')
  // Changes within 50 ms share a picture. Counted from the first change, the picture of "Check" is
  // reused at 20 and 40 and keeps 40 as its `shownAt`; those from 60 on show "Call". The press at
  // 350 comes 310 ms after that 40, so "Check" no longer matters.
  for (let ms = 0; ms < 340; ms += 20) {
    now += 20
    await change('Call')
  }
  now += 10
  press()
  expect(heard).toHaveBeenCalledOnce()
})

test('a finger that the platform takes to the nearest control presses that one, not its neighbour', async () => {
  const place = (top: number) => `style="position:fixed;left:0;top:${top}px;width:80px;height:20.6px"`
  document.body.innerHTML = `<div data-decides><a ${place(0)}>Ann</a><button ${place(20.6)}>Raise</button></div>`
  const button = document.querySelector('button')!
  button.onclick = () => heard('Raise')
  beforeChange()
  await frame()
  // The point at 20 lies in the link, which ends at 20.6, yet the events go to the button. ROUNDED
  // stretches the button's box up to 19.6, so "Raise" is among the words read there.
  for (const type of ['pointerdown', 'click'])
    button.dispatchEvent(new PointerEvent(type, { bubbles: true, detail: 1, clientX: 40, clientY: 20 }))
  expect(heard).toHaveBeenCalledOnce()
})

test('what comes in front of a page by a reply is read first, though nothing was to decide there before', async () => {
  document.body.innerHTML = '<div class="swipe_page" data-swipetop></div>'
  const page = document.querySelector('.swipe_page')!
  const place = 'style="position:fixed;left:0;top:0;width:80px;height:40px"'
  page.innerHTML = `<a ${place}>My club</a>`
  wsGate.feed('REPLY 7 ok\n')
  page.innerHTML = `<div data-decides><button ${place}>Accept</button></div>`
  page.querySelector('button')!.onclick = () => heard('Accept')
  await frame()
  press()
  expect(heard).not.toHaveBeenCalled()
  now += 300
  press()
  expect(heard).toHaveBeenCalledOnce()
})

test('a window that the user has opened and could read takes their press, whatever comes with it', async () => {
  document.body.innerHTML = '<div data-decides><button style="position:fixed;inset:0">Tile</button></div>'
  beforeChange()
  now += 1
  const menu = markup`<div data-decides style="display:grid;grid-auto-rows:60px"><button>Sign out</button><button>Delete</button></div>`
  const window = makeBigWindow({ title: 'Me' }, menu)
  const button = window.querySelector<HTMLElement>('[data-decides] button')!
  button.onclick = () => heard('Sign out')
  await window.show()
  await frame()
  now += 60
  beforeChange()
  // The window stands in the middle: by two lines more all move by one.
  button.insertAdjacentHTML('beforebegin', '<button>Balance</button><button>Players</button>')
  // As the window begins to take presses, `forgetBefore` drops the pictures taken earlier than 100
  // ms after it came. Here that is both: the tile's, and the one at 60 ms with "Delete" where
  // "Sign out" stands now.
  await expect.poll(() => window.style.pointerEvents).toBe('')
  const { x, y } = button.getBoundingClientRect()
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  button.dispatchEvent(new PointerEvent('click', { bubbles: true, detail: 1, clientX: x + 30, clientY: y + 30 }))
  expect(heard).toHaveBeenCalledOnce()
})

test('a press counts only for what it began on', async () => {
  // The picture is taken 1000 ms after the press began. "Check" is not the "Call" that is released
  // on, and a place still empty after the beginning makes `isMeant` fail at once; the unchanged
  // "Call" counts.
  for (const before of ['Check', '', 'Call']) {
    put(before)
    now += 5000
    down()
    now += 1000
    await change('Call')
    now += 1000
    up()
  }
  expect(heard.mock.calls).toEqual([['Call']])
})

test.each([
  ['that is pinched larger', window, ['innerWidth', 'innerHeight']],
  ['whose address bar has gone', document.documentElement, ['clientWidth', 'clientHeight']],
])('in a page %s a press counts wherever it is', async (_, owner, sides) => {
  // Some browsers tell less than can be seen.
  for (const side of sides) vi.spyOn(owner, side as never, 'get').mockReturnValue(0 as never)
  put('Call')
  // The press has to begin before the picture is taken. Were the button held to be out of sight,
  // an empty picture from after the beginning would swallow the click, while an earlier one would
  // let it through.
  down()
  now += 50
  await change('Call')
  up()
  expect(heard).toHaveBeenCalledOnce()
})

test('a press counts for what the user saw, also when the page was too busy to hear of it', async () => {
  put('Call 20')
  await change('Call 900')
  const pressedAt = now + 100
  now += 600
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => pressedAt)
  press()
  expect(heard).not.toHaveBeenCalled()
})

test("a screen reader's click is not held for the scroll before it", async () => {
  put('Check')
  down()
  // The cancel ends the press, and the click comes 2000 ms later, beyond CLICK_MS. It is therefore
  // judged by its own time, 1000 ms after "Call" came, not by the pointerdown on "Check".
  target().dispatchEvent(new PointerEvent('pointercancel', { bubbles: true }))
  now += 1000
  await change('Call')
  now += 1000
  up()
  expect(heard.mock.calls).toEqual([['Call']])
})

test('the same word under another question is another one', async () => {
  put('Yes', 'data-decides="Draw?"')
  await change('Yes', 'data-decides="Double?"')
  press()
  now += 1000
  press()
  expect(heard).toHaveBeenCalledOnce()
})

test('what the user has changed themselves is known to them, also while the page goes on changing', async () => {
  put('Raise 40')
  for (const [mine, later] of [['Raise 900'], ['Raise 80', 'Raise 160']] as const) {
    // The same text again makes a fresh change, without which `beforeChoice` would take no picture
    // at the input. In the second round the user knows their own 80, and the 160 that follows it
    // is swallowed.
    await change(document.body.textContent)
    document.body.dispatchEvent(new Event('input', { bubbles: true }))
    put(mine)
    now += 20
    await change(later ?? mine)
    now += 20
    press()
  }
  expect(heard.mock.calls).toEqual([['Raise 900']])
})

test('a window is pressed as ever while the page beneath it changes', async () => {
  put('Check')
  const window = document.createElement('dialog')
  document.body.append(window)
  window.innerHTML = '<div data-decides><button>Accept</button></div>'
  window.showModal()
  const accept = window.querySelector('button')!
  accept.style.cssText = 'position:fixed;left:0;top:0;width:80px;height:40px'
  accept.onclick = () => heard('Accept')
  beforeChange()
  await frame()
  press()
  expect(heard).toHaveBeenCalledWith('Accept')
  // What changes in the window at the same time as in the page is still one.
  now += 1000
  beforeChange()
  accept.textContent = 'Accept for 5000'
  await frame()
  press()
  expect(heard).toHaveBeenCalledOnce()
  // What the user chooses in the window is known to them all the same.
  now += 1000
  beforeChange()
  await frame()
  // Were "Check" pictured beneath the window, its removal would make the words at the input differ
  // from those before it, and `isMeant` would not see the new text as the user's choice.
  document.querySelector('button')!.remove()
  accept.dispatchEvent(new Event('input', { bubbles: true }))
  accept.textContent = 'Accept for 10'
  now += 100
  beforeChange()
  await frame()
  press()
  expect(heard).toHaveBeenCalledTimes(2)
})

test('what flashed by was not read, and what came before it was', async () => {
  put('Check')
  await change('')
  now += 100
  await change('Call')
  now += 100
  press()
  expect(heard).not.toHaveBeenCalled()
})

test.each([
  ['mouse', 2],
  ['touch', 1],
])('the other half of a double click by %s presses nothing that the first half brought', (hand, detail) => {
  put('Play again')
  press(1, hand)
  // Counted from the first press, "Cancel" at 200 and 400 falls within DOUBLE_MS, 500, and is
  // swallowed. "Play again" at 600 counts and starts the time anew, so the last "Cancel" fails 200
  // ms after it and counts at 600.
  for (const text of ['Cancel', 'Cancel', 'Play again']) {
    put(text)
    now += 200
    press(detail, hand)
  }
  put('Cancel')
  // An ignored press prolongs nothing, however fast the user goes on.
  for (const ms of [200, 400]) {
    now += ms
    press(detail, hand)
  }
  expect(heard.mock.calls).toEqual([['Play again'], ['Play again'], ['Cancel']])
})

test('a key is a press too, and a click by code is none', async () => {
  put('Check')
  const button = document.querySelector('button')!
  button.focus()
  beforeChange()
  button.textContent = 'Call'
  await frame()
  // The key has to arrive as a trusted event: its click has a detail of 0, and an untrusted one
  // would pass as made by code, like `button.click()` below.
  await userEvent.keyboard('{Enter}')
  expect(heard).not.toHaveBeenCalled()
  button.click()
  now += 1000
  await userEvent.keyboard('{Enter}')
  expect(heard.mock.calls).toEqual([['Call'], ['Call']])
})
