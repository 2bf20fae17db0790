import { hasApi } from '../../base/params'
import type { TourPreview } from '../../lobby/room/scenery'
import type { OzuList } from '../../lobby/tables/list'
import { localBrowser } from '../../runtime/client-pages'
import { OzuRanking } from '../lists/ranking'
import { isFinished, isPause, isWaiting, showsPreview } from './rules'
import type { Tournament } from './tournament'

/** What stands under the head: the tables, who takes part, the standings, or the tournament's own page. */
export class PageViews {
  private readonly page: Element
  private ranking: OzuRanking | undefined
  private isRankingOn = false
  private isTableView = false
  /** The standings were last due by themselves; only a change of that overrules the user. */
  private wasRankingDue = false
  private lastCount = 0

  constructor(
    private readonly tour: Tournament,
    private readonly head: HTMLElement,
  ) {
    this.page = head.closest('.sheet_page') ?? head.parentElement ?? head
    tour.watch(() => this.draw())
    tour.on('event', value => value === 'end_tour' && !tour.state.roundReady && this.tell({ refresh: true }))
    tour.scope.listen(document, 'listcount', ({ target }) => this.page.contains(target as Node) && tour.changed())
    tour.scope.add(() => {
      this.isRankingOn = this.isTableView = false
      this.arrange(false)
      this.ranking?.remove()
      this.tell({ show: false })
    })
  }

  get hasTables(): boolean {
    const { state } = this.tour
    if (state.tables + state.regTables > 0) return true
    // Behind the preview a list hears nothing, and keeps the tiles that it had.
    return !showsPreview(state) && [...this.page.querySelectorAll<OzuList>('ozu-list')].some(list => list.count > 0)
  }

  /** The caption of the link that switches views; empty when there is nothing to switch to. */
  get link(): string {
    const { state } = this.tour
    const hasPage = hasApi() && !state.full.service
    if (isFinished(state) || (state.standings.length === 0 && !hasPage && !isWaiting(state))) return ''
    return this.isRankingOn ? '{Tables}' : this.isTableView ? '{Participants}' : '{Ranking}'
  }

  showRanking(): void {
    const { state, id } = this.tour
    if (state.standings.length > 0) this.isRankingOn = !this.isRankingOn
    else if (isWaiting(state)) this.isTableView = !this.isTableView
    else if (hasApi() && !state.full.service) localBrowser(`/tour/${encodeURIComponent(id)}`)
    this.tour.refresh()
  }

  private draw(): void {
    const { state } = this.tour
    if (!state.phase) return
    if (state.standings.length > 0) {
      const isDue = isFinished(state) || isPause(state)
      if (isDue !== this.wasRankingDue) this.isRankingOn = this.wasRankingDue = isDue
    } else this.isRankingOn = this.wasRankingDue = false
    this.isTableView &&= isWaiting(state)
    this.arrange(this.isRankingOn || this.hasTables)
    // The page lists the first few who come; later the list beside it does.
    if (state.count !== this.lastCount && state.count >= 1 && state.count <= 4) this.tell({ refresh: true })
    this.lastCount = state.count
    this.tell({ show: showsPreview(state) })
  }

  private arrange(hidesParticipants: boolean): void {
    if (this.isRankingOn && !this.ranking) {
      this.ranking = new OzuRanking()
      this.ranking.dataset.tourid = this.tour.id
      if (this.tour.archived) this.ranking.showArchived(this.tour.archived)
      this.head.after(this.ranking)
    }
    this.ranking?.classList.toggle('nodisplay', !this.isRankingOn)
    this.page.querySelector('ozu-list')?.classList.toggle('nodisplay', this.isRankingOn)
    for (const list of this.page.querySelectorAll<HTMLElement>('ozu-participants')) {
      list.classList.toggle('autohidden', hidesParticipants)
      if (this.isTableView) list.dataset.view = 'table'
      else delete list.dataset.view
    }
  }

  private tell(wish: TourPreview): void {
    const { id, state } = this.tour
    const detail = { tourid: id, finished: isFinished(state), ...wish }
    this.head.dispatchEvent(new CustomEvent('tourpreview', { bubbles: true, detail }))
  }
}
