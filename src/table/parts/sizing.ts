import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import type { Game } from '../game'

export type ResizeListener = (cause?: ResizeObserverEntry) => void

const SETTLE_MS = 500
const NOT_READY_MS = 1000
/** The pauses between the checks of the hands' sizes, the longer the less has changed. */
const SELF_CHECKS = [200, 500, 2000, 30_000]
/** A table lower than this many lines of text, or narrower than this many cards, is tiny. */
const TINY = { lines: 25, cards: 8 }

/** Measures the play zone, and tells those who lay out by measure when it has changed. */
export class Sizing {
  tiny = false
  contentRect: DOMRectReadOnly | undefined
  /** The zone has been measured. */
  resized = false
  private size = ''
  /** The seats were laid out since the last pass. */
  private isStale = false
  private readonly listeners = new Set<ResizeListener>()
  private stopRetry: End | undefined
  private stopWaiting: End | undefined
  private stopSelfCheck: End | undefined
  private readonly idlePass = () => this.pass()

  constructor(private readonly table: Pick<Game, 'areas' | 'hands' | 'scope' | 'clock' | 'idle' | 'isPreview'>) {}

  start(): void {
    const { areas, scope, hands } = this.table
    const observer = new ResizeObserver(entries => this.resizeObserve(entries.at(-1)!))
    observer.observe(areas.playZone)
    scope.add(() => observer.disconnect())
    scope.add(Bus.on('onresume', () => hands.all.forEach(hand => hand.sizeControl())))
  }

  /** Tells the styles how tall the sheet before or after a game is, so that a board can make room for it. */
  measureSheets(): void {
    const { playZone, gameBrief, postGameBrief } = this.table.areas
    const sheets = [gameBrief, postGameBrief]
    const observer = new ResizeObserver(() =>
      playZone.style.setProperty('--sheet-height', `${Math.max(...sheets.map(sheet => sheet.offsetHeight))}px`),
    )
    for (const sheet of sheets) observer.observe(sheet, { box: 'border-box' })
    this.table.scope.add(() => observer.disconnect())
  }

  addResizeListener(listener: ResizeListener): End {
    this.listeners.add(listener)
    if (this.resized) this.table.idle(() => this.listeners.has(listener) && listener())
    return () => void this.listeners.delete(listener)
  }

  private resizeObserve(entry: ResizeObserverEntry): void {
    this.contentRect = entry.contentRect
    this.pass(entry)
  }

  /** Asks for a pass when the page is idle. */
  request(): void {
    this.table.idle(this.idlePass)
  }

  checkResize(ms?: number): void {
    if (ms === undefined) this.request()
    else this.table.scope.after(this.table.clock, ms, this.idlePass)
  }

  onafterlayout(): void {
    this.isStale = true
    this.request()
  }

  /** Other faces take other room. */
  route_players(): void {
    this.isStale = true
  }

  private pass(cause?: ResizeObserverEntry): void {
    const { areas, hands, isPreview } = this.table
    const { playArea, playZone, topPanel } = areas
    if (!(topPanel instanceof HTMLElement) || isPreview || playArea.getClientRects().length === 0) return
    if (!topPanel.parentElement?.clientHeight) {
      this.passAgain()
      return
    }
    const { clientWidth: width, clientHeight: height } = playZone
    if (height < width / 10 || width > playArea.clientWidth || height > playArea.clientHeight) {
      this.waitForSize(`${width}x${height}`)
      return
    }
    this.stopWaiting?.()
    this.stopWaiting = undefined
    const size = `${width}x${height}`
    if (size === this.size && !(this.isStale && hands.pack)) return
    log(`game: Resize for ${playArea.dataset.item}: ${size}`)
    this.isStale = false

    const isLow = playArea.clientHeight / Number.parseFloat(getComputedStyle(playArea).fontSize) < TINY.lines
    this.tiny = isLow
    hands.pack?.onresize(cause)
    this.tiny = isLow || width < TINY.cards * (hands.pack?.unifiedWidth ?? 0)
    playZone.classList.toggle('playsize_tiny', this.tiny)
    for (const listener of this.listeners) listener(cause)
    this.fitBrief()

    this.size = size
    this.resized = true
    hands.pack?.setDefaultSizes()
    this.passAgain()
  }

  private passAgain(): void {
    this.stopRetry?.()
    this.stopRetry = this.table.scope.after(this.table.clock, SETTLE_MS, this.idlePass)
  }

  private waitForSize(size: string): void {
    if (this.stopWaiting) return
    log(`game: Not ready to recalc, wait 1s: ${size}`)
    this.stopWaiting = this.table.scope.after(this.table.clock, NOT_READY_MS, () => {
      this.stopWaiting = undefined
      this.pass()
    })
  }

  /** The brief before the game stays clear of the faces at the sides. */
  readonly fitBrief = (): void => {
    const { playZone, gameBrief } = this.table.areas
    const zone = playZone.getBoundingClientRect()
    if (!zone.width) return
    const reaches = [...playZone.querySelectorAll('.play_avatar:not(.boardplayer *)')]
      .map(avatar => avatar.getBoundingClientRect())
      .filter(({ left, right }) => Math.min(left - zone.left, zone.right - right) < zone.width / 4)
      // A face on the right has its name between itself and the edge.
      .map(({ left, right }) => Math.min(right - zone.left, zone.right - left))
    gameBrief.style.maxWidth = `${Math.floor(Math.max(160, zone.width - 2 * (Math.max(0, ...reaches) + 4)))}px`
  }

  /** Has the hands check their sizes now, and then again and again. */
  sizeCheck(): void {
    this.selfCheck(-1)
  }

  private selfCheck(last: number): void {
    const { hands, scope, clock } = this.table
    this.stopSelfCheck?.()
    const hasChanged = hands.all.map(hand => hand.sizeControl()).some(Boolean)
    const step = hasChanged ? 0 : Math.min(last + 1, SELF_CHECKS.length - 1)
    this.stopSelfCheck = scope.after(clock, SELF_CHECKS[step]!, () => this.selfCheck(step))
  }
}
