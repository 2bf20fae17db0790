/*
 * Runs against a real document: each test fills the body, sends a value through the bindings and
 * reads back what the elements show. The last one drives the day names with a manual clock, so
 * that midnight passes without waiting.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '../../base/clock'
import { DAY_MS } from '../../base/time'
import { setGlobalData, updateOrigin } from './bindings'
import { dayString, days, followDays, nameDay } from './days'

test('a changed record shows wherever the page is bound to it, and only there', () => {
  document.body.innerHTML = `
    <b data-name="user_5.showname">old</b><b data-name="user_5.subtitle">old</b><b data-name="user_55.showname">old</b>
    <b data-name="user_5.balance">old</b><b data-name="user_5.rank" data-payload="1">old</b>
    <b data-name="user_5.trial" data-datavisibility>old</b><b data-origin="user_5" data-field="rules">old</b>`
  // `subtitle` is missing, so its element keeps the old text, whereas the empty `rank` is a value
  // and clears its target. The balance 0 must show as "0", not as nothing.
  const record = { showname: '<img src=x>{Home}', balance: 0, rank: '', trial: 1, rules: '<u onclick="x()">new</u>' }
  updateOrigin('user_5', record)
  const [name, subtitle, other, balance, rank, trial, rules] = document.querySelectorAll<HTMLElement>('b')
  expect([name, subtitle, other, balance, rank].map(element => element?.textContent)).toEqual([
    '<img src=x>{Home}',
    'old',
    'old',
    '0',
    'old',
  ])
  // An element with a payload takes the value there and keeps its text; one with
  // `data-datavisibility` is only shown or hidden.
  expect([rank?.dataset.payload, trial?.classList.contains('visible')]).toEqual(['', true])
  // `rules` is a markup field: its tag survives the cleaning, the event handler does not.
  expect(rules?.innerHTML).toBe('<u>new</u>')
})

test('a field is text unless it is listed as markup', () => {
  document.body.innerHTML = '<b data-name="team_5.currsymbol"></b>'
  const currsymbol = '<a data-serveraction="type=leave">$</a>'
  updateOrigin('team_5', { currsymbol })
  expect(document.body.textContent).toBe(currsymbol)
})

test('a value that arrives before its element is shown a moment later', async () => {
  document.body.innerHTML = ''
  // No element matches yet, so the value waits for the single retry after 250 ms.
  setGlobalData('unread', 3)
  document.body.innerHTML = '<b data-name="unread"></b>'
  await expect.poll(() => document.querySelector('b')?.textContent).toBe('3')
})

test('the days get their names anew after midnight, also those out of the page and after a sleep', async () => {
  // Two seconds before midnight, so advancing by 2500 ms crosses it once.
  const start = new Date(2026, 5, 1, 23, 59, 58).getTime()
  const clock = new ManualClock(start)
  const end = followDays(clock)
  const first = days.TODAY
  const title = document.createElement('b')
  // The title is never put into the document; it is reached only through the set of changing
  // titles.
  nameDay(title, first)
  expect([first, title.textContent]).toEqual([dayString(start), '{Today}'])
  await clock.advance(2500)
  expect([days.YESTERDAY, title.textContent]).toEqual([first, '{Yesterday}'])
  // Timers stand still in sleep.
  vi.spyOn(clock, 'now').mockReturnValue(start + DAY_MS + 10_000)
  // The mocked time is eight seconds into the day after next, and no timer has run. The event
  // alone triggers the check, and the first day, now neither today nor yesterday, shows as its
  // date.
  document.dispatchEvent(new Event('visibilitychange'))
  expect(title.textContent).toBe(first)
  end()
})
