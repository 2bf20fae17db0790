/*
 * Compares start addresses with the list of actions that planStartActions makes of them, order
 * included. The helper parses an address into a page with its flags off, and two small builders
 * shorten the expected values. No action is carried out here; only the plan is checked.
 */
import { expect, test } from 'vitest'
import { planStartActions, type StartAction, type StartPage, unpackQuery } from './actions'

function plan(address: string, page: Partial<StartPage> = {}): StartAction[] {
  const url = new URL(address, 'https://www.site.example')
  const base = { isPacked: false, isRouting: false, isOzvena: false, isSolo: false }
  // page is spread last, so a test can raise a flag or put an unpacked query in place of the
  // address's own.
  return planStartActions({ ...base, url, query: url.searchParams, ...page })
}
const solo = (deal: object): StartAction => ({ do: 'deal', deal })
const command = (text: string): StartAction => ({ do: 'command', command: text })

test.each<[string, StartAction[]]>([
  ['/', []],
  ['/?pbn=x&openchat=5', [solo({ pbn: 'x' })]],
  ['/view', [solo({ onload: true, godmode: true })]],
  ['/?view=1&n=AKQ', [solo({ n: 'AKQ', godmode: true })]],
  ['/?p=12&game=bridge', [{ do: 'replay', values: { p: '12', game: 'bridge' } }]],
  ['/?50001', [{ do: 'solo' }]],
  ['/?bAAAAAAAAA', [{ do: 'solo' }]],
  ['/?1798303277', []],
  ['/?cVilniusClub', []],
  ['/?q=/g/31#x', [{ do: 'link', link: '/g/31#x' }]],
  ['/simulations#s=akq', [{ do: 'simulation', hash: '#s=akq' }]],
  ['/play#s=akq&calculate=chance', [{ do: 'simulation', hash: '#s=akq&calculate=chance' }]],
  ['/?pbn=x#calculate=card', [solo({ pbn: 'x' }), { do: 'simulation', hash: '#calculate=card' }]],
  ['/?https://a.example/?n=AKQ&v=n', [{ do: 'link', link: 'https://a.example/?n=AKQ&v=n' }]],
  [
    '/?doaction=createtournament.bridge&title=Cup&openchat=5',
    [
      { do: 'newtournament', params: { title: 'Cup', openchat: '5', game: 'bridge', tid: '', type: '' } },
      { do: 'chat', person: '5' },
    ],
  ],
  [
    '/?doaction=createtournament.pref.12',
    [{ do: 'newtournament', params: { game: 'pref', tid: '12', type: '' }, place: 'team_12' }],
  ],
  ['/?doaction=clonetournament.77', [{ do: 'clonetournament', id: '77' }]],
  ['/?replaytour=77&mode=open', [command('type=friendgame data="tourid=77 team= mode=open"')]],
  ['/?startlesson=5', [command('type=startlesson data="tourid=5"')]],
  ['/?toast=<img src=x>', [{ do: 'toast', text: '<img src=x>' }]],
])('%s', (address, actions) => {
  // Links that show something are answered alone, so "pbn=x&openchat=5" opens no chat, whereas a
  // new tournament and a chat come together. "?50001" counts as a short link, but the ten digits
  // of "?1798303277" exceed the limit of eight and plan nothing.
  expect(plan(address)).toEqual(actions)
})

test.each(['/?replaytour=7" type=x', '/?replaytour=7&team=a%20b', "/?startlesson=5'"])(
  'a link cannot change the command sent in the name of the user: %s',
  address => {
    // One bad value refuses the whole command: in the second address the tour 7 is plain, but the
    // team "a b" contains a space.
    expect(plan(address)).toEqual([])
  },
)

test('parameters come packed too', () => {
  // btoa throws on characters above 255, so the Cyrillic title has to become UTF-8 bytes first.
  const packed = btoa(String.fromCharCode(...new TextEncoder().encode('n=AKQ&title=Щи')))
  const query = unpackQuery(new URLSearchParams({ blin: packed }))
  expect(Object.fromEntries(query ?? [])).toEqual({ n: 'AKQ', title: 'Щи' })
  // "%%%" is no Base64: atob throws, and unpackQuery turns that into undefined.
  expect(unpackQuery(new URLSearchParams('blin=%%%'))).toBeUndefined()
  // The address "/" carries no parameters, so this deal can come only from the unpacked query.
  expect(plan('/', { isPacked: true, query: new URLSearchParams('n=AKQ') })).toEqual([
    solo({ n: 'AKQ', godmode: true }),
  ])
})
