/*
 * Holds what the service tells of the game and the deal at a table, and answers the questions that
 * other parts ask about them, such as which family of games it belongs to. The primeroute methods
 * store a record, and the route methods carry out what follows from it: events, the subscription
 * to the game's topic, loading the kind of table, icons. Two timers set at the start watch for a
 * game record that fails to arrive or to be read.
 */
import { Bus } from '../../base/bus'
import { log, petitionUrls } from '../../base/log'
import type { End } from '../../base/scope'
import { slot } from '../../base/slots'
import { User } from '../../core/users/user'
import { recordOf } from '../../gate/read'
import type { Change } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { setContent, setLabel } from '../../lang/phrases'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { setMagic } from '../../runtime/pictures/images'
import type { Game } from '../game'
import { type DealInfo, type GameInfo, gameInfoOf, readDeal, seatOfSide } from '../records'
import type { Routes } from '../routes'

/**
 * How long a game record may lie there unread before it is reported.
 */
const RECORD_PATIENCE = 3000
/** So long a table may say nothing of itself before the user is told. */
const ANSWER_PATIENCE = 10_000
/**
 * Captions by phase of a broadcast; any other phase is captioned as a delayed broadcast.
 */
const BROADCAST: Readonly<Record<string, string>> = { wait: '{Waiting}', finished: '{Broadcastisover}' }

/** What game this is, and what deal. */
export class Info implements Routes {
  /**
   * Both records start from empty input, so the getters below have something to read before the
   * service has spoken.
   */
  gameInfo: GameInfo = gameInfoOf({})
  dealInfo: DealInfo = readDeal(undefined)
  /** The first part of the chain ("draughts" of "draughts-100"), else the group. */
  gameType = ''
  /** The club that the table stands in. */
  team: User | undefined
  founder: User | undefined
  /**
   * The kind is requested once, though further game records may come while its module is still
   * loading.
   */
  private isKindAsked = false
  /**
   * The topic now held, with what gives it up.
   */
  private ingame: { topic: string; release: End } | undefined
  private author: HTMLImageElement | undefined

  constructor(private readonly game: Game) {}

  start(): void {
    const { game } = this
    // Reports the case where the raw record has a type but the parsed one has none.
    game.scope.after(game.clock, RECORD_PATIENCE, () => {
      if (this.gameInfo.type || !recordOf(game.get('game')).type) return
      slot('bugReport')?.(`vgame: game minor never parsed for ${game.vgame.item}, module=${game.moduleType}`)
    })
    // Without an id by now, the user is told and the table is requested again. A solo table is
    // exempt.
    game.scope.after(game.clock, ANSWER_PATIENCE, () => {
      if (this.gameInfo.id || game.isSolo) return
      setContent(game.areas.find('.tableloading'), '{Noanswertryagain}')
      wsGate.refresh(game.vgame.item)
    })
  }

  /**
   * A record that could not be read is logged, and the former gameInfo stays in force.
   */
  primeroute_game(info: GameInfo | undefined, _: string, change: Change): void {
    if (!info) {
      log(`game: Gameinfo bad ${JSON.stringify(change.value)}`)
      return
    }
    const { playArea, playZone } = this.game.areas
    this.gameInfo = info
    this.gameType = info.chainid.split('-')[0] || info.group
    this.team = User.setTeam(info.team_id) ?? undefined
    this.founder = User.set(info.founder) ?? undefined
    Object.assign(playArea.dataset, { gameid: info.id.toLowerCase(), gamegroup: info.group.toLowerCase() })
    playZone.dataset.insideclub = info.team_id
    playZone.classList.toggle('viewproto', info.viewproto)
  }

  route_game(info: GameInfo | undefined): void {
    if (!info) return
    const { game } = this
    Bus.fire('gameroles', game)
    this.tellChain(info.chainid)
    if (info.group && !game.module && !this.isKindAsked) {
      this.isKindAsked = true
      void game.vgame.setType(info.group)
    }
    if (info.baseno) petitionUrls.set('proto', `/protocol/${info.baseno}`)
    void makeVisible(game.areas.tvInfo, this.istv)
    if (info.room) Bus.fire('setroomnow', info.room)
  }

  /** The service counts who is at the tables of a game by the holders of its topic. */
  private tellChain(chain: string): void {
    // "Draughts-100" becomes "ingame_draughts_100"; an empty chain gives no topic.
    const topic = chain && `ingame_${chain.toLowerCase().replace(/[^a-z0-9]+/g, '_')}`
    // Game records repeat, and the same topic must not be released and subscribed to again each
    // time.
    if (topic === (this.ingame?.topic ?? '')) return
    this.ingame?.release()
    // The release is also added to the game's scope, so that the subscription does not outlive the
    // table.
    this.ingame = topic ? { topic, release: this.game.scope.add(wsGate.subscribe(topic, []).release) } : undefined
  }

  primeroute_deal(deal: DealInfo): void {
    this.dealInfo = deal
  }

  route_deal(deal: DealInfo): void {
    this.game.watcher.call('dealinfo', deal)
    if (deal.number) window.ozuGameIntro?.check?.(this.game)
  }

  route_tv(phase: string): void {
    setContent(this.game.areas.tvInfo.querySelector('.subtitle')!, BROADCAST[phase] ?? '{Delayedbroadcast}')
  }

  /**
   * The icon is built with the first picture and used again. A record without a picture hides it,
   * if there is one.
   */
  route_author(picture: string | undefined): void {
    if (picture) {
      this.author ??= construct('img.control.author.w48.display_none')
      setLabel(this.author, '{Author}', 'alt')
      this.game.areas.addActivityIcon(this.author)
      setMagic(this.author, picture)
    }
    if (this.author) void makeVisible(this.author, picture)
  }

  /** The vulnerable seats as digits: "02". */
  get getVuln(): string {
    // Sides and seat digits are both accepted, and sorting makes the order of the input
    // irrelevant. "none" fails the pattern by its "o" and so gives no seats.
    const vuln = this.dealInfo.vuln?.toLowerCase() ?? ''
    if (vuln === 'all' || vuln === 'both') return '0123'
    return /^[nesw0-3]+$/.test(vuln) ? [...vuln].map(seatOfSide).sort().join('') : ''
  }

  /** The letters of the suits, where they are not those of cards. */
  get suits(): string | undefined {
    return this.isdomino ? '0123456789ABCDEFGHIJ' : undefined
  }

  get getTourid(): string | undefined {
    return this.gameInfo.tour?.id || undefined
  }

  /** One of the tables with robots that an edition's page keeps. */
  get isPoolTable(): boolean {
    // False on pages that do not define ozuRobots.
    return Boolean(window.ozuRobots?.isPoolTable?.(this.game.item))
  }

  get isbridge(): boolean {
    return this.gameInfo.type === 'bridge'
  }
  get ispref(): boolean {
    // Matches any type that contains "pref", unlike the exact comparison for bridge.
    return this.gameInfo.type.includes('pref')
  }
  get ispoker(): boolean {
    return this.gameInfo.type.includes('poker')
  }
  get isbelot(): boolean {
    return this.gameInfo.type === 'belot' || this.gameInfo.type === 'belotefr'
  }
  get is1000(): boolean {
    return this.gameInfo.type === 't1000'
  }
  get isdomino(): boolean {
    return this.gameInfo.type === 'domino'
  }
  get isboard(): boolean {
    return this.gameInfo.group === 'board'
  }
  get isgammon(): boolean {
    return this.gameInfo.group === 'bg'
  }
  /**
   * Poker has a group of its own but counts as cards too.
   */
  get iscards(): boolean {
    return this.gameInfo.group === 'cards' || this.gameInfo.group === 'poker'
  }
  get isbazar(): boolean {
    return this.gameInfo.chainid.includes('bazar')
  }
  get islongauction(): boolean {
    return this.isbridge || this.isbazar
  }
  /**
   * The hyphen is part of the test: "draughts-100" matches, a bare "draughts" does not.
   */
  get isDraughts(): boolean {
    return this.gameInfo.chainid.includes('draughts-')
  }
  get isCorners(): boolean {
    return this.gameInfo.chainid.includes('ugolki-')
  }
  get isvugraph(): boolean {
    return this.gameInfo.vugraph
  }
  get isteaching(): boolean {
    return this.gameInfo.teacher !== ''
  }
  get isClosedHandsInvisible(): boolean {
    return this.isbridge
  }
  /**
   * Read from the table's item, not from the game record, so it holds before that record comes.
   */
  get istv(): boolean {
    return this.game.vgame.item.startsWith('tv-')
  }
  /**
   * The type matters only outside the backgammon and board groups.
   */
  get isPlayable(): boolean {
    return this.isgammon || this.isboard || this.gameInfo.type !== 'burkozel'
  }
}
