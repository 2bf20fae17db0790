import type { BrowserContext, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signedDescriptor } from '../src/editions/phone/signing.fixture'
import { houseOfTests, toast } from './house'
import { inspect } from './inspect'
import { beInPhoneApp, type FakePhone } from './phone-app'

const house = houseOfTests()

/** "app" is the page that the phone app carries inside. */
const addressOf = (edition: string, path = '/') =>
  (edition === 'app' ? 'http://localhost' : house.address.replace('ludrano', edition)) + path

async function visit(edition: string, path = '/', prepare?: (context: BrowserContext) => Promise<unknown>) {
  const page = await house.blankPage({ viewport: { width: 1280, height: 800 } })
  await prepare?.(page.context())
  await page.goto(addressOf(edition, path))
  return page
}

/** Empty while the page is on its way to a provider or back. */
const ask = (page: Page, expression: string) => page.evaluate(expression).catch(() => undefined)
const pathOf = (page: Page) => page.url().replace(/^http:\/\/[^/]+/, '')

test.each([
  ['zentola', 'zt'],
  ['kobrina', 'ludr'],
  ['vizidovovadi', 'ludr'],
])('%s starts as its own edition', async (edition, id) => {
  const page = await visit(edition)
  await page.locator('ozu-tableitem').first().waitFor()
  expect(await ask(page, 'coreParams.id')).toBe(id)
  // From its first room there is no way back, and its mark is a picture that the service has.
  await page.locator('ozu-header .back').waitFor({ state: 'hidden' })
  const mark = page.locator('ozu-header .headtitle img')
  await expect.poll(() => mark.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
})

test('the bridge edition goes by paths, searches people and follows a live table', async () => {
  const page = await visit('ozvena', '/nowhere/at/all#access_token=a.b.c&refresh_token=r1')
  await page.locator('ozu-tableitem').first().waitFor()
  expect([pathOf(page), await ask(page, 'UIN')]).toEqual(['/', undefined])
  await expect.poll(() => inspect(page)).toEqual([])
  await page.getByRole('link', { name: 'Players' }).click()
  await page.getByRole('searchbox').fill('Anna Iv')
  await expect.poll(() => page.locator('.rowcard .name').allTextContents()).toEqual(['Anna Ivanova'])
  const joined = page.waitForEvent('websocket').then(socket => socket.waitForEvent('framereceived'))
  await page.getByRole('link', { name: 'Clubs' }).click()
  await joined
  await house.service({ hostedClub: { id: 'oslo', name: 'Oslo Trumps' } })
  await house.service({ hostedClub: { id: 'riga' } })
  await expect
    .poll(async () => (await page.locator('[data-swipetop] .name').allTextContents()).sort())
    .toEqual(['Oslo Trumps', 'The Finesse', 'Vilnius Bridge Club'])
  expect(pathOf(page)).toBe('/clubs')
  await ask(page, `navigate('/t/77')`)
  await page.locator('ozu-header .back').click()
  await page.locator('ozu-touritem').first().waitFor()
  expect(pathOf(page)).toBe('/tournaments')
})

test('a route of the page around the bridge edition opens, names and removes a page of its own', async () => {
  const page = await visit('ozvena', '/play')
  await page.locator('ozu-tableitem').first().waitFor()
  await ask(
    page,
    `route('our/:id', ({ id }, stack) => {
      const page = stack.newSheet('<button>Leave ' + id + '</button><p style="height: 300vh">Long</p>')
      page.querySelector('button').onclick = () => stack.removePage(page)
      stack.open({ sheet: page, header: { title: 'Ours' } }, 'our/' + id)
    }); navigate('/our/5')`,
  )
  await page.getByText('Long').waitFor()
  expect([await page.title(), pathOf(page)]).toEqual(['Ours — Ozvena', '/our/5'])
  const height = await ask(
    page,
    `document.querySelector('[data-swipetop]').scrollTo(0, 99), document.querySelector('[data-swipetop]').scrollTop`,
  )
  expect(height).toBe(99)
  await page.getByRole('button', { name: 'Leave 5' }).click()
  await page.locator('ozu-tableitem').first().waitFor()
})

test('a page of the page around that comes late takes nobody back who has gone on', async () => {
  const page = await visit('ozvena', '/play')
  await page.locator('ozu-tableitem').first().waitFor()
  await ask(
    page,
    `answers = {}; route('our/:id', async ({ id }, stack) => {
      await new Promise(come => answers[id] = come)
      stack.open({ body: 'Late ' + id, header: { title: 'Ours' } }, 'our/' + id)
      stack.setTitle('Ours')
    })`,
  )
  // The page in front is a place to go to as well, while another one is waited for.
  for (const [name, path] of Object.entries({ Tables: '/play', Players: '/people' })) {
    await ask(page, `navigate('/our/5')`)
    await page.getByRole('link', { name }).click()
    await ask(page, `answers[5]()`)
    expect([pathOf(page), await page.getByText('Late').count()]).toEqual([path, 0])
  }
  await ask(page, `navigate('/our/5'); navigate('/our/6'); navigate('/our/6'); answers[5](); answers[6]()`)
  await page.getByText('Late 6').waitFor()
  expect([pathOf(page), await page.getByText('Late').count()]).toEqual(['/our/6', 1])
  const deal = '/view?n=t98.akq.a53.kq42&e=765.j76.qjt.jt98&s=akqj2.t98.k42.a3'
  await ask(page, `navigate('/our/8'); navigate('${deal}'); navigate('/our/8'); answers[8]()`)
  await page.getByText('Late 8').waitFor()
  await ask(page, `navigate('/our/7'); navigate('${deal}'); answers[7]()`)
  await page.locator('[data-swipetop] .solid_card').first().waitFor()
  expect([pathOf(page), await page.getByText('Late 7').count()]).toEqual([deal, 0])
})

test('whoever begins at a page of the page around that does not open comes to the tables, and can try again', async () => {
  const page = await visit('ozvena', '/our/5', context =>
    context.addInitScript(`addEventListener('load', () => route('our/:id', async (_, stack) => {
      if (!window.isUp) throw 'no answer'
      stack.open({ body: 'Ours at last' }, 'our/5')
    }))`),
  )
  await page.locator('ozu-tableitem').first().waitFor()
  expect(pathOf(page)).toBe('/play')
  await ask(page, `navigate('/our/5')`)
  await ask(page, `isUp = true; navigate('/our/5')`)
  await page.getByText('Ours at last').waitFor()
})

test('a tournament of the bridge edition shows who takes part, then the tables, then the standings', async () => {
  const page = await visit('ozvena', '/t/85')
  const lists = ['ozu-participants ozu-person', 'ozu-tableitem', 'ozu-ranking .row', 'ozu-list > .emptylist']
  const shown = () => Promise.all(lists.map(list => page.locator(`${list}:visible`).count()))
  const step = () => house.service({ tourStep: { id: 85 } })
  await expect.poll(shown).toEqual([4, 0, 0, 0])
  await step()
  await expect.poll(shown).toEqual([0, 1, 0, 0])
  await step()
  await expect.poll(shown).toEqual([0, 0, 2, 0])
  await page.getByRole('button', { name: 'Tables' }).click()
  await expect.poll(shown).toEqual([4, 0, 0, 1])
})

test('the address, the header and the way back follow cards, tables and the viewer', async () => {
  const page = await visit('ozvena', '/people')
  const card = page.locator('#userinfo')
  for (const _again of [1, 2]) {
    await page.locator('.rowcard', { hasText: 'Bob Miller' }).click()
    await card.waitFor()
    await page.keyboard.press('Escape')
    await card.waitFor({ state: 'hidden' })
  }
  await ask(page, `navigate('/viewer')`)
  await expect.poll(() => pathOf(page)).toBe('/viewer')
  await ask(page, `navigate('/c/vilnius')`)
  await expect.poll(() => page.locator('[data-swipetop] .name').allTextContents()).toEqual(['Vilnius Bridge Club'])
  await ask(page, `navigate('/')`)
  const link = 'https://hands.example/handviewer.html?n=sakqjt98765432&d=n'
  await ask(page, `Bus.fire('intent', '${link}')`)
  await expect.poll(() => pathOf(page)).toBe(`/?${link}`)
  await ask(page, `navigate('-1')`)
  await page.locator('ozu-tableitem').first().click()
  await expect.poll(() => pathOf(page)).toMatch(/^\/g\/\d+/)
  await page.locator('ozu-header').waitFor({ state: 'hidden' })
  await ask(page, `navigate('/teaching')`)
  await page.getByRole('button', { name: 'Study table' }).waitFor()
  expect(await page.locator('ozu-header .back').isVisible()).toBe(false)
  // It was only watched.
  await page.locator('[data-swipeid^="game_"]').waitFor({ state: 'detached' })
})

test('a simulation opens from its link in the bridge edition too, and is there after a reload, also over a deal', async () => {
  const hand = 's=kq52.j93.a76.542&contract=3nE'
  const page = await visit('ozvena', `/simulations#${hand}`)
  const window = page.locator('#distribution[open]')
  await window.locator('.sim_chip[data-code="3nE"]').waitFor()
  await page.goto(addressOf('ozvena', `/view?n=akq&s=jt9#${hand}&calculate=chance`))
  for (let visits = 0; visits < 2; visits++) {
    await page.locator('[data-swipetop].solotable, [data-swipetop] .solotable').waitFor({ state: 'attached' })
    await window.locator('.sim_chip[data-code="3nE"]').waitFor()
    await page.reload()
  }
})

test('a reviewer signs in by the hidden form, stores a file and passes a challenge that wants a click', async () => {
  const widget = `window.turnstile = { reset() {}, execute() { this.options['before-interactive-callback']() },
    render(box, options) {
      this.options = options
      box.append(Object.assign(document.createElement('button'), { textContent: 'Human', onclick: () => options.callback('test-token') }))
    } }`
  const page = await visit('ozvena', '/me', context =>
    context.route(/turnstile/, route => route.fulfill({ contentType: 'text/javascript', body: widget })),
  )
  const window = page.locator('#supa_auth_win')
  await window.locator('h2').dispatchEvent('pointerdown')
  await window.getByPlaceholder('Email').fill('anna@site.example')
  await window.getByPlaceholder('Password').fill('wrong')
  await page.keyboard.press('Enter')
  await toast(page, 'Invalid login credentials')
  await window.getByPlaceholder('Password').fill('anna')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.locator('#myself .firstname').textContent()).toBe('Anna')
  const stored = `(async files => {
    const upload = async () => (await files.upload('a.txt', new Blob(['hi']))).error?.message
    return [await upload(), await upload(), await (await fetch(files.getPublicUrl('a.txt').data.publicUrl)).text()]
  })(supabase.storage.from('notes'))`
  expect(await ask(page, stored)).toEqual([undefined, 'The resource already exists', 'hi'])
  const answer = ask(page, `supabase.call('secure_get_person_affiliations', { id: '17' }).then(({ error }) => error)`)
  await page.getByRole('button', { name: 'Human' }).click()
  expect(await answer).toBe(null)
})

test('a test build of the bridge app: native sign-in, keyboard, version strip and long press', async () => {
  const page = await visit('app', '/me', async context => {
    // Its start page names the edition.
    await context.addInitScript(() => {
      new MutationObserver((_, watcher) => {
        if (!document.body) return
        document.body.dataset.domain = 'ozvena.localhost'
        watcher.disconnect()
      }).observe(document, { childList: true, subtree: true })
    })
    const headers = { 'Access-Control-Allow-Origin': '*' }
    await context.route(/debug-build\.txt/, route => route.fulfill({ headers, body: '9' }))
    await beInPhoneApp(context, {
      App: { getInfo: { id: 'example.app.test', name: 'App', version: '1.2', build: '9' } },
      CapacitorUpdater: { notifyAppReady: {}, current: { bundle: { version: 'builtin' } }, list: { bundles: [] } },
      Keyboard: {},
      SocialLogin: { initialize: {}, login: { result: { idToken: 'id', profile: { givenName: 'Anna' } } } },
    })
  })
  await page.getByRole('button', { name: 'Google' }).click()
  await expect.poll(() => ask(page, '[wsGate.uid, supaAuth.info.first_name]')).toEqual(['17', 'Anna'])
  const covered = `document.body.style.getPropertyValue('--vkeyboard_height')`
  expect(await ask(page, `phone.tell('keyboardDidShow', { keyboardHeight: 300 }), ${covered}`)).toBe('300px')
  expect(await ask(page, `phone.tell('keyboardDidHide', {}), ${covered}`)).toBe('')
  await page.getByRole('button', { name: 'v1.2, build 9 TEST' }).click()
  await page.getByText('Up to date').waitFor()
  await page.locator('ozu-header .headtitle').dispatchEvent('contextmenu')
  await page.locator('#confirmwindow', { hasText: '(build 9)' }).getByRole('button', { name: 'Yes' }).click()
  await page.locator('#bugreport').waitFor()
})

test("the app's own toast, screenshot, banner and back button serve where it has them", async () => {
  const pixel = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg=='
  const page = await visit('app', '/', context =>
    beInPhoneApp(context, {
      AdMob: { initialize: {}, showBanner: {}, hideBanner: {} },
      App: { getInfo: { id: 'example.app', name: 'App', version: '1.2', build: '9' }, exitApp: {} },
      Filesystem: { readFile: { data: pixel }, deleteFile: {} },
      Screenshot: { take: { path: 'shot.png' } },
      Toast: { show: {} },
    }),
  )
  const calls = () => page.evaluate(() => (window as unknown as { phone: FakePhone }).phone.calls.map(([name]) => name))
  await page.locator('ozu-tableitem').first().waitFor()
  await expect.poll(calls).toContain('AdMob.showBanner')
  await ask(page, `phone.tell('bannerAdImpression', {})`)
  await page.keyboard.press('F10')
  await page.locator('#bugreport textarea').fill('The cards are upside down')
  const uploaded = page.waitForRequest(/magicstorage\/upload/)
  await page.locator('#bugreport').getByRole('button', { name: 'Send' }).click()
  await uploaded
  await ask(page, `Bus.fire('intent', 'no link at all')`)
  await expect.poll(calls).toEqual(expect.arrayContaining(['AdMob.hideBanner', 'Filesystem.deleteFile', 'Toast.show']))
  await page.locator('#playbutton button').click()
  await page.locator('#selectplay[open]').waitFor()
  await ask(page, `phone.tell('backButton', {})`)
  await page.locator('#selectplay[open]').waitFor({ state: 'hidden' })
  expect(await calls()).not.toContain('App.exitApp')
  await ask(page, `phone.tell('backButton', {})`)
  await expect.poll(calls).toContain('App.exitApp')
})

test('the phone app leaves a domain that swallows what it is sent, and is the same on the other', async () => {
  const page = await visit('app', '/chess', async context => {
    await beInPhoneApp(context, { App: { getInfo: { id: 'example.app', name: 'App', version: '1.2', build: '9' } } })
    await context.route(/\/\/\w+\.ludrano\./, () => {})
    await context.addInitScript(() => {
      const construct = (Real: typeof WebSocket, [url, protocol]: [string, string]) =>
        url.includes('.ludrano.') ? Object.assign(new EventTarget(), { close() {} }) : new Real(url, protocol)
      window.WebSocket = new Proxy(WebSocket, { construct })
    })
  })
  await page.locator('ozu-tableitem').first().waitFor()
  expect(await ask(page, '[DOMAIN, VIZIDOVOVADI, L_LEGACY]')).toEqual(['vizidovovadi.localhost', false, true])
  expect(pathOf(page)).toBe('/chess')
})

test('an anonymous player whose provider knows them already ends up in their account, and can leave it', async () => {
  const page = await visit('ozvena', '/play')
  await page.locator('ozu-tableitem').first().waitFor()
  expect(await ask(page, 'ensureSession()')).toBe(true)
  await page.locator('#myself .signin').click()
  await page.getByRole('button', { name: 'Google' }).click()
  await page.getByText('This account is already registered. Signing you in…').waitFor()
  await expect.poll(() => ask(page, '[UIN, wsGate.uid, Object.keys(session.recent)]')).toEqual(['17', '17', ['server']])
  expect(pathOf(page)).toBe('/play')
  const clubs = `supabase.call('secure_get_person_affiliations', { id: '17' })`
  expect(await ask(page, `${clubs}.then(({ error }) => [error, sessionStorage.apiPass])`)).toEqual([null, 'local-pass'])
  expect(await ask(page, 'refreshAuth()')).toBe(true)
  await page.goto(addressOf('ozvena', '/me'))
  const reloaded = page.waitForEvent('load')
  await page.getByRole('button', { name: 'Sign out' }).click()
  await reloaded
  await page.locator('#myself .signin').waitFor()
  // The address of one's own page would ask the guest to sign in again.
  expect(await ask(page, `performance.getEntriesByType('navigation')[0].name`)).toBe(addressOf('ozvena', '/play'))
  expect(await ask(page, 'ensureSession()')).toBe(false)
})

test('a member of the bridge edition is offered what works there, and is signed out whatever the service says', async () => {
  const page = await visit('ozvena', '/t/spring')
  const header = page.locator('ozu-header', { hasText: 'Spring Cup' })
  await header.waitFor()
  await ask(page, `supabase.auth.signInWithPassword({ email: 'anna@site.example', password: 'anna' })`)
  // She directs the tournament: what the gate does is there, what only the HTTP API could do is not.
  await page.locator('[data-action=muteroom]').first().waitFor()
  expect(await page.locator('.tourtools button:visible, [data-action=addprize]:visible').count()).toBe(0)
  await header.locator('.back').click()
  await page.locator('ozu-touritem', { hasText: 'Spring Cup' }).click()
  await header.waitFor()
  await ask(page, `navigate('/t/999')`)
  await page.getByText('There is no such tournament').locator('visible=true').waitFor()
  await ask(page, `navigate('/p/19')`)
  await page.locator('#userinfo').getByText('Boris').first().waitFor()

  await page.goto(addressOf('ozvena', '/me'))
  await page.route('**/auth/v1/logout*', () => {})
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.locator('#myself .signin').waitFor()
  // The page loads itself anew meanwhile.
  await expect.poll(() => ask(page, '[UIN, supaHadAccount()]')).toEqual([undefined, true])
})

test('the link of an invitation lets into a closed tournament in the bridge edition too', async () => {
  await house.service({ tourPlan: { id: 77, needsCode: true } })
  const enter = async (path: string, name: string) => {
    const page = await visit('ozvena', path)
    await page.locator('ozu-header', { hasText: 'Spring Cup' }).waitFor()
    await ask(page, `supabase.auth.signInWithPassword({ email: '${name}@site.example', password: '${name}' })`)
    await page.locator('#myself .signed').waitFor()
    return page
  }
  const anna = await enter('/t/spring', 'anna')
  const code = await ask(anna, `wsGate.play('type=getinvitationcode origin=tour_77').then(r => r.invitationcode)`)
  const boris = await enter(`/t/spring?inv=${code}`, 'boris')
  await boris.getByRole('button', { name: /^Register/ }).click()
  await boris.getByText('You are in').first().waitFor()
  // A sign-in with a provider comes back to this address.
  expect(boris.url()).toContain(`?inv=${code}`)
})

test('what a member writes to another who is away is found later', async () => {
  const enter = async (name: string) => {
    const page = await visit('ozvena', '/play')
    await page.locator('#myself .signin').waitFor()
    await ask(page, `supabase.auth.signInWithPassword({ email: '${name}@site.example', password: '${name}' })`)
    await page.locator('#myself .signed ozu-person').waitFor()
    return page
  }
  const talk = async (page: Page, person: string) => {
    await page.goto(addressOf('ozvena', `/p/${person}`))
    await page.locator('#userinfo').getByRole('button', { name: 'Chat' }).click()
  }
  const anna = await enter('anna')
  await talk(anna, '32')
  await anna.locator('#userinfo .chat_input').fill('Bring the cards')
  await anna.keyboard.press('Enter')
  const oksana = await enter('oksana')
  await oksana.locator('.allunreadcount[data-badge="1"]').waitFor()
  await talk(oksana, '17')
  await oksana.locator('#userinfo').getByText('Bring the cards').waitFor()
  await oksana.locator('.allunreadcount[data-badge=""]').waitFor({ state: 'attached' })

  await house.service({ chatService: false })
  await talk(anna, '32')
  await anna.getByText('Messages here reach only people who are online now').waitFor()
})

test('whoever looks around in the bridge edition is taken to the table that waits, and finds own games above the pages', async () => {
  const page = await visit('ozvena', '/play')
  await page.locator('#myself .signin').waitFor()
  await ask(page, `supabase.auth.signInWithPassword({ email: 'oksana@site.example', password: 'oksana' })`)
  await page.locator('#myself .signed').waitFor()
  await house.service({ table: { id: 5300, game: 'bridge', hurry: true, seats: ['32', '40', 'robot', 'robot'] } })
  await expect.poll(() => pathOf(page)).toBe('/g/5300')
  const pass = page.locator('[data-swipetop]').getByRole('button', { name: 'Pass' })
  await pass.waitFor()
  // Whoever leaves sooner has not seen that they are called, and is called back.
  await page.waitForTimeout(400)
  await ask(page, `navigate('/people')`)
  await page.locator('.movenotifier.visible', { hasText: '1' }).waitFor()
  await page.locator('#mygamespanel ozu-mytable').click()
  await expect.poll(() => pathOf(page)).toBe('/g/5300')
  await ask(page, `navigate('/clubs'), wsGate.play('type=move item=game_5300 data="bid pass"')`)
  await expect.poll(() => pathOf(page)).toBe('/g/5300')
})

test('a report tells who sends it, and how the cards of their table came to lie', async () => {
  const page = await visit('ozvena', '/play')
  await page.locator('#myself .signin').waitFor()
  await ask(page, `supabase.auth.signInWithPassword({ email: 'boris@site.example', password: 'boris' })`)
  await page.locator('#myself .signed').waitFor()
  await house.service({ table: { id: 5301, game: 'bridge', seats: ['19', 'robot', 'robot', 'robot'] } })
  await ask(page, `navigate('/g/5301')`)
  await expect.poll(() => ask(page, 'Boolean(layoutAuditInfo && tableRevealInfo)')).toBe(true)
  const sent = page.waitForRequest(/secure_report_petition/)
  await ask(page, `void bugReport('A card lies over another', new Error('a test'))`)
  const files: { name: string; data: string }[] = Object.values((await sent).postDataJSON()).find(Array.isArray) ?? []
  const facts = JSON.parse(Buffer.from(files.find(({ name }) => name === 'vars.json')?.data ?? '', 'base64').toString())
  expect(facts).toMatchObject({ vt_uname: 'Борис Соколов', vt_layout: expect.stringContaining('"game":"bridge"') })
  expect(JSON.parse(facts.vt_timing).reveal).toMatchObject({ game: 'cards' })
})

test('what is over in the bridge edition leaves a way on: a table, a stay in another tab, a session', async () => {
  const page = await visit('ozvena', '/g/99998')
  await page.locator('ozu-tableitem').first().waitFor()
  const enter = async () => {
    await ask(page, `supabase.auth.signInWithPassword({ email: 'anna@site.example', password: 'anna' })`)
    await friend.waitFor()
  }
  const friend = page.locator('ozu-liveusers', { hasText: 'Bob Miller' })
  await enter()
  await ask(page, `navigate('/p/32')`)
  await page.locator('#userinfo[open]').waitFor()
  const other = await page.context().newPage()
  await other.goto(addressOf('ozvena', '/me'))
  await other.getByRole('button', { name: 'Sign out' }).click()
  await friend.waitFor({ state: 'detached' })
  await expect.poll(() => page.locator('dialog[open]').evaluateAll(all => all.map(each => each.id))).toEqual([])
  // It would renew the session that ends below.
  await other.close()

  await enter()
  await page.route('**/token?grant_type=refresh_token', route => {
    const isAsked = route.request().method() === 'POST'
    const headers = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': '*' }
    return route.fulfill({ status: isAsked ? 400 : 200, headers, json: { msg: 'Invalid' } })
  })
  await page.evaluate(() => {
    const key = Object.keys(localStorage).find(name => name.startsWith('sb-'))!
    localStorage[key] = JSON.stringify({ ...JSON.parse(localStorage[key]), expires_at: 1 })
  })
  await ask(page, 'refreshAuth()')
  await page.locator('#supa_auth_win', { hasText: 'You are no longer signed in' }).waitFor()
})

test('an anonymous account becomes a real one with a new identity', async () => {
  const page = await visit('ozvena', '/play')
  await page.locator('ozu-tableitem').first().waitFor()
  const id = await ask(page, 'ensureSession().then(() => UIN)')
  await page.locator('#myself .signin').click()
  await page.getByRole('button', { name: 'Apple' }).click()
  await expect.poll(() => ask(page, '[wsGate.uid, supaHadAccount()]')).toEqual([id, true])
})

test('in the phone app: native sign-in, a signed update, links, a notification and Telegram', async () => {
  const bundle = { id: 'new', version: '12', status: 'success', checksum: 'aa' }
  const page = await visit('app', '/', async context => {
    const headers = { 'Access-Control-Allow-Origin': '*' }
    await context.route(/release-build\.txt/, route => route.fulfill({ headers, body: '12' }))
    await context.route(/release-www\.json/, route =>
      route.fulfill({ headers, body: signedDescriptor('release', '12', 'aa') }),
    )
    await beInPhoneApp(context, {
      App: { getInfo: { id: 'example.app', name: 'App', version: '1.2', build: '9' } },
      Browser: { open: {} },
      CapacitorUpdater: {
        notifyAppReady: {},
        current: { bundle: { version: 'builtin' } },
        list: { bundles: [] },
        download: bundle,
        next: {},
      },
      PushNotifications: {
        checkPermissions: { receive: 'granted' },
        register: {},
        removeAllDeliveredNotifications: {},
      },
      Share: { share: {} },
      SendIntent: { checkSendIntentReceived: { type: 'text/plain', url: 'See https%3A%2F%2Felsewhere.example%2Fx' } },
      SocialLogin: { initialize: {}, login: { result: { idToken: 'id', responseType: 'online' } } },
    })
  })
  const calls = () => page.evaluate(() => (window as unknown as { phone: FakePhone }).phone.calls)
  await page.getByText('Could not open this link').waitFor({ state: 'attached' })
  await expect.poll(calls).toContainEqual(['CapacitorUpdater.next', { id: 'new' }])
  expect(await ask(page, `document.documentElement.style.getPropertyValue('--font-normal')`)).toBe('1.600rem')
  const textSize = `(() => {
    const text = document.body.appendChild(document.createElement('p'))
    text.style.fontSize = 'var(--t)'
    return parseFloat(getComputedStyle(text).fontSize)
  })()`
  const large = await ask(page, textSize)
  const plain = await ask(page, `document.documentElement.style.removeProperty('--font-normal'), ${textSize}`)
  expect(Number(large) / Number(plain)).toBeCloseTo(1.6)
  await ask(page, `phone.tell('appUrlOpen', { url: 'app://c/12?cVilniusClub' })`)
  await page.locator('#linkinvitation').getByRole('button', { name: 'No, thanks' }).click()
  await ask(page, `phone.tell('appUrlOpen', { url: 'app://play?confirmkey=k' })`)
  await page.getByText('This link signs in the account').waitFor()
  await page.getByRole('button', { name: 'No', exact: true }).click()
  await ask(page, `phone.tell('appUrlOpen', { url: 'app://chess' })`)
  await expect.poll(() => pathOf(page)).toBe('/chess')
  // A page of ours opens in a window of the client, a new window is the app's browser.
  await page.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<p data-href="/privacy">Our page</p>'))
  await page.getByText('Our page').dispatchEvent('click')
  const frame = page.locator('dialog[open] iframe.browser')
  await expect.poll(() => page.frames().some(each => /client\.ludrano.*\/privacy/.test(each.url()))).toBe(true)
  await page.keyboard.press('Escape')
  await frame.waitFor({ state: 'hidden' })
  await ask(page, `void open('/about', '_blank')`)
  await expect.poll(calls).toContainEqual(['Browser.open', { url: 'http://www.ludrano.localhost/about' }])
  await ask(page, `phone.tell('appUrlOpen', { url: 'app://t/84' })`)
  await page.getByRole('button', { name: 'Share' }).click()
  await page.getByText('Send an invitation').click()
  const shared = { url: 'http://www.ludrano.localhost/t/84' }
  await expect.poll(calls).toContainEqual(['Share.share', expect.objectContaining(shared)])
  await ask(page, 'nativeAuthWithGoogle()')
  await expect.poll(() => ask(page, 'wsGate.uid')).toBe('17')
  await ask(page, `phone.tell('registration', { value: 'token' })`)
  await ask(page, `phone.tell('pushNotificationReceived', { id: '1', title: 'Bob', body: '<b>{Yes}' })`)
  await page.getByText('Bob; <b>{Yes}').waitFor()
  const openTelegram = async () => {
    await page.locator('#myself .signed').click()
    await page.getByRole('button', { name: 'Notifications in Telegram' }).click()
  }
  await openTelegram()
  await page.getByRole('button', { name: 'Start', exact: true }).click()
  await expect.poll(calls).toContainEqual(['Browser.open', { url: 'https://t.me/ludrano_local_test_bot?start=key17' }])
  await house.service({ telegramStarted: '17' })
  await openTelegram()
  await page.getByRole('button', { name: 'Check', exact: true }).click()
  await toast(page, 'Check your telegram')
  const unlinked = page.waitForRequest(/telegram_unlink/)
  await page.locator('#telegramlinked [data-closeselect=remove]').click()
  await unlinked
})
