/*
 * Asks the service for what a view lists and hands the answers back through the view's setUsers,
 * addStrictHit and showLoading. A changed filter text enters at typed, which waits for a pause and
 * then repeats the list request with that text if a list request has been answered before, or else
 * runs a search. An exact nick is looked up beside both. Requests run through busy, which keeps
 * the loading mark and turns a failure into undefined. Late answers are dropped: fetch compares
 * request numbers, search compares its text with the view's present one.
 */
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { asWritten } from '../../base/markup'
import { slot } from '../../base/slots'
import { spellingsOf } from '../../base/text'
import { API } from '../../core/commands/api'
import { User } from '../../core/users/user'
import { commandLine, encoded } from '../../gate/protocol/command-line'
import { listOf, recordOf, textOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import type { Usersview } from '../users-view'
import type { Item, ItemRecord } from './options'
import { SHORTEST_SEARCH } from './text-index'

/**
 * In milliseconds, counted from the last change of the text, since each change restarts the timer.
 */
const TYPING_PAUSE = 300
/** A search with fewer results has given everybody. */
const FULL_PAGE = 50

/** What a view asks of the service: its list, searches for the typed text, an exact nick. */
export class Remote {
  /** The service's own note of where the list goes on. */
  callbackdata: unknown
  /**
   * The options of the last fetch that had some; a fetch without options repeats them with the
   * present filter text.
   */
  private request: object | undefined
  /**
   * The number of the newest fetch; a reply to an older one is dropped.
   */
  private requests = 0
  /**
   * A count and not a flag, because a nick lookup can overlap a search and the loading mark must
   * outlast both.
   */
  private running = 0
  private isFetched = false
  /** The list that was asked for last has not come. */
  isLost = false
  /**
   * Undefined means that nothing waits. Other methods read the field that way, so stopTimer has to
   * reset it as well as clear the timeout.
   */
  private timer: ReturnType<typeof setTimeout> | undefined
  private readonly searched = new Map<string, number>()
  readonly lookedUp = new Set<string>()

  constructor(private readonly view: Usersview) {}

  async fetch(options?: object): Promise<void> {
    const { view } = this
    this.stopTimer()
    // With a hosted search and no apiFetch there is no list to ask for.
    if (!view.apiFetch && view.options.filterapi?.startsWith('rpc:')) return
    if (options) this.request = { maxnumber: 200, ...options }
    if (!this.request) return
    const [number, search] = [++this.requests, view.filterText]
    const fields = { ...this.request, callbackdata: this.callbackdata }
    const ask = (search: string) => API(view.apiFetch ?? 'team_getuserlist', { ...fields, search }, 'internal')
    // All spellings are asked at once. The first reply alone decides on success, callbackdata and
    // the popular ones; the others only add users. If one request rejects, all are given up and
    // reply is undefined.
    const [reply, ...others] = (await this.busy(Promise.all(spellingsOf(search).map(ask)))) ?? []
    // A waiting timer will fetch again with the newer text, so this reply is not worth drawing.
    // The very first list is let through even then, because before it the timer stands for a
    // search and not for another fetch.
    if (number !== this.requests || (this.timer && this.isFetched)) return
    // After a failure the next letter asks again.
    this.isFetched = true
    this.isLost = !reply
    if (!reply?.ok) return view.showLoading(this.isBusy)
    const result = recordOf(reply.result)
    this.callbackdata = reply.callbackdata ?? result.callbackdata
    // Without an array of users the view keeps the cards it has.
    if (!Array.isArray(result.users)) return
    const users = [result, ...others.map(other => recordOf(other?.result))].flatMap(found => listOf(found.users))
    view.setUsers(this.admitted(users), { popular: textOf(result.popular) ?? listOf(result.popular) })
    if (search !== view.filterText) view.filterChanged()
  }

  /** The filter text has changed, and the cards at hand are filtered. */
  typed(text: string, hasMatch: boolean): void {
    const { objecttype, filterapi } = this.view.options
    this.stopTimer()
    const isLong = text.length >= SHORTEST_SEARCH
    // The nick is asked for without the pause, but only when no card at hand matches and the text
    // has not been asked before.
    if (objecttype === 'user' && isLong && !hasMatch && !this.lookedUp.has(text)) void this.lookUp(text)
    // Once a list request has been answered, short and empty texts are sent too: clearing the
    // field must bring the whole list back. Before that, a text needs three characters.
    if (this.isFetched) this.timer = setTimeout(() => this.fetch(), TYPING_PAUSE)
    else if (isLong && filterapi) this.timer = setTimeout(() => this.search(text, filterapi), TYPING_PAUSE)
    this.view.showLoading(this.isBusy)
  }

  /**
   * Sends the waiting text now instead of after the pause; without a waiting timer it does
   * nothing.
   */
  hurry(): void {
    if (this.timer && this.isFetched) void this.fetch()
  }

  get isBusy(): boolean {
    return this.running > 0 || this.timer !== undefined
  }

  private stopTimer(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }

  private async busy<T>(request: T | Promise<T>): Promise<T | undefined> {
    this.running++
    this.view.showLoading(true)
    // The failure is caught here, so the count below goes down on either outcome and callers need
    // only handle undefined.
    const answer = await Promise.resolve(request).catch(
      failure => void log(`usersview: a request of the list failed: ${messageOf(failure)}`),
    )
    this.running--
    this.view.showLoading(this.isBusy)
    return answer
  }

  /**
   * Turns bare ids into records. With the robots option, robots outside that set are left out;
   * without it everybody passes.
   */
  private admitted(users: readonly unknown[]): Item[] {
    const { robots } = this.view.options
    return users.flatMap((given): Item[] => {
      const item: ItemRecord = typeof given === 'object' ? recordOf(given) : { id: String(given) }
      const id = String(item.id)
      if (robots && item.is_bot) User.addRobots([id])
      if (robots && !robots.has(id) && (item.is_bot || User.get(id)?.isrobot)) return []
      const comment = textOf(item.comment)
      return [
        { ...item, undername: comment ? asWritten(comment) : item.captain ? '{manager}' : textOf(item.undername) },
      ]
    })
  }

  private async lookUp(text: string): Promise<void> {
    // Noted before the reply, so a text that is typed again meanwhile is not asked twice.
    this.lookedUp.add(text)
    const ask = (name: string) =>
      wsGate.sendCommand(commandLine('getplayer', { data: encoded(name) }), { shows: 'effects' })
    for (const reply of (await this.busy(Promise.all(spellingsOf(text).map(ask)))) ?? []) {
      const id = textOf(reply.user_id)
      if (id) this.view.addStrictHit(id, text)
    }
  }

  private async search(text: string, where: string): Promise<void> {
    const { view } = this
    this.stopTimer()
    const isHosted = where.startsWith('rpc:')
    // If "ann" gave 12 people, fewer than 50, then "anna" can only match among those and is not
    // asked. A hosted search is asked regardless.
    const isKnown = [...this.searched].some(
      ([start, count]) => start !== text && text.startsWith(start) && count < FULL_PAGE,
    )
    if (!isHosted && isKnown) return view.showLoading(this.isBusy)
    const ask = (name: string) => (isHosted ? this.searchHosted(where.slice(4), name) : searchByPath(where, name))
    const found = await this.busy(Promise.all(spellingsOf(text).map(ask)))
    if (text !== view.filterText) return
    // One spelling without an answer spoils the whole search: a count that is too small, kept in
    // searched, would keep longer texts from being asked.
    const items = found?.every(each => each !== undefined) ? found.flat() : undefined
    this.isLost = !items
    if (!items) return view.showLoading(this.isBusy)
    this.searched.set(text, items.length)
    view.setUsers(items)
  }

  private async searchHosted(name: string, text: string): Promise<Item[] | undefined> {
    const { filterargs, filterparam = 'query', prepareData = row => row } = this.view.options
    // The typed text is spread last, so it wins over a field of the same name in filterargs.
    const { data } = recordOf(await slot('hostedCall')?.(name, { ...filterargs, [filterparam]: text }))
    return Array.isArray(data) ? data.map(row => prepareData(recordOf(row))) : undefined
  }
}

/**
 * A refusal gives undefined and not an empty list, so that search can tell it from finding nobody.
 */
async function searchByPath(path: string, search: string): Promise<Item[] | undefined> {
  const reply = await API(path, { filter: { search } }, 'internal')
  return reply?.ok ? (listOf(reply.result) as Item[]) : undefined
}
