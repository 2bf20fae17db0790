/*
 * Watches a card table for faults of its layout. Layouts, tricks and contracts restart one timer;
 * when it runs out, runAudit waits for the deal and for pending layouts, then has look measure the
 * elements and findIssues judge their rectangles. A result counts once two looks in a row agree:
 * it is kept for bug reports, logged if it differs from the last one, and reported by sampled
 * tabs. The lots drawn and the keys sent live in the tab's storage, so tables in one tab share
 * them.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import type { End, Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { tabStored } from '../../base/storage'
import { animate } from '../../runtime/animation/animate'
import { layoutPass, layoutStats } from '../../runtime/layout/layout'
import { isSeen } from '../../runtime/queries'
import { tellReports } from '../../runtime/reports/facts'
import { cssIsLoaded } from '../../runtime/styles'
import type { Cards } from '../tricks/cards'
import { coarseSize, findIssues, type Issue, type Seen, sayIssue, signatureOf } from './findings'
import { seatBoxRect, shownRect, visibleRect } from './measure'
import { POSITIONS } from './measures'
import type { Rect } from './rects'
import { hasSize, moved, overlap, rectAt, union } from './rects'

declare module '../../base/storage' {
  interface TabKeys {
    /** "1" when this tab reports faults of the layout, and blemishes. */
    layoutaudit: string
    /**
     * The lot for blemishes and for reportLayoutExtra, drawn apart from the one for faults.
     */
    layoutaudit2: string
    /** What it has reported, one a line. */
    layoutaudit_sent: string
  }
}

/**
 * Shares of tabs that report: one in five for faults, one in ten for blemishes.
 */
const RATES = { layoutaudit: 0.2, layoutaudit2: 0.1 }
const AFTER_CHANGE = 1500
/**
 * Counted from the moment of the deal, not from the last change.
 */
const AFTER_DEAL = 4200
const WHILE_BUSY = 700
const TO_CONFIRM = 1000

export type AuditInfo = ReturnType<Audit['describe']>

/** Looks at the table when it has come to rest, and tells what overlaps or is cut off. It changes nothing. */
export class Audit {
  private endWait: End | undefined
  /**
   * The result of the first look, waiting for a second one to confirm it.
   */
  private pendingAuditSignature: string | undefined
  private lastAuditSignature: string | undefined

  constructor(
    private readonly view: Pick<Cards, 'game' | 'table' | 'clock' | 'panel' | 'holders'>,
    private readonly scope: Scope,
  ) {}

  start(): void {
    if (!env.LOCALTEST) return
    const layoutAuditNow = () => this.auditLayout()
    Object.assign(globalThis, { layoutAuditNow })
    this.scope.add(() => {
      // Another audit may have put its own function there since; that one must stay.
      if (Reflect.get(globalThis, 'layoutAuditNow') === layoutAuditNow)
        Reflect.deleteProperty(globalThis, 'layoutAuditNow')
    })
  }

  onafterlayout(): void {
    this.scheduleAudit()
  }

  route_tricks(): void {
    this.scheduleAudit()
  }

  route_contract(): void {
    this.scheduleAudit()
  }

  /**
   * Forgets the unconfirmed result too, so that a look from before the change cannot confirm one
   * from after it.
   */
  scheduleAudit(): void {
    this.pendingAuditSignature = undefined
    this.runIn(AFTER_CHANGE)
  }

  /**
   * Sends a text once per kind and tab, however the text varies. auditOnce comes last because it
   * records the key as it answers.
   */
  reportLayoutExtra(text: string, kind: string): void {
    if (this.mayReport && auditLot('layoutaudit2') && auditOnce(`x|${kind}`))
      slot('bugReport')?.(`layout check: ${text}`)
  }

  /**
   * Leaves its reason for skipping on the global object, undefined when it did look, so that a
   * missing result can be explained from the console.
   */
  auditLayout(): AuditInfo | undefined {
    const layoutAuditSkip = this.reasonToSkip()
    Object.assign(globalThis, { layoutAuditSkip })
    return layoutAuditSkip ? undefined : this.describe()
  }

  describe() {
    const seen = this.look()
    const { game, table } = this.view
    const rects = [...seen.groups].map(([name, items]) => {
      const { left = 0, top = 0, width = 0, height = 0 } = union(items) ?? {}
      return [name, [left, top, width, height].map(Math.round)] as const
    })
    return {
      size: seen.panel,
      table: `${Math.round(seen.panel.width)}x${Math.round(seen.panel.height)}`,
      game: table.type,
      players: seen.players,
      compact: table.playArea.classList.contains('compacttable'),
      deck: seen.deck,
      card: [seen.card.width, seen.card.height].map(Math.round),
      opened: this.view.holders.cardHolder.flatMap(hand => (hand.isOpened() ? [hand.position] : [])),
      issues: findIssues(seen),
      rects: Object.fromEntries(rects),
      pass: layoutPass.passOf(game),
      settle: layoutStats.last,
    }
  }

  private get mayReport(): boolean {
    return !env.LOCALTEST && !env.HALVEXNEEDUPDATE && !this.view.table.newLayout
  }

  /**
   * Ends the wait before it, so at most one look is due at a time.
   */
  private runIn(ms: number): void {
    this.endWait?.()
    this.endWait = this.scope.after(this.view.clock, ms, () => this.runAudit())
  }

  private runAudit(): void {
    const { game, table, clock } = this.view
    const untilDealt = game.moments.dealAt + AFTER_DEAL - clock.now()
    // A look 1000 ms after the deal is put off by another 3200. A remainder of 200 or less is not
    // worth a new wait.
    if (untilDealt > 200) {
      this.runIn(untilDealt)
      return
    }
    // No new wait is set here: a hidden or inactive table is looked at again after its next
    // change.
    if (document.hidden || !game.isActive) return
    if (!cssIsLoaded('cards') || [...table.allCardHolders].some(holder => holder.layoutPending)) {
      this.runIn(WHILE_BUSY)
      return
    }
    const info = this.auditLayout()
    if (!info) return
    const signature = signatureOf(info.game, info.size, info.issues)
    // Only what is found twice in a row counts: the first look may have caught something on its way.
    if (signature !== this.pendingAuditSignature) {
      this.pendingAuditSignature = signature
      // When two looks differ, the newer one becomes the candidate, so a table still in motion is
      // looked at again and again until two agree.
      this.runIn(TO_CONFIRM)
      return
    }
    Object.assign(globalThis, { layoutAuditInfo: info })
    tellReports('vt_layout', () => info)
    // The facts for bug reports are renewed above even when the result is the old one; only the
    // log and the report are spared.
    if (signature === this.lastAuditSignature) return
    this.lastAuditSignature = signature
    log(`layout audit: ${sayAll(info.issues) || 'ok'} | ${info.table} ${info.game}${info.compact ? ' compact' : ''}`)
    this.reportAudit(info)
  }

  private reportAudit({ game, table, size, issues }: AuditInfo): void {
    const kept = this.mayReport ? issues.filter(issue => auditLot(issue.extra ? 'layoutaudit2' : 'layoutaudit')) : []
    // The key has the rounded panel size and the sorted pairs but no pixels, so the same faults a
    // little larger are not reported twice. The test for an empty list comes first, as auditOnce
    // would record a key for it.
    if (kept.length === 0 || !auditOnce(`${game}|${coarseSize(size)}|${kept.map(({ a, b }) => `${a}x${b}`).sort()}`))
      return
    slot('bugReport')?.(`layout check: ${game} ${table} ${sayAll(kept)}`)
  }

  /**
   * Names the first state in which measuring would mislead, or returns undefined when the table
   * can be judged.
   */
  private reasonToSkip(): string | undefined {
    const { panel, table, holders } = this.view
    const { unifiedWidth, lastPanelWidth, lastPanelHeight, keyboardSkip } = holders.cards
    const { width, height } = panel.getBoundingClientRect()
    if (!panel.isConnected) return 'panel not connected'
    if (table.playArea.classList.contains('introducing')) return 'introducing'
    if (!width || !height) return 'panel has no size'
    // The bounding rectangle includes transforms and offsetWidth does not, so a difference tells
    // that the panel is being scaled.
    if (Math.abs(width - panel.offsetWidth) > 2 || Math.min(width, height) < 250 || !unifiedWidth) {
      return `panel ${width}x${height} offset ${panel.offsetWidth}, card ${unifiedWidth}`
    }
    // The cards were sized for another panel width and have yet to follow. Without a recorded
    // width the check is passed over.
    if (lastPanelWidth && Math.abs(lastPanelWidth - width) > 2)
      return `sized for width ${lastPanelWidth}, panel ${width}`
    if (lastPanelHeight && Math.abs(lastPanelHeight - height) > 2)
      return `sized for height ${lastPanelHeight}, panel ${height}`
    return keyboardSkip ? 'keyboard' : undefined
  }

  private look(): Seen {
    const { game, table, panel, holders } = this.view
    const origin = panel.getBoundingClientRect()
    const local = (rect: Rect) => moved(rect, -origin.left, -origin.top)
    const groups = new Map<string, Rect[]>()
    const add = (name: string, elements: Iterable<HTMLElement | undefined>) => {
      // Items wholly outside the panel are dropped here; one that is partly inside stays, and can
      // be found cut by the edge.
      const rects = [...elements]
        .flatMap(element => restingRect(element) ?? [])
        .filter(rect => overlap(rect, origin) > 0)
      // A group without visible items is left out altogether, so the checks can take a missing
      // name as nothing to see.
      if (rects.length > 0 && !isPile(rects)) groups.set(name, rects.map(local))
    }
    const seen: Seen['holders'] = {}
    for (const position of POSITIONS) {
      const hand = holders.at(position)
      const player = game.seats.players[hand?.plno ?? -1]
      if (!hand || !player) continue
      add(`hand_${position}`, hand.cards)
      add(`nick_${position}`, [player.elnick])
      add(`avatar_${position}`, [player.elavatar])
      add(`arrow_${position}`, [player.elarrow])
      // The size is taken only for a nick that is seen and lies within the hand's holder;
      // otherwise it stays undefined and is not judged.
      const hasNick = groups.has(`nick_${position}`) && hand.holder.contains(player.elnick)
      seen[position] = {
        box: local(hand.holder.getBoundingClientRect()),
        plateHeight: seatBoxRect(player)?.height ?? 0,
        nickSize: hasNick ? Number.parseFloat(getComputedStyle(player.elnick).fontSize) : undefined,
      }
    }
    add(
      'trick',
      holders.cardMove.flatMap(place => place.cards),
    )
    add('pack', holders.pack.cards)
    add('contract', [game.areas.contractBlock])
    add('score', [game.areas.scoreBadge])
    add('compass', panel.querySelectorAll<HTMLElement>('ozu-compass'))
    // While clicked, the last trick is not measured, so it cannot count as covering the hand.
    add('lasttrick', holders.trickLast.matches('.clicked') ? [] : [holders.trickLast])
    add('bidbox', table.playArea.querySelectorAll<HTMLElement>('.bidbox'))
    const trickBox = shownRect(holders.trickBox)
    return {
      panel: { width: origin.width, height: origin.height },
      card: { width: holders.cards.unifiedWidth, height: holders.cards.unifiedHeight },
      deck: holders.cards.myDeck,
      players: table.maxPlayers,
      isDomino: table.isdomino,
      own: table.positionOf(game.view.getpov) ?? 'bottom',
      groups,
      trickBox: trickBox && local(trickBox),
      holders: seen,
    }
  }
}

const RAISED_BY = 10

/**
 * Where an element lies at rest, or undefined if it is unseen, has no size or is a card still
 * being animated.
 */
function restingRect(element: HTMLElement | undefined): Rect | undefined {
  if (!element || !isSeen(element)) return undefined
  if (element.matches('.solid_card') && (animate.pending(element) || element.getAnimations().length > 0))
    return undefined
  const rect = visibleRect(element)
  // The raised strip is cut from the top and the lower edge stays: a marked card from 500 to 590
  // counts as 510 to 590.
  const raised = element.matches(':is(.marked, [data-premove]):not([data-handpos=top])') ? RAISED_BY : 0
  return hasSize(rect) ? rectAt(rect.left, rect.top + raised, rect.width, rect.height - raised) : undefined
}

/**
 * Three or more items within a pixel of the first one's corner. As a hand they would have a step
 * near 0 and pass for squeezed.
 */
const isPile = ([first, ...others]: readonly Rect[]): boolean =>
  others.length >= 2 &&
  others.every(({ left, top }) => first && Math.max(Math.abs(left - first.left), Math.abs(top - first.top)) <= 1)

const sayAll = (issues: readonly Issue[]): string => issues.map(sayIssue).join('; ')

/** Whether this tab belongs to the sample that reports; drawn once. */
function auditLot(key: keyof typeof RATES): boolean {
  if (tabStored.get(key) === undefined) tabStored.set(key, Math.random() < RATES[key] ? '1' : '0')
  return tabStored.get(key) === '1'
}

function auditOnce(key: string): boolean {
  const sent = tabStored.get('layoutaudit_sent') ?? ''
  if (sent.split('\n').includes(key)) return false
  // Only the newest 4000 characters are kept, so the oldest keys drop out first and could then be
  // reported again.
  tabStored.set('layoutaudit_sent', `${sent}\n${key}`.slice(-4000))
  return true
}
