import { openHouse } from '../e2e/harness'

const LINES = 5000
const PER_SECOND = 50
const SECONDS = 6

/** What a line costs in a short and in a long chat, and how a flood of lines is borne. */
export async function bench(): Promise<string[]> {
  const house = await openHouse()
  try {
    const results: string[] = []
    for (const [name, path, area] of [
      ['panel', '/', 'ozu-chat'],
      ['window', '/messages/19', '.mymsg_chat .chat_area'],
    ] as const) {
      const page = await house.visit(path)
      await page.locator('#myself .signin').click()
      await page.getByLabel('Email', { exact: true }).fill('anna@site.example')
      await page.getByLabel('Password', { exact: true }).fill('anna')
      await page.keyboard.press('Enter')
      await page.locator('.allunreadcount.quiet').waitFor({ state: 'attached' })
      await page.locator(`${area} .chat_input`).click()
      const talker = await page.evaluateHandle(talk, { area, lines: LINES, rate: PER_SECOND, seconds: SECONDS })
      const { early, late } = await talker.evaluate(({ early, late }) => ({ early, late }))
      await house.browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
      await talker.evaluate(({ flood }) => flood())
      const longest = longestTask(JSON.parse(String(await house.browser.stopTracing())).traceEvents)
      results.push(
        `In the ${name} line 50 costs ${early.toFixed(2)} ms, line ${LINES} ${late.toFixed(2)} ms (aim: at most twice)`,
        `${PER_SECOND} lines a second after that: the longest task works ${longest.toFixed(0)} ms (aim: at most 50)`,
      )
      await page.context().close()
    }
    return results
  } finally {
    await house.close()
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
      if (list.scrollHeight > 0) costs.push(performance.now() - start)
      if (!list.textContent.includes(`Line ${no} `)) throw new Error('the line was not shown in the time measured')
    }
    return costs.sort((one, other) => one - other)[20]!
  }
  const [early, late] = [await costAt(50), await costAt(lines)]
  await pause(500)
  const flood = async () => {
    const saying = setInterval(say, 1000 / rate)
    await pause(seconds * 1000)
    clearInterval(saying)
  }
  return { early, late, flood }
}

/** In ms of the thread's own time, to which a busy machine adds no waiting. */
function longestTask(events: readonly { name: string; tdur?: number }[]): number {
  const tasks = events.flatMap(({ name, tdur }) => (name === 'RunTask' && tdur) || [])
  if (tasks.length === 0) throw new Error('the trace has no tasks')
  return tasks.reduce((one, other) => Math.max(one, other)) / 1000
}
