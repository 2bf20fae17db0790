import { asWritten } from '../../base/markup'
import { phraseWith } from '../../base/text'
import { textOf } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import { construct, hide, makeVisible } from '../../runtime/kit/elements'
import { type BigWindow, makeBigWindow, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { cssInject } from '../../runtime/styles'
import { toggleDisabled } from '../../runtime/waiting'
import { blackSuitsAsText } from '../elements/common'
import { seatIndex } from '../elements/seats'
import { type EventBoard, type EventProtocol, findPlace, findPlayerProtocol, readBoards, scoreboardOf } from './record'
import { groupsTable, scoreboardTable } from './sheets'

/** The solo table as the viewer drives it. */
export interface EventSolo {
  readonly ispuzzle?: boolean | undefined
  readonly icons: { prevBoard: HTMLElement; nextBoard: HTMLElement; score: HTMLElement }
  readonly game: { readonly view: { arrowSymbol(seat: number): string } } | undefined
  /** `found`: what was left there of the event. */
  init(record: Readonly<Record<string, unknown>>, found?: object): unknown
  setProtocol(record: Readonly<Record<string, unknown>>): void
  setLocation(text: string): void
}

/** `boards`, `scoring`, `players` and `strid` are read here; `name` and `club` by the solo table. */
export interface EventRecord {
  readonly [field: string]: unknown
  readonly solo?: EventSolo | undefined
}

/** The viewer of events that links open. One that shows a table's file is that table's own. */
let linkViewer: EventViewer | undefined

/** Shows an event at the place that the hash, the record or the address names. */
export async function goEvent(record: EventRecord, url = '', hash = ''): Promise<EventViewer> {
  linkViewer?.init(record)
  const viewer = (linkViewer ??= new EventViewer(record))
  if (!record.solo) (await loadModule('mods/solo'))?.soloForce({ event: viewer })
  viewer.go(hash || textOf(record.innerId) || url)
  return viewer
}

/** The results of a bridge event on a solo table: board by board, protocol by protocol, or following one pair. */
class EventViewer {
  data: EventRecord = {}
  currentBoard: EventBoard | undefined
  currentProtocol: EventProtocol | undefined
  /** A player of the pair that is followed. */
  private followed: string | undefined
  private boards: EventBoard[] = []
  private solo: EventSolo | undefined
  private groupsWindow: BigWindow | undefined

  constructor(record: EventRecord) {
    this.init(record)
  }

  init(record: EventRecord): void {
    void cssInject('deal')
    this.solo = record.solo
    this.data = { ...record }
    this.boards = readBoards(record)
    this.currentBoard = this.currentProtocol = this.followed = undefined
  }

  setSolo(solo: EventSolo): void {
    this.solo = solo
  }

  /** The user has changed the cards of the board in view. Gives its place in the record. */
  keepHands(hands: Readonly<Record<string, string>>): number {
    const board = this.currentBoard
    if (board) board.given = { ...board.given, ...hands }
    return board ? this.boards.indexOf(board) : -1
  }

  /** Takes an address or its hash. */
  go(text: string): void {
    this.goto(text.slice(text.indexOf('#') + 1))
  }

  goto(target: string | number, found?: object): void {
    const { board, protocol, player } = findPlace(this.boards, String(target))
    this.show(board, protocol, player, found)
  }

  /** True when the click was on one of the viewer's icons. */
  onclick({ target }: Pick<Event, 'target'>): boolean {
    const action = (target as Element).closest<HTMLElement>('[data-action]')?.dataset.action ?? ''
    if (action === 'nextboard' || action === 'prevboard') this.step(action === 'nextboard' ? 1 : -1)
    else if (action === 'score') this.showGroups()
    else if (action.startsWith('show.')) this.goto(action.slice('show.'.length))
    else return false
    return true
  }

  /** Shows one pair's results on all boards. */
  async roseClick(): Promise<void> {
    this.followed ??= await this.askForPair()
    const player = this.followed ?? this.currentProtocol?.players[0]
    if (!player) return
    const { rows, names } = scoreboardOf(this.boards, player, this.isPercent)
    const options = { repeatid: 'scoreboard_protocols', title: asWritten(names.join(' - ')), simple: true }
    const answer = await makeBigWindow(options, scoreboardTable(rows, this.isPercent)).promiseShow()
    const row = rows.find((_, index) => answer === `row${index}`)
    if (row) this.show(row.board, row.protocol, player)
  }

  checkIcons({ ispuzzle, icons, game }: EventSolo): void {
    if (ispuzzle) return
    const { boards, currentBoard, currentProtocol: protocol } = this
    for (const [icon, end] of [
      [icons.prevBoard, boards[0]],
      [icons.nextBoard, boards.at(-1)],
    ] as const) {
      void makeVisible(icon, boards.length > 1)
      toggleDisabled(icon, currentBoard === end)
    }
    const count = currentBoard?.protocols.length
    if (protocol?.declarer && protocol.prettyContract) {
      const seat = seatIndex(protocol.declarer)
      // The table writes it anew when it turns, and when its seats first get their places.
      const arrow = construct(`span[data-arrowsymbol=${seat}]`)
      arrow.textContent = game?.view.arrowSymbol(seat) ?? ''
      icons.score.replaceChildren(arrow, blackSuitsAsText(protocol.prettyContract) + protocol.tricks)
    } else icons.score.textContent = count ? localizePlain(`{Protocols}: ${count}`) : ''
    void makeVisible(icons.score, icons.score.textContent)
  }

  private get isPercent(): boolean {
    return textOf(this.data.scoring)?.toUpperCase() !== 'IMP'
  }

  /** The board, with the protocol or the pair that is shown: "b3p0", "b3w1234". */
  get place(): string {
    const { currentBoard: board, currentProtocol: protocol, followed = '' } = this
    const position = protocol ? `p${board?.protocols.indexOf(protocol)}` : ''
    return `b${board?.no}${/^\d+$/.test(followed) ? `w${followed}` : position}`
  }

  /** "?q=spring#b3w1234"; nothing for an event that has no address. */
  private get location(): string {
    const strid = textOf(this.data.strid)
    return strid ? `?q=${strid}#${this.place}` : ''
  }

  private show(
    board: EventBoard | undefined,
    protocol: EventProtocol | undefined,
    followed: string | undefined,
    found?: object,
  ): void {
    if (!board) return
    this.currentBoard = board
    this.currentProtocol = protocol
    this.followed = followed
    if (this.groupsWindow) void hide(this.groupsWindow)
    const boards = this.boards.map(({ given }) => given)
    const record = {
      ...board.given,
      ...(protocol && forSolo(protocol)),
      boards,
      myEvent: this,
      location: this.location,
    }
    this.solo?.init(record, found)
  }

  private step(by: number): void {
    const { boards, currentBoard, currentProtocol, followed } = this
    const position = (currentBoard ? boards.indexOf(currentBoard) : 0) + by
    if (!boards[position] && boards.length > 0) toast(phraseWith('Boardnotfound', position + 1))
    const board = boards[position] ?? boards[0]
    const ofPair = findPlayerProtocol(board, followed)
    const only = board?.protocols.length === 1 ? board.protocols[0] : undefined
    this.show(board, ofPair ?? findPlayerProtocol(board, currentProtocol?.players[0]) ?? only, ofPair && followed)
  }

  private showGroups(): void {
    const board = this.currentBoard
    if (!board?.groupedProtocols.length) return
    const window = makeBigWindow(
      { repeatid: 'board_protocols', title: phraseWith('Boardno', board.no), simple: true },
      groupsTable(board.groupedProtocols, this.isPercent, this.currentProtocol?.hash),
    )
    window.querySelector('.eventsheet')?.addEventListener('click', event => this.protocolsClick(event))
    this.groupsWindow = window
    window.show()
  }

  private protocolsClick({ target }: Event): void {
    const hash = (target as Element).closest<HTMLElement>('[data-protocolhash]')?.dataset.protocolhash
    const protocol = this.currentBoard?.protocols.find(each => each.hash === hash)
    if (!protocol) return
    this.currentProtocol = protocol
    if (!protocol.players.includes(this.followed ?? '')) this.followed = undefined
    this.solo?.setProtocol(forSolo(protocol))
    this.solo?.setLocation(this.location)
    if (this.groupsWindow) void hide(this.groupsWindow)
  }

  private async askForPair(): Promise<string | undefined> {
    if (!this.currentProtocol) return undefined
    const { players, names } = this.currentProtocol
    const items = [0, 1].map(seat => ({
      player: players[seat],
      name: asWritten(`${names[seat]} - ${names[seat + 2]}`),
    }))
    const tools = await loadModule('mods/tools')
    return (await tools?.selectItem({ title: '{Whoseresultsarewelookingat}', items }))?.player
  }
}

const forSolo = ({ given, names, declarer, pureContract }: EventProtocol) => ({
  ...given,
  players: names,
  declarer,
  contract: pureContract,
})

export { EventViewer as Event }
