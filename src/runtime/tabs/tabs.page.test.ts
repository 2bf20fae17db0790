/*
 * Drives a real ozu-tabs element in a browser through its methods, clicks and attributes, and
 * reads the outcome from the DOM. Each test starts with two children, friends and club; several
 * also lend pages from a table that stands beside the tabs. Lending, selecting, taking out and
 * clicking take effect at once, whereas added children, changed attributes and new sizes reach the
 * tabs through observers, so the tests wait before they look at those.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page as screen } from 'vitest/browser'
import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { phrases } from '../../lang/active'
import { isVisible } from '../kit/shown'
import type { OzuTabs, TabDefinition } from './tabs'
import './tabs'

let tabs: OzuTabs

const page = (id: string, data: Record<string, string> = {}) => {
  const element = document.createElement('div')
  element.id = id
  Object.assign(element.dataset, { caption: id, ...data })
  return element
}
/**
 * Joins the ids, so that one expected name also proves that no second page is open: two would give
 * "friends,club".
 */
const open = () => [...tabs.querySelectorAll<HTMLElement>('.tabbody > .tabopen')].map(({ id }) => id).join()
const cells = () => [...tabs.querySelectorAll<HTMLButtonElement>('.tabcell')].filter(cell => !cell.hidden)
const captions = () => cells().map(cell => cell.textContent)
const order = (parent: Element) => [...parent.children].map(({ id }) => id)
/**
 * Observers answer after the running code has ended; a look right after the change would still
 * find the old tabs.
 */
const settled = () => sleep(50)

beforeEach(() => {
  tabs = document.createElement('ozu-tabs')
  tabs.style.width = '600px'
  // Both children are there before the element is connected, so connectedCallback takes them in
  // and the tests can look without waiting.
  tabs.append(page('friends'), page('club'))
  document.body.append(tabs)
})
afterEach(() => document.body.replaceChildren())

/** A table's little panels beside their icons, as pages to lend. */
function panels(...names: string[]): TabDefinition[] {
  // Icons and pages stand here in turn, as auction-icon, auction, score-icon, score; the end of a
  // loan has to restore just this order.
  const home = document.body.appendChild(page('table'))
  return names.map(name => {
    const icon = home.appendChild(page(`${name}-icon`))
    const object = home.appendChild(page(name))
    object.className = 'display_none'
    return { object, icon, caption: name }
  })
}

test('children become tabs, of which one is open', async () => {
  expect([captions(), open()]).toEqual([['friends', 'club'], 'friends'])
  const heard: unknown[] = []
  tabs.addEventListener('tabclick', ({ detail }) => heard.push([detail.child.id, detail.reclick]))
  cells()[1]!.click()
  cells()[1]!.click()
  expect(heard).toEqual([
    ['club', false],
    ['club', true],
  ])
  // The child lands beside the tabs' body; the observer's rebuild moves it in, and club stays open
  // as the former choice.
  tabs.append(page('chat'))
  await settled()
  expect([captions(), open()]).toEqual([['friends', 'club', 'chat'], 'club'])
})

test('the title over a page follows phrases that come late', () => {
  phrases.dictionary = new Map([['Auction', 'Торговля']])
  tabs.showTabs(panels('{Auction}'))
  const title = () => tabs.querySelector('.tabtitle')?.textContent
  expect(title()).toBe('Торговля')
  phrases.dictionary = new Map([['Auction', 'Auction']])
  Bus.fire('phrasescame')
  expect(title()).toBe('Auction')
  // The dictionary outlives the test, and later ones expect their captions untranslated.
  phrases.dictionary = undefined
})

test('a hidden page has no tab, and gives way when it was open; a disabled one cannot be opened', async () => {
  document.getElementById('friends')!.dataset.tabhidden = '1'
  await settled()
  expect([captions(), open()]).toEqual([['club'], 'club'])
  const chat = tabs.appendChild(page('chat'))
  chat.toggleAttribute('disabled', true)
  await settled()
  tabs.selectChild(chat)
  expect(open()).toBe('club')
})

test('lent pages open, and go back with their icons to the places they came from', () => {
  const lent = panels('auction', 'score')
  const before = order(document.getElementById('table')!)
  const handle = tabs.showTabs(lent)!
  expect(open()).toBe('auction')
  expect(isVisible(lent[0]!.object)).toBe(true)
  expect(tabs.querySelector('.iconmode')).not.toBeNull()
  expect(tabs.querySelector('.tabtitle')?.textContent).toBe('auction')
  tabs.selectChild(lent[1]!.object)
  // Without `keep` the icon of score gets the class `selected`. The next Loan reads that mark, so
  // score opens at the end and not auction, the first lent page.
  handle.takeBack()
  expect(order(document.getElementById('table')!)).toEqual(before)
  expect(lent.map(({ object }) => [isVisible(object), object.style.display])).toEqual([
    [false, ''],
    [false, ''],
  ])
  expect(open()).toBe('friends')
  // What was open is open again at the next loan.
  tabs.showTabs(lent)
  expect(open()).toBe('score')
})

test('a loan that leaves the choice alone keeps what the user has opened', () => {
  const lent = panels('auction', 'score')
  tabs.showTabs(lent)
  cells().at(-1)!.click()
  // With `keep` no icon is marked: the tabs themselves remember score, and the next loan gets it
  // as the former page.
  tabs.takeBack(true)
  const handle = tabs.showTabs(lent, false)!
  expect(open()).toBe('score')
  cells()[1]!.click()
  tabs.showTabs([lent[0]!], false)
  expect(open()).toBe('club')
  // This handle belongs to a loan that the latest showTabs has already ended, so it does nothing
  // and auction stays lent.
  handle.takeBack()
  expect(captions()).toContain('auction')
  // With its old parent out of the document, auction is removed at the end of the loan instead of
  // being put back.
  document.getElementById('table')!.remove()
  tabs.takeBack()
  expect(document.getElementById('auction')).toBeNull()
})

test('a lent page without a tab gives way to the first lent one that has its own', () => {
  const [seats, auction] = panels('seats', 'auction')
  seats!.object.dataset.tabhidden = '1'
  tabs.showTabs([seats!])
  // Until then nothing is open that nobody could see.
  expect(open()).toBe('friends')
  // The first loan could open nothing, which left isLentDue set. It outlasts the change of loans,
  // so auction opens although `select` is false.
  tabs.showTabs([seats!, auction!], false)
  expect(open()).toBe('auction')
})

test('a page that is taken out is no tab until it comes back', async () => {
  const club = document.getElementById('club')!
  tabs.takeOut(club)
  expect(captions()).toEqual(['friends'])
  // takeOut only drops the tab; the page stays in the tabs' body until its new owner moves it, as
  // here.
  document.body.append(club)
  tabs.append(club)
  await settled()
  expect(captions()).toEqual(['friends', 'club'])
})

test('pictures take the place of captions that do not fit', async () => {
  for (const { dataset } of document.querySelectorAll<HTMLElement>('#friends, #club')) dataset.icon = 'users'
  await settled()
  const cell = cells()[0]!
  expect(cell.title).toBe('')
  document.getElementById('club')!.dataset.caption = 'A club whose name is longer than all the room there is'
  // Beside the texts, each tab needs one font size and each gap a fifth of it: in a bar 200 wide
  // with a 16px font, two captions may take 200 − 32 − 3.2 = 164.8.
  tabs.style.width = '200px'
  await expect.poll(() => cell.title).toBe('friends')
  expect(cell.querySelector('svg')?.getClientRects()).toHaveLength(1)
  document.getElementById('friends')!.dataset.count = '4'
  await expect.poll(() => screen.getByRole('tab', { name: /^friends\s*4$/ }).query()).toBe(cell)
})
