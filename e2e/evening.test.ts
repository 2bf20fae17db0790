import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { Accounts } from '../service/accounts'
import { cardsIn, DEAL, OFFERED, playCard } from './cards'
import { houseOfTests } from './house'
import { inspect, watchReports } from './inspect'
import { signedIn } from './people'

const house = houseOfTests()

const DESKTOP = { viewport: { width: 1280, height: 760 }, reducedMotion: 'reduce' } as const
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

let page: Page
let screens = 0
let moves = 0

const button = (name: string | RegExp, within: Page | Locator = page) =>
  within.getByRole('button', { name, exact: true }).last()
const field = (label: string) => page.getByLabel(label, { exact: true })
const top = () => page.locator('dialog[open]').last()
const table = () => page.locator('.playarea:visible')
const reach = (title: string) => page.locator('ozu-header .username').getByText(title, { exact: true }).waitFor()

/** Waits for what tells the screen, and inspects it: by day and by night in turn. */
async function look(screen: string, sign: Locator): Promise<void> {
  await sign.first().waitFor()
  await page.emulateMedia({ colorScheme: screens++ % 2 ? 'dark' : 'light' })
  await expect.poll(() => inspect(page), { message: screen }).toEqual([])
}

async function enter(label: string, text: string): Promise<void> {
  await field(label).fill(text)
  await page.keyboard.press('Enter')
}

async function choose(hall: string): Promise<void> {
  await page.locator('#playbutton button').click()
  await page.locator(`#selectplay [data-hall=${hall}]`).click()
}

const callRobots = () => page.locator('#selectplay .reger:visible', { hasText: /robot/ }).first().click()

async function leaveTable(): Promise<void> {
  await button('Leave the table', table()).click()
  await button(/^(?:Yes|Leave the table)$/, top()).click()
  await table().waitFor({ state: 'hidden' })
}

async function goHome(): Promise<void> {
  await page.locator('ozu-header .back').click()
  await reach('Ludrano')
}

async function playAsGuest(): Promise<void> {
  await look('home', page.locator('ozu-tableitem .title'))
  await choose('chess')
  await look('what to play', page.locator('#selectplay .reger:visible'))
  await callRobots()
  await page.locator(MOVER).first().waitFor()
  await page.locator('.tablemenu').click()
  await look('chess and its menu', page.getByRole('menu'))
  await page.keyboard.press('Escape')

  // Who stays at the table keeps its address, and is asked again by the next back step.
  const address = page.url()
  for (const answer of ['No', 'Yes']) {
    await page.evaluate(() => history.back())
    await button(answer, top()).waitFor()
    await expect.poll(() => page.url()).toBe(address)
    await button(answer, top()).click()
    await top().waitFor({ state: 'detached' })
  }
  await reach('Chess')
}

async function signUp(): Promise<void> {
  await page.locator('#myself .signin').click()
  await look('signing in', field('Password'))
  await button(/new here/).click()
  await field('Password').waitFor({ state: 'hidden' })
  await enter('Email', ADDRESS)
  await look('the code of the letter', field('Code'))
  await field('Code').fill(new Accounts([]).invite(ADDRESS))
  await enter('New password', 'secret')
  await enter('Your name', 'Nina Eve')
  await top().waitFor({ state: 'detached' })
}

async function playEachGame(): Promise<void> {
  for (const [hall, offered] of Object.entries(FIRST_MOVES)) {
    await choose(hall)
    await callRobots()
    await look(hall, table().locator(offered))
    const before = moves
    let presses = 0
    const press = async () => {
      const controls = await table().locator(offered).filter({ visible: true }).all()
      const control = controls[presses++ % controls.length]
      // What is on offer changes with each press.
      await control?.click({ timeout: 1000, position: { x: 10, y: 16 } }).catch(() => {})
      return moves
    }
    await expect.poll(press, { message: `a move of ${hall}` }).toBeGreaterThan(before)
    await leaveTable()
  }
}

async function inviteAndTalk(anna: Page): Promise<void> {
  await choose('chess')
  await button('With friends').click()
  await top().locator('.choice').first().click()
  await look('a new table', button('Create'))
  await button('Create').click()
  await button('Invite', table()).click()
  await top().getByRole('searchbox').fill('anna iv')
  const found = top().locator('.viewelement.visible[data-vid="17"]')
  await look('whom to invite', found)
  await found.click()
  await button('Accept', anna).click()
  await table().getByText('Anna').waitFor()
  for (const [one, other, words] of [
    [page, anna, 'Good luck, Anna'],
    [anna, page, 'And to you'],
  ] as const) {
    await one.locator('.playarea .mainboard').waitFor()
    await one.locator('#rightpanel .chat_input').fill(words)
    await one.keyboard.press('Enter')
    await other.locator('#rightpanel').getByText(words).waitFor()
  }
  await button('Resign').click()
  await button('Yes', top()).click()
  await look('after a game', page.locator('.postgamebrief.visible'))
  await button('Leave the table', table()).click()
  await reach('Chess')
  await goHome()
}

async function joinTournament(): Promise<void> {
  await page.getByRole('link', { name: 'Tournaments' }).click()
  await look('tournaments', page.locator('ozu-touritem'))
  await page.locator('ozu-touritem').getByText('Spring Cup').click()
  await button(/^Register/).click()
  await look('a tournament', page.getByText('You are in'))
  await page.frameLocator('iframe.preview').getByText('Director').waitFor()
  // The tournament's framed page takes no back step for itself.
  await page.evaluate(() => history.back())
  await reach('Tournaments')
  await page.evaluate(() => history.back())
  await reach('Ludrano')
}

async function studyDeal(): Promise<void> {
  await page.locator('.roomdoor[data-roomid=bridge]').click()
  await page.getByText('Analysis').click()
  await top().locator('textarea').fill(`[Deal "N:${DEAL.toUpperCase()}"]`)
  await top().locator('[data-closeselect=ok]').click()
  await page.locator('.ddicon').click()
  await look('what can be made', page.locator('[data-action=dd_2S7]'))
  await page.locator('[data-action=dd_2S7]').click()
  await playCard(page)
  await expect.poll(() => cardsIn(page, '[data-owner="3move"]')).toHaveLength(1)
  await look('a deal studied', page.locator('[data-solution]'))
  await button('Leave the table', table()).click()
  await reach('Bridge')
  await goHome()
}

async function shopAndSignOut(): Promise<void> {
  await page.locator('#myself .signed').click()
  await look('my profile', button('Shop'))
  await button('Shop').click()
  await look('the shop', top().locator('.choice'))
  const seen = (all: Element[]) => all.filter(window => window.checkVisibility({ opacityProperty: true })).length
  await expect.poll(() => page.locator('dialog[open]').evaluateAll(seen)).toBe(1)
  await page.keyboard.press('Escape')
  await top().waitFor({ state: 'detached' })
  await page.locator('#myself .signed').click()
  await button('Sign out').click()
  await look('signed out', page.locator('#myself .signin'))
  expect(await page.locator('#rightpanel').innerText()).not.toMatch(/Good luck|And to you/)
}

/** A newcomer has no club money: the next person at this computer has. */
async function sendClubMoney(): Promise<void> {
  await page.locator('#myself .signin').click()
  await button('Another account').click()
  await field('Email').fill('boris@site.example')
  await enter('Password', 'boris')
  await page.getByRole('link', { name: 'Vilnius Card Club' }).click()
  await look('a club', page.locator('.clubmine .mybalance'))
  await page.locator('.clubmine .mybalance').click()
  await button(/Send USD/).click()
  await page.locator('.selectwindow[open]').getByText('Anna').first().click()
  await look('a transfer', field('Amount'))
  await enter('Amount', '15')
  await button('Done').click()
  await look('my club account', page.locator('.balancecard .sum', { hasText: '25 USD' }))
}

test('a whole evening in one page: every screen is sound, and nothing is left for the next person', {
  timeout: 480_000,
}, async () => {
  await house.service({ hurry: true })
  const anna = await signedIn(house, 'anna', '/', DESKTOP)
  page = await house.openTab(await house.browser.newContext({ locale: 'en-US', ...DESKTOP }), '/favicon.svg')
  const reports = [watchReports(page), watchReports(anna)]
  page.on('websocket', socket =>
    socket.on('framesent', ({ payload }) => (moves += Number(/\.PLAY type=move /.test(String(payload))))),
  )
  await page.goto(house.address)

  await playAsGuest()
  await signUp()
  await playEachGame()
  await inviteAndTalk(anna)
  await joinTournament()
  await studyDeal()
  await shopAndSignOut()
  await sendClubMoney()
  expect(reports.flat()).toEqual([])
})
