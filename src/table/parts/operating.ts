/*
 * Loads the panels for running a table when they are needed, and finds out what the table waits
 * for from its operator. Records and gained rights lead to `askSecret`, which sends the answer
 * round as the `opsecret` event and then, outside a lesson, loads the operator's panel. The panels
 * are built through `attach`, and their promises are kept in fields so that repeated calls share
 * one panel. `asked` numbers the requests, which lets an outdated one notice that it must stop.
 */
import { env } from '../../base/env'
import { Retries } from '../../base/retries'
import { core } from '../../core/state'
import { listOf, numberOf, readText, recordOf } from '../../gate/read'
import { isUnanswered } from '../../gate/reply'
import { importTry } from '../../runtime/modules/loader'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import type { Operator } from '../hosting/operator'
import type { Teammatch } from '../hosting/teammatch'
import { loadOptional } from '../optional'
import type { Routes } from '../routes'
import type { Rights } from './roles'

/**
 * The imports sit in functions so that a module is fetched when its panel is wanted, not together
 * with this one.
 */
const importTeamMatch = () => import('../hosting/teammatch')
const importDirector = () => import('../hosting/director')
const importTeaching = () => import('../hosting/teaching')

/**
 * Brings a raw reply to one fixed shape. `undefined` is accepted too and serves as the secret with
 * nothing to do; a missing `needplayers` becomes 0.
 */
function readSecret(raw: unknown) {
  const { action, text, needplayers, boardsavailable, nextdealno } = recordOf(raw)
  return {
    /** "start", "continue", "dostartdeal" …; empty when there is nothing to do. */
    action: readText(action),
    text: readText(text),
    needplayers: numberOf(needplayers) ?? 0,
    boardsavailable: listOf(boardsavailable).map(readText),
    nextdealno: readText(nextdealno),
  }
}

/** What the table waits for from its operator. */
export type OperatorSecret = ReturnType<typeof readSecret>

declare module '../watcher' {
  interface TableEvents {
    opsecret: OperatorSecret
    /** The name of the deals that the teacher has chosen; empty for random ones. */
    dealschoice: string
  }
}

/** Brings the panels of those who run a table, when the user turns out to be one of them; and the strip of a team match. */
export class Operating implements Routes {
  private operator: Promise<Operator | undefined> | undefined
  private teamMatch: Promise<Teammatch | undefined> | undefined
  private director: Promise<unknown> | undefined
  private teaching: Promise<unknown> | undefined
  private asked = 0

  constructor(private readonly game: Game) {}

  start(): void {
    const { around } = this.game
    // Without the right to operate `loadOperator` gives undefined, and the click does nothing.
    around.clickplace = seat => void this.loadOperator()?.then(operator => operator?.clickplace(seat))
  }

  /** The teacher runs the table through a panel of their own. */
  get isLesson(): boolean {
    const { info, isSolo } = this.game
    return env.OZVENA && info.isteaching && !isSolo
  }

  get isDirector(): boolean {
    const { module, info } = this.game
    return module === 'cards' && core.myTD.has(info.getTourid ?? '')
  }

  setDealsChoice(set?: { id?: string | number; name?: string; title?: string }): void {
    // No choice and the id "random" both send an empty text. A set with neither name nor title
    // sends a general word instead, so that it is not taken for random deals.
    this.game.watcher.call('dealschoice', !set || set.id === 'random' ? '' : set.name || set.title || '{Deals}')
  }

  route_game(): void {
    const { info, roles } = this.game
    if (info.gameInfo.teams && !roles.isOperator)
      this.teamMatch ??= this.attach(importTry(importTeamMatch, 'team match'), module => module.Teammatch)
    this.route_strstate()
  }

  route_strstate(): void {
    this.game.idle(this.askSecret)
  }

  onrightschanged({ operates }: Rights): void {
    const { roles, banner, watcher } = this.game
    // The promise is stored at once, so a second change of rights during loading does not build
    // another panel. One that ends in undefined is kept as well and is not tried again.
    if (this.isDirector) this.director ??= this.attach(importTry(importDirector, 'director'), module => module.Director)
    if (this.isLesson && roles.isTeacher)
      this.teaching ??= this.attach(importTry(importTeaching, 'teaching'), module => module.Teaching)
    if (roles.canOperate) this.route_strstate()
    else if (operates) {
      // Makes a request still under way drop its reply, which would otherwise bring back the
      // secret cleared below.
      this.asked++
      banner.giveWay(false)
      watcher.call('opsecret', readSecret(undefined))
    }
  }

  private readonly askSecret = async (): Promise<void> => {
    const { roles, isSolo, commands, watcher, clock } = this.game
    if (!roles.canOperate || isSolo) return
    // If request 5 is still waiting when 6 begins, 5 finds the number changed and ends without
    // calling the watcher.
    const asked = ++this.asked
    const retries = new Retries(undefined, clock)
    let reply = await commands.send('getopsecret')
    // Without it there is no button to start with, and the whole table waits.
    while (reply && isUnanswered(reply) && asked === this.asked && !this.game.DONE) {
      await retries.next()
      // Checked again because the number may have changed during the pause; an outdated request
      // then sends nothing more.
      if (asked === this.asked) reply = await commands.send('getopsecret')
    }
    if (asked !== this.asked) return
    watcher.call('opsecret', readSecret(reply))
    if (!this.isLesson) void this.loadOperator()
  }

  private loadOperator(): Promise<Operator | undefined> | undefined {
    if (!this.game.roles.canOperate) return undefined
    const module = () => loadOptional('mods/operator')
    return (this.operator ??= this.attach(module(), ({ Operator }) => Operator))
  }

  private async attach<M, P extends object>(
    loading: Promise<M | undefined>,
    pick: (module: M) => new (game: Game) => P,
  ) {
    // The module and the styles load side by side, and the panel is built when both are there, so
    // it does not appear unstyled.
    const [module] = await Promise.all([loading, cssInject('tablehosting')])
    // The game may have ended during the loading; no panel is attached to it then.
    if (!module || this.game.DONE) return undefined
    const panel = new (pick(module))(this.game)
    this.game.attachObject(panel)
    return panel
  }
}
