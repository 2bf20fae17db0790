import { Tables } from '../../service/areas/tables'
import { SHOWCASES } from '../../service/games/showcases'
import { setLine, wireValue } from '../../service/lines'
import { Service } from '../../service/service'
import { ManualClock, seededRandom } from '../../src/base/clock'
import { type Line, readLine } from './mutator'

export const ANNA = '17'

/** What a service of its own has told Anna. */
export interface Tape {
  lines: Line[]
  /** What she would have got had she come at this or that moment. */
  snapshots: Line[][]
}

type Play = (service: Service, clock: ManualClock, moment: () => void) => Promise<void> | void

async function record(topics: string[], seed: number, prepare: (service: Service) => Play): Promise<Tape> {
  const clock = new ManualClock()
  const service = new Service({ clock, random: seededRandom(seed) })
  const play = prepare(service)
  const tape: Tape = { lines: [], snapshots: [] }
  const reader = { uid: ANNA, hear: (line: string) => tape.lines.push(...readLine(line)) }
  const snapshot = () => topics.flatMap(topic => service.topics.follow(topic, reader)).flatMap(readLine)
  tape.lines.push(...snapshot())
  await play(service, clock, () => tape.snapshots.push(snapshot()))
  service.end()
  return tape
}

const control = (service: Service, name: string, wish: unknown) => service.offered('controls', name)[0]!(wish as never)

const MOST_MOMENTS = 250

/** One game from the empty table to its end, with Anna on the first seat. */
export const tableTape = (game: string, id: number, seed: number) =>
  record([`game_${id}`], seed, service => {
    const host = service.area(Tables).make({ game, id, seats: [ANNA] })
    // She hears her seat's records, and the service moves for her.
    host.isRobot = () => true
    return async (_, clock, moment) => {
      host.seatRobots()
      host.start()
      control(service, 'say', { key: `table:${id}`, from: '19', text: 'Good luck' })
      for (let step = 0; step < MOST_MOMENTS && host.running; step++) {
        moment()
        await clock.advance(1500)
      }
      moment()
    }
  })

/** The records of the showcases, as if this table had them. */
export function showcaseLines(game: Line): Line[] {
  return Object.values(SHOWCASES)
    .flatMap(({ wish, records }) => [
      ...Object.entries(records ?? {}),
      ...(wish.record ? [['game', { ...JSON.parse(game.wire), ...wish.record }] as const] : []),
    ])
    .flatMap(([name, value]) => readLine(setLine(game.topic, name, wireValue(value))))
}

/** A tournament from where it stands to its standings. */
export const tournamentTape = (id: number, seed: number) =>
  record([`event_${id}`, `games_${id}`], seed, () => service => {
    for (let step = 0; step < 12; step++) control(service, 'tourStep', { id })
  })

/** Talk in a room and in private, with lines that are changed, taken back and refused. */
export const chatTape = (seed: number) =>
  record(['chat_room_9', `user#${ANNA}`], seed, () => (service, _, moment) => {
    moment()
    const call = (method: string, args: object) => service.offered('calls', method)[0]!(JSON.stringify(args), '19')
    const texts = ['Good evening', 'See https://site.example/a?b=1', '@Anna 4♠ :) 👍', '{Game_left}']
    for (const key of ['room:9', `dm:${ANNA}:19`]) {
      for (const text of texts) call('chat.send', { key, text, seed: text.length })
      const { messages } = call('chat.history', { key }) as { messages: { id: string }[] }
      call('chat.edit', { key, msg: messages.at(-1)!.id, text: 'Changed' })
      call('chat.delete', { key, msg: messages.at(-2)!.id })
    }
    control(service, 'chatNotices', true)
    call('chat.send', { key: `dm:${ANNA}:19`, text: 'Only announced' })
    control(service, 'rejectChat', { text: 'Too rude', suggest: ['Well played'] })
    call('chat.send', { key: 'room:9', text: 'Refused', seed: 1 })
    service.offered('calls', 'chat.send')[0]!(JSON.stringify({ key: 'room:9', text: 'Mine', seed: 2 }), ANNA)
  })
