import { expect, onTestFinished, test } from 'vitest'
import { tabStored } from '../base/storage'
import { News } from './news'

test('a notice is told once, also over a lost line and a reload, unless it is given again', () => {
  onTestFinished(() => tabStored.remove('toldnews'))
  const told: string[] = []
  const open = () => {
    const news = new News('game_31')
    const hear = (value: string, type: 'set' | 'send' | 'snapshot' = 'set') =>
      void (news.isNew('toast', value, { type, minor: 'toast', value }) && told.push(value))
    return { news, hear }
  }
  const { news, hear } = open()
  for (const text of ['one', 'one', 'two']) hear(text)
  news.lineIsBack()
  hear('two')
  expect(told.splice(0)).toEqual(['one', 'one', 'two'])
  hear('two')
  news.lineIsBack()
  hear('three')
  expect(told.splice(0)).toEqual(['two', 'three'])
  // The service has restarted, and keeps nothing.
  news.lineIsBack()
  news.allIsTold()
  hear('three')
  news.lineIsBack()
  hear('three')
  expect(told.splice(0)).toEqual(['three'])
  const reloaded = open()
  reloaded.hear('three', 'snapshot')
  reloaded.hear('three', 'send')
  reloaded.hear('four')
  expect(told).toEqual(['three', 'four'])
})
