import { describe, expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { Allowance, isNoise, isOlder } from './admission'
import { Mask } from './mask'
import { judgeError, type UncaughtError } from './uncaught'

describe('secrets', () => {
  const webToken = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxNyJ9.c2lnbmF0dXJl'

  test.each([
    ['authorization: Bearer abc123 and more', '[redacted] and more'],
    ['fetch {"access_token":"abc123","id":5}', 'fetch {[redacted],"id":5}'],
    ['"{\\"refresh_token\\":\\"abc123\\"}"', '"{[redacted]}"'],
    [`opened ${webToken} at 5`, 'opened [redacted] at 5'],
    ['https://client.site/t?authorization=17:abc123&x=1', 'https://client.site/t?[redacted]&x=1'],
    ['password=abc123 typed', 'password=[redacted] typed'],
    ['the token ring and heyJude stay', 'the token ring and heyJude stay'],
  ])('%s', (text, masked) => {
    expect(new Mask().text(text)).toBe(masked)
  })

  test('are masked in records at any depth, also in JSON kept as text', () => {
    const store = {
      'gate:token': 'abc123',
      lastsuccessauth: JSON.stringify({ uid: '17', info: { showname: 'Anna' }, long_token: 'abc123' }),
      chats: JSON.stringify([{ text: `see ${webToken}` }]),
    }
    const masked = new Mask().json(store)
    expect(masked).not.toContain('abc123')
    expect(JSON.parse(JSON.parse(masked).lastsuccessauth)).toEqual({
      uid: '17',
      info: { showname: 'Anna' },
      long_token: '[redacted]',
    })
    expect(JSON.parse(JSON.parse(masked).chats)).toEqual([{ text: 'see [redacted]' }])
  })

  test('that the page knows are masked wherever they stand', () => {
    expect(new Mask(['k7-long-secret', 'short']).text('id k7-long-secret, short')).toBe('id [redacted], short')
  })
})

describe('an uncaught error', () => {
  const own: UncaughtError = {
    text: 'TypeError: x is undefined',
    stack: 'TypeError: x is undefined\n    at f (https://s.ludrano.localhost/js/main.js:1:5)',
    file: 'https://s.ludrano.localhost/js/main.js?2',
    age: 1000,
    domain: 'ludrano.localhost',
    isPhoneApp: false,
    isTranslated: () => false,
  }
  const foreign = (why: string) => ({ do: 'skip', why: expect.stringContaining(why) })

  test.each<[string, Partial<UncaughtError>, unknown]>([
    ['of our own script is reported', {}, { do: 'report', text: `--JS-- ${own.text}\n${own.stack}` }],
    ['of an extension is skipped', { file: 'chrome-extension://abc/x.js' }, foreign('Foreign error')],
    ['of an inline script is skipped', { file: '' }, foreign('(no source)')],
    ['of another domain is skipped', { file: 'https://ads.example/x.js' }, foreign('(ads.example)')],
    ['in a translated page is skipped', { stack: 'f@', isTranslated: () => true }, foreign('translator')],
    ['on a page of four days loads it anew', { age: 4 * 86_400_000 }, { do: 'reload' }],
    ['without memory loads the page anew', { text: 'out of memory', file: '' }, { do: 'reload' }],
  ])('%s', (_name, facts, verdict) => {
    expect(judgeError({ ...own, ...facts })).toEqual(verdict)
  })
})

test('a page files one report by itself, and one a minute on its video connections', async () => {
  const clock = new ManualClock()
  const allowance = new Allowance(clock)
  const media = 'livekit peer report: lost'
  expect(['a', 'b', media, media].map(text => allowance.take(text))).toEqual([true, false, true, false])
  await clock.advance(60_000)
  expect([media, 'c'].map(text => allowance.take(text))).toEqual([true, false])
})

test('what others caused is no report of ours', () => {
  const native = 'TypeError: x\n    at Array.forEach (<anonymous>)\n    at f (main.js:1:5)'
  const injected = 'TypeError: x\n    at <anonymous>:1:5'
  const texts = [native, injected, 'Blocked a frame with origin', 'at https://ads.example/a.js']
  expect(texts.map(text => isNoise(text, 'ads.example'))).toEqual([false, true, true, true])
})

test('versions compare part by part', () => {
  expect([isOlder('2.9.1', '2.10.0'), isOlder('2.10.0', '2.9.1'), isOlder(undefined, '1.0')]).toEqual([
    true,
    false,
    false,
  ])
})
