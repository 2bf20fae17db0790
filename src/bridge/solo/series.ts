/*
 * Keeps the user's progress through series of puzzles and offers each known series as a button in
 * the window of offers. A shelf loads its series from the device's storage when it is built, and
 * turns to the service for an unknown id or, in showOffers, for the list of its game. Records from
 * both sources pass through updateSeria, which checks them and creates or refreshes the Seria. A
 * Seria rereads the stored progress before it draws or saves, so its box also counts what was
 * solved elsewhere.
 */
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { hasApi } from '../../base/params'
import { place } from '../../base/place'
import { stored } from '../../base/storage'
import { API } from '../../core/commands/api'
import { keepOwn, ownOf } from '../../core/me/own'
import { addOffer, hideOffers, showOffers } from '../../core/offers'
import { listOf, numberOf, recordOf } from '../../gate/read'
import { person } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/construct'
import { toast } from '../../runtime/kit/toast'
import { cssInject } from '../../runtime/styles'
import { _bigSpinner, dropWaitingSpinners } from '../../runtime/waiting'
import { type Fields, fieldText } from './start-data'

declare module '../../base/storage' {
  interface StoredKeys {
    /** A series of puzzles as the service sent it. */
    [key: `pseria_${string}`]: string
    /** The ids of a game's series. */
    [key: `allserias_${string}`]: string
    [key: `puzzle_${string}`]: string
  }
  interface OwnKeys {
    /** How far somebody has come with a series: {"q":[50001],"nowpuzzle":50002}. */
    [key: `pseriastat_${string}`]: string
  }
}

const numbersOf = (list: readonly unknown[]): number[] => list.flatMap(each => numberOf(each) ?? [])

/** A series of puzzles with the user's way through it, and its box in the window of offers. */
export class Seria {
  readonly box = construct('button.seria[type=button]')
  list: readonly number[] = []
  /** The puzzle that is being played. */
  nowpuzzle: number | undefined
  private title = ''
  private readonly solved = new Set<number>()
  /** Whose way it is, once it was read. */
  private by: string | undefined = ''

  constructor(readonly id: number) {
    this.read()
  }

  /** Other tabs solve puzzles too: theirs are added. Whoever signs in has a way of their own. */
  private read(): Fields {
    // Solved ids of both records are joined without duplicates: [1,2] and [2,3] give [1,2,3]. The
    // other fields come from `mine` alone.
    const way = ownOf(`pseriastat_${this.id}`, (mine, guests) => ({
      ...mine,
      q: [...new Set([...listOf(mine.q), ...listOf(guests.q)])],
    }))
    // The solved set is emptied only when the person changes; otherwise ids are just added.
    // `nowpuzzle` too is taken from storage only then, so another tab's current puzzle does not
    // replace this one's.
    if (person() !== this.by) {
      this.by = person()
      this.solved.clear()
      this.nowpuzzle = numberOf(way.nowpuzzle)
    }
    for (const id of numbersOf(listOf(way.q))) this.solved.add(id)
    return way
  }

  update(record: Fields): void {
    this.list = numbersOf(fieldText(record, 'list').split(','))
    this.title = fieldText(record, 'title')
    this.box.title = fieldText(record, 'comment')
    this.draw()
  }

  get firstUnsolved(): number | undefined {
    return this.list.find(id => !this.solved.has(id))
  }

  get solvedCount(): number {
    // Only ids on the list count, since the solved set may hold some that an updated list has
    // dropped: with 1, 2 and 9 solved and the list 1, 2, 3 this gives 2.
    return this.list.filter(id => this.solved.has(id)).length
  }

  setQuestion(id: number | undefined, solved?: number): void {
    // Reading first matters: the record saved below carries the whole solved set, and without this
    // step ids solved in another tab meanwhile would be missing from it. Spreading `way` first
    // keeps its other fields.
    const way = this.read()
    if (solved !== undefined) this.solved.add(solved)
    this.nowpuzzle = id
    keepOwn(`pseriastat_${this.id}`, { ...way, id: this.id, q: [...this.solved], nowpuzzle: id })
    this.draw()
  }

  markSolved(id: number): void {
    this.setQuestion(undefined, id)
  }

  draw(): void {
    this.read()
    const { solvedCount: solved, list } = this
    const line = solved > 0 ? `${solved} / ${list.length}` : `{Problems_prefix}: ${list.length}`
    setContent(
      this.box,
      markup`<b>${this.title}</b><span class="${solved === list.length && 'done'}">${line}</span>
        <progress class="${!solved && !this.nowpuzzle && 'unused'}" max="${list.length}" value="${solved}"></progress>`,
    )
  }
}

/** The series of one game that this device knows. */
export class SeriesShelf {
  private readonly series = new Map<number, Seria>()
  private isAsked = false

  constructor(
    private readonly game: string,
    private readonly open: (id: number) => void,
  ) {
    for (const id of this.keptIds()) this.loadSeria(id)
  }

  private keptIds(): number[] {
    return numbersOf(listOf(stored.json(`allserias_${this.game}`)))
  }

  async readSeria(id: number): Promise<Seria | undefined> {
    const known = this.series.get(id) ?? this.loadSeria(id)
    if (known) {
      known.draw()
      return known
    }
    log(`Reading seria ${id}`)
    const answer = await API(`/puzzle_getseria/${id}`, {}, 'internal')
    log(`received ${JSON.stringify(answer)}`)
    return this.updateSeria(recordOf(answer), true)
  }

  async showOffers(): Promise<void> {
    if (!hasApi()) return
    // Taken before the first await, so that `from.ended` can tell afterwards whether the user has
    // moved on.
    const from = place()
    await cssInject('solo')
    const isShown = this.series.size > 0
    for (const seria of this.series.values()) seria.draw()
    if (isShown) showOffers()
    if (!this.isAsked) {
      if (!isShown) _bigSpinner()
      const answer = await API('/puzzle_findserias', { game: this.game }, 'internal')
      dropWaitingSpinners('solo')
      // A request without an answer leaves this false, so the next opening asks again.
      this.isAsked = answer !== undefined
      // A bare list arrives as the members of the reply.
      const records = Array.isArray(answer?.data) ? answer.data : Object.values(answer ?? {})
      for (const record of records) this.updateSeria(recordOf(record), true)
    }
    if (from.ended) return
    if (this.series.size === 0) toast('{Nopuzzles}')
    else if (!isShown) showOffers()
  }

  private loadSeria(id: number): Seria | undefined {
    return this.updateSeria(recordOf(stored.json(`pseria_${id}`)), false)
  }

  private updateSeria(record: Fields, store: boolean): Seria | undefined {
    const id = numberOf(record.id)
    if (id === undefined) return undefined
    if (record.game !== this.game) return void log(`Not my game ${record.game} in seria ${id}`)
    if (!record.list) return void log(`No list in seria ${id}`)
    // Reusing the Seria keeps its box, so a second record for the same id does not add a second
    // offer.
    const seria = this.series.get(id) ?? this.add(id)
    if (store) stored.setJson(`pseria_${id}`, record)
    // The stored ids are read again and joined with those on the shelf, because another tab may
    // have added some. The series has to be in the map by now, or its id would be missing.
    if (store) stored.setJson(`allserias_${this.game}`, [...new Set([...this.keptIds(), ...this.series.keys()])])
    seria.update(record)
    return seria
  }

  private add(id: number): Seria {
    const seria = new Seria(id)
    seria.box.onclick = () => {
      hideOffers()
      this.open(id)
    }
    this.series.set(id, seria)
    addOffer(seria.box, '{Puzzles}')
    return seria
  }
}
