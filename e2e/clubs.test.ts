/*
 * Browser tests of clubs, their money and the shop. People come through visitAs, each with a page
 * of their own, so that two of them can act on the same club at once; the demo club is seen by a
 * plain visitor. The helpers find buttons by their visible names, and startTransfer walks from the
 * balance to the open transfer form. PAYING brings a page to its paying button and ENDS settles
 * how the held request ends; one test runs through their combinations. Balances are polled, as
 * they change some time after the click.
 */
import type { Locator, Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests, toast } from './house'
import { me, returningPeople } from './people'

const house = houseOfTests()
const visitAs = returningPeople(house, { reducedMotion: 'reduce' })

/**
 * A string matches any part of a button's name, in either case. The last match in document order
 * is taken, so several windows with a Yes do not make the locator ambiguous.
 */
const button = (within: Page | Locator, name: string | RegExp) => within.getByRole('button', { name }).last()
const balance = (page: Page) => page.locator('.clubmine .mybalance')

/** Runs an action as a button of the page would. */
const execute = (page: Page, action: string) => page.evaluate(`void execute('${action}')`)

/**
 * Leads from the balance through the list of members to the transfer form and returns it unsent.
 * The amount is entered only while its field can be edited; otherwise the argument is ignored and
 * the sum already there is sent.
 */
async function startTransfer(page: Page, to: string, amount: string): Promise<Locator> {
  await balance(page).click()
  await button(page, /Send USD/).click()
  await page.locator('.selectwindow[open]').getByText(to).first().click()
  const field = page.locator('#transfer [name=amount]')
  await field.waitFor()
  // After a lost answer the former amount stands.
  if (await field.isEditable()) await field.fill(amount)
  return page.locator('#transfer')
}

test('money goes to another member, is called back, and goes again with another amount', async () => {
  const [anna, boris] = [await visitAs('anna', '/c/12'), await visitAs('boris', '/c/12')]
  const dialog = await startTransfer(boris, 'Anna', '1.234')
  await dialog.getByText('At most two decimal places').waitFor()
  // 41 is refused as more than Boris has. 30 is sent and called back, and 15.5 goes for good: 24.5
  // at the end means he began with 40, so the 30 came back whole.
  await dialog.getByLabel('Amount').fill('41')
  await boris.keyboard.press('Enter')
  await dialog.getByText('not enough money').waitFor()
  await dialog.getByLabel('Amount').fill('30')
  await dialog.getByLabel('Comment').fill('<b>{Home}</b>')
  await boris.keyboard.press('Enter')
  await button(dialog, /cancel the transfer/i).click()
  await dialog.getByLabel('Amount').fill('15,5')
  await button(dialog, 'Send').click()
  await button(dialog, 'Done').click()
  await expect.poll(() => boris.locator('.balancecard .sum').textContent()).toBe('24.5 USD')
  await expect.poll(() => balance(anna).textContent()).toBe('3USD')
  await balance(anna).click()
  await anna.getByText('<b>{Home}</b>').first().waitFor()
})

/** Each brings the page to the button that pays or creates. */
const PAYING: Record<string, { path: string; success: RegExp; prepare(page: Page): Promise<Locator> }> = {
  transfer: {
    path: 'moneytransfer',
    success: /Transfer sent/,
    prepare: async page => button(await startTransfer(page, 'Борис', '1'), 'Send'),
  },
  deposit: {
    path: 'team_deposit',
    success: /done/i,
    async prepare(page) {
      await button(page, /Manage the club/).click()
      await button(page, 'Deposit').click()
      await button(page, /From my account/).click()
      return button(page, 'Yes')
    },
  },
  payment: {
    path: 'pay_dopayment',
    success: /done/i,
    async prepare(page) {
      // The last window may still be closing.
      const offered = () => page.evaluate("void shopping('premium')").then(() => button(page, '6 months').isVisible())
      // isVisible answers at once without waiting, so the shop is asked for again on each poll
      // until the offer shows.
      await expect.poll(offered).toBe(true)
      await button(page, '6 months').click()
      return button(page, 'Pay 50 EUR')
    },
  },
  creation: {
    path: 'club_create',
    success: /^$/,
    // Creation has no message of success to look for; the test waits for the address of the new
    // club, 14, instead.
    async prepare(page) {
      await execute(page, 'team.createClub')
      await page.getByLabel('Club name').fill('Owls')
      return button(page, 'Create')
    },
  },
}
/**
 * Without this header the browser would withhold an answer from another origin, and a refusal
 * would look to the page like a lost answer.
 */
const reply = (route: Route, json: object) => route.fulfill({ json, headers: { 'Access-Control-Allow-Origin': '*' } })
/**
 * The order counts. After the unanswered request the page cannot know how it ended, so the last
 * round may begin with the question whether to repeat it. An undefined text stands for success.
 */
const ENDS: [string, (route: Route) => Promise<void>, RegExp | undefined][] = [
  ['refused', route => reply(route, { error: 'Not today' }), /Not today/],
  ['never answered', route => route.abort(), /No answer|not known|unknown|whether/i],
  ['answered late', route => reply(route, { ok: true, tid: 14 }), undefined],
]

test.each(Object.entries(PAYING))(
  'a %s is sent once, and its end is told truly',
  async (name, { path, success, prepare }) => {
    const page = await visitAs('anna', '/c/12')
    // The handler only stores the route, so a request hangs until the test ends it. Meanwhile a
    // second one would show up in the same list.
    const held: Route[] = []
    await page.route(`**/${path}`, route => void held.push(route))
    for (const [kind, end, told] of ENDS) {
      const pays = await prepare(page)
      // The trial waits until the button can be clicked but does not click. The two clicks then
      // run in one go inside the page, with no pause in which a redrawn window could catch the
      // second.
      await pays.click({ trial: true })
      await pays.evaluate((each: HTMLElement) => {
        each.click()
        each.click()
      })
      // The last one may have gone through. A transfer needs no question: its key keeps it from going twice.
      if (kind === 'answered late' && name !== 'transfer') {
        await page.getByText('Repeat it all the same').waitFor()
        expect(held).toHaveLength(0)
        await button(page.locator('#confirmwindow'), 'Yes').click()
      }
      await expect.poll(() => held.length).toBe(1)
      await end(held[0]!)
      const says = (text: RegExp) => page.locator('.toast, dialog[open]').getByText(text).locator('visible=true')
      if (told) await says(told).first().waitFor()
      else if (name === 'creation') await page.waitForURL(/14/)
      else await says(success).first().waitFor()
      if (told && name !== 'creation') expect(await says(success).count()).toBe(0)
      // The refusal's pattern matches 'Not today', so the button must be free again. The lost
      // answer's pattern does not, and the button must stay disabled, as the first payment may
      // have gone through.
      if (name === 'payment' && told) expect(await pays.isDisabled()).toBe(!told.test('Not today'))
      // Counted again after the end, since a second request might have come later than the first.
      // splice also empties the list for the next round.
      expect(held.splice(0)).toHaveLength(1)
      await page.evaluate('closeBigWindows()')
    }
  },
)

test('a club with a long name is created, gets a picture, and is joined by its link', async () => {
  const boris = await visitAs('boris', '/')
  await execute(boris, 'team.createClub')
  // Four times 22 letters and 12 more make one word of 100 letters with no space to break at. On
  // the small screen below, the header must still not be wider than its area.
  await boris.getByLabel('Club name').fill(`<i>Night</i> & ${'Donaudampfschifffahrts'.repeat(4)}gesellschaft`)
  await boris.keyboard.press('Enter')
  await boris.locator('#bighint').getByText('Trial period').waitFor()
  await button(boris, 'Got it').click()
  const desktop = boris.viewportSize()!
  await boris.setViewportSize({ width: 780, height: 360 })
  await boris.locator('.newgame .note').waitFor()
  await expect.poll(() => boris.locator('.headersarea').evaluate(area => area.scrollWidth - area.clientWidth)).toBe(0)
  await boris.setViewportSize(desktop)
  await button(boris, /Manage the club/).click()
  const logo = boris.locator('.accounthead img')
  await logo.click()
  await boris
    .locator('#upload input')
    .setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: await logo.screenshot() })
  await button(boris, '✓OK').click()
  await expect.poll(() => logo.getAttribute('data-magicid')).toHaveLength(32)

  // Listening starts before the click; otherwise the answer could pass unseen.
  const asked = boris.waitForResponse('**/teamadmin_getinvitationcode')
  await button(boris.locator('.clubwindow[open]'), 'Invite').click()
  const { invitationcode } = await (await asked).json()
  const oksana = await visitAs('oksana', `${new URL(boris.url()).pathname}?${invitationcode}`)
  await button(oksana, /Accept|Join/).click()
  await balance(oksana).waitFor()
})

test('a note on a member outlives an action and is stored; a request is done only when the money has moved', async () => {
  const [anna, boris] = [await visitAs('anna', '/c/12'), await visitAs('boris', '/c/12')]
  await button(anna, /Manage the club/).click()
  await button(anna.locator('.clubwindow[open]'), 'Players').click()
  await anna.locator('.selectwindow[open]').getByText('Борис').first().click()
  const account = anna.locator('#user_team')
  await button(account, 'Manage').click()
  await account.getByLabel('Comment').fill('pays on Fridays')
  // The note has been typed, and no button to save it is pressed. Two actions on the same account
  // follow, and neither may wipe it.
  await button(account, /Stop chat/).click()
  await button(account, /Allow chat/).click()
  await button(account, /Transfer request/).click()
  await anna.locator('.selectwindow[open]').last().getByText('Anna').first().click()
  await anna.locator('#transfer [name=amount]').fill('2')
  await anna.keyboard.press('Enter')
  await toast(anna, 'Request sent')
  await anna.mouse.click(5, 5)
  await anna.getByText('pays on Fridays').locator('visible=true').waitFor()

  const marks: unknown[] = []
  boris.on(
    'request',
    request => request.url().endsWith('setmessagestate') && marks.push(request.postDataJSON()?.newstate),
  )
  // Confirming the request only opens the transfer form. The message may be marked 'accept' only
  // after the transfer is sent, and just once, which the comparison with the whole list shows.
  await button(boris.locator('#transferrequestconirm'), 'Send').click()
  await boris.locator('#transfer[open]').waitFor()
  expect(marks).toEqual([])
  await button(boris.locator('#transfer'), 'Send').click()
  await expect.poll(() => marks).toEqual(['accept'])
})

test('crells are bought by card, after a declined one', async () => {
  const page = await visitAs('oksana', '/')
  await me(page).click()
  await button(page, 'Shop').click()
  await button(page, 'Crells').click()
  await button(page, '23 000').click()
  await page.getByLabel('declines').check()
  await button(page, 'Pay 3 EUR').click()
  await toast(page, 'declined')
  await page.getByLabel('A good card').check()
  await button(page, 'Pay 3 EUR').click()
  await toast(page, 'done')
  await me(page).click()
  await expect.poll(() => page.locator('.balancecard .sum').innerText()).toMatch(/23.?000/)
})

test('the shop page sells after a declined card', async () => {
  const page = await visitAs('boris', '/')
  // Only the games site has the shop as a page.
  await page.addInitScript('window.VIZIDOVOVADI = true')
  // An init script runs only in documents loaded after it was added, so this page load brings the
  // flag into effect.
  await page.goto(new URL('/shop', page.url()).href)
  await button(page.locator('.product').first(), 'Buy').click()
  const checkout = page.locator('.checkout')
  await checkout.getByLabel('declines').check()
  await button(checkout, 'Buy').click()
  await toast(page, 'declined')
  await checkout.getByLabel('A good card').check()
  await button(checkout, 'Buy').click()
  await checkout.locator('.success').waitFor()
  await button(checkout, 'Back').click()
  await page.locator('.product').first().waitFor()
})

test('the rent balance follows a deposit, and a club that wants one is named', async () => {
  const page = await visitAs('boris', '/c/12')
  await button(page, /Manage the club/).click()
  const rent = async () => Number.parseFloat(await page.locator('.rent .sum').innerText())
  const before = await rent()
  await button(page, 'Deposit').click()
  await page.getByLabel('Amount').fill('2')
  await button(page, /From my account/).click()
  await button(page, 'Yes').click()
  await expect.poll(rent).toBe(before + 2)

  // The reply gives the club in debt by its id alone, so the page has to supply the name, which
  // may come in Cyrillic or Latin letters.
  await page.route('**/club_checkcreate', route =>
    reply(route, { error: 'unpaid', existing_clubs: [{ id: 14, balance: -3 }] }),
  )
  await execute(page, 'team.createClub')
  await page
    .locator('#rechargeclubs')
    .getByText(/Четыре туза|Chetyre tuza/)
    .click()
  await page.waitForURL(/14$/)
})

test('a visitor looks into the demo club and deletes it for this page only', async () => {
  const page = await house.visit('/demo', { reducedMotion: 'reduce' })
  await button(page, 'Got it').click()
  await button(page, /Manage the club/).click()
  await page.locator('[data-action=remove]').click()
  await button(page, 'Yes').click()
  await execute(page, 'team.createClub')
  // The deletion is checked within the same page: asking for the demo club again must now fail.
  await button(page, 'See a demo club').click()
  await toast(page, /not found/i)
})

test('the manager stores the settings, resets the accounts and deletes the club', async () => {
  const page = await visitAs('anna', '/c/12')
  const openSettings = async () => {
    await button(page, /Manage the club/).click()
    await page.locator('.clubwindow[open] [data-action=settings]').click()
  }
  const rating = page.locator('dialog[open] [name=clubrate]')
  await openSettings()
  // The box is turned over from whatever it was, so the check does not depend on the stored
  // setting.
  const wasRated = await rating.isChecked()
  await rating.setChecked(!wasRated)
  await button(page, /Save|Store/).click()
  await toast(page, /done/i)
  await openSettings()
  expect(await rating.isChecked()).toBe(!wasRated)
  await page.keyboard.press('Escape')

  await button(page, /Manage the club/).click()
  const reset = page.locator('[data-action=resetaccounts]')
  await reset.click()
  await button(page, 'Yes').click()
  await reset.waitFor({ state: 'hidden' })
  await expect.poll(() => balance(page).textContent()).toMatch(/^0/)
  await page.locator('.clubwindow[open] [data-action=remove]').click()
  await button(page, 'Yes').click()
  // Deletion asks twice, both times with a Yes. Without this wait the second click could still hit
  // the first window.
  await page.getByText(/Continue\?/).waitFor()
  await button(page, 'Yes').click()
  await toast(page, 'deleted')
  await page.waitForURL(url => !url.pathname.includes('/c/12'))
})
