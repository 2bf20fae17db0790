import { sleep } from '../../base/clock'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { stored } from '../../base/storage'
import { phraseWith } from '../../base/text'
import { API } from '../../core/commands/api'
import { supabaseReady } from '../../gate/hosted'
import { listOf, numberOf, recordOf } from '../../gate/read'
import { toast } from '../../runtime/kit/toast'
import { loadModule } from '../../runtime/modules/loader'
import { _bigSpinner, dropWaitingSpinners } from '../../runtime/waiting'
import { eventOfFile } from '../event/from-pbn'
import type { SoloEvent } from './neighbours'
import type { ProgressRecord } from './progress'
import type { Seria } from './series'
import type { Solo } from './solo'
import {
  boardsOf,
  type Fields,
  fieldText,
  fromURLformat,
  gameOf,
  isBlank,
  isUnreadable,
  readStartData,
  type StartData,
  withAliases,
} from './start-data'

/** Numbers below it are series. */
const FIRST_PUZZLE = 50_000
const HOSTED_PATIENCE = 15_000

interface HostedProcedures {
  rpc(name: string, args: object): PromiseLike<{ data: unknown; error: unknown }>
}

interface Beginning {
  inEditor?: boolean
  /** What was left here of it. */
  found?: ProgressRecord | undefined
}

/** Beside the hands a query of our own may name the user's seat, the play and a puzzle's texts. */
const fromQuery = (query: string): Fields => ({
  ...Object.fromEntries(new URLSearchParams(query)),
  ...fromURLformat(query),
})

/** Where a table's deals come from: series and puzzles by number, stored posts, PBN texts, events. */
export class Sources {
  seria: Seria | undefined
  /** The number of the puzzle on the table. */
  puzzle: number | undefined
  /** Who published the stored post. */
  owner = ''
  /** Why a stored post is not on the table: nobody knows it, or nobody has answered. */
  missed: 'unknown' | 'lost' | undefined
  /** The file whose boards the event's viewer shows. */
  file: StartData | undefined
  /** An answer to an earlier request is dropped. */
  private requests = 0

  constructor(private readonly solo: Solo) {}

  async open(data: unknown): Promise<void> {
    const { solo } = this
    const fields = withAliases(recordOf(data))
    const number = numberOf(data) || numberOf(fields.task)
    const event = recordOf(fields.event)
    if (number) await (number < FIRST_PUZZLE ? this.openSeria(number) : this.readPuzzle(number))
    else if (typeof event.setSolo === 'function') this.initEvent(fields.event as SoloEvent)
    else if (typeof fields.board === 'object') await this.begin(fields.board)
    else if (fields.uuid) await this.readPost(fieldText(fields, 'uuid'))
    else if (fields.pbn) await this.import(fieldText(fields, 'pbn'), fields)
    else {
      // Whoever brings no deal finds the one that was left here.
      const request = ++this.requests
      const left = isBlank(readStartData(data)) ? await solo.desk.find('solo', Boolean(fields.onload)) : undefined
      if (request !== this.requests) return
      const found = left?.data && (!fields.game || gameOf(left.data.payload) === fields.game) ? left : undefined
      // Only the table's own address asks for nothing but that deal.
      solo.offersNewDeal = found !== undefined && !fields.onload
      await this.begin(found?.data ?? data, { found })
    }
  }

  /** Starts the table with a deal that is no numbered puzzle. */
  async begin(data: unknown, { inEditor = false, found }: Beginning = {}): Promise<boolean> {
    const { solo } = this
    const start = readStartData(data)
    if (boardsOf(start).every(isUnreadable)) {
      toast('{Dealunreadable}', 'long')
      return false
    }
    this.requests++
    this.seria = this.puzzle = undefined
    solo.editor.end()
    // Before the deal: an empty one would else ask for a new deal again.
    solo.editor.isEditing = inEditor
    const event = Array.isArray(start.payload.boards) && eventOfFile(start.payload.boards)
    const viewer = event && (await loadModule('mods/event'))
    if (event && viewer) this.initEvent(new viewer.Event(event), start, found)
    else await solo.init(start, found)
    return true
  }

  /** Reads PBN, plain hands or a hand-viewer link. A text without a deal leaves the table as it is. */
  async import(text: string, options: Fields = {}): Promise<boolean> {
    if (/^\s*https?:\/\/\S+\s*$/.test(text))
      return this.begin({ ...options, payload: fromQuery(text.trim().replace(/^[^?]*|#.*/g, '')) })
    const read = recordOf((await loadModule('mods/parser'))?.parser(text))
    const hasDeal = Array.isArray(read.boards) ? read.boards.length > 0 : Object.keys(read).length > 0
    const { pbn: _, ...others } = options
    if (!hasDeal) toast('{Dealunreadable}', 'long')
    return hasDeal && this.begin({ ...others, payload: read })
  }

  initEvent(event: SoloEvent, file?: StartData, found?: ProgressRecord): void {
    this.requests++
    this.seria = this.puzzle = undefined
    this.file = file
    this.solo.event = event
    event.setSolo(this.solo)
    event.goto(found?.place || 1, found)
  }

  /** The user has changed the cards of the event's board: they stay so when it is shown again. */
  keepHandsOfEvent(texts: readonly string[]): void {
    const { solo, file } = this
    const hands = Object.fromEntries([...'nesw'].map((seat, place) => [seat, texts[place] ?? '']))
    const index = solo.event?.keepHands(hands) ?? -1
    const boards = listOf(file?.payload.boards)
    if (!file || !boards[index]) return
    const changed = boards.with(index, { ...recordOf(boards[index]), ...hands })
    this.file = { ...file, payload: { ...file.payload, boards: changed } }
  }

  private async readPost(uuid: string): Promise<void> {
    _bigSpinner()
    try {
      const client = coreParams().supa && (await Promise.race([supabaseReady, sleep(HOSTED_PATIENCE, this.solo.clock)]))
      if (!client) throw new Error('the hosted service does not answer')
      const { data, error } = await (client as unknown as HostedProcedures).rpc('post_get', { post_id: uuid })
      if (error || !data) {
        // Only an answer has a status.
        const status = error ? (numberOf(recordOf(error).status) ?? 500) : 404
        if (status < 500) this.missed = 'unknown'
        throw new Error(fieldText(recordOf(error), 'message'))
      }
      const content = recordOf(recordOf(data).content)
      this.owner = fieldText(recordOf(recordOf(data).meta), 'owner')
      // An address that others can open too.
      const options = { location: env.ROUTING ? `p/${uuid}` : `?view&uuid=${encodeURIComponent(uuid)}` }
      const { location: _, ...payload } = content
      await (content.pbn ? this.import(fieldText(content, 'pbn'), options) : this.begin({ ...options, payload }))
    } catch (failure) {
      this.missed ??= 'lost'
      // The router has a page for it.
      if (!env.ROUTING) toast(this.missed === 'lost' ? '{Couldnotload}' : '{Notfound}')
      log(`solo: supa load error: ${messageOf(failure)}`)
    } finally {
      dropWaitingSpinners('solo')
    }
  }

  // ---- Puzzles by number

  private async readPuzzle(id: number, seria?: Seria): Promise<void> {
    const request = ++this.requests
    _bigSpinner()
    const body = fieldText(recordOf(await API(`/puzzle_get/${id}`, {}, 'internal')), 'body')
    dropWaitingSpinners('solo')
    if (request !== this.requests) return
    if (!body) {
      log('No body in result')
      stored.remove(`puzzle_${id}`)
      toast('{Puzzlenotloaded}')
      return this.solo.shelf.showOffers()
    }
    this.solo.editor.end()
    this.seria = seria
    this.puzzle = id
    seria?.setQuestion(id)
    await this.solo.init(fromQuery(body.trim().replace(/\s+/g, '&')))
  }

  private async openSeria(id: number): Promise<void> {
    const seria = await this.solo.shelf.readSeria(id)
    const puzzle = seria?.nowpuzzle ?? seria?.firstUnsolved ?? seria?.list[0]
    await (puzzle ? this.readPuzzle(puzzle, seria) : this.solo.shelf.showOffers())
  }

  async goNextOfSeria(seria: Seria): Promise<void> {
    const next = seria.firstUnsolved
    log(next ? `Start seria question ${next}` : `Not found free puzzle in seria ${seria.id}`)
    if (next) return this.readPuzzle(next, seria)
    log('Dropping to first and then show offers')
    seria.setQuestion(seria.list[0])
    // The dialog went when it was answered, and the offers may be closed without a choice.
    this.solo.frames.set({ dialog: 'continuereplay' })
    await this.solo.shelf.showOffers()
  }

  markSolved(): void {
    if (this.puzzle) this.seria?.markSolved(this.puzzle)
    this.sendTitleScore()
  }

  sendTitleScore(): void {
    const { seria } = this
    this.solo.frames.set({ titlescore: seria ? phraseWith('Countof', seria.solvedCount, seria.list.length) : '' })
  }
}
