import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { mapOf, numberOf, recordOf, textOf } from '../../gate/read'
import { isVisible } from '../../runtime/kit/elements'
import { type BigWindow, makeBigWindow, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../../table/game'
import { prettyBrief, rowAddr } from '../brief'
import type { DealEntry, DealView, DealViewData } from '../elements/deal-view'
import { type Protocol, seenFrom } from '../elements/protocol-list'
import { type FieldAddress, Fields, fieldKey, withField } from './fields'
import type Handrecord from './handrecord'
import { DealHistory } from './history'
import type { LastDeal, Outcome } from './last-deal'
import { type AskService, askTournamentService } from './service'
import { readSingleRow, type ServedRow } from './wire'

/** The key of the table's last deal while the history does not hold it. */
const CURRENT = 'current'
const EVENT = 'event:'

/** The protocols of a table; made on first use. */
export function dealProtos(game: Game): DealProtos {
  const protos = game.scores.protos instanceof DealProtos ? game.scores.protos : new DealProtos(game)
  game.scores.protos = protos
  return protos
}

/** What a bridge table knows of its past deals and of their fields, and the window that shows them. */
export class DealProtos {
  private readonly history: DealHistory
  private readonly fields: Fields
  private shown: { window: BigWindow; view: DealView } | undefined
  /** Counts the openings: an answer belongs to the one that asked for it. */
  private opening = 0
  private wantedField = ''
  /** By the table's own number of a deal, that of the tournament service. */
  private readonly numbers = new Map<number, number>()
  /** Present once the table's field score has named a `last`. */
  private lastScore: { value: number | undefined } | undefined

  constructor(
    readonly game: Game,
    private readonly ask: AskService = askTournamentService,
  ) {
    this.history = new DealHistory(ask, () => window.ozuRobots?.poolRefOf?.(game.item) || game.vgame.item)
    this.fields = new Fields(ask)
    this.fieldScore(game.get('fieldscore'))
    game.scope.add(() => this.shown?.view.isConnected && this.shown.window.remove())
  }

  fieldScore(record: unknown): void {
    const { last } = recordOf(record)
    this.lastScore = last === undefined ? undefined : { value: numberOf(last) }
  }

  /** The number under which the tournament service knows a deal of this table, also once the next one is played. */
  setNo(given: unknown): number {
    const number = numberOf(given) ?? 0
    this.noteNumber(this.game.get('deal'))
    return (this.tableDealset && this.numbers.get(number)) || number
  }

  /** Takes the table's record of a deal, while it lasts. */
  noteNumber(deal: unknown): void {
    const { number, tournumber } = recordOf(deal)
    this.numbers.set(numberOf(number) ?? 0, numberOf(tournumber) ?? 0)
  }

  /** A page that was opened after the deal learns its number from the protocol, if that is the deal's own. */
  noteProtocol({ number, outcome }: LastDeal, protocol: Outcome, tournumber: number | undefined): void {
    const isSame = (['contract', 'declarer', 'result', 'score'] as const).every(key => outcome[key] === protocol[key])
    if (isSame && !this.numbers.has(number)) this.noteNumber({ number, tournumber })
  }

  noteDealDealset(number: number): void {
    if (this.tableDealset && number > 0) this.fields.dealsets.set(number, this.tableDealset)
  }

  /** Shows the deal of the protocol with this id; without one, the deal that was played last. */
  async openDealView(given?: string | number): Promise<void> {
    const { game, history } = this
    if (!game.info.isbridge) return
    const opening = ++this.opening
    const hasDeal = () => Boolean(this.panel?.data?.deal)
    const poolId = !given && !hasDeal() ? numberOf(game.scores.poolProto) : undefined
    if (poolId === undefined ? !hasDeal() && history.rows.size === 0 : !history.rows.has(poolId)) {
      log('protos: nothing local to show — loading table history first')
      await history.load()
      if (poolId !== undefined && !history.rows.has(poolId)) await history.fetchRow(poolId)
      if (poolId === undefined ? history.rows.size === 0 : !history.rows.has(poolId)) return toast('{Nodealsyet}')
    }
    await Promise.all([loadModule('custom/dealview'), cssInject('deal')])
    if (opening !== this.opening || game.DONE) return
    const picked = history.rows.get(poolId ?? Number(given))
    await this.showDeal(picked ?? (hasDeal() ? undefined : [...history.rows.values()].at(-1)), opening)
  }

  private get panel(): Handrecord | undefined {
    return this.game.ext.lastdeal as Handrecord | undefined
  }

  private get tableDealset(): string | undefined {
    return textOf(recordOf(this.game.get('dealset')).id) || undefined
  }

  private get currentNo(): number {
    return this.setNo(this.panel?.data?.number)
  }

  /** The table's own protocol of its last deal. */
  private get ownId(): number | undefined {
    return this.panel?.protoNumber === this.currentNo ? this.panel.protoid : undefined
  }

  private async showDeal(picked: ServedRow | undefined, opening: number): Promise<void> {
    const { history, ownId } = this
    const no = picked?.no ?? this.currentNo
    const { window, view } = this.windowWithView()
    this.wantedField = ''
    view.data = { no, ...this.navigation(picked), navloading: history.rows.size === 0, ...this.tableResult(picked) }
    if (!isVisible(window)) window.show()
    view.focus()
    // The own protocol tells where its deal is filed, and may come only with the history.
    const taken = this.filedUnder(picked)
    const mustWait = taken === undefined && ownId !== undefined
    if (mustWait) view.data = { ...view.data, loading: true }
    else void this.showField(view, no, taken)
    await history.load()
    if (opening !== this.opening || !view.isConnected) return
    const found = this.filedUnder(picked)
    if (mustWait || (found !== undefined && found !== taken)) void this.showField(view, no, found)
    view.data = { ...view.data, ...this.navigation(picked), navloading: false }
  }

  private windowWithView(): { window: BigWindow; view: DealView } {
    if (this.shown?.view.isConnected) return this.shown
    const window = makeBigWindow({ repeatid: 'dealview', closebutton: true }, markup`<div class="dv_window"></div>`)
    const view = document.createElement('ozu-dealview')
    // The window gives the focus away when it opens, and the view's keys need it.
    view.autofocus = true
    view.addEventListener('dealselect', ({ detail }) => void this.openDealView(detail))
    view.addEventListener('protoselect', ({ detail }) => void this.showDetails(view, detail.id))
    window.querySelector('.dv_window')?.append(view)
    this.shown = { window, view }
    return this.shown
  }

  private navigation(picked: ServedRow | undefined): DealViewData {
    const { currentNo, ownId } = this
    const { rows } = this.history
    const last = { key: CURRENT, no: currentNo }
    const isListed = ownId !== undefined && rows.has(ownId)
    const current = picked?.id ?? (isListed ? ownId : CURRENT)
    if (rows.size > 0) {
      const deals: DealEntry[] = [...rows.values()].map(row => ({ key: row.id, no: row.no, title: prettyBrief(row) }))
      return { current, deals: currentNo && !isListed ? [...deals, last] : deals }
    }
    const numbers = [...mapOf(this.game.get('prevdealresmap')).keys()].map(Number)
    return { current, deals: [...numbers.filter(no => no >= 1 && no < currentNo), last] }
  }

  /** The deal as it went at this table. */
  private tableResult(picked: ServedRow | undefined): DealViewData {
    const { panel, ownId, lastScore, game } = this
    const pov = panel?.seat ?? game.view.getpov
    const isPercent = lastScore ? game.scores.fieldScoring.toUpperCase() === 'MP' : panel?.mypercent
    const scoring = isPercent ? 'mp' : 'imps'
    if (picked && picked.id !== ownId) return { pov, scoring, protocols: [{ ...picked, mine: true }] }
    const myScore = panel?.myval === undefined ? undefined : seenFrom(pov, panel.myval, panel.mypercent)
    const own: Protocol = {
      ...panel?.outcome,
      id: ownId,
      mscore: lastScore?.value ?? myScore,
      unit: scoring,
      mine: true,
    }
    return {
      pov,
      scoring,
      deal: panel?.data?.deal,
      initial: panel?.data?.initial,
      protocols: own.contract ? [own] : [],
    }
  }

  /** A deal set's id, or "event:" and an event's. */
  private filedUnder(picked: ServedRow | undefined): string | undefined {
    const dealset = this.panel?.data?.dealset
    const own = this.history.rows.get(this.ownId ?? Number.NaN)
    const ofPanel = dealset && (this.game.info.isPoolTable ? EVENT + dealset : dealset)
    return textOf((picked && rowAddr(picked)) ?? ofPanel ?? (own && rowAddr(own)))
  }

  private addressOf(deal: number, filedUnder: string | undefined): FieldAddress {
    const { game } = this
    if (filedUnder?.startsWith(EVENT)) return { deal, event: filedUnder.slice(EVENT.length) }
    const dealset = filedUnder ?? this.fields.dealsets.get(deal) ?? this.tableDealset
    return { deal, dealset, event: game.info.gameInfo.tour?.id || textOf(window.ozuRobots?.poolTourOf?.(game.item)) }
  }

  private async showField(view: DealView, no: number, filedUnder: string | undefined): Promise<void> {
    const address = this.addressOf(no, filedUnder)
    if (!address.dealset && !address.event) {
      log('protos: neither dealset nor event on this table — no protocols to ask for')
      view.data = { ...view.data, loading: false }
      return
    }
    const key = fieldKey(address)
    const cached = this.fields.cached(address)
    this.wantedField = key
    view.data = cached ? withField(view.data ?? {}, cached) : { ...view.data, loading: true }
    const { field, refusal } = await this.fields.fetch(address)
    if (!view.isConnected || this.wantedField !== key) return
    if (refusal && !cached) toast(refusal)
    // The same field again would only take the user's selection away.
    const isNew = field && JSON.stringify(field) !== JSON.stringify(cached)
    view.data = isNew ? withField(view.data, field) : { ...view.data, loading: false }
  }

  private async showDetails(view: DealView, id: number): Promise<void> {
    const reply = await this.ask('proto', { id })
    if (!view.isConnected) return
    if (reply?.ok === false) toast(textOf(reply.error) || '{Noprotocoldetails}')
    const row = reply && reply.ok !== false ? readSingleRow(reply) : undefined
    // The history was read once: since then a director may have corrected the deal, or others have played it.
    if (row) this.history.renew(id, row)
    // Its score is in the unit of the field.
    view.setProto(id, row && { ...row, ...(row.mscore !== undefined && { unit: undefined }) })
  }
}
