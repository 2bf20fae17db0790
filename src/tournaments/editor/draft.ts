import { sleep, systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { type Markup, markup } from '../../base/markup'
import { place } from '../../base/place'
import type { Scope } from '../../base/scope'
import { stored } from '../../base/storage'
import { phraseToken } from '../../core/catalog'
import { API } from '../../core/commands/api'
import { askOnce, wireId } from '../../core/commands/asking'
import { tellUnanswered, UNANSWERED } from '../../core/commands/pay-once'
import { User } from '../../core/users/user'
import { getGamePhrase } from '../../forms/games'
import { isUntouched, keepUntouched } from '../../forms/kept'
import { flagOf, listOf, numberOf, readText, recordOf } from '../../gate/read'
import { session } from '../../gate/session'
import { serviceContent } from '../../lang/clean'
import { toast } from '../../runtime/kit/windows'
import { goLater } from '../../runtime/shell/front'
import { put } from '../drawing'
import { offerOwnClub } from '../neighbours'
import { gamePath } from './params'
import { calcPrice, type PayModel, paymodelStr, readPayModel } from './pay-models'
import { confirmPrice, modelWords, paymodelInfo } from './pay-windows'
import { approxtimeStr, type Group, type Groups, localTime, successText } from './request'

declare module '../../base/storage' {
  interface StoredKeys {
    /** The last request for a tournament of this game. */
    [key: `lastcreatetournament_${string}`]: string
  }
}

/** What `startedittour` answers: the tournament's settings by group, its pay model, and what may be changed. */
export type EditStartReply = Readonly<Record<string, unknown>>

/** The window in which a draft is edited. */
export interface DraftView {
  readonly window: HTMLElement
  /** What the fields hold now. */
  groups(): Groups
  /** The estimate or the pay model has changed. */
  draw(): void
  close(): void
}

/** Every other record of the reply is a group of settings, also one that no editor knows. */
const NO_SETTINGS = ['model', 'team', 'stored']
/** Settings that a reply may hold at its top instead of in `common`. */
const BARE = ['scoring', 'movement', 'boards', 'boardsperround', 'boardtime', 'timermode', 'rounds']
/** One editor has the openings among the common settings, the other among the conventions. */
const DEBUT_GROUPS = ['common', 'conventions'] as const

const pick = (group: Group, counts: (key: string) => boolean): Group =>
  Object.fromEntries(Object.entries(group).filter(([key]) => counts(key)))

const definedIn = (given: unknown): Group => {
  const group = recordOf(given)
  return pick(group, key => group[key] !== undefined && group[key] !== null)
}

/** The groups of settings that a reply holds. */
function settingsIn(reply: EditStartReply): Groups {
  const names = Object.keys(reply).filter(name => !NO_SETTINGS.includes(name) && recordOf(reply[name]) === reply[name])
  const groups = Object.fromEntries(names.map(name => [name, definedIn(reply[name])]))
  const dealtime = readText(reply.dealtime)
    .replace(/^total/, '')
    .trim()
  const bare = definedIn(Object.fromEntries(BARE.map(key => [key, reply[key]])))
  // The start in words is made anew of the start itself.
  const common: Group = { ...(dealtime && { boardtime: dealtime }), ...bare, ...groups.common }
  delete common.starttime
  return { conventions: {}, ...groups, common }
}

/** One director's group of settings over what is stored now: what this one has not touched is as the others left it. */
function overOthers(mine: Group, before: Group = {}, now: Group = {}): Group {
  const isCleared = (key: string) => key in before && !(key in now) && isUntouched(key, mine, before)
  return keepUntouched(
    pick(mine, key => !isCleared(key)),
    before,
    now,
  )
}

/** Saving does not wait longer to hear what others have changed. */
const REREAD_TIME = 3000
/** The service has this long to list a new tournament before its page is opened. */
const LISTING_TIME = 3000

export const wordsOf = (value: unknown): string[] | undefined =>
  Array.isArray(value) ? value.map(readText) : undefined

/** A tournament that is being created or changed: what both editors know of it, and what they ask of the service. */
export class Draft {
  readonly game: string
  readonly tourid: string
  readonly team: User | undefined
  readonly isOpen: boolean
  readonly isTeams: boolean
  readonly isPairs: boolean
  model: PayModel | undefined
  allowedModels: readonly PayModel[]
  /** Nothing can be sent now: a request is under way, or has been done. */
  isBlocked = false
  /** The fields before anybody touched them. */
  private opened: Groups | undefined
  /** The settings as the service gave them, by group. */
  readonly given: Groups
  private approximateTime: number | undefined
  private unanswered: Element | undefined
  private estimates = 0

  constructor(
    readonly reply: EditStartReply,
    private readonly view: DraftView,
  ) {
    this.given = settingsIn(reply)
    this.game = readText(reply.gamepath) || readText(reply.game)
    this.tourid = flagOf(reply.tourid) ? readText(reply.tourid) : ''
    this.team = User.setTeam(numberOf(reply.team_id) || numberOf(recordOf(reply.team).tid)) ?? undefined
    this.isOpen = [reply.opened, reply.open, recordOf(reply.access).open].some(flagOf)
    this.isTeams = reply.type === 'teams'
    this.isPairs = flagOf(reply.pairs) || reply.type === 'pairs'
    this.model = readPayModel(reply.model)
    this.allowedModels = modelsOf(reply.allowedmodels)
    if (this.team) void User.whenloaded(this.team.id)?.then(() => this.showCurrency())
  }

  /** The club may come after the window. */
  private showCurrency(): void {
    for (const option of this.view.window.querySelectorAll<HTMLOptionElement>('[name="common.buyin"] option')) {
      option.text = `${option.value.replace('+', ' +')} ${this.team?.currency ?? ''}`
    }
  }

  get isDemo(): boolean {
    return this.model?.id === 'demo'
  }

  /** A club's demo has the locks of a demo, and not its limits. */
  get hasDemoLocks(): boolean {
    return this.isDemo || this.model?.id === 'free_demo'
  }

  /** The value that the service holds for "<group>.<field>". */
  held(name: string): unknown {
    const [group = '', key = ''] = name.split('.')
    const groups = key === 'debut' ? DEBUT_GROUPS : [group]
    const value = groups.map(each => this.given[each]?.[key]).find(each => each !== undefined)
    return key === 'boardtime' && /^\d+m$/.test(readText(value)) ? readText(value).slice(0, -1) : value
  }

  private get family(): string {
    return gamePath(this.game).split('-')[0] ?? ''
  }

  /** The tournament's logo, else its club's, else the icon of the game. */
  get logo(): string {
    return readText(this.held('common.logo')) || this.team?.picture || this.family
  }

  /** The game's name as a phrase. */
  caption(phrase: string | undefined): string {
    const ofCode = !this.game.includes('-') && gamePath(this.game).includes('-') && phraseToken(this.game)
    const name = readText(this.reply.gamename) || ofCode || phrase || getGamePhrase(this.family)
    const text = /[{\s]|[^\0-\x7f]/.test(name) ? name : `{${name}}`
    return text.replace(/^\{_?[a-z]/, start => start.toUpperCase())
  }

  /** The reply with what was entered, from which the other editor goes on. */
  get asReply(): EditStartReply {
    const { reply, model, allowedModels } = this
    return { ...reply, ...this.settings(), model, allowedmodels: allowedModels, stored: reply.stored ?? reply }
  }

  /** What the other editor has handed over was not sent yet. */
  get isBegun(): boolean {
    return this.reply.stored !== undefined
  }

  /**
   * What the fields hold, and as the service gave it what nobody touched or the editor has no field for. What a
   * tournament has not got, a field shows as it would begin: only a new one is told that.
   */
  private settings(): Groups {
    const now = this.view.groups()
    const opened = (this.opened ??= now)
    const names = Object.keys({ ...now, ...this.given })
    const settings = names.map(name => {
      const [fields, before, given] = [now[name] ?? {}, opened[name] ?? {}, this.given[name] ?? {}]
      const isSent = (key: string) => !this.tourid || key in given || !isUntouched(key, fields, before)
      return [name, keepUntouched(pick(fields, isSent), before, given)]
    })
    const groups = Object.fromEntries(settings) as Groups
    const chosen = DEBUT_GROUPS.find(group => groups[group]?.debut !== undefined && now[group]?.debut !== undefined)
    const other = DEBUT_GROUPS.find(group => group !== chosen && groups[group]?.debut !== undefined)
    if (chosen && other) groups[other]!.debut = groups[chosen]!.debut
    return groups
  }

  /** What another director has changed since the editor was opened, and this one has not, stays. */
  private async withOthersChanges(groups: Groups): Promise<Groups> {
    const asked = API('startedittour', { action: 'edit', tourid: wireId(this.tourid) }, 'internal')
    const reply = await Promise.race([asked, sleep(REREAD_TIME)])
    // No tournament is without common settings.
    if (!reply?.common || reply.error) return groups
    const [before, now] = [settingsIn(recordOf(this.reply.stored ?? this.reply)), settingsIn(reply)]
    const names = Object.keys({ ...groups, ...now })
    const merged = names.map(name => [name, overOthers(groups[name] ?? {}, before[name], now[name])])
    const result = Object.fromEntries(merged) as Groups
    const { common } = result
    if (common.starttime && common.startunixtime) common.starttime = localTime(Number(common.startunixtime) * 1000)
    return result
  }

  request(groups: Groups = this.settings()) {
    const { reply, tourid, team, model } = this
    const { price, gtd, fee } = calcPrice(reply, model?.id)
    return {
      ...groups,
      game: this.game,
      price,
      ...(tourid && { tourid: wireId(tourid) }),
      ...(gtd !== undefined && { gtd }),
      ...(fee && { fee }),
      ...(model && { model_id: model.id }),
      ...(this.isOpen && { open: 1 }),
      ...(team && { team_id: Number(team.numericid) }),
      ...(reply.type !== undefined && { type: reply.type }),
      ...(flagOf(reply.vugraph) && { vugraph: true }),
    }
  }

  // ---- The pay model and the estimate

  /** Where `drawInfo` writes. */
  static readonly infoLine: Markup =
    markup`<div class="tourinfo"><button type="button" class="control" data-action="paymodel"></button>
    <span class="approxtime" title="{Approximate}"></span>${UNANSWERED}</div>`

  drawInfo(): void {
    const { window } = this.view
    window.classList.toggle('demotour', this.isDemo)
    const mark = window.querySelector<HTMLElement>('[data-action=paymodel]')
    if (!mark) return
    const own = paymodelStr(this.model)
    put(mark, own.html ? own : modelWords(this.model?.id ?? '')[0])
    mark.hidden = !mark.firstChild
    put(window.querySelector('.approxtime')!, approxtimeStr(this.approximateTime))
    const unanswered = window.querySelector('.unanswered')!
    if (!this.tourid && unanswered !== this.unanswered) tellUnanswered(unanswered, this.payment)
    this.unanswered = unanswered
  }

  /** Asks what the tournament would cost and how long it would take. Only the last question's answer counts. */
  async estimate(): Promise<void> {
    const turn = ++this.estimates
    const reply = await API(
      'createtournament',
      { ...this.request(withoutDeals(this.settings())), checkonly: true },
      'internal',
    )
    if (turn !== this.estimates || !reply) return
    if (reply.allowedmodels) this.allowedModels = modelsOf(reply.allowedmodels)
    this.model = readPayModel(reply.model) ?? this.model
    this.approximateTime = numberOf(reply.approximate_time) ?? this.approximateTime
    this.view.draw()
  }

  async explainModel(title?: string): Promise<void> {
    const chosen = this.model && (await paymodelInfo(this.model, this.allowedModels, title))
    if (!chosen) return
    this.model = chosen
    this.view.draw()
    await this.estimate()
  }

  // ---- Sending

  private get payment(): string {
    return ['tournament', this.game, this.team?.id].filter(Boolean).join(' ')
  }

  async submit(): Promise<void> {
    if (this.isBlocked) return
    this.block(true)
    const isOver = await this.send()
    this.block(isOver)
  }

  private block(on: boolean): void {
    this.isBlocked = on
    this.view.draw()
  }

  /** True when this draft must not be sent again. */
  private async send(): Promise<boolean> {
    const { team, model, reply } = this
    const from = place()
    const groups = this.tourid ? await this.withOthersChanges(this.settings()) : this.settings()
    const request = this.request(withoutDeals(groups))
    // The user agrees to this request's price: no estimate on its way may change the model under it.
    this.estimates++
    if (request.price > 0 && !(await confirmPrice(request.price))) return false
    if (!reply.founder || readText(reply.founder) === session.uid)
      stored.setJson(`lastcreatetournament_${readText(reply.game)}`, request)
    if (team?.isDemoclub) {
      void offerOwnClub(() => this.view.close())
      return false
    }
    const title = `{Zt_tourcreate_needcrells_title,${model?.each || ''},${model?.min || ''}}`
    const outcome = await askOnce('createtournament', request, {
      succeeds: ({ tourid }) => tourid,
      // A change can be sent twice without harm.
      ...(!this.tourid && { payment: this.payment }),
      ...(env.ZENTOLA && team && { needcrells_title: title }),
    })
    if (outcome.is !== 'done') return outcome.is === 'unknown' && !this.tourid
    await this.finish(outcome.reply, groups, from)
    return true
  }

  private async finish(
    { tourid, location, result }: EditStartReply,
    { common, source }: Groups,
    from: Scope,
  ): Promise<void> {
    this.view.close()
    const start = numberOf(recordOf(result).startunixtime ?? common.startunixtime)
    const attached = source?.file ? await API('tournament_setboards', { tourid, data: source.file }, 'internal') : {}
    const error = attached ? readText(attached.error) : '{Dealsnotattached}'
    toast(error ? serviceContent(error) : successText(start && Math.round((start * 1000 - Date.now()) / 60_000)))
    systemClock.after(LISTING_TIME, () => goLater(from, readText(location) || `T${readText(tourid)}`))
  }
}

const modelsOf = (value: unknown): PayModel[] => listOf(value).flatMap(each => readPayModel(each) ?? [])

/** A file of deals goes to the service by a request of its own. */
const withoutDeals = (groups: Groups): Groups =>
  groups.source && 'file' in groups.source ? { ...groups, source: { ...groups.source, file: '' } } : groups
