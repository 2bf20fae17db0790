import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { HOSTED_GAMES } from '../../service/games/all'
import { pick } from '../../service/world/random'
import { type Random, seededRandom } from '../../src/base/clock'
import { decodeValue } from '../../src/gate/protocol/values'
import { type House, openHouse } from '../harness'
import { returningPeople } from '../people'
import { drawing, feed, heardRecords, steadyPage, type View } from './in-page'
import { type Line, mutatedLines, writeLine } from './mutator'
import { ANNA, chatTape, showcaseLines, tableTape, tournamentTape } from './tapes'

/** `RECORD_SEEDS=2,3,4 npm run e2e -- random-records` tries other seeds, and every variant of every game. */
const OTHER_SEEDS = process.env.RECORD_SEEDS?.split(',').map(Number)
const SEEDS = OTHER_SEEDS ?? [1]
const GAMES = OTHER_SEEDS
  ? HOSTED_GAMES.map(({ name }) => name)
  : 'chess draughts go bridge preferans durak belote backgammon domino poker openface'.split(' ')
const TOURNAMENTS = OTHER_SEEDS ? [77, 78, 79, 80, 81, 82, 83, 84, 85] : [77, 79, 81]
const UNDER_WAY = [78, 81]
const LINES = 2000

let house: House
/** Two browsers of Anna: one gets the damaged records, the other never does. */
let fed: Page
let fresh: Page
let lastTable = 9000

beforeAll(async () => {
  house = await openHouse()
  // Painting is most of the work, and nobody looks.
  const visitAs = returningPeople(house, { reducedMotion: 'reduce', deviceScaleFactor: 0.25 })
  ;[fed, fresh] = await Promise.all([visitAs('anna', '/sandbox'), visitAs('anna', '/sandbox')])
  for (const page of [fed, fresh]) await page.addInitScript(steadyPage)
})
afterAll(async () => {
  const { faults } = await house.service()
  await house.close()
  expect(faults.map(fault => fault.slice(0, 100))).toEqual([])
})

async function open(page: Page, path: string, root: string): Promise<void> {
  // The tab would come back to the table that it showed last.
  await page.evaluate('sessionStorage.clear()')
  await page.goto(house.address + path)
  await page.locator(root).first().waitFor()
}

/** As the gate sends them: now one, now many at a time. */
function inMessages(lines: readonly Line[], random: Random): string[] {
  const left = lines.map(line => writeLine(line).trimEnd())
  const messages: string[] = []
  while (left.length > 0) messages.push(left.splice(0, pick(random, [1, 10, 100])).join('\n'))
  return messages
}

const keyOf = ({ topic, record }: Line) => `${topic}.${record}`

/** What the damage set and the snapshot does not name is empty now, and whoever has followed the topic is told so. */
function emptied(damage: readonly Line[], snapshot: readonly Line[]): Line[] {
  // White's seat cannot be taken back, only named anew.
  const empty = (line: Line) => ({ ...line, wire: line.record === 'whiteside' ? '0' : '' })
  const kept = new Map(damage.filter(({ verb }) => verb === 'SET').map(line => [keyOf(line), empty(line)]))
  for (const line of snapshot) kept.delete(keyOf(line))
  return [...kept.values()]
}

async function feedWithoutFailure(page: Page, messages: string[]): Promise<void> {
  expect.soft([...(await page.evaluate(feed, messages)), ...new Set(house.errors.splice(0))]).toEqual([])
}

async function expectSameDrawing(view: View): Promise<void> {
  const only = (these: string[], those: string[]) => {
    const left = [...those]
    return these.filter(line => !left.includes(line) || !left.splice(left.indexOf(line), 1))
  }
  const difference = async () => {
    const [is, ought] = await Promise.all([fed.evaluate(drawing, view), fresh.evaluate(drawing, view)])
    if (ought.length < 3) return ['nothing is drawn']
    return [...only(is, ought).map(line => `stray ${line}`), ...only(ought, is).map(line => `missing ${line}`)]
  }
  await expect.poll(difference, { interval: 100 }).toEqual([])
  expect(house.errors.splice(0)).toEqual([])
}

// The buttons for a draw, for passing and for the analysis stay once they have come; a cut begins anywhere.
const TABLE = { root: '[data-module]', passing: 'ozu-timer, .timer, .draw:disabled, .known:disabled, .ddicon, .cut' }
const TOURNAMENT = { root: 'ozu-tourhead', passing: 'ozu-timer' }
/** These end the table, as they should. */
const ENDINGS = ['closed']

describe.each(SEEDS)('seed %i', seed => {
  test.each(GAMES)('a table of %s outlives random records and is right after a snapshot', async game => {
    const random = seededRandom(seed * 1000 + HOSTED_GAMES.findIndex(({ name }) => name === game))
    const id = ++lastTable
    const { lines, snapshots } = await tableTape(game, id, seed)
    // At backgammon, steps that are told before their move count only for a table that has just been opened.
    const snapshot = pick(
      random,
      snapshots.filter(each => !each.some(({ record, wire }) => record === 'bgcurrent' && wire)),
    )
    const isPublic = ({ topic }: Line) => !topic.includes('#')
    const set = Object.fromEntries(snapshot.filter(isPublic).map(({ record, wire }) => [record, decodeValue(wire)]))
    await house.service({ table: { game, id, still: true }, records: { table: id, set } })
    await Promise.all([fed, fresh].map(page => open(page, `/g/${id}`, TABLE.root)))
    await feedWithoutFailure(fresh, snapshot.filter(line => !isPublic(line)).map(writeLine))

    const described = lines.find(({ record }) => record === 'game')!
    // Records that the local service never sends get the values of others.
    const unsent = (await fresh.evaluate(heardRecords, TABLE.root))
      .filter(name => !ENDINGS.includes(name) && !lines.some(({ record }) => record === name))
      .map(record => ({ ...described, record, wire: pick(random, lines).wire }))
    const damage = mutatedLines(lines, [...showcaseLines(described), ...unsent], LINES, random)
    const sound = [...emptied(damage, snapshot), ...snapshot].map(writeLine).join('\n')
    await feedWithoutFailure(fed, [...inMessages(damage, random), sound])
    await expectSameDrawing(TABLE)
  })

  test.each(TOURNAMENTS)('tournament %i outlives random records and is right after a snapshot', async id => {
    const random = seededRandom(seed * 1000 + id)
    const { lines } = await tournamentTape(id, seed)
    // Else the phase of a tournament that is under way would depend on how long the tests before have taken.
    if (UNDER_WAY.includes(id)) await house.service({ tourRound: id })
    await Promise.all([fed, fresh].map(page => open(page, `/t/${id}`, TOURNAMENT.root)))
    const damage = mutatedLines(lines, [], LINES, random)
    await feedWithoutFailure(fed, inMessages([...damage, ...emptied(damage, [])], random))
    // The live tournament has moved on since the tape was made: it tells itself how it stands.
    await fed.evaluate(`for (const topic of ['event_${id}', 'games_${id}']) wsGate.refresh(topic)`)
    await expectSameDrawing(TOURNAMENT)
  })

  test.each([
    ['of a room', '/', '#rightpanel ozu-chat', 'room:9'],
    ['of two people', '/messages/19', '.mymsg_chat .chat_area.visible', `dm:${ANNA}:19`],
  ])('the chat %s outlives random records and misses no later line', async (_, path, root, key) => {
    const random = seededRandom(seed)
    const { lines } = await chatTape(seed)
    const talk = lines.filter(({ record }) => /message|chat/.test(record))
    // The lines to come need numbers and ids that no damaged line has taken.
    await house.service({ say: Array.from({ length: 100 }, (_, at) => ({ key, from: '19', text: `Earlier ${at}` })) })
    await open(fed, path, `${root} .chat_input`)
    await feedWithoutFailure(fed, inMessages(mutatedLines(talk, [], LINES, random), random))

    const texts = ['one', 'two', 'three'].map(word => `Sound ${word} of ${seed} in ${key}`)
    const say = (text: string | undefined) => ({ key, from: '19', text, time: Math.floor(Date.now() / 1000) + 1 })
    const line = `${root} .message_text`
    const shown = async () => (await fed.locator(line).allTextContents()).filter(text => texts.includes(text))
    await house.service({ drop: true, say: texts.slice(0, 2).map(say) })
    await expect.poll(shown).toEqual(texts.slice(0, 2))
    // Private lines that the damage made the client ask for may come at any time, also after the third.
    await fed.locator(line).evaluateAll(all => all.forEach(each => each.classList.add('earlier')))
    await house.service({ say: say(texts[2]) })
    await expect.poll(shown).toEqual(texts)
    expect(await fed.locator(`${line}.earlier, ${line}:has-text("${texts[2]}")`).last().textContent()).toBe(texts[2])
    expect(house.errors.splice(0)).toEqual([])
  })
})
