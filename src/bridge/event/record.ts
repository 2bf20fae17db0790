import { emoSuits } from '../../base/text'
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { seenFrom } from '../elements/protocol-list'

type Given = Readonly<Record<string, unknown>>

/** One table's result on a board. Scores are those of seats 0 and 2. */
export interface EventProtocol {
  /** As it came: the solo table reads the auction and the play from it. */
  given: Given
  /** Ids by seat. */
  players: string[]
  names: string[]
  declarer: string
  pureContract: string
  prettyContract: string
  tricks: string
  score: number | undefined
  mscore: number | undefined
  /** Protocols with the same one share a group. */
  hash: string
}

export interface ProtocolGroup {
  first: EventProtocol
  /** The distinct letters, in the order met. */
  declarers: string
  count: number
}

export interface EventBoard {
  given: Given
  no: number
  /** The best score first. */
  protocols: EventProtocol[]
  groupedProtocols: ProtocolGroup[]
}

/** The boards of an event record. Lists that count from 1 begin with null. */
export function readBoards({ boards, players }: Given): EventBoard[] {
  return listOf(boards)
    .filter(Boolean)
    .map(recordOf)
    .map((given, index) => {
      const protocols = listOf(given.protocols)
        .map(protocol => readProtocol(recordOf(protocol), players))
        .sort((a, b) => (b.score ?? -Infinity) - (a.score ?? -Infinity) || 0)
      const no = numberOf(given.no ?? given.boardno) ?? index + 1
      return { given, no, protocols, groupedProtocols: groupProtocols(protocols) }
    })
}

function readProtocol(given: Given, people: unknown): EventProtocol {
  const contract = textOf(given.contract) ?? ''
  const ownDeclarer = textOf(given.declarer)
  const firstLetter = ownDeclarer ? '' : (/^[NESW]/i.exec(contract)?.[0] ?? '')
  const pureContract = contract.slice(firstLetter.length)
  const nameOf = (entry: unknown) => textOf(recordOf(entry).name ?? entry)
  const entries = listOf(given.players)
  const players = entries.map(entry => textOf(recordOf(entry).id) ?? nameOf(entry) ?? '')
  const known = (id: string) => (people && Object.hasOwn(people, id) ? (people as Given)[id] : undefined)
  const score = numberOf(given.score)
  return {
    given,
    players,
    names: players.map((id, seat) => nameOf(known(id)) ?? nameOf(entries[seat]) ?? id),
    declarer: ownDeclarer || firstLetter,
    pureContract,
    prettyContract: /^pass$/i.test(pureContract)
      ? pureContract
      : pureContract.replace(/[HSDCX]/g, letter => emoSuits[letter.toLowerCase()] ?? '❌'),
    tricks: textOf(given.tricks) ?? '',
    score,
    mscore: numberOf(given.mscore),
    hash: String(score ?? ''),
  }
}

export function groupProtocols(sorted: readonly EventProtocol[]): ProtocolGroup[] {
  const groups = new Map<string, ProtocolGroup>()
  for (const protocol of sorted) {
    const group = groups.get(protocol.hash) ?? { first: protocol, declarers: '', count: 0 }
    const letter = protocol.declarer.toUpperCase()
    group.count++
    if (!group.declarers.includes(letter)) group.declarers += letter
    groups.set(protocol.hash, group)
  }
  return [...groups.values()]
}

export const findPlayerProtocol = (board: EventBoard | undefined, player: string | undefined) =>
  player ? board?.protocols.find(({ players }) => players.includes(player)) : undefined

/** A place in an event: "3" is board 3; "b3p2" its third protocol; "b3w1234" the one in which that player sat. */
export function findPlace(boards: readonly EventBoard[], target: string) {
  const numbered = (no: number) => boards.find(board => board.no === no) ?? boards[no - 1]
  let board: EventBoard | undefined
  let protocol: EventProtocol | undefined
  let player: string | undefined
  if (/^\d+$/.test(target)) {
    board = numbered(Number(target))
    if (board?.protocols.length === 1) protocol = board.protocols[0]
  }
  for (const [, letter, digits] of target.toLowerCase().matchAll(/([a-z])(\d+)/g)) {
    if (letter === 'b') board = numbered(Number(digits))
    if (letter === 'p') protocol = board?.protocols[Number(digits)]
    if (letter === 'w') [player, protocol] = [digits, findPlayerProtocol(board, digits)]
  }
  return { board: board ?? boards[0], protocol, player }
}

/** A player's boards with the results as he counts them, and who he is: with his partner, if he had only one. */
export function scoreboardOf(boards: readonly EventBoard[], player: string, isPercent: boolean) {
  const partners = new Map<string | undefined, string | undefined>()
  let name = player
  const rows = boards.flatMap(board => {
    const protocol = findPlayerProtocol(board, player)
    if (!protocol) return []
    const { players, names, score, mscore } = protocol
    const seat = players.indexOf(player)
    name = names[seat] ?? name
    partners.set(players[(seat + 2) % 4], names[(seat + 2) % 4])
    const result = mscore === undefined ? undefined : seenFrom(seat, mscore, isPercent)
    return [{ board, protocol, score: score === undefined ? undefined : seenFrom(seat, score), result }]
  })
  return { rows, names: partners.size === 1 ? [name, ...partners.values()] : [name] }
}
