import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests, toast } from './house'
import { fillSignIn, returningPeople } from './people'

const house = houseOfTests()
const comeBack = returningPeople(house, { reducedMotion: 'reduce' })

const top = (page: Page) => page.locator('dialog[open]').last()
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name })
const friends = (page: Page) => page.locator('ozu-liveusers[data-key="_me.friendsonline"]')

async function visitAs(name: string): Promise<Page> {
  const page = await comeBack(name)
  await friends(page).getByText('Bob Miller').waitFor()
  return page
}

/** Presses a control such as the service or a tournament puts on the page. */
const pressControl = (page: Page, data: Record<string, string>) =>
  page.evaluate(given => {
    const control = document.body.appendChild(document.createElement('button'))
    Object.assign(control.dataset, given)
    control.click()
    control.remove()
  }, data)

test('a card shows ratings, and a friendship ends only when the service agrees', async () => {
  const page = await visitAs('anna')
  await pressControl(page, { execute: 'userinfo.show', origin: 'user_5' })
  await top(page).getByRole('cell', { name: 'Bridge' }).waitFor()
  const unfriend = async () => {
    await button(page, /Friend/).click()
    await page.getByRole('menuitem', { name: 'Remove' }).click()
  }
  await house.service({ reply: { type: 'removefriend', replies: [{ ok: false, error: 'Not today' }] } })
  await unfriend()
  await toast(page, 'Not today')
  await unfriend()
  await friends(page).getByText('Bob Miller').waitFor({ state: 'detached' })
  await button(page, 'Add friend').click()
  await friends(page).getByText('Bob Miller').waitFor()
})

test('a long table of ratings unfolds', async () => {
  const page = await house.visit('/')
  const gamestat = ['bridge', 'pref', 'chess', 'durak', 'poker'].map(id => ({ id, rating: 1500 }))
  await page.route('**/user_getratings', route => route.fulfill({ json: { ok: true, gamestat } }))
  await page.locator('ozu-tableitem').first().waitFor()
  await pressControl(page, { execute: 'userinfo.show', origin: 'user_5' })
  await button(page, 'All ratings (5)').click()
  await top(page).getByRole('cell', { name: 'Poker' }).waitFor()
})

test('games that come late are not shown to whoever is here by then', async () => {
  const page = await visitAs('anna')
  let answerNow = () => {}
  const late = new Promise<void>(resolve => (answerNow = resolve))
  await page.route('**/user_getratings', async route => {
    await late
    await route.fulfill({ json: { ok: true, gamestat: [{ id: 'chess', rating: 1512 }] } })
  })
  const asked = page.waitForRequest('**/user_getratings')
  await page.evaluate(`localStorage.testaudience = '1', Bus.fire('golocation', 'my/games')`)
  await asked
  await page.evaluate(`Bus.fire('signout')`)
  const note = page.locator('.mypage').getByText('You are not signed in')
  await note.waitFor()
  const answer = page.waitForResponse('**/user_getratings')
  answerNow()
  await (await answer).finished()
  await page.evaluate('new Promise(requestAnimationFrame)')
  await note.waitFor()
})

test('the card turns into the chat with its person, and shows no other', async () => {
  const page = await visitAs('anna')
  const chats = page.locator('#userinfo .chat_area:visible')
  for (const id of ['21', '22']) {
    await pressControl(page, { execute: 'userinfo.show', origin: `user_${id}` })
    await button(page, /Chat/).click()
    await chats.and(page.locator(`[data-chatid="${id}"]`)).waitFor()
    expect(await chats.count()).toBe(1)
    await button(page, 'Close').click()
    await page.locator('#userinfo').waitFor({ state: 'hidden' })
  }
})

test('one friend finds and invites another, who is asked at once, and after a reload still has the card', async () => {
  const [anna, boris] = await Promise.all([visitAs('anna'), visitAs('boris')])
  await pressControl(anna, { execute: 'inv.inviteTourPartner', tourid: '77' })
  await top(anna).getByRole('searchbox').fill('борис сок')
  await top(anna).locator('.viewelement.visible[data-vid="19"]').click()
  await top(anna).getByLabel('Pay my partner’s entry fee too').check()
  await button(anna, /^Invite/).click()
  await toast(anna, 'Invitation sent')

  await top(boris).locator('.terms').getByText(/paid/i).waitFor()
  await button(boris, 'Close').click()
  await boris.waitForFunction(`wsGate.get('_me.invitation').viewed`)
  await boris.reload()
  const card = boris.locator('#mygamespanel .invitation')
  await card.getByText('Anna Ivanova').waitFor()
  await card.getByRole('button', { name: 'Decline' }).click()
  await card.waitFor({ state: 'detached' })
  await anna.waitForFunction('Invitation.all.length === 0')
})

test('a recent partner is invited from the tournament, looks at it, and the invitation is taken back', async () => {
  const [anna, boris] = await Promise.all([visitAs('anna'), visitAs('boris')])
  const prepared = anna.waitForResponse(/inviteprepare/)
  await anna.goto(`${house.address}/t/80`)
  await prepared
  await anna.getByRole('button', { name: 'Register' }).click()
  const people = top(anna).locator('.viewelement.visible')
  await people.and(anna.locator('[data-vid="19"]')).waitFor()
  expect(await people.and(anna.locator('[data-vid^=row]')).count()).toBe(0)
  await people.and(anna.locator('[data-vid="19"]')).click()
  await button(anna, /^Invite/).click()
  await button(boris, /Bridge/).click()
  await boris.waitForURL(/\/t\/80/)
  await anna.locator('.myinvitations .invsnippet').click()
  await button(anna, 'Cancel the invitation').click()
  await boris.waitForFunction('Invitation.all.length === 0')
})

test('a link to a tournament names it', async () => {
  const anna = await visitAs('anna')
  const { share } = await anna.evaluate<{ share: string }>(`API('/inviteprepare', { origin: 'tourpair.77' })`)
  await top(await house.visit(share))
    .getByText('Spring Cup')
    .waitFor()
})

test('a link invites a stranger into a club: asked again until answered, then through the sign-in', async () => {
  const page = await house.visit('/play-inv-cVilniusClub')
  await top(page).getByText('Vilnius Card Club').waitFor()
  await page.goto(house.address)
  await button(page, 'Join').click()
  await fillSignIn(page, 'oksana')
  await page.waitForURL(/\/c\/12/i)
  expect(await page.evaluate(() => localStorage.invitations_ask)).toBe('[]')
})

test('a hint that is done and a message that was read stay away after a reload', async () => {
  const page = await visitAs('anna')
  const value = { caption: 'News', text: 'Once' }
  await house.service({ set: { topic: 'user#17', record: 'usermessage', value } })
  // It came by itself, and Escape closes it once it could be read.
  await page.locator('#usermessage').hover()
  await page.keyboard.press('Escape')
  const offer = async () => {
    await page.waitForFunction('window.hint')
    await page.evaluate(`Bus.on('fillhints', hints => ['first', 'second'].forEach(id => hints.add({ id, text: id + ' hint' })))
      hint.update('test')`)
  }
  await offer()
  await page.locator('#hint_first').getByRole('button').click()
  await page.getByText('second hint').waitFor()
  await page.reload()
  await friends(page).getByText('Bob Miller').waitFor()
  await offer()
  await page.getByText('second hint').waitFor()
  await expect.poll(() => page.evaluate(`wsGate.get('_me.usermessage')`)).toEqual(value)
  expect(await page.locator('#usermessage').count()).toBe(0)
  await house.service({ set: { topic: 'user#17', record: 'usermessage', value: '' } })
})

// Last, because whoever has a seat is taken to the table by every later visit.
test('a friend is called to a table: declines there, is called again, and accepts from the lobby', async () => {
  const [anna, boris] = await Promise.all([visitAs('anna'), visitAs('boris')])
  await house.service({ table: { id: 9100, game: 'RB', seats: ['17', '5', 'free', 'free'], founder: '17' } })
  await anna.goto(`${house.address}/g/9100`)
  const call = async () => {
    await anna
      .getByText(/Invite/)
      .first()
      .click()
    await top(anna).locator('[data-vid="19"]').click()
    expect(await top(anna).locator('.visible[data-vid="5"]').count()).toBe(0)
    await button(anna, /^Invite/).click()
  }
  await call()
  await button(boris, 'Close').click()
  await boris.waitForFunction(`wsGate.get('_me.invitation').viewed`)
  await boris.goto(`${house.address}/g/9100`)
  await button(boris, /No, thank/).click()
  await boris.waitForFunction('window.Invitation?.all.length === 0')
  await boris.goto(`${house.address}/sandbox`)
  await call()
  await button(boris, 'Accept').click()
  await boris.waitForURL(/\/g\/9100/)
})
