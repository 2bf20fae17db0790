/*
 * Exercises the people list in a rendered page: a view is given items or fetched answers, its
 * cards and buttons are pressed or its filter is typed into, and the result is read back from the
 * visible cards. Views that need a filter field, sorting or choosing come from makeSelectWindow;
 * the others are built directly. The same three people are opened before each test, and big
 * windows and stubbed globals are undone after it. Cards are arranged by CSS order and not by
 * their place in the DOM, so that order is what gets compared.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { env } from '../base/env'
import { fillSlot } from '../base/slots'
import { startActions } from '../runtime/actions/start'
import { construct } from '../runtime/kit/elements'
import { closeBigWindows } from '../runtime/kit/windows'
import { openPeople } from './people.fixture'
import { Chatusers, chosenIds, makeSelectWindow } from './select-window'
import { Usersview } from './users-view'
import '../styles/_common.css'
import '../styles/usersview.css'

beforeAll(() => startActions())
beforeEach(() => openPeople('1:Anna', '2:Boris', '3:Вера'))
afterEach(() => {
  closeBigWindows()
  // Without this the fetch stubs would go on answering in the tests that follow.
  vi.unstubAllGlobals()
})

/**
 * The ids of the visible cards as a reader sees them. A card is appended once and later moved only
 * through style.order, so the DOM order would still be the order of making.
 */
const seen = (view: Usersview) =>
  [...view.holder.querySelectorAll<HTMLElement>('.viewelement.visible')]
    .sort((a, b) => Number(a.style.order) - Number(b.style.order))
    .map(card => card.dataset.vid)
    .join()
/**
 * Assigning a value fires no event, so the input event is dispatched by hand to reach
 * filterChanged. The view must have been given a filterInput.
 */
function type({ options: { filterInput } }: Usersview, text: string): void {
  filterInput!.value = text
  filterInput!.dispatchEvent(new Event('input'))
}
const card = (view: Usersview, id: string) => view.holder.querySelector<HTMLElement>(`[data-vid="${id}"]`)!

test('cards are made once, then moved, hidden and filtered', () => {
  const [, view] = makeSelectWindow({})
  view.parse('1 2 3')
  const first = card(view, '1')
  // Person 2 is absent from this list: the card stays in the holder but is no longer wanted, so it
  // loses the visible class.
  view.setUsers([3, 1])
  expect([seen(view), card(view, '1')]).toEqual(['3,1', first])
  // Appending counts on from the three cards already made: person 2 gets order 4, behind person 3
  // with 1 and person 1 with 2.
  view.setUsers([2], { mode: 'append' })
  expect(seen(view)).toBe('3,1,2')
  type(view, 'ЕР')
  expect(seen(view)).toBe('3')
  type(view, '')
  // Both forms go through shortid, so "user_2" hides the same person as 2 would.
  view.setSkip([1, 'user_2'])
  expect(seen(view)).toBe('3')
})

test('the text index finds parts of words in any order, numbers only as typed', async () => {
  const [, view] = makeSelectWindow({ independent: true })
  view.setUsers([
    { id: 'a', name: 'A', search: 'Кубок Вильнюса 2024' },
    { id: 'b', name: 'B', search: 'Кубок Вильнюса 2025' },
  ])
  // A view asks the index once per input event, so the typing itself is repeated until the index
  // answers. The typed words are out of order and thus no substring of either search line; only a
  // rank from the index can bring "b" up.
  await vi.waitFor(() => {
    type(view, 'ильню 2025 убок')
    expect(seen(view)).toBe('b')
  })
  type(view, '')
  expect(seen(view)).toBe('a,b')
})

test('no more than the maximum is chosen', async () => {
  const [window, view] = makeSelectWindow({ multiselect: true, max: 2, selectText: 'Take' })
  view.parse('1 2 3')
  // Held and not awaited: the answer comes with the button press at the end, so waiting here would
  // hang the test.
  const chosen = chosenIds(window, view)
  await vi.waitUntil(() => window.open)
  const button = window.querySelector<HTMLElement>('.doselect')!
  card(view, '2').click()
  expect(button.textContent).toBe('Take: Boris')
  // The string is walked by character: person 1 fills the second place, and person 3 would exceed
  // the maximum of 2.
  for (const id of '13') card(view, id).click()
  // Closing the big windows now must leave the choice alone: the button still counts two, and
  // pressing it still delivers them in the order they were chosen.
  closeBigWindows()
  expect(button.textContent).toBe('Take 2👤')
  button.click()
  expect(await chosen).toEqual(['2', '1'])
})

test('a short list counts what it leaves out: people beyond its length, and those without a picture', () => {
  const short = new Usersview({ maxvisible: 2 })
  short.parse('1 2 3')
  expect([seen(short), short.more.textContent]).toEqual(['1,2', '+1'])
  short.more.click()
  expect([seen(short), short.more.textContent]).toEqual(['1,2,3', ''])

  const faces = new Usersview({ avatar: true })
  // Person 1 has no picture, so the avatar view leaves that card out and counts it in "+1".
  faces.setUsers([1, { id: 2, picture: 'a'.repeat(32) }])
  expect([seen(faces), faces.more.textContent]).toEqual(['2', '+1'])
  // Person 2 comes without a picture this time but stays visible, because the user record keeps
  // the one given before.
  faces.setUsers([{ id: 1, picture: 'b'.repeat(32) }, 2])
  expect(seen(faces)).toBe('1,2')
})

test('balances are sorted down, up and back', () => {
  const [window, view] = makeSelectWindow({ filters: true })
  view.setUsers(
    [0, -3, 5].map((balance, index) => ({ id: index + 1, balance })),
    { showvalue: 'balance' },
  )
  const orders = [1, 2, 3].map(() => {
    window.querySelector<HTMLElement>('.sort')!.click()
    return seen(view)
  })
  // With balances 0, −3 and 5 for people 1, 2 and 3, the first press gives 5, 0, −3, the second
  // −3, 0, 5, and the third restores the list order.
  expect(orders).toEqual(['3,1,2', '2,1,3', '1,2,3'])
})

test('a long list goes on hiding its zeros, or showing them, the next time', () => {
  // Tells whether the zero is visible. Ids are balance + 1, so person 1 holds the zero, and the
  // comma keeps "10" from matching. The holder can still be read after its window has left the
  // page.
  const visit = (press: boolean) => {
    const [window, view] = makeSelectWindow({ id: 'balances', filters: true })
    view.setUsers(
      Array.from({ length: 10 }, (_, balance) => ({ id: balance + 1, balance })),
      { showvalue: 'balance' },
    )
    if (press) window.querySelector<HTMLElement>('.nulls')!.click()
    window.remove()
    return seen(view).startsWith('1,')
  }
  // Zeros show at first; a press hides them, the next visit still hides them, another press shows
  // them, and the last visit keeps that.
  expect([false, true, false, true, false].map(visit)).toEqual([true, false, false, true, true])
})

test('an account shows each row under its day, comments as text, and no address that leads elsewhere', () => {
  const view = new Usersview({ independent: true, usedaystring: true })
  const row = { id: 2, name: 'Boris', type: 'transfer', time: 1_700_000_000 }
  // The three objects share id 2 yet must give three cards, while the bare string gives none. The
  // first url starts with neither a single slash nor a web scheme, so pageOf rejects it and the
  // card gets no page to open.
  view.setTransactions([
    { ...row, amount: 5.001, comment: '<img src=x>', url: '@evil.example/' },
    { ...row, amount: -2.5 },
    { ...row, time: 1_600_000_000, amount: 1 },
    'more',
  ])
  const texts = (selector: string) => [...view.holder.querySelectorAll(selector)].map(each => each.textContent)
  expect([texts('.increment'), texts('.decrement'), texts('.undername')]).toEqual([
    ['5', '1'],
    ['−2.5'],
    ['<img src=x>'],
  ])
  expect(texts('.listdaytitle')).toHaveLength(2)
  expect(view.holder.querySelector('[data-openlocalbrowser]')).toBeNull()
})

test('a late answer is dropped, and what came before the fetch stays on top', async () => {
  env.APIURL = '/api'
  const answers: ((users: number[]) => void)[] = []
  vi.stubGlobal(
    'fetch',
    () => new Promise(resolve => answers.push(users => resolve(Response.json({ ok: true, result: { users } })))),
  )
  const [, view] = makeSelectWindow({})
  // Both requests start before either is answered, so answers[0] belongs to beforeShow and
  // answers[1] to the later fetch.
  const [slow, fast] = [view.beforeShow({ prefetch: [3], apiOptions: {} }), view.fetch()]
  answers[1]?.([2])
  await fast
  answers[0]?.([1])
  await slow
  // Person 3 is pinned by beforeShow and sorts at 1 − 1000 = −999, above person 2. Person 1 came
  // only in the outdated answer.
  expect(seen(view)).toBe('3,2')
})

test('a name is found by either apostrophe, in the list and by the service', async () => {
  env.APIURL = '/api'
  openPeople('4:Мар’яна', "5:Vera O'Neil")
  vi.stubGlobal('fetch', async (_address: string, { body }: RequestInit) => {
    const { search } = JSON.parse(String(body))
    // Person 5 is found only by the lower-case text with a straight apostrophe, so a curly one
    // sent as typed would find nobody.
    return Response.json({ ok: true, result: { users: search === "o'neil" ? [5] : search ? [] : [4] } })
  })
  const [, view] = makeSelectWindow({})
  await view.beforeShow({ apiOptions: {} })
  for (const name of ["мар'я", 'мар’я']) {
    type(view, name)
    expect(seen(view)).toBe('4')
  }
  type(view, 'O’Neil')
  await expect.poll(() => seen(view)).toBe('5')

  fillSlot('hostedCall', async (_name, args) => ({
    data: 'query' in args && args.query === "o'neil" ? [{ id: 5 }] : [],
  }))
  const [, hosted] = makeSelectWindow({ filterapi: 'rpc:search_person' })
  type(hosted, "O'Neil")
  await expect.poll(() => seen(hosted)).toBe('5')
})

test('a page of another list that comes late is dropped', async () => {
  const view = new Usersview()
  const page = (name: string) => ({ __type: 'datalist', __data: [{ name }] })
  const late = Promise.withResolvers<unknown>()
  // The source is recorded before its page is awaited. The second fillData replaces it, so the
  // first page no longer matches when it arrives.
  const former = view.fillData({ get: () => late.promise })
  await view.fillData({ get: async () => page('Boris') })
  late.resolve(page('Anna'))
  await former
  expect(view.holder.querySelector('.viewelement.visible')?.textContent).toContain('Boris')
})

test('the column of people and chat shows the last of each, the people above', async () => {
  const column = new Chatusers(document.body)
  const lists = ['1 2', '3'].map(ids => {
    const view = new Usersview({ parent: document.body })
    view.parse(ids)
    return view
  })
  const chats = ['Hello', 'Bye'].map(text => ({ holder: construct(`.display_none ${text}`) }))
  // Sorts by position on screen and not by DOM order, so it needs real layout. Each part is
  // reduced to the first known name or text in it.
  const fromTop = () =>
    [...column.holder.children]
      .filter(part => part.checkVisibility())
      .sort((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)
      .map(part => /Anna|Вера|Hello|Bye/.exec(part.textContent)?.[0])
  const shown = () => expect.poll(() => fromTop().join())
  column.setUsers(lists[0]!)
  column.setChat(chats[0]!)
  await shown().toBe('Anna,Hello')
  column.setChat(chats[1]!)
  column.setUsers(lists[1]!)
  await shown().toBe('Вера,Bye')
  column.setUsers(lists[0]!)
  await shown().toBe('Anna,Bye')
  // The column was put straight into the body, where closing windows does not reach it.
  column.holder.remove()
})
