import type { BrowserContextOptions, Locator, Page } from 'playwright-core'
import { expect } from 'vitest'
import { readPhraseTables } from '../scripts/phrase-tables'
import { Accounts } from '../service/accounts'
import { capitalize } from '../src/base/text'
import { cardsIn, DEAL, OFFERED, playCard } from './cards'
import type { House } from './harness'
import { inspect, watchReports } from './inspect'
import { signedIn } from './people'

export const DESKTOP = { locale: 'en-US', viewport: { width: 1280, height: 760 }, reducedMotion: 'reduce' } as const
export const EVENING_MS = 900_000

const ADDRESS = 'nina@site.example'
const MOVER = '.fig[draggable_old]'
/** What a player presses at the first turn, by hall. */
const FIRST_MOVES = {
  bridge: '.bidbox.visible button[data-code=pass]',
  pref: '.bidbox.visible button[data-code=pass]',
  durak: `${OFFERED}, .specialmove.visible`,
  poker: '[name=bet_go]',
  chipoker: '[name=doauto]:enabled, [name=domove]:enabled',
  bg: '.source, .bgbutton.visible:enabled:not(.rollback)',
  domino: `${OFFERED}, .tailmove.shown`,
  draughts: MOVER,
}

const { phrases } = readPhraseTables()

let device: BrowserContextOptions
let page: Page
let screens = 0
let moves = 0

/** A phrase in the user's language, as a label has it. */
const say = (key: string): string => capitalize(phrases[device.locale === 'ru-RU' ? 'ru' : 'en'][key]!)
const press = (control: Locator, options?: { timeout: number; position: { x: number; y: number } }) =>
  device.hasTouch ? control.tap(options) : control.click(options)
const goBack = () => page.evaluate(() => history.back())
const hasSteppedBack = () =>
  page.evaluate(() => {
    const step = new Promise<boolean>(done => addEventListener('popstate', () => done(true), { once: true }))
    history.back()
    // A second step while the first is only late would lead one place too far.
    return Promise.race([step, new Promise<boolean>(done => setTimeout(done, 15_000, false))])
  })
const button = (name: string | RegExp, within: Page | Locator = page) =>
  within.getByRole('button', { name, exact: true }).last()
const field = (label: string) => page.getByLabel(label, { exact: true })
const top = () => page.locator('dialog[open]').last()
const table = () => page.locator('.playarea:visible')
const reach = (title: string) => page.locator('ozu-header .username').getByText(title, { exact: true }).waitFor()

/** Waits for what tells the screen, and inspects it: by day and by night in turn, unless the device has chosen. */
async function look(screen: string, sign: Locator): Promise<void> {
  await sign.first().waitFor()
  await page.emulateMedia({ colorScheme: device.colorScheme ?? (screens++ % 2 ? 'dark' : 'light') })
  await expect.poll(() => inspect(page), { message: screen }).toEqual([])
}

async function enter(label: string, text: string): Promise<void> {
  await field(label).fill(text)
  await page.keyboard.press('Enter')
}

async function choose(hall: string): Promise<void> {
  await press(page.locator('#playbutton button'))
  await press(page.locator(`#selectplay [data-hall=${hall}]`))
}

const callRobots = () => press(page.locator('#selectplay .reger:visible', { hasText: /robot|робот/ }).first())

async function leaveTable(): Promise<void> {
  await press(button(say('leavetable'), table()))
  await press(button(new RegExp(`^(?:${say('yes')}|${say('leavetable')})$`), top()))
  await table().waitFor({ state: 'hidden' })
}

async function goHome(): Promise<void> {
  await press(page.locator('ozu-header .back'))
  await reach('Ludrano')
}

async function playAsGuest(): Promise<void> {
  await look('home', page.locator('ozu-tableitem .title'))
  await choose('chess')
  await look('what to play', page.locator('#selectplay .reger:visible'))
  await callRobots()
  await page.locator(MOVER).first().waitFor()
  await press(page.locator('.tablemenu'))
  await look('chess and its menu', page.getByRole('menu'))
  await (device.hasTouch ? goBack() : page.keyboard.press('Escape'))
  await page.getByRole('menu').waitFor({ state: 'hidden' })
  await expect.poll(() => page.evaluate(() => history.state)).toBe('my')

  // Who stays at the table keeps its address, and is asked again by the next back step.
  const address = page.url()
  for (const answer of [say('no'), say('yes')]) {
    // The browser drops a step when the page writes its address at the same moment. People press again.
    await expect.poll(hasSteppedBack).toBe(true)
    await button(answer, top()).waitFor()
    await expect.poll(() => page.url()).toBe(address)
    await press(button(answer, top()))
    await top().waitFor({ state: 'detached' })
  }
  await reach(say('chess'))
}

async function signUp(): Promise<void> {
  await press(page.locator('#myself .signin'))
  await look('signing in', field(say('password')))
  await press(button(say('iamnewuser')))
  await field(say('password')).waitFor({ state: 'hidden' })
  await enter('Email', ADDRESS)
  await look('the code of the letter', field(say('code')))
  await field(say('code')).fill(new Accounts([]).invite(ADDRESS))
  await enter(say('newpassword'), 'secret')
  await enter(say('yourname'), 'Nina Eve')
  await top().waitFor({ state: 'detached' })
}

async function playEachGame(): Promise<void> {
  for (const [hall, offered] of Object.entries(FIRST_MOVES)) {
    await choose(hall)
    await callRobots()
    await look(hall, table().locator(offered))
    const before = moves
    let presses = 0
    const move = async () => {
      const controls = await table().locator(offered).filter({ visible: true }).all()
      const control = controls[presses++ % controls.length]
      // What is on offer changes with each press.
      if (control) await press(control, { timeout: 1000, position: { x: 10, y: 16 } }).catch(() => {})
      return moves
    }
    await expect.poll(move, { message: `a move of ${hall}` }).toBeGreaterThan(before)
    await leaveTable()
  }
}

async function inviteAndTalk(anna: Page): Promise<void> {
  await choose('chess')
  await press(button(say('withfriends')))
  await press(top().locator('.choice').first())
  await look('a new table', button(say('create')))
  await press(button(say('create')))
  await press(button(say('invite'), table()))
  await top().getByRole('searchbox').fill('anna iv')
  const found = top().locator('.viewelement.visible[data-vid="17"]')
  await look('whom to invite', found)
  await press(found)
  await button('Accept', anna).click()
  await table().getByText('Anna').first().waitFor()
  // A phone has no side panel: the table opens its own chat.
  const chatIcon = table().locator('.chat_icon')
  if (device.isMobile) await press(chatIcon)
  for (const [one, other, words] of [
    [page, anna, 'Good luck, Anna'],
    [anna, page, 'And to you'],
  ] as const) {
    await one.locator('.playarea .mainboard').waitFor()
    await one.locator('.chat_input:visible').last().fill(words)
    await one.keyboard.press('Enter')
    await other.locator('.message_text:visible', { hasText: words }).waitFor()
  }
  await look('a talk at the table', page.locator('.chat_input:visible'))
  if (device.isMobile) await press(chatIcon)
  await press(button(say('resign')))
  await press(button(say('yes'), top()))
  await look('after a game', page.locator('.postgamebrief.visible'))
  await press(button(say('leavetable'), table()))
  await reach(say('chess'))
  await goHome()
}

/** Under the thumb: nothing lies on the line that is typed, and the tabs lead back. */
async function writeFromTabBar(): Promise<void> {
  await press(page.locator('#mobiletabbar [data-goto=people]'))
  await press(page.locator('.mymsg_list .viewelement.visible').first())
  const input = page.locator('.mymsg_chat .chat_input:visible')
  await look('a private talk', input)
  await press(input)
  await page.keyboard.type('Thank you')
  await page.keyboard.press('Enter')
  await page.locator('.mymsg_chat .message_text', { hasText: 'Thank you' }).waitFor()
  // The back step leaves the chat's tab, not the place behind it.
  await press(page.locator('#mobiletabbar [data-goto=chat]'))
  await look('all chats', page.locator('.mobilepage .chat_input'))
  await goBack()
  await input.waitFor()
  await press(page.locator('#mobiletabbar [data-goto=room]'))
  await reach('Ludrano')
}

async function joinTournament(): Promise<void> {
  await press(page.getByRole('link', { name: say('tournaments') }))
  await look('tournaments', page.locator('ozu-touritem'))
  await press(page.locator('ozu-touritem').getByText('Spring Cup'))
  await press(button(new RegExp(`^${say('register')}`)))
  await look('a tournament', page.getByText(say('youareregistered')))
  await page.frameLocator('iframe.preview').getByText('Anna Ivanova').waitFor()
  // The tournament's framed page takes no back step for itself.
  await goBack()
  await reach(say('tournaments'))
  await goBack()
  await reach('Ludrano')
}

async function studyDeal(): Promise<void> {
  await press(page.locator('.roomdoor[data-roomid=bridge]'))
  await press(page.getByText(say('analysis')))
  await top().locator('textarea').fill(`[Deal "N:${DEAL.toUpperCase()}"]`)
  await press(top().locator('[name=ok]'))
  await press(page.locator('.ddicon'))
  await look('what can be made', page.locator('[data-action=dd_2S7]'))
  await press(page.locator('[data-action=dd_2S7]'))
  await playCard(page)
  await expect.poll(() => cardsIn(page, '[data-owner="3move"]')).toHaveLength(1)
  await look('a deal studied', page.locator('[data-solution]'))
  await press(button(say('leavetable'), table()))
  await reach(say('bridge'))
  // Nobody waits at that table.
  expect(await page.locator('.movenotifier.visible').count()).toBe(0)
  await goHome()
}

async function shopAndSignOut(): Promise<void> {
  await press(page.locator('#myself .signed'))
  await look('my profile', button(say('shop')))
  await press(button(say('shop')))
  await look('the shop', top().locator('.choice'))
  const seen = (all: Element[]) => all.filter(window => window.checkVisibility({ opacityProperty: true })).length
  await expect.poll(() => page.locator('dialog[open]').evaluateAll(seen)).toBe(1)
  await page.keyboard.press('Escape')
  await top().waitFor({ state: 'detached' })
  await press(page.locator('#myself .signed'))
  await press(button(say('signout')))
  await look('signed out', page.locator('#myself .signin'))
  expect(await page.locator('.message_text').allTextContents()).not.toContainEqual(
    expect.stringMatching(/Good luck|And to you|Thank you/),
  )
}

/** A newcomer has no club money: the next person at this computer has. */
async function sendClubMoney(): Promise<void> {
  await press(page.locator('#myself .signin'))
  await press(button(say('anotheraccount')))
  await field('Email').fill('boris@site.example')
  await enter(say('password'), 'boris')
  await press(page.getByRole('link', { name: 'Vilnius Card Club' }))
  await look('a club', page.locator('.clubmine .mybalance'))
  await press(page.locator('.clubmine .mybalance'))
  await press(button(new RegExp(`${say('send')} USD`)))
  await press(page.locator('.selectwindow[open]').getByText('Anna').first())
  await look('a transfer', field(say('amount')))
  await enter(say('amount'), '15')
  await press(button(say('done')))
  await look('my club account', page.locator('.balancecard .sum', { hasText: '25 USD' }))
}

/** A newcomer's whole evening in one page of the given device. */
export async function spendEvening(house: House, on: BrowserContextOptions): Promise<void> {
  device = on
  await house.service({ hurry: true })
  const anna = await signedIn(house, 'anna', '/', DESKTOP)
  page = await house.openTab(await house.browser.newContext(device), '/favicon.svg')
  const reports = [watchReports(page), watchReports(anna)]
  page.on('websocket', socket =>
    socket.on('framesent', ({ payload }) => (moves += Number(/\.PLAY type=move /.test(String(payload))))),
  )
  await page.goto(house.address)

  await playAsGuest()
  await signUp()
  await playEachGame()
  await inviteAndTalk(anna)
  if (device.isMobile) await writeFromTabBar()
  await joinTournament()
  await studyDeal()
  await shopAndSignOut()
  await sendClubMoney()
  expect(reports.flat()).toEqual([])
}
