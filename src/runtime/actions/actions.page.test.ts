/*
 * Clicks on small pieces of HTML in a real document and checks which action, window or request
 * follows. startActions runs once, with modules and slots replaced by recorders that push their
 * calls to done. Each test starts with done empty and leaves no windows or markup behind, while
 * the listeners and most slots stay for the whole file. Tests that fill the API slot anew
 * therefore replace it for those after them.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { sleep } from '../../base/clock'
import { leavePlace } from '../../base/place'
import { fillSlot } from '../../base/slots'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { swallowNextClick } from '../kit/swallow'
import { closeBigWindows, makeBigWindow } from '../kit/windows'
import { defineModules, type ModuleTable } from '../modules/loader'
import { execute } from './execute'
import { isOwnUrl } from './links'
import { startActions } from './start'

/** What the clicks led to, in order. */
const done: unknown[] = []
/**
 * Makes a recorder that pushes its name and arguments to done. Elements are noted by id, which
 * keeps comparisons short.
 */
const tell =
  (name: string) =>
  (...given: unknown[]) => {
    done.push([name, ...given.map(value => (value instanceof Element ? value.id : value))])
  }
/**
 * Actions load their module asynchronously, so the tests wait 30 ms before they look at the
 * results.
 */
const turn = () => sleep(30)

beforeAll(() => {
  // The keys are the module names that data-execute is resolved to: "team.member" leads to member
  // of mods/team, while the lone word "edit" is found in mods/tools.
  defineModules({
    'mods/team': async () => ({ member: tell('member'), teamMember: tell('teamMember') }),
    'mods/tools': async () => ({ edit: tell('edit'), editElement: tell('editElement') }),
    'mods/inv': async () => ({ lock: ({ target }: { target: HTMLButtonElement }) => (target.disabled = true) }),
    'mods/userinfo': async () => ({ show: tell('card') }),
    'mods/bugreport': async () => ({ default: { callbydropdown: tell('report') } }),
    'mods/shopping': async () => ({ shopping: tell('shop') }),
  } as unknown as ModuleTable)
  fillSlot('navigate', tell('navigate'))
  fillSlot('goLocation', tell('goLocation'))
  fillSlot('signout', async () => tell('signout')())
  startActions()
})

beforeEach(() => {
  // Emptied in place, because the recorders and click hold on to this very array.
  done.length = 0
})
afterEach(() => {
  closeBigWindows(true)
  document.body.replaceChildren()
})

/**
 * Returns done itself and not a copy, so a later click or reset also changes what an earlier call
 * returned. The event bubbles and can be cancelled, as a real click can.
 */
async function click(html: string, selector = '#x'): Promise<unknown[]> {
  document.body.innerHTML = html
  document.querySelector(selector)?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  await turn()
  return done
}

const http = 'https://ludrano.example'

// The last column names the first recorder that must have been called; undefined means that none
// was. Several rows press an inner element without attributes, so the action has to be found on an
// ancestor.
test.each([
  ['a button with an icon in it', '<button data-execute="team.member" data-id="5"><i id="x"></i></button>', 'member'],
  ['a word is a tool', '<button id="x" data-execute="edit"></button>', 'edit'],
  ['a member of the default object', '<b id="x" data-execute="bugreport.callbydropdown"></b>', 'report'],
  ['a place', '<b id="x" data-execute="golocation.demo"></b>', 'goLocation'],
  ['a part of a drawing', '<svg><g data-golocation="demo"><path id="x"/></g></svg>', 'goLocation'],
  ['the shop', '<b id="x" data-buy="Premium:x"></b>', 'shop'],
  ['a person', '<b data-origin="user_17"><i id="x"></i></b>', 'card'],
  ['a person in a club', '<p data-insideclub="12"><b id="x" data-origin="user_17"></b></p>', 'teamMember'],
  ['no card where none is wanted', '<p data-noinfo="1"><b id="x" data-origin="user_17"></b></p>', undefined],
  ['a link stays in the client', `<a href="${http}/t/7"><b id="x" data-execute="team.member"></b></a>`, 'navigate'],
  ['a link around a drawing', `<a href="${http}/t/7"><svg><path id="x"></path></svg></a>`, 'navigate'],
  [
    'the editor of what a label holds',
    '<label id="x"><i data-datatype="x" data-editable="1"></i></label>',
    'editElement',
  ],
  ['signing out', '<b id="x" class="logout"></b>', 'signout'],
  ['the editor only on its own element', '<p data-datatype="x" data-editable="1"><i id="x"></i></p>', undefined],
  ['the editor', '<p id="x" data-datatype="x" data-editable="1"></p>', 'editElement'],
])('%s', async (_, html, expected) => {
  // Only the name is compared here; the arguments are left to the tests below.
  const first = (await click(html))[0] as [string] | undefined
  expect(first?.[0]).toBe(expected)
})

// Attribute names arrive as in dataset, so data-team-id becomes teamId. The second half calls
// execute without an event or element and passes the parameters directly.
test('an action gets every data attribute of its element', async () => {
  await click('<button id="x" data-execute="team.member" data-team-id="12"></button>')
  expect(done).toMatchObject([['member', { teamId: '12', execute: 'team.member' }]])
  done.length = 0
  await execute(null, null, { execute: 'team.member', url: 'u' })
  expect(done).toMatchObject([['member', { url: 'u' }]])
  // Whoever goes elsewhere before the feature has loaded wants it no more.
  const late = execute(null, null, { execute: 'team.member', url: 'late' })
  // Leaves the place while the action is still on its way, so done must keep its single entry.
  leavePlace()
  await late
  expect(done).toHaveLength(1)
})

test('a control closes its window with its answer, and then acts', async () => {
  const window = makeBigWindow({ id: 'w' }, '')
  window.innerHTML = '<button id="x" data-closeselect="ok" data-execute="team.member"></button>'
  const closed = window.promiseShow()
  // The click must wait until the window is open, or there would be nothing to close with "ok".
  await expect.poll(() => window.open).toBe(true)
  window.querySelector('button')?.click()
  expect(await closed).toBe('ok')
  await turn()
  expect(done).toMatchObject([['member', {}]])
})

// Each row gives the window's content, where the press begins and whether the window stays open.
// The click itself always lands on the dialog, so the first two rows differ only in the
// pointerdown.
test('a click beside a window closes it, unless it can be cancelled or the press began inside', async () => {
  for (const [html, from, isOpen] of [
    ['<p>text</p>', 'dialog', false],
    ['<p>text</p>', 'p', true],
    ['<button data-closeselect="cancel"></button>', 'dialog', true],
  ] as const) {
    const window = makeBigWindow({ repeatid: 'w' }, '')
    window.innerHTML = html
    await window.show()
    const pressed = from === 'dialog' ? window : window.querySelector(from)
    // click() sends no pointerdown, so the start of the press is dispatched by hand.
    pressed?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    window.click()
    expect([html, from, window.open]).toEqual([html, from, isOpen])
  }
})

test('scripts in addresses never run', async () => {
  const ran = vi.fn()
  // Put on the global object, since a script in an address could reach the spy only there.
  Object.assign(globalThis, { ran })
  // Replaced so that the second click, which names a window, cannot open one; it must not even be
  // tried.
  const opened = vi.spyOn(globalThis, 'open').mockReturnValue(null)
  await click('<a href="javascript:ran()"><b id="x">link</b></a>')
  await click('<b id="x" data-href="javascript:ran()" data-windowname="w">link</b>')
  expect([ran.mock.calls.length, opened.mock.calls.length]).toEqual([0, 0])
  opened.mockRestore()
})

// A click on plain content takes the class "visible" away from the paragraph; a click on a control
// with data-closeselect leaves it.
test('closing on a click inside leaves out what a control deals with', async () => {
  for (const [inner, isVisible] of [
    ['<i id="x"></i>', false],
    ['<i id="x" data-closeselect="no"></i>', true],
  ] as const) {
    await click(`<p class="visible" data-closeonclick="empty">${inner}</p>`)
    expect(document.querySelector('p')?.classList.contains('visible')).toBe(isVisible)
  }
})

test('a command to the service blocks its button until the reply', async () => {
  session.uid = '17'
  // The reply is held back by hand, which lets the test see the button while the command is under
  // way.
  const reply = Promise.withResolvers<Reply>()
  const play = vi.spyOn(wsGate, 'sendPlay').mockReturnValue(reply.promise)
  await click('<button id="x" data-serveraction="type%3Dsit%20item%3Dgame_31"></button>')
  const button = document.querySelector('button')!
  // The attribute is percent-encoded: "type%3Dsit%20item%3Dgame_31" has to be sent as "type=sit
  // item=game_31".
  expect([play.mock.calls, button.disabled]).toEqual([[['type=sit item=game_31']], true])
  reply.resolve({ ok: true })
  await expect.poll(() => button.disabled).toBe(false)
  // The session is shared by the whole file, so later tests would otherwise run with this uid.
  session.uid = undefined
})

test('a question is about the row that was pressed, though the list is drawn anew under it', async () => {
  const asked = vi.fn(async () => undefined)
  fillSlot('API', asked as never)
  await click('<li data-origin="tour_5"><button id="x" data-api="/drop" data-confirm="Drop?"></button></li>')
  const question = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>('#confirmwindow[open]'))
  // The row changes from tour_5 to tour_6 while the question is open. The request must still carry
  // tour_5, so the origin has to be read at the press and not after the answer.
  document.querySelector('li')!.dataset.origin = 'tour_6'
  question.close('yes')
  await vi.waitUntil(() => asked.mock.calls.length)
  expect(asked.mock.calls[0]).toMatchObject(['/drop', { origin: 'tour_5' }, {}])
})

test('a button that calls the API asks first, stays busy and closes its window on success only', async () => {
  // An undefined reply stands for a failed request: the window then stays open, and in both cases
  // the button is free again.
  for (const reply of [{ ok: true }, undefined]) {
    const sent = vi.fn().mockResolvedValue(reply)
    fillSlot('API', sent)
    const window = makeBigWindow({ repeatid: 'w' }, '')
    window.innerHTML = `<form data-origin="team_12"><input name="size" value="4"><input name="__own" value="1">
      <button id="x" data-api="/team_edit" data-collectparams data-closeonsuccess></button></form>`
    await window.show()
    window.querySelector('button')?.click()
    await turn()
    // The origin comes from the form around the button. The field "size" is collected as the text
    // "4", while "__own" is left out.
    expect(sent.mock.calls[0]?.slice(0, 2)).toEqual(['/team_edit', { origin: 'team_12', params: { size: '4' } }])
    expect([window.open, window.querySelector('button')?.disabled]).toEqual([reply === undefined, false])
  }
})

test('the click after a drag does nothing', async () => {
  // Only one click is swallowed: the first leaves done empty, the second adds its entry.
  swallowNextClick()
  expect(await click('<b id="x" data-execute="edit"></b>')).toEqual([])
  expect(await click('<b id="x" data-execute="edit"></b>')).toHaveLength(1)
})

// A path like /t/7 is ours but /rules.html is not. A foreign host that merely begins with our name
// must not pass either.
test.each([
  ['/t/7', true],
  ['/rules.html', false],
  ['https://www.ludrano.localhost/x', true],
  ['https://ludrano.localhost.evil.example/x', false],
  ['javascript:alert(1)', false],
])('%s is ours: %s', (address, own) => {
  expect(isOwnUrl(address) !== undefined).toBe(own)
})

// The lock action sets disabled itself, and the freeing of the button after an action must not
// undo that.
test('a button that its action disabled stays so', async () => {
  await click('<button id="x" data-execute="inv.lock"></button>')
  expect(document.querySelector('button')?.disabled).toBe(true)
})

// The spinner and the request share one button, so the request must go out exactly once and both
// must let go of the button afterwards.
test('a button with a spinner and a request sends it, and is free again', async () => {
  fillSlot('API', async path => void done.push(path))
  expect(await click('<button id="x" data-spinner="api" data-api="/join"></button>')).toEqual(['/join'])
  expect(document.querySelector('button')?.disabled).toBe(false)
})
