/*
 * Draws the buttons that lead from a hall into a game and hands each click to the play module,
 * which is asked for only then. Attributes say what is offered, and the session's recent companies
 * fill the group above. Going live draws everything; later attribute changes and the "recent"
 * event redraw just the part they concern. Mode buttons, the new-game button and the embedding
 * page's pool share one group, so the pool is settled first and its answer decides whether the
 * others may show.
 */
import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { phraseWith } from '../../base/text'
import { setContent } from '../../lang/phrases'
import { LiveComponent } from '../../people/live-component'
import { construct } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import { setSpinner, withSpinner } from '../../runtime/waiting'
import type { PlaySelector } from '../manager/play-button'
import { type Company, companyLabel, recentCompanies } from './companies'

/** Groups in which the page that embeds the client lets people find a game. */
interface PoolGroups {
  mount(container: HTMLElement, id: string): { destroy(): void } | undefined
}

declare global {
  var ozuPoolGroup: PoolGroups | undefined
  interface HTMLElementTagNameMap {
    'ozu-hallbuttons': OzuHallButtons
  }
}

const MODES: Readonly<Record<string, string>> = { friends: '{Withfriends}', robots: '{Withrobots}' }
const POOL_RETRY = 300

/**
 * The ways into a game from a hall: with a recent company, in one of the hall's modes, or at a new table.
 * <ozu-hallbuttons data-room="room_9" data-newgame="1" data-modes="friends robots"></ozu-hallbuttons>
 */
export class OzuHallButtons extends LiveComponent {
  /**
   * data-games is not among them: it is read at the click, so a change needs no redrawing.
   */
  static readonly observedAttributes = [
    'data-room',
    'data-help',
    'data-continue',
    'data-newgame',
    'data-newgame-kind',
    'data-modes',
    'data-poolgroupid',
  ]

  private readonly recent = construct('.group')
  private readonly games = construct('.group')
  private readonly newGame = construct('button.default[data-action=newgame]', this.games, () => this.playNew())
  /** The companies that have buttons; undefined: to be made again. */
  private shown: string | undefined
  /**
   * A pool whose mount gave no handle still counts as present and keeps the buttons away.
   */
  private pool: { id: string; handle: { destroy(): void } | undefined } | undefined

  protected override build(): void {
    this.newGame.hidden = true
    this.append(this.recent, this.games)
  }

  protected override onLive(): void {
    this.sub('recent', () => ({ release: Bus.on('recent', () => this.showRecent()) }))
    this.shown = undefined
    this.showModes()
    this.showCaption()
    this.showRecent()
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    // Browsers report the initial attributes before the element is connected, and report a value
    // that is set again unchanged. Neither needs work here.
    if (!this.isBuilt || before === after) return
    if (name === 'data-help') this.showHelp()
    else if (name === 'data-newgame-kind') this.showCaption()
    else if (name === 'data-room' || name === 'data-continue') {
      this.shown = undefined
      this.showRecent()
    } else this.showModes()
  }

  private get options(): { room_id: string } {
    return { room_id: this.dataset.room ?? '' }
  }

  // ---- A new game

  private showModes(): void {
    const isPooled = this.mountPool(this.dataset.poolgroupid ?? '')
    // The new-game button lies in the same group and has no data-mode, so it survives and is only
    // hidden.
    for (const button of this.games.querySelectorAll('[data-mode]')) button.remove()
    const wanted = (this.dataset.modes ?? '').split(' ').filter(Boolean)
    this.newGame.hidden = isPooled || wanted.length > 0 || this.dataset.newgame !== '1'
    if (!isPooled) {
      wanted
        .filter(mode => Object.hasOwn(MODES, mode))
        .forEach((mode, index) => {
          // The name comes from an attribute and goes into the element's description. The
          // own-property test lets only the keys of MODES through, not inherited names such as
          // "toString".
          const text = `button[data-mode=${mode}] ${MODES[mode]}`
          const button = construct(text, this.games, () => this.playMode(button, mode))
          // Counted after the filter: with "x robots" the robots button is the default one.
          button.classList.toggle('default', index === 0)
        })
    }
    this.showHelp()
  }

  /** Whether the embedding page's groups take the place of the buttons; its component may come later than they. */
  private mountPool(id: string): boolean {
    if (id === (this.pool?.id ?? '')) return !!this.pool
    if (id && !globalThis.ozuPoolGroup) {
      // Until the page's component exists, the answer true keeps the buttons away and showModes
      // looks again after 300 ms. This ends when the element has left the page.
      setTimeout(() => this.isConnected && this.showModes(), POOL_RETRY)
      return true
    }
    this.pool?.handle?.destroy()
    this.pool = id ? { id, handle: globalThis.ozuPoolGroup?.mount(this.games, id) } : undefined
    return !!this.pool
  }

  private showCaption(): void {
    setContent(this.newGame, this.dataset.newgameKind === 'teaching' ? '{Studytable}' : '{Newgame}')
  }

  private showHelp(): void {
    const { help = '' } = this.dataset
    for (const button of this.querySelectorAll<HTMLElement>('button')) {
      // Without data-help this gives "hall.robots", "hall.newgame" or "hall.continue"; the mode
      // goes before the action.
      button.dataset.help = `${help || 'hall'}.${button.dataset.mode ?? button.dataset.action}`
    }
  }

  private playNew(): void {
    const { room, games, newgame, newgameKind } = this.dataset
    log(`hall: new game in ${room} (${games || 'default game'})`)
    if (newgame !== '1') return
    const isTeaching = newgameKind === 'teaching'
    void play(this.newGame, selector => (isTeaching ? selector.playTeaching(this.options) : this.selectGame(selector)))
  }

  private playMode(button: HTMLElement, mode: string): void {
    log(`hall: ${mode} game in ${this.dataset.room}`)
    // Only robots have a call of their own; friends take the same way as a plain new game.
    const isAlone = mode === 'robots'
    void play(button, selector => (isAlone ? selector.playRobots(this.options) : this.selectGame(selector)))
  }

  private selectGame(selector: PlaySelector): unknown {
    return selector.selectGame(this.dataset.games || coreParams().defaultgame, this.options)
  }

  // ---- Once more with the same people

  private showRecent(): void {
    const { continue: wanted } = this.dataset
    // "none" gives 0 and "3" gives 3; a missing attribute, "0" and "-2" all give 1.
    const count = wanted === 'none' ? 0 : Math.max(1, Number(wanted) || 1)
    const companies = recentCompanies(count)
    const keys = companies.map(({ key }) => key).join(' ')
    // The same companies in the same order keep their buttons. An empty list is '', which differs
    // from undefined, so a forced redraw still clears the group.
    if (keys === this.shown) return
    this.shown = keys
    this.recent.replaceChildren()
    // Each call places its button before it first waits, so the order holds however late the names
    // come, and showHelp below finds them all.
    for (const company of companies) void this.addRecent(company)
    this.showHelp()
  }

  private async addRecent(company: Company): Promise<void> {
    const button = construct('button[data-action=continue]', this.recent, () =>
      play(button, selector => selector.continueCompany(company.record, this.options)),
    )
    setSpinner(button, 'company')
    const label = await companyLabel(company)
    // A newer list may have replaced the button while the names were loading.
    if (!button.isConnected) return
    setSpinner(button, false)
    setContent(button, label ? phraseWith('Continuewith', label) : '{Continue}')
  }
}

/**
 * The spinner covers both the loading of the module and the start itself; without the module the
 * click ends quietly.
 */
async function play(button: HTMLElement, start: (selector: PlaySelector) => unknown): Promise<void> {
  await withSpinner(button, async () => {
    const selector = await loadModule('mods/play')
    if (selector) await start(selector)
  })
}

customElements.define('ozu-hallbuttons', OzuHallButtons)
