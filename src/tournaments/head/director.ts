/*
 * Gives directors their buttons on a tournament's page and carries out what these ask for. Each
 * change of the tournament redraws the buttons from the rules, which decide what is offered now;
 * the actions go out as tournament commands, HTTP requests or calls into the editor modules.
 * Clicks for robots are gathered before one request is made. The scopes of the tournament and of a
 * pending removal end the work that no longer applies. Apart from this, a function leads users to
 * the shop or a choice of models when more participants are wanted.
 */
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { hasApi } from '../../base/params'
import { place } from '../../base/place'
import { type End, Scope } from '../../base/scope'
import { siteLink } from '../../base/site-link'
import { API } from '../../core/commands/api'
import { askOnce, showRefusal, wireId } from '../../core/commands/asking'
import { listOf, numberOf, readText, recordOf } from '../../gate/read'
import { icon } from '../../runtime/icons'
import { construct, show } from '../../runtime/kit/elements'
import { askConfirm, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { goLater } from '../../runtime/shell/front'
import { shopping } from '../../runtime/shopping'
import { setSpinner, toggleDisabled } from '../../runtime/waiting'
import { iconButton, put } from '../drawing'
import { loadEditor } from '../editor/choice'
import { timeLeft } from './line'
import { type DirectorTool, directorTools } from './rules'
import type { Tournament } from './tournament'

/** Clicks on the robots button that follow each other within this time make one request. */
const GATHERING = 500

/** These are done by the HTTP API, or on pages beside it. */
const BY_API = { edit: false, delete: false, clone: false, robots: false, refpage: false }

/** What directors can do: some buttons stand in the head's line, the others in the top bar. */
export class DirectorTools {
  /**
   * Keyed by tool so that drawing can set the visibility of all of them in one loop; the
   * constructor moves four into the block, and the other three are left for the head's line.
   */
  readonly buttons: Record<DirectorTool, HTMLButtonElement> = {
    '1m': construct('button.moretime[type=button][data-action=1m] +1{min}', () => this.order('1m')),
    muteroom: iconButton('sound', '{Mutetourchat}', 'muteroom', () => this.order('muteroom')),
    robots: construct('button.robots[type=button][title={Robots}]', click => this.robotsClick(click)),
    clone: iconButton('copy', '{Clonetour}', 'clone', () => this.busy('clone', () => this.clone())),
    refpage: construct('button.round[type=button][data-action=refpage] TD', () => this.openRefereePage()),
    delete: iconButton('delete', '{Tournament_removal}', 'delete', () => this.busy('delete', () => this.remove())),
    edit: iconButton('settings', '{Edittour}', 'edit', () => this.busy('edit', () => this.edit())),
  }
  private readonly block = construct('.tourtools.flexline')
  /**
   * Robots clicked for but not yet requested; robotsCount is the number the service last
   * confirmed.
   */
  private pendingRobots = 0
  private robotsCount = 0
  private stopGathering: End | undefined
  /** Until somebody has come, or the tournament has begun. */
  private deletable = new Scope()

  constructor(private readonly tour: Tournament) {
    const { clone, refpage, delete: remove, edit } = this.buttons
    this.block.append(clone, refpage, remove, edit)
    tour.watch(() => this.draw())
    tour.scope.add(() => this.block.remove())
  }

  private get offered(): Record<DirectorTool, boolean> {
    // The spread of BY_API comes last and so overrides the rules: without the API these five tools
    // are off whatever the state says.
    return { ...directorTools(this.tour.state, timeLeft(this.tour), env.LOCALTEST), ...(!hasApi() && BY_API) }
  }

  private draw(): void {
    const { buttons, robotsCount, pendingRobots, offered } = this
    const { isMuted, phase } = this.tour.state
    // Once removal is no longer offered, ending this scope also ends a confirmation that is still
    // open under it.
    if (!offered.delete) this.deletable.end()
    // Without a phase the state is not known yet, and every button stays hidden.
    for (const tool of Object.keys(buttons) as DirectorTool[]) buttons[tool].hidden = !offered[tool] || !phase
    put(buttons.muteroom, icon(isMuted ? 'soundOff' : 'sound'))
    buttons.muteroom.ariaPressed = String(isMuted)
    const robots = markup`<b>${robotsCount}</b>${pendingRobots > 0 && `+${pendingRobots}`}`
    // With 3 robots confirmed and 10 pending this shows "3+10"; with both at 0 it shows the
    // invitation to add one.
    put(buttons.robots, markup`${icon('robot')}<span>${robotsCount || pendingRobots ? robots : '+{robot}'}</span>`)
    // The top bar may not exist at the first draw, so each later draw looks again until the block
    // has a parent.
    const place = this.block.parentElement ? undefined : document.querySelector('ozu-header .tourmine')
    if (place) {
      place.append(this.block)
      void show(place)
    }
    // Loading starts as soon as editing is offered, ahead of the click.
    if (offered.edit) void loadEditor()
  }

  /**
   * The button is disabled before the action starts, so a second click cannot begin it again
   * meanwhile. The spinner is taken away on failure too, and the error goes on to the caller.
   */
  private async busy(tool: DirectorTool, act: () => Promise<unknown>): Promise<void> {
    const button = this.buttons[tool]
    button.disabled = true
    try {
      await act()
    } finally {
      setSpinner(button, false)
    }
  }

  private order(action: '1m' | 'muteroom'): Promise<void> {
    return this.busy(action, async () => {
      const reply = await this.tour.command('event', { event: this.tour.id, action })
      if (!reply.ok) showRefusal(reply)
    })
  }

  private async edit(): Promise<void> {
    setSpinner(this.buttons.edit, true)
    await (await loadModule('mods/touredit_tools'))?.edit({ tourid: this.tour.id })
  }

  private async clone(): Promise<void> {
    await (await loadEditor())?.clone(this.tour.id)
  }

  private openRefereePage(): void {
    open(siteLink(`/tour/${encodeURIComponent(this.tour.id)}/refery`), '_blank', 'noopener')
  }

  private async remove(): Promise<void> {
    const { id, state, scope } = this.tour
    // A fresh scope is needed for each attempt, because drawing may have ended the previous one.
    this.deletable = scope.child()
    // Whether removal is offered is worked out anew at the click, since the last draw may be out
    // of date.
    if (!this.offered.delete || !(await askConfirm(`🔥 {Tournament_removal}: ${id}`, this.deletable))) return
    // Taken before the request, so that goLater knows which place the user was at when it was
    // sent.
    const from = place()
    if ((await askOnce('/tourdelete', { tourid: wireId(id) })).is === 'done')
      goLater(from, readText(state.full.given.lback))
  }

  private robotsClick({ ctrlKey, metaKey }: MouseEvent): void {
    // Each click restarts the wait: three plain clicks and one with Ctrl, less than 500 ms apart,
    // make a single request for 13 robots.
    this.pendingRobots += ctrlKey || metaKey ? 10 : 1
    this.stopGathering?.()
    this.stopGathering = this.tour.scope.after(this.tour.clock, GATHERING, () => void this.requestRobots())
    this.draw()
  }

  private async requestRobots(): Promise<void> {
    const add = this.pendingRobots
    // Reset before the request is sent, so that clicks made while it runs are counted for the next
    // one.
    this.pendingRobots = 0
    toast(`{Addingrobots,${add}}`)
    const fields = { tourid: wireId(this.tour.id), add }
    // A reply with a count passes as success even without "ok".
    const outcome = await askOnce('/tour_regrobots', fields, { succeeds: ({ ok, count }) => ok || count })
    // A reply without a readable count leaves the old number standing.
    if (outcome.is === 'done') this.robotsCount = numberOf(outcome.reply.count) ?? this.robotsCount
    this.tour.changed()
  }
}

/** Asks the service what it takes to let more people in, and leads there. */
export async function upgradeLimits({ id, state }: Tournament, control: Element): Promise<void> {
  const from = place()
  let isInShop = false
  toggleDisabled(control, true)
  const fields = { tourid: wireId(id), ...state.limits }
  // The callback notes that the request was diverted to the shop; the check below then stops a
  // second window from opening.
  const reply = await API('/tour_startupgrade', fields, 'internal', { diverted: () => (isInShop = true) })
  toggleDisabled(control, false)
  // The control is released first, in any case; after that nothing more is shown to somebody who
  // has left the page.
  if (from.ended || isInShop) return
  // Without an answer nobody knows that there is something to buy.
  if (!reply) return showRefusal(reply)
  if (!reply.ok) return shopping('participants20')
  const { purchase, available, models } = reply
  // The purchase may be a text or a list of records; a list of the ids "a" and "b" becomes "a,b".
  if (purchase)
    return shopping(
      readText(purchase) ||
        listOf(purchase)
          .map(item => readText(recordOf(item).id))
          .join(','),
    )
  if (available)
    await (await loadModule('mods/tools'))?.selectFrom({ items: listOf(models).map(recordOf), doselect: true })
}
