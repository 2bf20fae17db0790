/*
 * Builds the card at the head of a tournament page, with phase, countdown, counters and controls
 * in one line and the organiser's text and offline players below it. The constructor assembles the
 * elements once. After that a watch on the tournament leads to draw, which reads the whole state
 * afresh and updates the same elements in place. The offline list is not read from that state, so
 * it comes in separately through showOffliners.
 */
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { encodeText } from '../../base/text'
import { inlineContent } from '../../lang/clean-inline'
import { CounterElement } from '../../lobby/counter'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { iconButton, person, put } from '../drawing'
import type { DirectorTools } from './director'
import type { PrizeLine } from './prize'
import { clockMoment, isFinished, isRegistration, isRunning, isWaiting, phaseLabel } from './rules'
import { Sharing } from './sharing'
import type { Tournament } from './tournament'
import type { PageViews } from './views'

/**
 * Milliseconds before the checkpoint during which the phase label shines. The span is 24 times
 * LOOK_EVERY, so the periodic look falls into it many times.
 */
const LAST_CALL = 120_000
/** How often what depends on the time left is looked at. */
const LOOK_EVERY = 5000

/** Milliseconds until the clock's checkpoint; below zero when it has passed, or when there is none. */
export const timeLeft = ({ state, clock }: Tournament): number => clockMoment(state) + env.TIMESERVERDIFF - clock.now()

/** Phase, clock, counts and the controls beside them; under them the organiser's short word. */
export class HeadLine {
  readonly element = construct('.tourcard')
  private readonly line = construct('.tourline', this.element)
  private readonly phase = construct('.phase.hideempty[role=status]', this.line)
  private readonly time = construct('.time.flexline', this.line)
  private readonly clock = document.createElement('ozu-timer')
  private readonly counters = construct('.counters')
  private readonly tables = construct('span.tables.hideempty', this.counters)
  private readonly people = construct('span.people', this.counters)
  private readonly peopleLabel = construct('span.flexline', this.people)
  private readonly count = this.people.appendChild(new CounterElement())
  private readonly link = construct('button.rankinglink[type=button]')
  private readonly info = construct('.shortinfo.hideempty', this.element)
  private readonly offline = construct('span.hideempty', this.counters)
  private readonly offliners = construct('.offliners.hideempty', this.element)

  constructor(
    private readonly tour: Tournament,
    private readonly views: PageViews,
    director: DirectorTools,
    prize: PrizeLine,
  ) {
    // The press handler names sharing inside its own initialiser. That works because the arrow
    // function runs on a press, long after the constant is assigned.
    const sharing = new Sharing(
      tour,
      iconButton('share', '{Share}', 'invite', () => void sharing.invite()),
    )
    const controls = construct('.controls')
    Object.assign(this.clock.dataset, { stopwatch: '1', visibility: 'running' })
    this.time.append(this.clock, director.buttons['1m'])
    controls.append(this.link, director.buttons.robots, director.buttons.muteroom, prize.control, sharing.button)
    this.line.append(this.counters, controls)
    this.link.onclick = this.counters.onclick = () => views.showRanking()
    tour.watch(() => this.draw())
    // Passing time alone changes no state, yet the shining label depends on it. Without this tick
    // the label would wait for the next unrelated change.
    tour.scope.add(tour.clock.every(LOOK_EVERY, tour.changed))
  }

  /**
   * Takes the full list each time and replaces what was shown: three ids give a count of 3 and
   * three faces, an empty list clears both.
   */
  showOffliners(ids: readonly string[]): void {
    put(this.offline, ids.length > 0 ? `{Offline}: ${ids.length}` : '')
    put(this.offliners, markup`${ids.map(id => person(id, { size: 24, layout: 'row', caption: 'first' }))}`)
  }

  private draw(): void {
    const { state } = this.tour
    const left = timeLeft(this.tour)
    this.line.classList.toggle('running', isRunning(state))
    this.line.classList.toggle('registered', state.isConfirmed)
    put(this.phase, phaseLabel(state))
    // The lower bound matters because timeLeft goes below zero without a checkpoint. With 90000
    // left the label shines; with 120000 or -5 it does not.
    this.phase.classList.toggle('shining', isRegistration(state) && left > 0 && left < LAST_CALL)
    const moment = clockMoment(state)
    this.time.hidden = !moment || isFinished(state)
    const wanted = { to: String(moment || ''), dir: this.time.hidden ? '0' : 'auto' }
    // Draws come often, so an attribute is written only when its value differs. Even an equal
    // write would notify a custom element that observes the attribute. Dataset values are strings,
    // hence the String call above.
    for (const [name, value] of Object.entries(wanted))
      if (this.clock.dataset[name] !== value) this.clock.dataset[name] = value
    put(this.link, this.views.link)
    this.link.hidden = !this.views.link
    this.drawCounters()
    this.drawInfo()
  }

  private drawCounters(): void {
    const { state } = this.tour
    const { full, count, tables } = state
    this.counters.hidden = isFinished(state)
    put(this.tables, isRunning(state) && tables ? `{Tables}: ${tables}` : '')
    this.people.hidden = count === 0
    put(this.peopleLabel, full.isTeams ? '{Teams}:' : markup`${icon(full.isPairs ? 'users' : 'person')}`)
    this.count.setContent(count)
  }

  private drawInfo(): void {
    const { state } = this.tour
    this.info.hidden = !isWaiting(state)
    put(this.info, inlineContent(state.brief || state.shortinfo))
    // The line prefers the brief, while the popup carries the long text, so the latter is
    // converted separately. When it comes as an object with html, it is reduced to plain text
    // first.
    const whole = inlineContent(state.shortinfo)
    const text = typeof whole === 'string' ? whole : plainOf(whole.html)
    if (!text) delete this.info.dataset.popupinfo
    else Object.assign(this.info.dataset, { title: state.full.name, popupinfo: encodeText(text) })
  }
}

/**
 * Line breaks are turned into newlines before parsing because textContent leaves no trace of a br
 * element: "a<br>b" gives two lines instead of "ab". Only this exact spelling is replaced.
 */
const plainOf = (html: string) =>
  new DOMParser().parseFromString(html.replaceAll('<br>', '\n'), 'text/html').body.textContent
