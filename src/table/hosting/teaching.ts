import { markup } from '../../base/markup'
import { flagOf, readText, recordOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { setContent, setLabel } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { makeVisible } from '../../runtime/kit/elements'
import type { Game } from '../game'
import type { OperatorSecret } from '../parts/operating'
import type { Routes } from '../routes'
import { Pupils } from './pupils'

const RECORDS = {
  paused: flagOf,
  /** Its title without the count of deals. */
  dealset: (raw: unknown) => readText(recordOf(raw).title).replace(/\s*\(\s*\d+\s*\/\s*\d+\s*\)\s*$/, ''),
}
const STARTS = ['start', 'continue', 'dostartdeal']

/** The teacher's panel: start and pause, taking back, the choice of deals. */
export class Teaching implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  readonly parts: readonly object[]
  /** The table waits for the teacher to let it go on. */
  private pending: OperatorSecret | undefined
  private isPaused = false
  private dealset = ''
  private choice = ''
  private readonly face = document.createElement('ozu-person')

  constructor(private readonly game: Game) {
    this.parts = [new Pupils(game)]
  }

  start(): void {
    const { areas, undo } = this.game
    areas.find('.tundo').onclick = () => void undo.takeBack()
    areas.find('.tpause').onclick = () => void this.pauseClick()
    areas.find('.tdeals').onclick = () => this.game.kind.selectBoards?.()
    areas.find('.teacherface').append(this.face)
    this.check()
  }

  route_paused(isPaused: boolean): void {
    this.isPaused = isPaused
    this.check()
  }

  route_dealset(title: string): void {
    // The chosen deals have run out, or others were chosen in another window.
    if (this.dealset && title !== this.dealset) this.choice = ''
    this.dealset = title
    this.check()
  }

  watch_dealschoice(name: string): void {
    this.choice = name
    this.check()
  }

  watch_opsecret(secret: OperatorSecret): void {
    this.pending = STARTS.includes(secret.action) ? secret : undefined
    this.check()
  }

  private readonly check = (): void => {
    const { areas, operating, roles, info, phase, seats, banner } = this.game
    const { pending, isPaused } = this
    const isTeaching = operating.isLesson && roles.isTeacher
    void makeVisible(areas.teachingPanel, isTeaching)
    if (!isTeaching) return
    Object.assign(this.face.dataset, { id: info.gameInfo.teacher, size: 48, caption: 'none' })
    ;(areas.find('.tdeals') as HTMLButtonElement).disabled = !roles.choosesDeals
    setContent(
      areas.find('.tdeals'),
      markup`<span class="ellipsis">${this.choice || this.dealset || '{Randomboards}'}</span>`,
    )

    const button = areas.find('.tpause') as HTMLButtonElement
    const waits = pending !== undefined || isPaused
    const caption = pending && (pending.text || (pending.action === 'start' ? '{Start}' : '{Continue}'))
    button.hidden = !pending && !phase.inprogress
    button.disabled = seats.realPlayers < (pending?.needplayers ?? 0)
    button.classList.toggle('default', waits && !button.disabled)
    button.classList.toggle('round', !pending)
    const hint = button.disabled
      ? `{Table_needplayers}: ${pending?.needplayers}`
      : (caption ?? (isPaused ? '{Continue}' : '{Pause}'))
    setLabel(button, hint, 'title')
    // Whoever speaks to the page calls the button by its caption.
    setLabel(button, button.disabled && caption ? `${caption}. ${hint}` : hint, 'aria-label')
    setContent(
      button,
      markup`${icon(waits ? 'play' : 'pause')}${caption && markup`<span class="tcaption">${caption}</span>`}`,
    )
    if (!pending) return
    banner.giveWay(true)
  }
  route_game = this.check
  onrightschanged = this.check
  route_state = this.check
  route_players = this.check

  private async pauseClick(): Promise<void> {
    const { pending } = this
    const { commands, moments } = this.game
    const within = moments.deal
    if (!pending) return void commands.send(this.isPaused ? 'resume' : 'pause', undefined, { within })
    this.pending = undefined
    this.check()
    const board = pending.action === 'dostartdeal' ? ` nextdealno=${pending.nextdealno}` : ''
    if (!isRefusal(await commands.send('opcmd', pending.action + board, { within })) || within.ended) return
    this.pending ??= pending
    this.check()
  }
}
