/*
 * Checks what the session log holds: secrets masked, lines marked by time and direction, and a
 * bounded length however much arrives. The tests hand `SessionLog` a clock and a storage of their
 * own, so the marks and the text left by a reload can be compared exactly.
 */
import { expect, test } from 'vitest'
import { redactSecrets, SessionLog } from './log'
import { memoryStorage } from './storage'

test.each([
  ['token=abc123 next', 'token=[redacted] next'],
  ['"PASSWORD": "a b" rest', '"PASSWORD": [redacted] rest'],
  ['{"alttoken":"x1","uid":"17"}', '{"alttoken":[redacted],"uid":"17"}'],
  ['{\\"long_token\\":\\"x1\\",\\"a\\":1}', '{\\"long_token\\":[redacted],\\"a\\":1}'],
  ['cookauthorization: 17:secret, x', 'cookauthorization: [redacted], x'],
  ['?confirmkey=77&id=5', '?confirmkey=[redacted]&id=5'],
  ['AUTH=17:s3cret done', 'AUTH=17:[redacted] done'],
  ['type=sit item=game_31 9f8e7d', 'type=sit item=game_31 9f8e7d'],
  ['tokens of the game: 5', 'tokens of the game: 5'],
])('%s hides its secrets', (text, shown) => {
  expect(redactSecrets(text)).toBe(shown)
  // Without the pattern's lookahead a second pass would take `[redacted` for a value, stop at its
  // bracket and leave `[redacted]]`.
  expect(redactSecrets(redactSecrets(text))).toBe(shown)
})

test('a long text without blanks is masked at once', () => {
  // Hyphens belong to a name, so this is a single name of 200,000 characters.
  const text = 'a-'.repeat(100_000)
  expect(redactSecrets(`${text} token=1 ${text}`)).toBe(`${text} token=[redacted] ${text}`)
})

test('lines carry their marks', () => {
  let now = 0
  const tab = memoryStorage<{ previousHistory: string }>()
  tab.set('previousHistory', 'old')
  const log = new SessionLog(() => now, 0, tab)
  now = 5042
  log.add('')
  log.add('SET a 1\n', 'fromserver')
  // 12,000 ms after the line before, which is over the 10,000 that bring a server line its bold
  // time; the first server line came 0 ms after its predecessor and has none.
  now = 17_042
  log.add('SET a 2', 'fromserver')
  log.add('\nCALL', 'toserver')
  expect(log.history).toBe(
    'old\n==== RELOADED ====\n--- 0:5:42   --EMPTY--\nSET a 1\n<b>0:17:42</b> SET a 2\n>>> CALL\n',
  )
  expect(tab.get('previousHistory')).toBeUndefined()
})

test('a long log keeps its start and its latest part', () => {
  const log = new SessionLog(() => 0, 0, memoryStorage())
  log.add('first')
  for (let line = 0; line < 3000; line++) log.add(`${line}:${'x'.repeat(1000)}`, 'fromserver')
  const text = log.history
  expect(text.startsWith('--- 0:0:0 first\n0:xxx')).toBe(true)
  expect(text).toMatch(/\n--- … skipped \d+ KB …\n/)
  // The mark is put in when the log is read, so repeated cuts still show as one.
  expect(text.match(/skipped/g)).toHaveLength(1)
  expect(text.endsWith(`2999:${'x'.repeat(1000)}\n`)).toBe(true)
  expect(text.length).toBeLessThan(1024 * 1024 + 100)
  const skipped = Number(text.match(/skipped (\d+) KB/)?.[1])
  // A line is its number, 1001 characters and a line break; the 16 are `--- 0:0:0 first` with its
  // break.
  const total = 3000 * 1001 + [...Array(3000).keys()].join('').length + 3000 + 16
  expect(Math.abs(total - text.length - skipped * 1024)).toBeLessThan(1024)
})

test('the lines of a message are logged as if they had come one by one', () => {
  const log = new SessionLog(() => 5042, 0, memoryStorage())
  // Masking goes line by line: in the joined text the empty `token=` would reach across the break
  // and hide the next `SET`.
  log.add('SET a.token=\nSET a.b token=t17\nSET a.c 1', 'received')
  log.add('next')
  const mark = '--- 0:5:42'
  expect(log.history).toBe(
    `${mark} < SET a.token=\n${mark} < SET a.b token=[redacted]\n${mark} < SET a.c 1\n${mark} next\n`,
  )
})

test('a huge message leaves its last lines in the log, each of them whole', () => {
  const log = new SessionLog(() => 0, 0, memoryStorage())
  log.add('first')
  // One message alone, about 2 MB with its marks, is beyond the limit, so the cut falls inside a
  // batch.
  for (let message = 0; message < 3; message++) {
    log.add(
      Array.from({ length: 20_000 }, (_, line) => `SET a.b ${message}:${line} ${'x'.repeat(80)}`).join('\n'),
      'received',
    )
  }
  const [head = '', tail = ''] = log.history.split(/\n--- … skipped \d+ KB …\n/)
  expect(head.startsWith('--- 0:0:0 first\n--- 0:0:0 < SET a.b 0:0 x')).toBe(true)
  expect(tail).toMatch(/^(?:--- 0:0:0 < SET a\.b 2:\d+ x{80}\n)+$/)
  expect(tail.endsWith(`2:19999 ${'x'.repeat(80)}\n`)).toBe(true)
  // The tail falls short of its 700 KB by the rest of the line that the cut hit.
  expect(Math.abs(tail.length - 700 * 1024)).toBeLessThan(200)
})
