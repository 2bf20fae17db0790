/*
 * Plays tournament stories through in real browser pages, from creating and registering to teams,
 * partners, invitations and deletion. The tests open pages as Anna, Boris or a guest and act on
 * them, and use `house.service` to bring about what a page does not: a step to the next round, a
 * refused answer, a changed record. Waiting for a text or element is itself a check, since a
 * locator that finds nothing in time fails the test. In several tests one person acts and the
 * other's page must show the result without a reload.
 */
import type { Locator, Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests, toast } from './house'
import { returningPeople } from './people'

const [ANNA, BORIS] = ['17', '19']
const house = houseOfTests()
const visitAs = returningPeople(house)
const visitOnPhone = returningPeople(house, {
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
  reducedMotion: 'reduce',
})

/**
 * A string must match the whole name, so 'Add' does not find 'Add 💰50,000'. Playwright ignores
 * `exact` for a regular expression, so `/^Register/` also takes a button whose name goes on after
 * that word.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const myBlock = (page: Page, text: string) => page.locator('.myblock:visible').getByText(text).waitFor()

test('a tournament is created, joined from a second browser, changed, and played to its standings', async () => {
  // The title holds markup: it is found later only if the tags are shown as characters, not turned
  // into a bold word.
  const title = '<b>Big</b> & cup'
  const anna = await visitAs('anna', '/?doaction=createtournament.chess-blitz')
  await anna.getByPlaceholder('Title').fill(title)
  await anna.getByLabel('Rounds').selectOption('2')
  await anna.locator('.approxtime').getByText('24m').waitFor()
  // A double click must still end in one tournament, the one at `/t/501`.
  await button(anna, 'Create').dblclick()
  await anna.waitForURL(/\/t\/501$/)
  await anna.locator('ozu-header').getByText(title).waitFor()

  const boris = await visitAs('boris', '/tournaments')
  await boris.locator('ozu-touritem').getByText(title).click()
  await button(boris, 'Register').click()
  await myBlock(boris, 'You are in')
  await anna.locator('ozu-participants').getByText('Борис Соколов').waitFor()
  await expect.poll(() => anna.locator('ozu-tourhead ozu-counter').textContent()).toMatch(/^[1-9]/)
  await button(anna, 'Register').click()
  await myBlock(anna, 'You are in')

  await button(anna, 'Tournament settings').click()
  await anna.locator('.tourschema').getByPlaceholder('Title').fill('Evening cup')
  await button(anna, 'Change').click()
  await boris.locator('ozu-header').getByText('Evening cup').waitFor()

  // Two steps are expected to bring the tournament to the break `☕1⇢2`, where the ranking is
  // shown; the later call without `steps` leads into round 2, and the ranking must go again.
  await house.service({ tourStep: { id: 501, steps: 2 } })
  await boris.locator('.phase').getByText('☕1⇢2').waitFor()
  await boris.locator('ozu-ranking .myranking').getByText('Борис Соколов').waitFor()
  await house.service({ tourStep: { id: 501 } })
  await boris.getByText('Round 2/2').waitFor()
  await boris.locator('ozu-ranking').waitFor({ state: 'hidden' })
})

test('a creation that is refused can be tried again; one without an answer cannot', async () => {
  const page = await visitAs('anna', '/?doaction=createtournament.bg-long')
  const held: Route[] = []
  // Holds back the POST that really creates and lets requests with `checkonly` through. A request
  // without a body gives undefined as well, so the method has to be tested too. A held route stays
  // unanswered until the test fulfils or aborts it.
  await page.route('**/createtournament', route =>
    route.request().postDataJSON()?.checkonly === undefined && route.request().method() === 'POST'
      ? held.push(route)
      : route.continue(),
  )
  const create = button(page, 'Create')
  await create.dblclick()
  await expect.poll(() => held.length).toBe(1)
  expect(await create.isDisabled()).toBe(true)
  // An answer made here has to bring its own CORS header, or a page from another origin could not
  // read it.
  await held[0]!.fulfill({ json: { error: 'Too many today' }, headers: { 'Access-Control-Allow-Origin': '*' } })
  await toast(page, 'Too many today')

  await create.click()
  await expect.poll(() => held.length).toBe(2)
  // Without an answer the page cannot know whether the tournament exists, so Create stays
  // disabled; the count of 2 shows that no third request followed.
  await held[1]!.abort()
  await page.locator('.touredit').getByText('No answer came').waitFor()
  expect([await create.isDisabled(), held.length]).toEqual([true, 2])
})

test('the fee is paid once, comes back on leaving, and crells go to the prize', async () => {
  await house.service({ giveCrells: { uid: BORIS, crells: 50_000 } })
  const page = await visitAs('boris', '/t/spring')
  const crells = () =>
    page.evaluate(
      () => (globalThis as unknown as { kobrCore: { mycrells: { value: number } } }).kobrCore.mycrells.value,
    )
  await house.service({ reply: { type: 'register', replies: [{ ok: false, error: 'Not today' }] } })
  await button(page, /^Register/).click()
  await toast(page, 'Not today')
  await button(page, /^Register/).dblclick()
  await myBlock(page, 'You are in')
  // The later 52,400 is the balance without the fee, so the fee is 100: 52,400 - 100 = 52,300. Had
  // the second click or the refused attempt also been charged, 52,200 would be left.
  await expect.poll(crells).toBe(52_300)

  await button(page, 'Leave the tournament').click()
  await button(page, 'Yes').click()
  await expect.poll(crells).toBe(52_400)
  await button(page, 'Add').click()
  await button(page, 'Add 💰50,000').click()
  await page.locator('.prizeline').getByText('200,000').waitFor()
  await expect.poll(crells).toBe(2400)
})

test('a player who is out reads their place, and enters again', async () => {
  const page = await visitAs('boris', '/t/77')
  // Waits until the page is loaded, so that the records set next reach it as changes and not as
  // its first state.
  await button(page, /^Register/).waitFor()
  await house.service({ set: { topic: 'event_77', record: 'canrestore', value: 1 } })
  await house.service({ set: { topic: `user_${BORIS}`, record: 'event_77', value: { state: 'out', place: '9' } } })
  // The pattern spans the whole block, so nothing but the place may stand there.
  await expect.poll(() => page.locator('.myblock:visible').innerText()).toMatch(/^\s*Place:\s*9\s*$/)
  await button(page, /^Register/).click()
  await myBlock(page, 'You are in')
  await button(page, 'Leave the tournament').click()
  await button(page, 'Yes').click()
  await button(page, /^Register/).waitFor()
})

test('partners: a robot, and a person who is asked first', async () => {
  const [anna, boris] = await Promise.all([visitAs('anna', '/t/79'), visitAs('boris', '/t/79')])
  await button(anna, 'Register').click()
  await anna.locator('[data-closeselect=robot]').click()
  await button(anna, 'Bold').click()
  await myBlock(anna, 'You and')
  await button(anna, 'Leave the tournament').click()
  await button(anna, 'Yes').click()

  await button(anna, 'Register').click()
  await button(anna, 'Looking for a partner').click()
  await myBlock(anna, 'Looking for a partner')
  // Choosing Anna only asks her: the pair stands after she accepts, and then both blocks name the
  // other.
  await boris.locator(`ozu-players [data-user="${ANNA}"]`).click()
  await button(boris, 'Yes').click()
  await button(anna, 'Accept').click()
  await myBlock(anna, 'Борис')
  await myBlock(boris, 'Anna')
})

test('in a club’s tournament a pair comes of an invitation', async () => {
  const page = await visitAs('anna', '/t/80')
  await page.locator('.partners:not(.experts) [data-user]').first().click()
  await page.locator('dialog[open] button.default').click()
  // The wait for an answer has to show before the pair does. No second page is open to accept, so
  // the answer comes from the service's side.
  await page.locator('.centre[data-text=wait]').waitFor()
  await myBlock(page, 'You and')
})

test('a substitution stays when the service takes it, and goes back when it refuses', async () => {
  // Between two rounds the same drag plans the seating instead.
  await house.service({ tourRound: 81 })
  const page = await visitAs('anna', '/t/81')
  // A drag goes by coordinates, so nothing may move meanwhile: no opening, no gliding, no names that come late.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.locator('.myteam .more').click()
  const bar = page.locator('dialog ozu-teambar')
  const names = () => bar.locator('.player').allInnerTexts()
  // An empty list would satisfy `every`, so the length is checked too; a name still blank keeps
  // the poll waiting.
  await expect.poll(names).toSatisfy((all: string[]) => all.length > 0 && all.every(name => name.trim()))
  const seated = () => bar.locator('[data-place="1"] .player').getAttribute('data-uin')
  const reserve = bar.locator('.reserve .player[draggable=true]')
  const [former, fresh] = [await seated(), await reserve.getAttribute('data-uin')]
  await house.service({ reply: { type: 'event', replies: [{ ok: false, error: 'Too late' }] } })
  await reserve.dragTo(bar.locator('[data-place="1"]'), { steps: 8 })
  await toast(page, 'Too late')
  expect(await seated()).toBe(former)
  // The same locator finds the player in the reserve again only because the refused drag has been
  // undone.
  await reserve.dragTo(bar.locator('[data-place="1"]'), { steps: 8 })
  await page.locator(`.myteam [data-place="1"] [data-uin="${fresh}"]`).waitFor()
})

test('a finger that rests on a player of the reserve drags them to a place; one that moves at once scrolls', async () => {
  await house.service({ tourRound: 81 })
  const page = await visitOnPhone('anna', '/t/81')
  await page.locator('.myteam .more').tap()
  const bar = page.locator('dialog ozu-teambar')
  const names = () => bar.locator('.player').allInnerTexts()
  await expect.poll(names).toSatisfy((all: string[]) => all.length > 0 && all.every(name => name.trim()))
  const reserve = bar.locator('.reserve .player[draggable=true]')
  const fresh = await reserve.getAttribute('data-uin')
  // The window may still be on its way into the page.
  await reserve.tap({ trial: true })
  // Raw touch events over the DevTools protocol, because `tap()` presses and releases at once and
  // can neither rest nor drag. Only Chromium offers such a session.
  const screen = await page.context().newCDPSession(page)
  const middle = async (spot: Locator) => {
    const { x, y, width, height } = (await spot.boundingBox())!
    return { x: x + width / 2, y: y + height / 2 }
  }
  const touch = (type: 'touchStart' | 'touchMove', point: { x: number; y: number }) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints: [point] })
  const release = () => screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  const [home, first] = [await middle(reserve), await middle(bar.locator('[data-place="1"]'))]
  // Nobody waits between the two: that would be a rest.
  await Promise.all([touch('touchStart', home), touch('touchMove', first)])
  expect(await bar.locator('.carried').count()).toBe(0)
  await release()
  // It has scrolled, and may not have come to rest.
  await reserve.tap({ trial: true })
  // Now the finger stays where it is until the player is carried; only then does it move.
  await touch('touchStart', await middle(reserve))
  await bar.locator('.carried').waitFor()
  await touch('touchMove', await middle(bar.locator('[data-place="2"]')))
  await release()
  await page.locator(`.myteam [data-place="2"] [data-uin="${fresh}"]`).waitFor()
})

test('a captain invites a player, who joins the team and is given a seat', async () => {
  const [anna, boris] = await Promise.all([visitAs('anna', '/t/82'), visitAs('boris', '/t/82')])
  await anna.locator('.regpanel .centre').click()
  await anna.locator('dialog[open]').getByText('New team').click()
  // Begins at the invite button, so calling it twice also shows that a refusal leaves the way
  // open.
  const inviteBoris = async () => {
    await anna.locator('.myteam .invite').click()
    await anna.locator(`.selectwindow[open] [data-vid="${BORIS}"]`).click()
    await anna.locator('.selectwindow[open] button.default:visible').click()
  }
  await house.service({ reply: { type: 'invite', replies: [{ ok: false, error: 'The team is full' }] } })
  await inviteBoris()
  await toast(anna, 'The team is full')
  await inviteBoris()
  await toast(anna, 'Invitation sent')
  await boris.locator('#invitationpopup').getByRole('button', { name: 'Accept' }).click()
  await myBlock(boris, 'Players: 2 of 4')
  await anna.locator(`.myteam [data-place="1"] [data-uin="${BORIS}"]`).waitFor()
})

test('a guest who would create a team is asked to sign in', async () => {
  const page = await house.visit('/t/82')
  await button(page, 'Create a team').click()
  await page.getByLabel('Email', { exact: true }).waitFor()
})

test('whom the director chooses for a closed tournament gets its link in a message, and can then register', async () => {
  await house.service({ tourPlan: { id: 77, needsCode: true } })
  const [anna, boris] = await Promise.all([visitAs('anna', '/t/77'), visitAs('boris', '/t/77')])
  // `count()` does not wait, and a page still loading has no button either, so a zero means
  // something only once the phase is there.
  await boris.locator('.phase').waitFor()
  expect(await button(boris, /^Register/).count()).toBe(0)
  await anna.locator(`.selectwindow[open] [data-vid="${BORIS}"]:visible`).first().click()
  await toast(anna, 'Invitation sent')
  await boris.goto(`${house.address}/messages/${ANNA}`)
  const message = await boris
    .getByText(/\?inv=cInvitation\d+/)
    .last()
    .textContent()
  // Only the query is cut out of the message and put behind this house's address. Without a match
  // the address would end in `undefined`, and the dialog would not come.
  await boris.goto(`${house.address}/t/77${/\?inv=cInvitation\d+/.exec(message ?? '')?.[0]}`)
  await boris.locator('dialog[open]').getByRole('button', { name: 'Register' }).click()
  await myBlock(boris, 'You are in')
})

test('an old tournament comes by HTTP, what organisers write cannot act, and one that never was leads home', async () => {
  const page = await house.visit('/t/76')
  await page.locator('ozu-ranking ozu-person').first().waitFor()
  // An organiser's text with an action, a style, an image and a script link. Only the bare `b` and
  // `a` tags with their words may be left, so the whole inner HTML is compared.
  const value = '<b data-execute="signout" style="color:red">Bold</b><img src=x><a href="javascript:1">link</a>'
  await house.service({ set: { topic: 'event_84', record: 'shortinfo', value } })
  await page.goto(`${house.address}/t/84`)
  await page.locator('.shortinfo b').waitFor()
  expect(await page.locator('.shortinfo').innerHTML()).toBe('<b>Bold</b><a>link</a>')
  await page.goto(`${house.address}/t/4040`)
  await toast(page, 'There is no such tournament')
  await page.locator('.roomdoor').first().waitFor()
})

test('the director clones a finished tournament, mutes the copy’s chat and deletes it', async () => {
  const anna = await visitAs('anna', '/t/83')
  await anna.locator('[data-action=clone]').click()
  await anna.getByPlaceholder('Title').fill('Once more')
  await anna
    .locator('dialog[open]')
    .getByRole('button', { name: /Create/ })
    .last()
    .click()
  // The address is read only after the copy's title stands in the header; before that it could
  // still be `/t/83`.
  await anna.locator('ozu-header').getByText('Once more').waitFor()
  const copy = anna.url()
  await anna.goto(`${house.address}/sandbox`)
  await anna.locator('.touricon').getByText('Once more').click()
  await anna.locator('[data-action=muteroom][aria-pressed=false]').click()
  await anna.locator('[data-action=muteroom][aria-pressed=true]').waitFor()
  await anna.locator('[data-action=delete]').click()
  await button(anna, 'Yes').click()
  await expect.poll(() => anna.url()).not.toBe(copy)
})
