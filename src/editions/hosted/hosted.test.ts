/*
 * Tests requests, named operations and the cleaned return address without a network. `Req` gets a
 * mocked `send` whose calls are inspected, and `routeCall` gets a made-up world that writes each
 * outward step down as text. Comparing that list checks the order of the steps as well as their
 * content. A manual clock stands in for the pause after a cold start.
 */
import { describe, expect, test, vi } from 'vitest'
import { ManualClock } from '../../base/clock'
import { type CallWorld, routeCall } from './calls'
import { failed, Req, type Result, type Send } from './rest'
import { cleanRedirectUrl } from './return'

describe('a request to the database', () => {
  // Makes a new `Response` for each call, because a body can be read only once and one test awaits
  // its request twice.
  const answering = (body: unknown, status = 200) => vi.fn<Send>(async () => Response.json(body, { status }))

  test('goes out at each await, with its query and schema', async () => {
    const send = answering([])
    const request = new Req(send, 'clubs', 'bridge').select('id, name').eq('city', 'Riga').or('a.eq.1').order('name')
    await request
    await request
    expect(send).toHaveBeenCalledTimes(2)
    const [path, { method, headers }] = send.mock.calls[0]!
    // Decoded first, since the query escapes commas and brackets. The schema is not in the path:
    // it travels in the header checked below.
    expect(decodeURIComponent(path)).toBe('/rest/v1/clubs?select=id,name&city=eq.Riga&or=(a.eq.1)&order=name.asc')
    expect([method, headers['Accept-Profile']]).toEqual(['GET', 'bridge'])
  })

  test.each<['single' | 'maybeSingle', unknown, number, unknown, string | undefined]>([
    ['single', [{ id: 1 }], 200, { id: 1 }, undefined],
    ['single', [], 200, null, 'no rows returned'],
    ['maybeSingle', [], 200, null, undefined],
    ['maybeSingle', [{}, {}], 200, null, 'expected one row, got 2'],
    ['single', {}, 500, null, 'HTTP 500'],
  ])('%s of %j with status %i', async (mode, body, status, data, message) => {
    // With status 500 the error comes back before the rows are counted, hence "HTTP 500" and not a
    // complaint about rows.
    const result = await new Req(answering(body, status), 'clubs')[mode]()
    expect([result.data, result.error?.message]).toEqual([data, message])
  })
})

describe('a named operation', () => {
  const done: Result = { data: 'done', error: null }
  // The error has no status of its own, so the code under test must take it from `context`;
  // `error` in the body is what becomes `detail`.
  const refused = (status: number, error = '') =>
    failed({ message: 'refused', context: Response.json({ error }, { status }) })

  async function run(name: string, answers: Result[], differences: Partial<CallWorld> = {}) {
    const clock = new ManualClock()
    const steps: string[] = []
    let tokens = 0
    const send = async (name: string, body: object) => {
      // `search` with `{ p_id: 1 }` is written as "search p_id 1".
      steps.push(`${name} ${Object.entries(body).flat().join(' ')}`)
      return answers.shift()!
    }
    const world: CallWorld = {
      clock,
      isAnon: () => false,
      hasPass: () => false,
      rpc: send,
      invoke: send,
      dropPass: () => void steps.push('drop'),
      // Numbered, so a step shows which token it carried: `t2` means that a second one was
      // fetched.
      getToken: async () => `t${++tokens}`,
      verificationFailed: () => void steps.push('toast'),
      ...differences,
    }
    // Not awaited yet: after a cold start the call sleeps on the manual clock and would never end.
    // The 800 below matches the pause in `routeCall`'s gateway path.
    const result = routeCall(world, name, { id: 1 })
    await clock.advance(800)
    return { result: await result, steps }
  }

  test.each<[string, Result[], Partial<CallWorld>, string[]]>([
    ['search', [done], {}, ['search p_id 1']],
    ['secure_report_petition', [done], {}, ['api-gateway/secure_report_petition p_id 1']],
    ['secure_x', [done], {}, ['api-gateway/secure_x p_id 1 turnstile_token t1']],
    ['admin_x', [refused(503), done], {}, ['api-gateway/admin_x p_id 1', 'api-gateway/admin_x p_id 1']],
    [
      'secure_x',
      [refused(403, 'Pass expired'), done],
      { hasPass: () => true },
      ['api-gateway/secure_x p_id 1', 'drop', 'api-gateway/secure_x p_id 1 turnstile_token t1'],
    ],
  ])('%s finds its way (%#)', async (name, answers, differences, steps) => {
    // In the last row `hasPass` stays true even after the drop, yet `t1` is sent: the repeat asks
    // for a token without looking at the pass.
    expect(await run(name, answers, differences)).toEqual({ result: done, steps })
  })

  test('a second refusal of the challenge is told', async () => {
    // The four steps are the call with `t1`, the drop, the call with `t2` and the toast.
    const { result, steps } = await run('secure_x', [refused(403, 'bot'), refused(403, 'bot')])
    expect([steps.length, steps.at(-1), result.data]).toEqual([4, 'toast', null])
  })

  test('what needs an identity is not sent for an anonymous session', async () => {
    // No answers are prepared, and any call that went out would show in `steps`.
    const { result, steps } = await run('auth_x', [], { isAnon: () => true })
    expect([result.error?.anonymous, steps]).toEqual([true, []])
  })
})

test('the address to return to has nothing of an earlier return', () => {
  expect(cleanRedirectUrl('https://a.example/play?x=1&error=no&error_code=2#error=no')).toBe(
    'https://a.example/play?x=1',
  )
})
