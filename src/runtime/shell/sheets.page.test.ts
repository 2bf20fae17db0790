import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ManualClock, systemClock } from '../../base/clock'
import { hands } from '../input/hands'
import { READING_MS } from '../kit/swallow'
import { changeByItself } from './by-itself'
import type { Page } from './page'
import { Sheets } from './sheets'
import { Tabbar } from './tabbar'

test('pages that leave together during a relocation hand the front to one that stays', async () => {
  const stack = new Sheets()
  const [room, table, other] = ['room', 'table', 'other'].map(id => {
    const page = document.createElement('div')
    page.dataset.swipeid = id
    stack.addPage(page)
    return page
  })
  stack.act(other)
  stack.beforeRelocate()
  await Promise.all([stack.removePage(other!), stack.removePage(table!)])
  expect([stack.current, stack.allPages()]).toEqual([room, [room]])
})

test('the keyboard goes on where it was when a page comes back', () => {
  const stack = new Sheets()
  document.body.append(stack.holder)
  const [room, table] = ['room', 'table'].map(id => {
    const page = document.createElement('div')
    page.append(document.createElement('button'), document.createElement('button'))
    stack.addPage(page, id === 'table')
    return page
  })
  const second = room!.lastElementChild as HTMLElement
  second.focus()
  stack.act(table)
  second.blur()
  stack.act(room)
  expect(document.activeElement).toBe(second)
})

test('a table that is left gives way to the room, not to a former game, the page of a tab or the menu beside it', () => {
  const stack = new Sheets()
  const [, , table, room] = ['mobilepage', 'former', 'playarea', 'mainarea'].map(className => {
    const gameObject = { isOver: className === 'former' }
    const page = Object.assign(document.createElement('div'), { className, gameObject })
    stack.addPage(page)
    return page
  })
  table!.after(document.createElement('div'))
  stack.act(table)
  stack.close(table)
  expect(stack.current).toBe(room)
})

test('whoever began at a table gets to the rooms by their tab', () => {
  const stack = new Sheets()
  stack.setParent(document.body)
  const [table, room] = [document.createElement('div'), document.createElement('div')]
  room.dataset.swipeid = 'room'
  stack.addPage(table)
  stack.addPage(room, true)
  new Tabbar(() => stack).build().querySelector<HTMLElement>('[data-goto=room]')!.click()
  expect(stack.current).toBe(room)
})

test.each([
  ['goes by itself takes no press', false, 0],
  ['was left takes it', true, 1],
])('the page beneath a table that %s before it could be read', async (_, isLeft, count) => {
  const clock = new ManualClock()
  vi.spyOn(systemClock, 'after').mockImplementation((ms, task) => clock.after(ms, task))
  const stack = new Sheets()
  document.body.append(stack.holder)
  const [room, table] = ['button', 'div'].map(tag => document.createElement(tag) as HTMLElement as Page)
  table!.gameObject = { isLeft }
  stack.addPage(room!)
  stack.addPage(table!)
  stack.act(table)
  const pressed = vi.fn()
  room!.onclick = pressed
  const press = (type: string) =>
    room!.dispatchEvent(new PointerEvent(type, { detail: 1, bubbles: true, cancelable: true }))

  await stack.removePage(table!)
  press('pointerdown')
  await clock.advance(READING_MS)
  press('click')
  expect(pressed).toHaveBeenCalledTimes(count)
  press('pointerdown')
  press('click')
  expect(pressed).toHaveBeenCalledTimes(count + 1)
  vi.restoreAllMocks()
  stack.holder.remove()
})

test.each([
  ['a chat that turns to others', 'game_31', 'friends', 'You '],
  ['a private talk', '18', '18', 'You fool'],
  ['a form', undefined, undefined, 'You fool'],
])(
  'what is typed on in %s while a table goes by itself is for whom it was, or for nobody',
  async (_, to, later, text) => {
    const clock = new ManualClock()
    vi.spyOn(systemClock, 'after').mockImplementation((ms, task) => clock.after(ms, task))
    const stack = new Sheets()
    const field = document.createElement('input')
    document.body.append(stack.holder, field)
    const address = (name?: string) => name && Object.assign(field.dataset, { addressee: name })
    const [room, table] = ['room', 'table'].map(() => document.createElement('div') as HTMLElement as Page)
    stack.addPage(table!)
    stack.addPage(room!)
    room!.onSwiperChange = () => address(later)
    address(to)
    field.focus()
    hands()

    await userEvent.keyboard('You ')
    await stack.removePage(table!)
    await clock.advance(READING_MS)
    await userEvent.keyboard('fool')
    expect(field.value).toBe(text)
    await clock.advance(1000)
    await userEvent.keyboard('!')
    expect(field.value).toBe(`${text}!`)
    vi.restoreAllMocks()
    stack.holder.remove()
    field.remove()
  },
)

test('whoever greets a table that has come wrote nothing before: it hears the whole greeting', async () => {
  const clock = new ManualClock()
  const stack = new Sheets()
  const field = document.createElement('input')
  document.body.append(stack.holder, field)
  field.focus()
  vi.spyOn(hands(), 'areTyping', 'get').mockReturnValue(false)
  changeByItself(stack, () => stack.addPage(document.createElement('div')), clock)
  field.dataset.addressee = 'game_31'
  await clock.advance(READING_MS)
  await userEvent.keyboard('hello')
  expect(field.value).toBe('hello')
  vi.restoreAllMocks()
  stack.holder.remove()
  field.remove()
})

test('a touch that was not meant for the page, and became no click, takes none from the keyboard', async () => {
  const clock = new ManualClock()
  const button = document.createElement('button')
  const pressed = vi.fn()
  button.onclick = pressed
  const stack = new Sheets()
  document.body.append(stack.holder)
  changeByItself(stack, () => stack.addPage(button), clock)
  button.dispatchEvent(new PointerEvent('pointerdown', { detail: 1, bubbles: true }))
  await clock.advance(READING_MS)
  button.focus()
  await userEvent.keyboard('{Enter}')
  expect(pressed).toHaveBeenCalledOnce()
  stack.holder.remove()
})
