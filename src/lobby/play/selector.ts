/*
 * Runs the window in which the user picks a hall and then one of its queues or tables. What is on
 * view comes from `draw`, which reads the halls, the registry and the current hall afresh; clicks
 * call it directly, while registry changes, sign-in and private records go through `redraw`.
 * Drawing also settles the subscriptions: queues on view are subscribed while the window is open,
 * and hiding it drops them all. `changeHall` only sets the choice, so it has to come before `show`
 * for the window to open on that hall.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import { stored } from '../../base/storage'
import { fillMine } from '../../core/me/owner'
import { core } from '../../core/state'
import { selectgame } from '../../forms/tools'
import { commandLine, nested, single } from '../../gate/protocol/command-line'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, hide } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import { getHiresIcon } from '../../runtime/pictures/addresses'
import { cssInject } from '../../runtime/styles'
import { hallName } from './definition'
import { type Hall, halls } from './halls'
import { selectGame } from './pickers'
import type { Reger } from './reger'
import type { Registry } from './registry'
import { RegerTile } from './tile'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "friends": the selector lists new tables in place of queues. */
    playtype: string
    /** The hall that the user last clicked, and the one last shown for any reason. */
    playhall: string
    lastregerhall: string
  }
}

const BODY = markup`<div class="hallbar" role="group" aria-label="{Selectgame}"></div>
  <div class="regers"></div><p class="noqueues" hidden>{Noqueues}</p>
  <div class="controls">
    <button type="button" class="iosclose" data-closeselect="close">{Close}</button>
    <button type="button" data-playtype="friends">${icon('users')}{Withfriends}</button>
    <button type="button" class="teaching" hidden>🧙{Teaching}</button>
    <label class="availability" hidden><input type="checkbox">{Expert}. {Availabletoplay}</label>
  </div>`

/** The window in which the user chooses a hall, and in it a queue or a table of their own. */
export class SelectorWindow {
  /**
   * Has to stay above `friends` and `expert`: fields are initialised in the order they are
   * written, and those two search this window through `part`.
   */
  private readonly window = makeBigWindow(
    { id: 'selectplay', title: '{Play}', fullsize: true, closeonclick: 'empty' },
    BODY,
  )
  private readonly friends = this.part<HTMLButtonElement>('[data-playtype]')
  private readonly expert = this.part<HTMLInputElement>('.availability input')
  private readonly buttons = new Map<Hall, HTMLElement>()
  /**
   * One tile per entry, kept between draws, so that the same holder elements come back and `draw`
   * can tell whether the list has changed.
   */
  private readonly tiles = new Map<Reger, RegerTile>()
  /**
   * Read once, when the window is built; a later change of the stored value does not switch this
   * window over.
   */
  private readonly listsTables = stored.get('playtype') === 'friends'
  /**
   * A hall fixed by the parameters wins over the one last clicked. If neither names a known hall
   * this is undefined, and `drawHalls` takes the first hall on offer.
   */
  private current = halls.get(coreParams().onehall ?? stored.get('playhall') ?? '')
  private lastHall = stored.get('lastregerhall')
  private isDue = false
  /** The mark shows what the user has just said, until the service has taken it or not. */
  private isTelling = false

  constructor(private readonly registry: Registry) {
    registry.onchange = this.redraw
    this.window.onHide = () => this.subscribeShowed([])
    this.friends.onclick = () => this.playFriends()
    this.part('.teaching').onclick = () => void teach()
    this.expert.onchange = () => void this.tellAvailable(this.expert.checked)
    this.part('.hallbar').hidden = !!coreParams().onehall
    // Locks, fees and waits depend on who the user is and what they have.
    Bus.on('loggedin', this.redraw)
    wsGate.subscribePrivate(this.redraw)
    Bus.on('hallchanged', id => {
      // While the window is open, a hall change elsewhere must not override what the user is
      // choosing in it.
      if (halls.has(hallName(id)) && !this.window.open) this.lastHall = hallName(id)
    })
  }

  /** A room with a hall of its own shows that one; elsewhere the user finds the hall that they last saw. */
  changeHall(id: string): void {
    this.selectHall(halls.get(hallName(id)) ?? halls.get(this.lastHall ?? ''))
  }

  async show(): Promise<void> {
    await cssInject('reger')
    this.draw()
    await this.window.show()
    // The first draw fills the window before it appears, but a closed window gets no subscriptions
    // and `redraw` ignores it. This second draw subscribes the queues on view and catches up on
    // whatever was skipped meanwhile.
    this.draw()
    if (this.current) this.buttons.get(this.current)?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }

  private part<E extends HTMLElement>(selector: string): E {
    return this.window.querySelector<E>(selector)!
  }

  /**
   * Tells whether the current hall changed. Choosing the same hall again still records it as the
   * last one shown but returns false; where the parameters fix one hall, nothing is recorded at
   * all.
   */
  private selectHall(hall: Hall | undefined): boolean {
    if (!hall || coreParams().onehall) return false
    this.lastHall = hall.id
    stored.set('lastregerhall', hall.id)
    if (hall === this.current) return false
    this.current = hall
    return true
  }

  /** A burst of records is drawn once. */
  private readonly redraw = (): void => {
    if (this.isDue || !this.window.open) return
    this.isDue = true
    queueMicrotask(() => {
      // Cleared before drawing, so that a change arriving during the draw can schedule another
      // one.
      this.isDue = false
      this.draw()
    })
  }

  private draw(): void {
    // Comes first because it may replace `current`, on which the rest of the draw depends.
    this.drawHalls()
    const shown = [...(this.current?.members ?? [])]
      .filter(reger => this.shows(reger))
      .sort((a, b) => a.order - b.order)
    const holders = shown.map(reger => {
      const tile = this.tiles.get(reger) ?? new RegerTile(reger)
      this.tiles.set(reger, tile)
      tile.draw()
      return tile.holder
    })
    const list = this.part('.regers')
    const isSame = holders.length === list.childElementCount && holders.every((each, at) => each === list.children[at])
    // Replacing the children takes even unchanged tiles out of the page and puts them back, which
    // would lose the focus, so it is done only when the tiles or their order differ.
    if (!isSame) list.replaceChildren(...holders)
    // An empty list is shown as busy while the registry still waits for entries; the notice that
    // there are no queues appears only after that.
    const isAwaited = shown.length === 0 && this.registry.isAwaited
    list.ariaBusy = String(isAwaited)
    this.part('.noqueues').hidden = shown.length > 0 || isAwaited
    this.friends.disabled = !this.current?.createGameSelect.length
    this.part('.teaching').hidden = !env.LOCALTEST || this.current?.id !== 'draughts'
    this.part('.availability').hidden = !core.expert
    if (!this.isTelling) this.expert.checked = core.expert?.available === true
    this.subscribeShowed(this.window.open ? shown : [])
  }

  private shows({ makesTable, active, order, params }: Reger): boolean {
    // `onlyclubs` counts as soon as it is present, whatever its value.
    const isForClubs = params.teamOnly || params.onlyclubs !== undefined
    return makesTable === this.listsTables && active && order !== -1 && !isForClubs && (!params.testers || env.TESTER)
  }

  private drawHalls(): void {
    const offered = [...halls.values()].filter(hall => hall.regers.length + hall.createGameSelect.length > 0)
    // A hall that the user once clicked is kept even while it has nothing to offer; without such a
    // click the first hall on offer takes its place.
    if (!this.current || (!stored.get('playhall') && !offered.includes(this.current))) this.current = offered[0]
    for (const hall of halls.values()) {
      // Halls without an offer get a button too, a hidden one, so each keeps its place in the bar
      // when it gains something later.
      const button = this.buttons.get(hall) ?? this.addButton(hall)
      button.hidden = !offered.includes(hall)
      button.classList.toggle('selected', hall === this.current)
      button.ariaPressed = String(hall === this.current)
    }
  }

  private addButton(hall: Hall): HTMLElement {
    const button = construct('button.hall[type=button]', this.part('.hallbar'), () => {
      if (this.selectHall(hall)) stored.set('playhall', hall.id)
      this.draw()
    })
    button.dataset.hall = hall.id
    setContent(
      button,
      markup`<img class="sign" src="${getHiresIcon(hall.icon, 128)}" alt="" loading="lazy">${hall.title}`,
    )
    this.buttons.set(hall, button)
    return button
  }

  private subscribeShowed(shown: readonly Reger[]): void {
    // Goes through all queues, not just the shown ones, so those that left the view are
    // unsubscribed. When the window lists tables, no queue is subscribed.
    for (const queue of this.registry.queues.values()) queue.subscribe(!this.listsTables && shown.includes(queue))
  }

  private async tellAvailable(available: boolean): Promise<void> {
    const whose = session.uid
    this.isTelling = true
    const reply = await wsGate.sendCommand(commandLine('availabletoplay', { value: available }))
    this.isTelling = false
    // The user may have changed during the wait, and the answer then belongs to somebody else's
    // record. When nothing is written, the draw below puts the mark back to what the record says.
    if (reply.ok && session.uid === whose) fillMine('expert', { available })
    this.draw()
  }

  private playFriends(): void {
    void hide(this.window)
    void selectGame(this.current)
  }
}

async function teach(): Promise<void> {
  const game = await selectgame('draughts chess-blitz')
  if (game) await wsGate.sendPlay(commandLine('lecture', { data: nested({ game, media: single('optional') }) }))
}
