/*
 * Feeds made-up chat lines straight into the page's gate and times how the page takes and shows
 * them. For the panel and then for the window, `talk` grows one chat inside the page, measures a
 * line near the 50th and near the 5000th, and hands back a `flood` function. The flood runs later,
 * under a trace and on top of the chat already grown, so its tasks are those of a long chat.
 */
import { signedIn } from '../e2e/people'
import { longestTask, tasksDuring } from './browser'
import { atMost, noted, type Section } from './figure'

const LINES = 5000
const PER_SECOND = 50
const SECONDS = 6

/** What a line costs in a short and in a long chat, and how a flood of lines is borne. */
export const chat: Section = async function* (open) {
  const house = await open()
  for (const [name, path, area] of [
    ['panel', '/', 'ozu-chat'],
    ['window', '/messages/19', '.mymsg_chat .chat_area'],
  ] as const) {
    const page = await signedIn(house, 'anna', path)
    await page.locator('.allunreadcount.quiet').waitFor({ state: 'attached' })
    await page.locator(`${area} .chat_input`).click()
    const talker = await page.evaluateHandle(talk, { area, lines: LINES, rate: PER_SECOND, seconds: SECONDS })
    // Only the two numbers are copied out; `flood` stays in the page behind the handle.
    const { early, late } = await talker.evaluate(({ early, late }) => ({ early, late }))
    yield noted(`In the ${name} line 50 costs`, early, 'ms')
    yield atMost(2, `In the ${name} line ${LINES} costs, against line 50`, late / early, 'times')
    const tasks = await tasksDuring(page, () => talker.evaluate(({ flood }) => flood()))
    yield* longestTask(50, `${PER_SECOND} lines a second after that`, tasks)
    // The next round takes a trace too, and that must find no other page open.
    await page.context().close()
  }
}

/** A line's cost is that of taking it and laying it out: the middle one of forty around it. */
async function talk({ area, lines, rate, seconds }: { area: string; lines: number; rate: number; seconds: number }) {
  const { wsGate } = window as unknown as { wsGate: { feed(line: string): void } }
  const list = document.querySelector(`${area} .chat_text`)!
  const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  let no = 0
  const say = async () => {
    const line = { chatid: '17-19', no: ++no, id: no, f: no % 3 ? '19' : '17', text: `Line ${no} of a long evening` }
    const start = performance.now()
    wsGate.feed(`SEND user#17.message ${JSON.stringify(line)}\n`)
    // The windows get their lines through the module loader.
    for (let turn = 0; turn < 20; turn++) await Promise.resolve()
    return start
  }
  const costAt = async (count: number) => {
    while (no < count - 20) if ((await say()) && no % 25 === 0) await new Promise(requestAnimationFrame)
    const costs: number[] = []
    while (costs.length < 40) {
      await new Promise(requestAnimationFrame)
      const start = await say()
      // Reading `scrollHeight` forces the layout, so its cost falls inside the time measured.
      if (list.scrollHeight > 0) costs.push(performance.now() - start)
      if (!list.textContent.includes(`Line ${no} `)) throw new Error('the line was not shown in the time measured')
    }
    return costs.sort((one, other) => one - other)[20]!
  }
  const [early, late] = [await costAt(50), await costAt(lines)]
  await pause(500)
  const flood = async () => {
    // 50 lines a second is one every 20 ms, about 300 in the six seconds.
    const saying = setInterval(say, 1000 / rate)
    await pause(seconds * 1000)
    clearInterval(saying)
  }
  return { early, late, flood }
}
