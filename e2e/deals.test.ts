/*
 * Browser tests of where bridge boards come from and how their results are browsed: the score view
 * of a played deal, stored events, typed hands, uploaded PBN files and a link that carries a whole
 * file. Deals go in as text, through openTable, a form, an upload or the address, and are checked
 * by what the page draws or sends.
 */
import { expect, test } from 'vitest'
import { cardsIn, DEAL, makeCall } from './cards'
import { houseOfTests } from './house'
import { openTable } from './tables'

const house = houseOfTests()

test('the score of a bridge table opens its deals with their field, auction and double-dummy table', async () => {
  // The visitor passes twice and is the dummy; the second deal then waits for them.
  const seats = ['visitor', 'robot', 'robot', 'robot']
  const { page } = await openTable(house, { game: 'bridge', seats, setup: `${DEAL} / 2` })
  await makeCall(page, 'pass')
  await makeCall(page, 'pass')
  await page.locator('.handrecord').waitFor({ state: 'attached' })
  await page.locator('.scorebadge').click()
  const view = page.locator('ozu-dealview')
  // Four suits parted by dots, 5 + 3 + 3 + 2 = 13 cards.
  await expect.poll(() => view.locator('[data-seat="2"]').getAttribute('data-value')).toBe('akqj2.t98.k42.a3')
  await expect.poll(() => view.locator('.dv_par').textContent()).toMatch(/Par \d+: [67]/)
  await page.keyboard.press('ArrowDown')
  await view.locator('.dv_row.selected').click()
  await view.locator('.dv_row:not(.mine)').first().click()
  await view.locator('ozu-auctionview .av_call').first().waitFor()
  expect(await view.locator('.hd_name').count()).toBe(4)
  await page.close()
})

test('the founder chooses a stored event, then types a hand, and is dealt it', async () => {
  const wish = { game: 'bridge', seats: ['free', 'free', 'visitor', 'free'], founder: 'visitor' }
  const { page, sent } = await openTable(house, wish)
  const source = page.locator('.gamebrief .source')
  await source.click()
  await page.getByText('Autumn pairs').click()
  await expect.poll(() => source.textContent()).toContain('Autumn pairs')

  const enter = async (text: string) => {
    await source.click()
    await page.getByText('Choose a file', { exact: true }).click()
    await page.locator('#newboardform textarea').fill(text)
    await page.locator('#newboardform .default').click()
  }
  // No board of a file is sent when one of them is unsound.
  await enter(`[Deal "N:${DEAL}"]\n\n[Deal "N:a' k q j"]`)
  await page.locator('.toast', { hasText: /load/i }).waitFor()
  // A bare hand of 13 cards, all of one suit. It is sent with T for 10, dots for the three empty
  // suits and dashes for the other seats, in the third place because the founder sits on seat 2.
  await enter('AKQJ1098765432')
  await expect.poll(() => source.textContent()).toContain('Own boards')
  // The whole list is compared, so a message from the unsound file would show up here.
  expect(sent).toEqual(['dealset dealset=7 path=7 pos=1 sets=3', "addboard diagram='- - AKQJT98765432... -'"])

  await page.getByRole('button', { name: /robots/i }).click()
  await expect
    .poll(async () => (await cardsIn(page, '[data-owner="2"]')).filter(card => card[2] === 's'))
    .toHaveLength(13)
})

test('a teacher uploads a file to the library, and its boards keep their dealer and vulnerability', async () => {
  const page = await house.blankPage()
  await page.goto(`${house.address.replace('ludrano', 'ozvena')}/play`)
  await page.locator('ozu-tableitem').first().waitFor()
  await page.evaluate('ensureSession()')
  const seats = ['free', 'free', 'visitor', 'free']
  await house.service({ table: { id: 9500, game: 'bridge', seats, founder: 'visitor', record: { teacher: '6' } } })
  await page.goto(new URL('/g/9500', page.url()).href)
  await page.locator('.gamebrief .source').click()
  await page.getByText('Upload PBN').click()
  // By the usual numbering board 1 has North as dealer and nobody vulnerable. The file says South
  // and Both, so what the compass shows cannot have been derived from the number.
  const buffer = Buffer.from(`[Board "1"]\n[Dealer "S"]\n[Vulnerable "Both"]\n[Deal "N:${DEAL}"]`)
  await page.locator('#newboardform input').setInputFiles({ name: 'Night.PBN', mimeType: 'text/plain', buffer })
  await page.getByText('Own boards').waitFor()
  await page.locator('[data-action=sitrobots]').first().click()
  await page.locator('ozu-compass[data-value=all][data-dealer=s i]').waitFor()
})

test('a file with the results of several tables is browsed by board, protocol and pair', async () => {
  // Writes one PBN record. The pairs are given by North and East; their partners get the same name
  // with jr. On board 2 the hands are counted from South, so partners trade hands compared with
  // board 1.
  const table = (board: number, [north, east]: string[], contract: string, tricks: number, score: number) =>
    Object.entries({
      ...{
        Event: 'Club night',
        Board: board,
        Dealer: board === 1 ? 'N' : 'E',
        Deal: `${board === 1 ? 'N' : 'S'}:${DEAL}`,
      },
      ...{ North: north, East: east, South: `${north} jr`, West: `${east} jr` },
      ...{ Declarer: 'S', Contract: contract, Result: tricks, Score: `NS ${score}` },
    })
      .map(([tag, value]) => `[${tag} "${value}"]`)
      .join('\n')
  const file = [
    table(1, ['Ann', 'Bob'], '4S', 13, 510),
    table(1, ['Cy', 'Di'], '6NT', 13, 1020),
    table(2, ['Ann', 'Di'], '7NT', 13, 2220),
    table(2, ['Cy', 'Bob'], '6S', 12, 1430),
  ]
  const page = await house.visit(`/?pbn=${encodeURIComponent(file.join('\n\n'))}`)
  const score = page.locator('[data-action=score]')
  await score.click()
  // 13 tricks in 4S are three more than the ten needed, hence +3; on the second board 7NT needs
  // all 13 and is just made.
  await page.locator('[data-protocolhash="510"]').click()
  await expect.poll(() => score.textContent()).toMatch(/4♠.*\+3/)
  await page.locator('[data-action=nextboard]').click()
  await expect.poll(() => score.textContent()).toMatch(/7NT=/)

  await page.locator('ozu-compass').click()
  await page.getByText('Di - Di jr').click()
  // Di sits East, so the 1020 of North-South is a minus for this pair.
  await page.locator('#scoreboard_protocols').getByText('-1020').click()
  await expect.poll(() => score.textContent()).toMatch(/6NT\+1/)
  // The table writes what it keeps a moment after the last change.
  await expect.poll(() => page.evaluate('Object.values(sessionStorage).join()')).toContain('"b1p0"')
  // The link names no board and no pair, so after the reload 6NT+1 has to come from what was kept
  // in the session.
  await page.reload()
  await expect.poll(() => score.textContent()).toMatch(/6NT\+1/)
})
