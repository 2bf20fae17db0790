/*
 * Lists the participants of one tournament and redraws as its topic changes. Setting the
 * tournament id subscribes to the topic; records, attributes, screen width and scrolling all lead
 * to a delayed draw, which reads the topic's state afresh, turns it into units and reuses the
 * elements already shown. Going out of view releases the topic but leaves a filled list standing,
 * while another id clears everything first.
 */
import { Bus } from '../../base/bus'
import { asWritten, type Markup, markup } from '../../base/markup'
import { isFriend } from '../../core/core'
import { readPhase } from '../../core/entering'
import { User } from '../../core/users/user'
import { session } from '../../gate/session'
import type { Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { rootOf, scrollerOf } from '../../lobby/tables/scroller'
import { type Held, LiveComponent, listening } from '../../people/live-component'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { fillMagicIMG } from '../../runtime/pictures/images'
import { dress } from '../../runtime/styles'
import { arrange, type PersonLook, person, put } from '../drawing'
import { readRobots, readTour } from '../topic/records'
import { type Unit, unitsOf } from './units'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/participants': unknown
  }
}

/** The records that tell who is listed. */
const LISTING = /^(?:full|phase|entries|pending|lobby|p|placing|participant_.+)$/
const WIDE = '(min-width: 900px)'

/** Thousands may take part: so many are listed at a time, more when the end of the list comes near. */
const STEP = 120
/**
 * Widens the observed area, so the end of the list counts as reached 600px before it scrolls into
 * view.
 */
const NEAR = '600px'

/**
 * The table view wins over the width. Otherwise the width is measured at each call, which is why a
 * change of the media query has to trigger a redraw.
 */
export function personView(isTable: boolean): PersonLook {
  if (isTable) return { layout: 'row', size: 48, caption: 'full' }
  return matchMedia(WIDE).matches
    ? { layout: 'column', size: 96, caption: 'full' }
    : { layout: 'column', size: 48, caption: 'none' }
}

/** Who takes part in a tournament: <ozu-participants data-tourid="77"></ozu-participants> */
export class ParticipantsElement extends LiveComponent {
  static readonly observedAttributes = ['data-tourid', 'data-show', 'data-view']
  static override observeVisibility = true

  private tourid = ''
  private topic: Subscription | undefined
  /**
   * The elements of the last draw by unit key, so that a redraw updates them instead of building
   * new ones.
   */
  private readonly shown = new Map<string, HTMLElement>()
  private teamBar: HTMLElement | undefined
  private reach = STEP
  private readonly end = construct('.end')
  private endWatch: IntersectionObserver | undefined
  private readonly drawNow = () => this.draw()
  private readonly redraw = () => Bus.delay(this.drawNow)

  /**
   * Attributes set before the element is built or connected are ignored here; onLive reads them
   * from the dataset anyway.
   */
  attributeChangedCallback(): void {
    if (this.isBuilt && this.isConnected) this.onLive()
  }

  protected override onLive(): void {
    dress(this, 'tour')
    this.sub('width', () => listening(matchMedia(WIDE), 'change', this.redraw))
    this.sub('end', () => this.watchEnd())
    const tourid = this.dataset.tourid ?? ''
    if (tourid !== this.tourid) {
      // The order matters: onDead empties tourid and the old list, so the new id must be set after
      // it, and onVisible subscribes only when an id is set.
      this.onDead()
      this.tourid = tourid
      this.onVisible()
    }
    this.redraw()
  }

  protected override onDead(): void {
    this.unsub('event')
    // Forgetting the id makes the next onLive see a change, even for the same tournament, and so
    // subscribe again.
    this.tourid = ''
    this.reach = STEP
    this.topic = this.teamBar = undefined
    this.shown.clear()
    this.replaceChildren()
  }

  protected override onVisible(): void {
    if (!this.tourid) return
    this.topic = this.sub('event', () =>
      wsGate.subscribe(`event_${this.tourid}`, (value, record) => {
        if (record === 'robots') User.addRobots(readRobots(value))
        // Emptying the attribute runs attributeChangedCallback, hence onLive, which clears the
        // list and, having no id, subscribes to nothing.
        if (record === 'DONE' && value === 'NOTFOUND') this.dataset.tourid = ''
        else if (LISTING.test(record ?? '')) this.redraw()
      }),
    )
    this.redraw()
  }

  /** An empty list is out of view for want of entries, and must hear of the first. */
  protected override onHidden(): void {
    if (this.shown.size === 0) return
    this.unsub('event')
    // Without a topic draw returns at once, so the units on screen stay as they are until
    // onVisible subscribes again.
    this.topic = undefined
  }

  private watchEnd(): Held {
    const options = { root: rootOf(scrollerOf(this)), rootMargin: NEAR }
    const watch = new IntersectionObserver(seen => {
      // Several sightings may come in one batch; only the last tells where the marker is now. Each
      // time it is near, the reach grows by a step: 120, 240, 360.
      if (!seen.at(-1)?.isIntersecting) return
      this.reach += STEP
      this.redraw()
    }, options)
    this.endWatch = watch
    return { release: () => watch.disconnect() }
  }

  /**
   * Rebuilds the list from the topic's current state, so it does not matter which record asked for
   * the redraw or how many came before it.
   */
  private draw(): void {
    const records = this.topic?.state
    if (!records) return
    // While the head shows something else, the list waits until it is seen.
    if (this.classList.contains('autohidden')) return
    const { show: filter, view, closest } = this.dataset
    const look = personView(view === 'table')
    const isOver = isListOver(records)
    const units = isOver ? [] : unitsOf(records, filter)
    if (isOver) this.teamBar = undefined
    // Must run before the map is cleared, since drawUnit looks there for elements to reuse. With
    // 300 units and a reach of 120, the first 120 are drawn and the end marker follows; at 360 all
    // are drawn and the marker is left out.
    const elements = new Map(units.slice(0, this.reach).map(unit => [unit.key, this.drawUnit(unit, look)]))
    this.shown.clear()
    for (const [key, element] of elements) this.shown.set(key, element)
    const hasMore = units.length > elements.size
    arrange(this, [...(this.teamBar ? [this.teamBar] : []), ...elements.values(), ...(hasMore ? [this.end] : [])])
    // It tells anew whether it is near: what was added may not have filled the screen.
    this.endWatch?.unobserve(this.end)
    if (hasMore) this.endWatch?.observe(this.end)
    // Only a filtered list hides when empty, together with the ancestor that data-closest selects,
    // or alone if there is none. An unfiltered list leaves its visibility untouched.
    const around = filter !== undefined && ((closest && this.closest<HTMLElement>(closest)) || this)
    if (around) around.hidden = units.length === 0
  }

  private drawUnit(unit: Unit, look: PersonLook): HTMLElement {
    const { kind, id, cap, name } = unit
    const element = this.shown.get(unit.key) ?? construct(kind === 'team' ? 'button.unit[type=button]' : '.unit')
    Object.assign(element.dataset, { kind, participant: id }, cap && { cap })
    element.classList.toggle('pendingunit', kind === 'pending')
    element.title = name
    // Assigning the property replaces the handler of the previous draw; added listeners would pile
    // up on a reused element and keep old units.
    element.onclick = kind === 'team' ? () => this.showTeam(unit) : null
    put(element, kind === 'team' ? teamSign(unit) : members(unit, look))
    return element
  }

  /**
   * Opens the bar for a team the user does not belong to. One bar serves the whole list: a click
   * on another team only changes its data. It is put in front at once, and later draws keep it
   * there until the list is over or cleared.
   */
  private showTeam({ id, members }: Unit): void {
    if (session.uid && members.includes(session.uid)) return
    this.teamBar ??= document.createElement('ozu-teambar')
    Object.assign(this.teamBar.dataset, {
      simple: 'withcaption',
      closeable: '1',
      hideparticipants: '1',
      participant: `${this.tourid}_${id}`,
    })
    this.prepend(this.teamBar)
  }
}

/** Once single players sit at tables, or all is over, other views tell who takes part. */
function isListOver(records: Readonly<Record<string, unknown>>): boolean {
  const phase = readPhase(records.phase)
  if (phase === 'finished' || phase === 'cancelled') return true
  const { service, isPairs, isTeams } = readTour(records.full)
  // Needs "full" to have come, as without it nobody can tell single players from pairs or teams.
  // In "play" a plain tournament therefore ends the list, while one with a service, pairs or teams
  // goes on showing it.
  return (phase === 'play' || phase === 'pause') && !!records.full && !service && !isPairs && !isTeams
}

/**
 * Ids starting with "user_" appear only for friends: "user_5" is looked up as "5". Those left out
 * do not become free places; with free = 2 exactly two empty slots follow the people shown.
 */
function members({ members, free = 0, name }: Unit, look: PersonLook): Markup {
  const shown = members.filter(id => !id.startsWith('user_') || isFriend(id.slice('user_'.length)))
  const slot = markup`<span class="freeslot" style="--size:${look.size}px">${icon('personAdd')}</span>`
  return markup`<span class="members">${shown.map(id => person(id, look))}${Array.from({ length: free }, () => slot)}</span>${
    name && markup`<span class="unitname ellipsis">${asWritten(name)}</span>`
  }`
}

function teamSign({ id, name }: Unit): Markup {
  const team = User.setTeam(id)
  // A unit's own name comes first. Otherwise the caption is the name known for the team, or blank
  // while there is none.
  const title = name
    ? markup`<span class="ellipsis">${asWritten(name)}</span>`
    : markup`<span class="ellipsis" data-name="team_${id}.showname">${asWritten(team?.getShowName ?? '')}</span>`
  const picture = fillMagicIMG(team?.getPicture, { type: 'logo', origin: team?.itemid, nozoom: true, noinfo: true })
  return markup`${picture}${title}`
}

customElements.define('ozu-participants', ParticipantsElement)
