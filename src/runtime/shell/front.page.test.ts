import { beforeEach, expect, test, vi } from 'vitest'
import { ManualClock, sleep } from '../../base/clock'
import { leavePlace } from '../../base/place'
import { Scope } from '../../base/scope'
import { askConfirm } from '../kit/confirm'
import { Front } from './front'
import type { Page, TableOnPage } from './page'

const went: string[] = []
const here = document.body.appendChild(document.createElement('div')) as HTMLElement as Page
const mine: TableOnPage = { waitAction: false }
const game = new Scope()
const field = document.body.appendChild(document.createElement('input'))
const cardForm = document.body.appendChild(document.createElement('div'))
cardForm.className = 'cardform'
cardForm.append(document.createElement('iframe'))
const offer = here.appendChild(document.createElement('p'))
offer.dataset.asks = ''
offer.textContent = 'A draw?'
let clock: ManualClock
let front: Front

const call = (name: string, table: TableOnPage = { waitAction: true }) => front.wantsMove(table, () => went.push(name))
const press = (type: string) => dispatchEvent(new Event(type))
const write = (text: string) => {
  field.focus()
  field.value = text
}

const ask = () => {
  void askConfirm('Resign?', game)
  return sleep(0)
}

beforeEach(() => {
  leavePlace()
  went.length = 0
  Object.assign(mine, { waitAction: false })
  here.gameObject = mine
  field.value = ''
  field.blur()
  offer.hidden = true
  clock = new ManualClock()
  front = new Front({ current: here }, clock, '/play')
})

test.each<[doing: string, begin: () => unknown, end: () => unknown]>([
  ['whose turn it is here', () => (mine.waitAction = true), () => (mine.waitAction = false)],
  ['who types', () => write('Dear Ann, '), () => (field.value = '')],
  ["who types a card's number", () => cardForm.querySelector('iframe')!.focus(), () => field.focus()],
  ['who is asked about the game here', ask, () => game.end()],
  ['whom another player asks', () => (offer.hidden = false), () => (offer.hidden = true)],
  ['who drags', () => press('pointerdown'), () => press('pointerup')],
  [
    'who looks at another tab',
    () => vi.spyOn(document, 'hidden', 'get').mockReturnValue(true),
    () => vi.restoreAllMocks(),
  ],
])('a user %s is left alone until that is over', async (_, begin, end) => {
  await begin()
  call('table')
  front.expect('answer', () => went.push('answer'))
  await clock.advance(60_000)
  expect(went).toEqual([])
  end()
  await clock.advance(2500)
  expect(went.sort()).toEqual(['answer', 'table'])
})

test('a table waits for a user who has just pressed something; a game that was waited for does not', async () => {
  press('keydown')
  call('table')
  front.expect('game', () => went.push('game'))
  expect(went).toEqual(['game'])
  await clock.advance(1500)
  press('pointermove')
  await clock.advance(400)
  expect(went).toEqual(['game'])
  await clock.advance(500)
  expect(went).toEqual(['game', 'table'])
})

test('nobody is taken to a table that no longer waits, nor from where they went meanwhile', async () => {
  press('keydown')
  const table = { waitAction: true }
  call('played by phone', table)
  call('passed over')
  table.waitAction = false
  await clock.advance(1000)
  leavePlace()
  await clock.advance(60_000)
  expect(went).toEqual([])
  call('next turn')
  expect(went).toEqual(['next turn'])
})

test('who comes by a link to a table has just arrived for a while', async () => {
  front = new Front({ current: here }, clock, '/g/31')
  expect(front.isArriving).toBe(true)
  await clock.advance(10_000)
  expect(front.isArriving).toBe(false)
})
