/*
 * Defines the custom element that shows the head of a tournament and keeps it in step with the id
 * in its attribute. A new id ends the scope of the old tournament, empties the element and
 * assembles the parts around a new Tournament object, which they share and watch. Its events then
 * drive the title, the back path, toasts and the way out when the tournament is missing. Leaving
 * the document counts as an empty id and tears all of it down.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { reportFailure } from '../../base/log'
import { readText } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { inlineContent } from '../../lang/clean-inline'
import { LiveComponent } from '../../people/live-component'
import { goLocation } from '../../runtime/history'
import { toast } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
import { cssInject } from '../../runtime/styles'
import { loadInvitations } from '../neighbours'
import { dayTitle } from '../robots-pool'
import { idsOf } from '../topic/records'
import { DirectorTools, upgradeLimits } from './director'
import { HeadLine } from './line'
import { MyBlock } from './my-block'
import { Partners } from './partners'
import { PrizeLine } from './prize'
import { Registration } from './registration'
import { backLocation, canAdmin, canRegNow, isFinished, isReged } from './rules'
import { Tournament } from './tournament'
import { PageViews } from './views'

/**
 * Adds to the loader's types only; nothing of this remains at run time.
 */
declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/tourhead': unknown
  }
}

/** The head of a tournament's page: <ozu-tourhead data-tourid="77"></ozu-tourhead>. Each tournament is built anew. */
export class Tourhead extends LiveComponent {
  static readonly observedAttributes = ['data-tourid']

  /**
   * Undefined while the element has no usable id or is out of the document; the getters below then
   * answer false.
   */
  tour: Tournament | undefined
  private line: HeadLine | undefined
  private easyReg: unknown

  get isFinished(): boolean {
    return this.tour !== undefined && isFinished(this.tour.state)
  }
  get isReged(): boolean {
    return this.tour !== undefined && isReged(this.tour.state)
  }
  get canRegNow(): boolean {
    return this.tour !== undefined && canRegNow(this.tour.state)
  }

  checkTourReg(): void {
    this.tour?.changed()
  }

  setEasyReg(value: unknown): void {
    // Compared by identity, so that setting the same value again does not set off a redraw.
    if (value === this.easyReg) return
    this.easyReg = value
    this.checkTourReg()
  }

  retitle(): void {
    const { tour } = this
    // Where each page has a header of its own, those behind must not write into it.
    if (!tour || (env.ROUTING && !this.closest('[data-swipetop]'))) return
    const { full } = tour.state
    const day = dayTitle(full)
    const title = day ?? full.title
    const notime = day !== undefined || Boolean(full.given.championship)
    // The title follows the given fields and so replaces theirs. A day title or a championship
    // adds "notime"; without any title nothing is fired.
    if (title) Bus.fire('settitle', { type: 'tour', ...full.given, title, ...(notime && { notime }) })
  }

  /** Asks for room for more participants. */
  async upgrade({ target }: Event): Promise<void> {
    if (this.tour) await upgradeLimits(this.tour, target as Element)
  }

  /** Shows directors who has lost the connection: "101 102". */
  parseOffliners(text: string): void {
    if (this.tour && (env.DEBUG || canAdmin(this.tour.state))) this.line?.showOffliners(idsOf(text))
  }

  attributeChangedCallback(): void {
    // The browser also calls this while the element is being created, before it is built or
    // connected; onLive reads the attribute itself later.
    if (this.isBuilt && this.isConnected) this.setTour(this.dataset.tourid ?? '')
  }

  protected override onLive(): void {
    // Hides an element that has no tournament yet, but never reveals one that is already hidden.
    this.hidden ||= !this.tour
    this.setTour(this.dataset.tourid ?? '')
  }

  protected override onDead(): void {
    this.setTour('')
  }

  private setTour(id: string): void {
    // An absent tournament equals the empty id, so repeated calls without a tournament end here.
    if (id === (this.tour?.id ?? '')) return
    // The scope ends before the children go, so that the old parts stop their work before they are
    // replaced. The id "0" is treated as none.
    this.tour?.scope.end()
    this.hidden = true
    this.replaceChildren()
    this.tour = id && id !== '0' ? new Tournament(id) : undefined
    if (this.tour) this.assemble(this.tour)
  }

  /**
   * The order follows what the parts need: the views go to the line and to the user's own block,
   * and the partners to the registration, so both must exist first.
   */
  private assemble(tour: Tournament): void {
    const views = new PageViews(tour, this)
    const partners = new Partners(tour)
    const registration = new Registration(tour, partners, this)
    const prize = new PrizeLine(tour)
    const line = (this.line = new HeadLine(tour, views, new DirectorTools(tour), prize))
    const mine = new MyBlock(tour, registration, views)
    this.append(line.element, mine.block, partners.lookers, mine.panel, partners.blocks, mine.teamBar, prize.element)

    // The head stays hidden until the stylesheet is there and a phase is known. The change
    // reported after loading makes the watcher below look again, as no other event need follow.
    let isStyled = false
    void cssInject('tour').then(() => {
      isStyled = true
      tour.changed()
    })
    // The method is passed without its object, so it has to work unbound.
    void loadInvitations().then(tour.changed)
    tour.watch(() => {
      this.hidden = !tour.state.phase || !isStyled
      this.dataset.phase = tour.state.phase
      this.toggleAttribute('data-missing', tour.isMissing)
    })
    tour.on('full', () => this.described(tour))
    tour.on('toast', value => toast(inlineContent(readText(value))))
    tour.on('error', value => {
      // Tied to the tournament's scope, so that the way out belongs to this tournament and not to
      // a later one in the same element.
      if (value) void front().open(leaveMissing, { within: tour.scope, at: this })
    })
  }

  private described({ id, state }: Tournament): void {
    // On a domain with a root of its own, a tournament that leads back elsewhere is left at once,
    // before title or back path are touched.
    const root = env.domainData?.root
    if (root && state.full.given.back !== root) {
      goLocation('')
      return
    }
    const page = this.closest<HTMLElement>('.sheet_page, .room') ?? this.parentElement
    const back = backLocation(state, name => wsGate.getMap('aliases.all')?.has(name) === true)
    // The attribute is removed when there is no way back, since the page element can still carry
    // that of the tournament before.
    if (back) page?.setAttribute('data-backpath', back)
    else page?.removeAttribute('data-backpath')
    // An error while setting the title is reported together with the data that led to it, and does
    // not reach whoever announced the event.
    try {
      this.retitle()
    } catch (failure) {
      reportFailure(failure, `setFull ${id}: ${JSON.stringify(state.full.given)}`)
    }
  }
}

/** Only who looks at the page of a tournament that has gone is led away. */
async function leaveMissing(): Promise<void> {
  Bus.fire('settitle', '{Tournamentnotfound}')
  toast('{Tournamentnotfound}', 'long')
  Bus.fire('golocation', '')
}

// Elements already in the document are upgraded during this call, so the class must be complete by
// then.
customElements.define('ozu-tourhead', Tourhead)
