import { Bus } from '../base/bus'
import type { Clock } from '../base/clock'
import { env } from '../base/env'
import { log } from '../base/log'
import { type End, Scope } from '../base/scope'
import type { OpenGame } from '../core/game-items'
import type { User } from '../core/users/user'
import { session } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { newLayout } from '../runtime/layout/switches'
import { keepPage } from '../runtime/page-needed'
import type { Page } from '../runtime/shell/page'
import { swiper } from '../runtime/shell/swiper'
import { loadAhead } from './ahead'
import type { Around } from './around'
import { type Ext, Extensions } from './extensions'
import type { KindHooks } from './kind'
import { Moments } from './moments'
import { Areas } from './parts/areas'
import { Banner } from './parts/banner'
import { TableChat } from './parts/chat'
import { Commands } from './parts/commands'
import { Contracts } from './parts/contracts'
import { Cube } from './parts/cube'
import { Dialogs } from './parts/dialogs'
import { Hands } from './parts/hands'
import { Info } from './parts/info'
import { MoveInput } from './parts/input'
import { Invitations } from './parts/invitations'
import { Kibitz } from './parts/kibitz'
import { Leaving } from './parts/leaving'
import { Menu } from './parts/menu'
import { Operating } from './parts/operating'
import { Panels } from './parts/panels'
import { Phase } from './parts/phase'
import { Place } from './parts/place'
import { Postgame } from './parts/postgame'
import { Pregame } from './parts/pregame'
import { Replay } from './parts/replay'
import { Roles } from './parts/roles'
import { Say } from './parts/say'
import { Scores } from './parts/scores'
import { Screen } from './parts/screen'
import { Sitting } from './parts/sitting'
import { Sizing } from './parts/sizing'
import { Stakes } from './parts/stakes'
import { Title } from './parts/title'
import { Tournament } from './parts/tournament'
import { Turn } from './parts/turn'
import { Undo } from './parts/undo'
import { collectRoutes, type RouteOwner, type RouteTable, withParts } from './routes'
import { Seats } from './seats/seats'
import { View } from './seats/view'
import type { SoloDriver } from './solo'
import type { Vgame } from './vgame'
import { VideoControl } from './video/control'
import { Watcher } from './watcher'
import './clocks/elements'
import './outside'

declare module '../base/bus' {
  interface BusEvents {
    gamecreated: Game
  }
}

/** By then a new table has what it needs at once. */
const AHEAD_AFTER = 5000

/** The table of one game item: a list of small parts, of which each knows one thing. */
export class Game implements OpenGame {
  /** Ends with the table. */
  readonly scope = new Scope()
  readonly vgame: Vgame
  /** As commands name it: "31". */
  readonly item: string
  readonly clock: Clock
  readonly solo: SoloDriver | undefined
  readonly newLayout = newLayout()
  readonly watcher: Watcher = new Watcher(task => this.idle(task))
  readonly ext: Ext = {}
  readonly around: Around = {}

  readonly moments: Moments = new Moments(this)
  readonly areas: Areas
  readonly info: Info = new Info(this)
  readonly roles: Roles = new Roles(this)
  readonly seats: Seats = new Seats(this)
  readonly view: View = new View(this)
  readonly hands: Hands = new Hands(this)
  readonly phase: Phase = new Phase(this)
  readonly title: Title = new Title(this)
  readonly place: Place = new Place(this)
  readonly tournament: Tournament = new Tournament(this)
  readonly commands: Commands = new Commands(this)
  readonly sitting: Sitting = new Sitting(this)
  readonly turn: Turn = new Turn(this)
  readonly menu: Menu = new Menu(this)
  readonly banner: Banner = new Banner(this)
  readonly undo: Undo = new Undo(this)
  readonly contracts: Contracts = new Contracts(this)
  readonly sizing: Sizing = new Sizing(this)
  readonly screen: Screen = new Screen(this)
  readonly extensions: Extensions = new Extensions(this)
  readonly input: MoveInput = new MoveInput(this)
  readonly replay: Replay = new Replay(this)
  readonly dialogs: Dialogs = new Dialogs(this)
  readonly say: Say = new Say(this)
  readonly scores: Scores = new Scores(this)
  readonly panels: Panels = new Panels(this)
  readonly chat: TableChat = new TableChat(this)
  readonly stakes: Stakes = new Stakes(this)
  readonly cube: Cube = new Cube(this)
  readonly invitations: Invitations = new Invitations(this)
  readonly pregame: Pregame = new Pregame(this)
  readonly postgame: Postgame = new Postgame(this)
  readonly kibitz: Kibitz = new Kibitz(this)
  readonly operating: Operating = new Operating(this)
  readonly video: VideoControl = new VideoControl(this)
  readonly leaving: Leaving = new Leaving(this)

  /** In the order in which they hear a record. */
  readonly parts: readonly object[] = [
    this.moments,
    this.info,
    this.seats,
    this.view,
    this.hands,
    this.phase,
    this.title,
    this.place,
    this.tournament,
    this.sitting,
    this.turn,
    this.menu,
    this.banner,
    this.undo,
    this.contracts,
    this.sizing,
    this.screen,
    this.extensions,
    this.dialogs,
    this.say,
    this.scores,
    this.panels,
    this.chat,
    this.stakes,
    this.cube,
    this.invitations,
    this.pregame,
    this.postgame,
    this.kibitz,
    this.operating,
    this.video,
    this.leaving,
  ]

  /** The kind's own name for itself: "cards", "board". */
  module: string | undefined
  /** The kind that the item built. */
  moduleType: string | undefined
  /** Tells apart, in the log and in reports, two tables that were made for one game. */
  readonly instanceId = Math.random().toString(36).slice(2, 6)
  kind: KindHooks = {}
  /** Told of layouts and of changes of the user's seat. */
  readonly owners = new Set<RouteOwner>()
  /** A preview has borrowed the table. */
  isPreview = false
  DONE = false
  private readonly idleTasks = new WeakMap<() => void, () => void>()

  constructor(vgame: Vgame) {
    this.vgame = vgame
    this.item = vgame.id
    this.clock = vgame.clock
    this.solo = vgame.solo
    this.areas = new Areas(this)
    this.scope.add(keepPage(() => session.isPlaying(this.item) || this.video.mediaRoom !== undefined))
    this.attachObject(this)
    Bus.fire('gamecreated', this)
  }

  // ---- Plugging in

  setModule(name: string, instance: KindHooks | object): void {
    this.module = name
    this.kind = instance
    this.areas.playArea.dataset.module = name
    this.seats.kindChanged()
    this.roles.check()
    // Where the score stands depends on the kind, which may load after the score has come.
    this.idle(() => this.scores.refreshAvtScore())
    this.scope.after(this.clock, AHEAD_AFTER, () => loadAhead('game', name, ...(this.info.isbridge ? ['bridge'] : [])))
  }

  setTopPanel(panel: HTMLElement): void {
    if (this.areas.setTopPanel(panel)) this.sizing.request()
  }

  /** Lets the object and its parts hear the table's records and events, until the table ends or the result is called. */
  attachObject(owner: RouteOwner | object, comment = ''): End {
    if (this.owners.has(owner)) return () => {}
    const scope = this.scope.child()
    const all = withParts(owner)
    for (const each of all) each.start?.()
    scope.add(this.addRoute(collectRoutes(owner), comment))
    for (const each of all) {
      this.owners.add(each)
      scope.add(() => this.owners.delete(each))
      scope.add(this.watcher.add(each))
      if (each.watchResize) scope.add(this.sizing.addResizeListener(cause => each.watchResize?.(cause)))
    }
    return () => scope.end()
  }

  addRoute(table: RouteTable, comment?: string): End {
    return this.vgame.addParser(table, comment)
  }

  /** The record as the mirror holds it. */
  get(record: string): unknown {
    return wsGate.get(`${this.vgame.item}.${record}`)
  }

  /** Runs the task when the page is idle, once however often it is asked for, and not after the table's end. */
  idle(task: () => void): void {
    const guarded = this.idleTasks.get(task) ?? (() => void (this.DONE || task()))
    this.idleTasks.set(task, guarded)
    Bus.delay(guarded)
  }

  get isSolo(): boolean {
    return Boolean(env.SOLO || this.info.gameInfo.solo || this.solo || this.vgame.options.replay)
  }

  /** Its page is the one in front. */
  get isActive(): boolean {
    return swiper().current === this.holder
  }

  /** The item is gone: nothing of the table goes on. */
  done(): void {
    if (this.DONE) return
    log('game: The game is done')
    this.DONE = true
    this.scope.end()
  }

  // ---- What the lobby, the shell and the phrases ask of a table

  get holder(): Page {
    return this.areas.playArea
  }

  get obsolete(): boolean {
    return this.DONE
  }

  get isPlayer(): boolean {
    return this.seats.isPlayer
  }

  get isFounder(): boolean {
    return this.roles.isFounder
  }

  get isTeacher(): boolean {
    return this.roles.isTeacher
  }

  /** Nobody waits at a table where the user is alone: a puzzle that was left does not call them back. */
  get waitAction(): boolean {
    return this.turn.waitsForMe && !this.isSolo && !this.DONE
  }

  get isAsked(): boolean {
    return this.dialogs.openInquiry !== undefined && !this.isSolo && !this.DONE
  }

  get isPlaying(): boolean {
    return this.seats.isRealPlayer && this.phase.inprogress && !this.isSolo
  }

  get isOver(): boolean {
    return this.phase.isfinished
  }

  get isJustOver(): boolean {
    return this.phase.isJustFinished
  }

  /** What is played alone or fed here, nobody else ends. */
  get isLeft(): boolean {
    return Boolean(this.solo) || this.vgame.isFedHere || this.leaving.isWanted
  }

  get isdomino(): boolean {
    return this.info.isdomino
  }

  get ispoker(): boolean {
    return this.info.ispoker
  }

  getUser(seat: number): User | undefined {
    return this.seats.getUser(seat)
  }

  floatme(): void {
    this.place.floatme()
  }

  externalAction(action: string, event?: Event): void {
    this.menu.externalAction(action, event)
  }

  bugReportData(form: FormData): void {
    for (const holder of this.hands.allCardHolders) form.append(`ch_${holder.id}`, holder.getDebugStr())
  }
}

export default Game
