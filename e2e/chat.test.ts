import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import type { OzuChat } from '../src/chat/element/element'
import { houseOfTests, toast } from './house'
import { signedIn, signIn } from './people'

const house = houseOfTests()
afterEach(async () => {
  await house.service({ chatService: false, chatNotices: false })
})

const PANEL = '#rightpanel ozu-chat'
const WINDOW = '.mymsg_chat .chat_area.visible'
const lines = (page: Page, chat: string) => page.locator(`${chat} .message_text`).allTextContents()
const input = (page: Page, chat: string) => page.locator(`${chat} .chat_input`)

async function say(page: Page, chat: string, text: string): Promise<void> {
  await input(page, chat).fill(text)
  await input(page, chat).press('Enter')
}

/** The panel writes to the user's friends; the place in view comes first among the others. */
async function turnToRoom(page: Page): Promise<void> {
  await page.locator(`${PANEL} .recipient`).click()
  await page.getByRole('menuitem').first().click()
}

test('two people talk in private through a lost connection and a reload, each line once', async () => {
  const [anna, boris] = await Promise.all([signedIn(house, 'anna'), signedIn(house, 'boris', '/messages/17')])
  const talk = async () => (await lines(anna, PANEL)).filter(line => /^(?:one|two|three|ok)$/.test(line))
  await say(boris, WINDOW, 'one')
  await anna.locator('.allunreadcount[data-badge="1"]').waitFor()
  await anna.locator(`${PANEL} .message_holder[data-author="19"] .message_nick`).click()
  await say(anna, PANEL, 'two')
  await expect.poll(() => lines(boris, WINDOW)).toEqual(['one', 'two'])
  await anna.locator('.allunreadcount').waitFor({ state: 'hidden' })

  await house.service({ say: { key: 'dm:17:19', from: '19', text: 'three', lost: true }, drop: true })
  await expect.poll(talk).toEqual(['one', 'two', 'three'])
  await expect.poll(() => lines(boris, WINDOW)).toEqual(['one', 'two', 'three'])

  await house.service({ chatNotices: true })
  await say(anna, PANEL, 'ok')
  await expect.poll(() => lines(boris, WINDOW)).toEqual(['one', 'two', 'three', 'ok'])
  await Promise.all([anna.reload(), boris.reload()])
  await expect.poll(talk).toEqual(['one', 'two', 'three', 'ok'])
  await expect.poll(() => lines(boris, WINDOW)).toEqual(['one', 'two', 'three', 'ok'])

  await house.service({ reply: { type: 'chat', replies: [{ error: 'Too fast' }, 'error: no answer'] } })
  await say(boris, WINDOW, 'refused')
  await toast(boris, 'Too fast')
  expect([await input(boris, WINDOW).inputValue(), await lines(boris, WINDOW)]).toEqual([
    'refused',
    ['one', 'two', 'three', 'ok'],
  ])
  await say(anna, PANEL, 'unanswered')
  await toast(anna, 'The message was not sent')
  expect(await input(anna, PANEL).inputValue()).toBe('unanswered')
  expect(await lines(anna, PANEL)).not.toContain('unanswered')

  await house.service({ rejectChat: { text: 'Be kind', suggest: ['Good game'] } })
  await say(anna, PANEL, 'rude')
  await anna.locator('.message_body.rejected .msg_status').press('Enter')
  await anna.getByRole('menuitem', { name: 'Good game' }).click()
  expect(await input(anna, PANEL).inputValue()).toBe('Good game')
})

test('a conversation that is cleared stands in the side panel no more, also after a reload', async () => {
  const anna = await signedIn(house, 'anna', '/messages/19')
  const texts = ['between us', 'forget it']
  const told = async () => (await lines(anna, PANEL)).filter(text => texts.includes(text))
  await say(anna, WINDOW, texts[0]!)
  // The panel has a line once it has gone out; a page that is left sooner never sends it.
  await expect.poll(told).toEqual([texts[0]])
  await house.service({ say: { key: 'dm:17:19', from: '19', text: texts[1] } })
  await expect.poll(told).toEqual(texts)
  await anna.goto(house.address)
  await expect.poll(told).toEqual(texts)

  await anna.goto(`${house.address}/messages/19`)
  await anna.locator(`${WINDOW} [data-action="menu"]`).click()
  await anna.getByText('Clear the conversation').click()
  await anna.getByRole('button', { name: 'Yes' }).click()
  await expect.poll(() => lines(anna, WINDOW)).toEqual([])
  await anna.goto(house.address)
  // What the tab has kept comes back together.
  await anna.locator(`${PANEL} .message_text`).first().waitFor()
  expect(await told()).toEqual([])
})

test('the room hears a line once, and the assistant points at a control', async () => {
  const [anna, oksana] = await Promise.all([signedIn(house, 'anna'), signedIn(house, 'oksana')])
  await oksana.locator(PANEL).getByText('Anyone for narde?').waitFor()
  await turnToRoom(oksana)
  for (const text of ['ok', 'ok', 'bye']) await say(oksana, PANEL, text)
  for (const page of [anna, oksana]) {
    await expect
      .poll(async () => (await lines(page, PANEL)).filter(line => /^(?:ok|bye)$/.test(line)))
      .toEqual(['ok', 'ok', 'bye'])
  }

  await anna.locator('#rightpanel .viewelement[data-vid="900"]').getByText('Assistant').click()
  await anna.getByRole('button', { name: 'How do I sit at a table?' }).click()
  await anna.locator('a[data-point="header.avatar"]').click()
  await anna.locator('.assist_pointer .frame').waitFor()
})

test('where there is neither panel nor tab bar, the header leads to friends and chats', async () => {
  const anna = await signedIn(house, 'anna', '/', { viewport: { width: 1024, height: 768 } })
  await anna.locator('.allunreadcount').click()
  await anna.locator('.mymsg_list .viewelement[data-vid="33"]').waitFor()
  await house.service({ say: { key: 'team:12', from: '6', text: 'Bring a partner' } })
  const club = anna.locator('.mymsg_list [data-forchatid="team_12"]')
  await expect.poll(() => club.getAttribute('data-badge')).toBe('1')
  await club.click()
  await expect.poll(() => lines(anna, WINDOW)).toEqual(['Pairs start at eight', 'Bring a partner'])
  await expect.poll(() => club.getAttribute('data-badge')).toBe('')
  await anna.locator(`${WINDOW} [data-action="close"]`).click()
  await anna.waitForURL('**/messages')
  await anna.locator('ozu-header .back').click()
  await anna.locator('.roomdoor').first().waitFor()
})

test('on a phone the assistant greets in a chat that was opened by its address, and is named once', async () => {
  const anna = await signedIn(house, 'anna', '/messages/900', { viewport: { width: 390, height: 780 } })
  await anna.reload()
  await anna.getByRole('button', { name: 'How do I sit at a table?' }).waitFor()
  await anna.locator(`${WINDOW} [data-action="menu"]`).waitFor()
  expect(await anna.locator(`${WINDOW} .chat_head > .title`).isVisible()).toBe(false)
})

test("a developer's page connects; its club lists the club's table and invites by e-mail", async () => {
  const oksana = await signedIn(house, 'oksana')
  await house.service({ table: { game: 'chess', club: 12, title: 'Club blitz' } })
  const anna = await house.blankPage()
  await anna.goto(house.address.replace('www', 'local'))
  await signIn(anna, 'anna')
  await anna.locator('.clubs a').first().click()
  await anna.locator('.room_tables').getByText('Club blitz').waitFor()
  await anna.locator('.invitebymail').click()
  await anna.getByLabel('Email', { exact: true }).locator('visible=true').fill('oksana@site.example')
  await anna.keyboard.press('Enter')
  await oksana.locator(PANEL).getByText('Vilnius Card Club: ').waitFor()
  expect(await oksana.getByText('Club blitz').count()).toBe(0)
  await anna.getByRole('button', { name: 'Users view' }).click()
  await anna.locator('dialog[open] .viewelement').first().waitFor()
})

test.each([false, true])('a chat bound to a key, with the chat service up: %s', async isUp => {
  await house.service({ chatService: isUp })
  const key = `event:${isUp ? 78 : 79}`
  await house.service({ say: Array.from({ length: 70 }, (_, at) => ({ key, from: '6', text: `line ${at + 1}` })) })
  const anna = await signedIn(house, 'anna')
  await anna.evaluate(key => {
    const style = 'position: fixed; inset: 0 auto 0 0; width: 400px; z-index: 99'
    document.body.insertAdjacentHTML(
      'beforeend',
      `<ozu-chat id="own" data-id="own" data-key="${key}" style="${style}">`,
    )
  }, key)
  await expect.poll(async () => (await lines(anna, '#own')).length).toBe(isUp ? 50 : 30)
  await say(anna, '#own', 'mine')
  await anna.locator('#own .message_body[data-no="71"]').waitFor()
  await anna.locator('#own .chat_text').evaluate(list => list.scrollTo(0, 0))
  const all = [...Array.from({ length: 70 }, (_, at) => `line ${at + 1}`), 'mine']
  await expect.poll(() => lines(anna, '#own')).toEqual(isUp ? all : all.slice(40))
})

const HOSTILE = [
  '<img src="http://evil.example/a" onerror="window.hacked=1">',
  '<script>window.hacked=1</script><svg onload="window.hacked=1"></svg><iframe src="http://evil.example/b"></iframe>',
  '<a href="javascript:window.hacked=1" data-serveraction="type=pay">x</a> [x](javascript:window.hacked=1)',
  '<button data-execute="signout">x</button><b data-execute="signout" style="background:url(http://evil.example/c)">x</b>',
  'https://site.example/"onmouseover="window.hacked=1 [x](https://site.example/"style="color:red)',
  '{Newgamenoplayers,<img src=http://evil.example/d>} {Newgamenoplayers,%3Cimg src=http://evil.example/e%3E}',
  '<request javascript:window.hacked=1>x</> &lt;img src=http://evil.example/f&gt; <ozu-chat></ozu-chat>',
  'https://a.b/{yes,x } https://c.d/autofocus/onfocus=hacked=1// <b title="{yes,">}<i title=" onfocus=hacked=1//">x</i></b>',
  '{welcometotheclub,[myself.emailid]} {welcometotheclub,[team_12.currsymbol]} http://evil.example/{yes,[myself.emailid]}',
]

/** What in the chats' lines, names and menus could act, load or lead anywhere but to the web. */
function findActing(): string[] {
  const parts = ':is(.message_text, .message_caption, .message_system, .chat_note, .chat_choice, #toast) *'
  return [...document.querySelectorAll(parts)]
    .filter(element => !element.closest('svg.icon') && !element.matches('.message_nick, .message_source'))
    .filter(
      element =>
        !element.matches('a, b, strong, i, em, br, code, span') ||
        element.getAttributeNames().some(name => !/^(?:href|target|rel|class)$/.test(name)) ||
        !/^https?:\/\//.test(element.getAttribute('href') ?? 'http://'),
    )
    .map(element => element.outerHTML)
}

test('what a stranger writes stays text on every road: line, name, markup, refusal, stored history', async () => {
  const page = await signedIn(house, 'oksana', '/', { bypassCSP: true })
  const requests: string[] = []
  page.on('request', request => request.url().startsWith('http://evil') && requests.push(request.url()))
  await page.locator(PANEL).getByText('Anyone for narde?').waitFor()
  const me = await page.locator('#myself .signed ozu-person').getAttribute('data-id')
  const forms = HOSTILE.flatMap((text, at) => [
    { text, f: `${7000 + at}::${text.replaceAll(':', '')}`, system: true },
    { text: `${text} `, html: text, sendername: text },
    { text: `${text}  `, parse_mode: at % 2 ? 'html' : 'markdown' },
  ])
  const check = async (chat: string, count: number) => {
    await expect.poll(() => page.locator(`${chat} .message_text`).count()).toBeGreaterThanOrEqual(count)
    expect([await page.evaluate(findActing), await page.evaluate('window.hacked'), requests]).toEqual([
      [],
      undefined,
      [],
    ])
  }
  await house.service({
    say: ['room:9', `dm:19:${me}`].flatMap(key => forms.map(form => ({ key, from: '19', ...form }))),
  })
  await house.service({ rejectChat: { text: HOSTILE[0], suggest: HOSTILE } })
  await turnToRoom(page)
  await say(page, PANEL, HOSTILE[0]!)
  await page.locator('.msg_status').press('Enter')
  await check(PANEL, forms.length * 2)
  await page.reload()
  await check(PANEL, forms.length + 15)
  await page
    .locator(PANEL)
    .evaluate((chat: OzuChat, name) => chat.selectRecipient('19', name, 'private'), HOSTILE.at(-1))
  await say(page, PANEL, 'to a hostile name')
  await check(PANEL, forms.length + 16)
  await page.goto(`${house.address}/messages/19`)
  await check(WINDOW, 20)
  await page.locator(WINDOW).getByText(HOSTILE[6]!.slice(-21)).first().waitFor()
})
