/*
 * Installs the page-wide names once and then runs small scripts that reach the client by those
 * names alone, as a page around it would. The tests share one document, one env and one session,
 * so what a script sets stays set for the tests after it. They cover values, replaced loaders,
 * events, the cleaning of markup and the methods that a reply names.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { env } from '../base/env'
import { historyStr } from '../base/log'
import { changePage } from '../core/commands/page-actions'
import { session } from '../gate/session'
import { phrases } from '../lang/active'
import { fill } from '../lang/dictionary'
import { gameLoaders } from '../runtime/modules/game-modules'
import { installGlobals } from './globals'

/** A script of the page around the client: it has nothing but names. */
const outside = (script: string): unknown => new Function(script)()

beforeAll(() => {
  // With this one phrase, "{yes}" in a text or in markup comes out as "да".
  phrases.dictionary = fill(new Map(), { yes: 'да' })
  installGlobals()
  document.body.innerHTML = '<div id="place" class="display_none visible"></div>'
})

test('the page around the client sees who it runs for, and what changes', () => {
  env.DOMAIN = 'ludrano.localhost'
  expect(outside('return DOMAIN')).toBe('ludrano.localhost')
  // Plain assignments in a script reach the setters on window, which write to env and to the
  // session.
  outside('TESTER = true; UIN = "17"')
  expect([env.TESTER, session.uid]).toEqual([true, '17'])
  // An object without a prototype throws when turned into a string, so the log falls back to its
  // tag, [object Object].
  outside('console.log("from a widget", 5, Object.create(null))')
  expect(outside('return historyStr')).toBe(historyStr())
  expect(historyStr()).toContain('from a widget 5 [object Object]')
})

test('a page that plays without the service brings its own modules', async () => {
  // The setter writes into gameLoaders, so our own callers get the page's loader too.
  outside('promiseGameExtend = name => Promise.resolve("own " + name)')
  expect(await gameLoaders.promiseGameExtend('pool')).toBe('own pool')
})

test('it finds the client by its names', () => {
  expect(
    outside(
      'return [typeof kobrCore.do, typeof API, checkMS("5"), localize("{yes}"), $("#place").id, parseBrief("n=4").n]',
    ),
  ).toEqual(['function', 'function', 5000, 'да', 'place', '4'])
  const heard = vi.fn()
  // The script sees global names only, so the spy has to be one. It hears room_9 and, once
  // removed, not room_3.
  Object.assign(window, { heard })
  outside('dispatch("goroom", heard); fire("goroom", "room_9"); undispatch("goroom", heard); fire("goroom", "room_3")')
  expect(heard.mock.calls).toEqual([['room_9']])
})

test.each([
  ['html', 'place.html(MARKUP)'],
  ['setContent', 'place.setContent(MARKUP)'],
  ['langInsertAdjacentHTML', 'place.replaceChildren(); place.langInsertAdjacentHTML("beforeend", MARKUP)'],
  [
    'a window',
    'const shown = makeBigWindow({ title: "News" }); shown.body(MARKUP); place.replaceChildren(shown.querySelector("b"))',
  ],
  ['the factory', 'place.replaceChildren(html(MARKUP))'],
])('markup from outside comes in clean through %s', (_name, script) => {
  // The handlers and the script element must go, while data-id and src stay.
  const markup = '<b onclick="x()" data-id="5">{yes}<img src="x" onerror="x()"><script>x()</script></b>'
  // JSON.stringify makes the markup a valid string literal. In such a literal "<\/script>" means
  // the same as "</script>", so the markup arrives unchanged.
  outside(
    `const place = document.getElementById('place'); const MARKUP = ${JSON.stringify(markup).replace('</script>', '<\\/script>')}; ${script}`,
  )
  expect(document.getElementById('place')!.innerHTML).toBe('<b data-id="5">да<img src="x"></b>')
})

test('the service hides and shows elements by naming a method in a reply', async () => {
  const place = document.getElementById('place')!
  changePage([{ do: 'change', selector: '#place', action: 'hide', data: [] }])
  // Polls, because the class need not have changed yet when changePage returns.
  await expect.poll(() => place.classList.contains('visible')).toBe(false)
  changePage([{ do: 'change', selector: '#place', action: 'show', data: [] }])
  await expect.poll(() => place.classList.contains('visible')).toBe(true)
})
