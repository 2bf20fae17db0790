/*
 * Browser tests of the chess table and of replay links, played through the page with mouse and
 * keys. A test gets its page from the house, either at a table made by openTable and joinTable or
 * at a link given to visit, and sets up the server's behaviour through house.service. The helpers
 * cell and centre turn the name of a square into an element and a point, move plays a turn with
 * them, and drawn reads the figures back for comparison. Messages of the page gather in sent,
 * which the tests poll.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests } from './house'
import { joinTable, openTable } from './tables'

const house = houseOfTests()

/**
 * Squares are numbered from a1 = 0, eight to a rank: d2 is 3 + 1 * 8 = 11 and d4 is 3 + 3 * 8 =
 * 27, the same numbers that a sent move carries.
 */
const cell = (page: Page, square: string) =>
  page.locator(`.cell[data-number="${square.charCodeAt(0) - 97 + (Number(square[1]) - 1) * 8}"]`)

async function centre(page: Page, square: string): Promise<[number, number]> {
  const { x, y, width, height } = (await cell(page, square).boundingBox())!
  return [x + width / 2, y + height / 2]
}

/** Waits for the turn, and until the page and the figures are at rest; then moves with the mouse. */
async function move(page: Page, from: string, to: string, how: 'drag' | 'clicks') {
  await page.locator('.fig[draggable_old]').first().waitFor()
  await page.locator('.board').hover()
  // Centres are measured once and then used as fixed points, so a board still sliding would make
  // the mouse press beside the square.
  await page.waitForFunction(() => document.querySelector('.mainboard')!.getAnimations({ subtree: true }).length === 0)
  await page.mouse.move(...(await centre(page, from)))
  await page.mouse.down()
  // With clicks the button is released on the first square and pressed again on the second; with
  // drag it stays down on the way, and the last release drops the figure.
  if (how === 'clicks') await page.mouse.up()
  await page.mouse.move(...(await centre(page, to)), { steps: 3 })
  if (how === 'clicks') await page.mouse.down()
  await page.mouse.up()
}

/** The figures as they are drawn: "wk 400%,700%". */
const drawn = (page: Page) =>
  page
    .locator('.fig.moving:not(.eated, .display_none)')
    .evaluateAll(all => all.map(fig => `${fig.dataset.figcode} ${fig.style.transform}`).sort())

test('two people play a whole game with the mouse, through a refusal and a dropped connection, and a third watches', async () => {
  const { id, page: white, sent } = await openTable(house, { game: 'chess', seats: ['visitor', 'visitor'] })
  await white.locator('.boardplayer [mine]').first().waitFor()
  const { page: black } = await joinTable(house, id)
  await black.locator('.boardarea.inverted').waitFor()
  const { page: watcher } = await joinTable(house, id)

  // The refusal is ordered before the move it answers. White's d2-d4 is sent, and the pawn must
  // then be back on d2 before e2-e4 opens the game.
  await house.service({ reply: { type: 'move', replies: [{ ok: false }] } })
  await move(white, 'd2', 'd4', 'drag')
  await expect.poll(() => sent).toContain('move 11-27')
  await cell(white, 'd2').and(white.locator('.hasfig')).waitFor()

  await move(white, 'e2', 'e4', 'drag')
  await move(black, 'e7', 'e5', 'clicks')
  await move(white, 'f1', 'c4', 'clicks')
  await cell(black, 'c4').and(black.locator('.hasfig')).waitFor()
  await house.service({ drop: true })
  await move(black, 'b8', 'c6', 'drag')
  await move(white, 'd1', 'h5', 'drag')
  await cell(watcher, 'h5').and(watcher.locator('.hasfig')).waitFor()
  // count() does not wait. The zero means something only because the queen's arrival on h5 was
  // awaited first.
  expect(await watcher.locator('[draggable_old], .boardcontrols [action]').count()).toBe(0)
  await black.reload()
  await move(black, 'g8', 'f6', 'drag')
  await move(white, 'h5', 'f7', 'drag')

  for (const page of [white, black, watcher]) {
    await page.locator('.playarea[data-phase=finished]').waitFor()
    await cell(page, 'e8').and(page.locator('.check')).waitFor()
  }
  await expect.poll(() => drawn(white)).toHaveLength(31)
  await expect.poll(() => drawn(watcher)).toEqual(await drawn(white))
})

test('a guest sits down, calls a robot, chooses what a pawn becomes, resigns, and plays again as Black', async () => {
  // One character for each square from a1: K on 4 (e1), k on 47 (h6), P on 48 (a7) and r on 63
  // (h8). The pawn needs one step to 56 (a8).
  const setup = `....K${'.'.repeat(42)}kP${'.'.repeat(14)}r`
  const { page, sent } = await openTable(house, { game: 'chess', setup })
  await page.locator('.boardplayer[data-plno="0"] .play_sitin').click()
  await page.getByRole('button', { name: 'Robots' }).click()
  await move(page, 'a7', 'a8', 'drag')
  const rook = page.locator('.upgrade[name=r]')
  // A press that comes at once does not choose yet.
  const choose = async () => {
    if (await rook.count()) await rook.click()
    return sent
  }
  // Polling repeats the press for as long as the rook is offered, until the move with the choice
  // has been sent.
  await expect.poll(choose).toContain('move 48:56!r')
  await page.getByRole('button', { name: 'Resign' }).click()
  await page.getByRole('button', { name: 'Yes' }).click()
  await page.locator('.postgamebrief').getByRole('button', { name: 'Play again' }).click()
  await page.locator('.boardarea.inverted .fig[draggable_old]').first().waitFor()
  await expect.poll(() => drawn(page)).toHaveLength(32)
  await page.evaluate(`Bus.fire('signin')`)
  await page.getByText('you lose that seat').waitFor()
})

test('a replay link shows its last position and steps by keys; its texts are text', async () => {
  // HTML takes the slash after img like a space, so this would be a working tag if it were put in
  // as markup. It stands both in a player's name and after the last move.
  const page = await house.visit('/?game=chess&h0=<img/src=x>&h1=Bob&p=e2-e4.d7-d5.e4:d5<img/src=x>')
  const name = page.locator('.framename')
  await name.getByText('e4:d5<img/src=x>').waitFor()
  // The rooms would only delay the table, and stand in its place meanwhile.
  expect(await page.locator('.roomdoor').count()).toBe(0)
  // The last move e4:d5 takes a pawn: 31 figures after it, 32 one step earlier.
  expect(await drawn(page)).toHaveLength(31)
  await page.keyboard.press('ArrowLeft')
  await name.getByText('d7-d5').waitFor()
  expect(await drawn(page)).toHaveLength(32)
  expect(await page.locator('img[src="x"]').count()).toBe(0)
})

test.each(['/?bAAAAAAAAA', '/?cBAAAAAAAA'])('the link code %s opens its game', async link => {
  const page = await house.visit(link)
  await page.locator('.framename').getByText('e7-e5').waitFor()
})

test('whoever came by a replay link can go on to a table and play there', async () => {
  const page = await house.visit('/?game=chess&p=e2-e4')
  await page.locator('.framename').getByText('e2-e4').waitFor()
  await page.locator('.playarea button').first().click()
  // move() looks for .board, so the replay's board must be gone before the table brings its own.
  await page.locator('.board').waitFor({ state: 'detached' })
  await house.service({ table: { id: 9700, hurry: true, game: 'chess', seats: ['visitor', 'robot'] } })
  await page.evaluate("goLocation('game_9700')")
  await page.waitForURL(/9700$/)
  await move(page, 'g1', 'f3', 'drag')
  await expect.poll(() => page.evaluate("kobrVgame.find('9700').game.get('position')[21]")).toBe('N')
})

test.each([
  ['/?game=chess&p=e2-e4', '.playarea button'],
  ['/?game=chess&bigwindow=1&p=e2-e4', '.protobigwindow [aria-label=Close]'],
  ['/?n=t98.akq.a53.kq42&e=765.j76.qjt.jt98&s=akqj2.t98.k42.a3&d=s&v=n', '[title="Leave the table"]'],
  ['/?solo=1&h0=ak...&h1=87...&h2=q.7..&c=0s6&lead=1&me=0&mode=move', '.playarea button'],
])('after %s the rooms have their addresses and back steps', async (link, exit) => {
  const page = await house.visit(link)
  await page.locator('.fig, .solid_card').first().waitFor()
  await page.locator(exit).first().click()
  await page.locator('.roomdoor[data-roomid=bridge]').click()
  await page.waitForURL(/\/bridge$/)
  // One step back from the room must lead to the list of rooms, not to the link the page was
  // opened with.
  await page.evaluate(() => history.back())
  await page.waitForURL(/\/play$/)
})

test('a replay that comes to the front again has its link for an address', async () => {
  const page = await house.visit('/?game=chess&p=e2-e4')
  await page.locator('.framename').getByText('e2-e4').waitFor()
  // Until the lobby is there, going somewhere loads the page anew.
  await page.locator('.mainarea').waitFor({ state: 'attached' })
  await page.evaluate("goLocation('bridge')")
  await page.waitForURL(/\/bridge$/)
  await page.waitForFunction('window.kobrVgame')
  await page.evaluate("kobrVgame.find('proto').show()")
  await page.waitForURL(/\/\?game=chess&p=e2-e4$/)
  await expect.poll(() => page.title()).toBe('Game record · Ludrano')
})

test('in a window Space plays and pauses the replay, also after a click on a button; closing stops it', async () => {
  // The knights go out and come home, so the four moves can be repeated: 4 * 20 + 1 = 81
  // half-moves. A short record could run out and end the playing by itself.
  const moves = 'g1-f3.g8-f6.f3-g1.f6-g8.'.repeat(20)
  const page = await house.visit(`/?game=chess&bigwindow=1&p=${moves}e2-e4`)
  const window = page.locator('dialog.protobigwindow')
  const isPlaying = () => window.locator('[name=playpause]').getAttribute('aria-pressed')
  // A window that has just come takes no key yet.
  const pressToPlay = async () => {
    if ((await isPlaying()) === 'false') await page.keyboard.press('Space')
    return isPlaying()
  }
  await window.locator('.framename').getByText('e2-e4').waitFor()
  await expect.poll(pressToPlay, { interval: 500 }).toBe('true')
  await window.locator('[name=forward]').click()
  await expect.poll(isPlaying).toBe('false')
  // The forward button was clicked last; Space must still start the replay and not press that
  // button again.
  await page.keyboard.press('Space')
  await expect.poll(isPlaying).toBe('true')
  await page.keyboard.press('Escape')
  await expect.poll(isPlaying).toBe('false')
})
