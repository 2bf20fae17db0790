/*
 * Carries a computed plan over to the page: sizes as CSS variables on the panel and play area,
 * then the side hands, the trick, the last trick and each seat's arrow and message. Styles and
 * data attributes pass through helpers that compare before they write, so repeating a pass with
 * the same plan is cheap. The previous plan serves only to keep the log to changes.
 */
import { log } from '../../base/log'
import type { Cards } from '../tricks/cards'
import type { Arrow } from './arrows'
import { isSide, type Measures, POSITIONS, type Position } from './measures'
import type { Plan } from './plan'

export type WrittenTable = Pick<Cards, 'game' | 'panel' | 'holders' | 'plates'>

/**
 * Rounds to whole pixels, 12.6 to "13px". Undefined becomes an empty string, which removes the
 * property when it is set, whereas 0 stays "0px".
 */
const px = (value: number | undefined): string => (value === undefined ? '' : `${Math.round(value)}px`)

/** Sets the styles that differ, so that a pass which changes nothing leaves the page's layout valid. */
export function setStyles(element: HTMLElement, styles: Readonly<Record<string, string>>): void {
  // Names are in stylesheet form, with hyphens, as custom properties need. An unset property reads
  // as an empty string, so removing it twice writes nothing.
  for (const [name, value] of Object.entries(styles)) {
    if (element.style.getPropertyValue(name) !== value) element.style.setProperty(name, value)
  }
}

export function setData(element: HTMLElement, data: Readonly<Record<string, string>>): void {
  for (const [name, value] of Object.entries(data)) if (element.dataset[name] !== value) element.dataset[name] = value
}

/** The one place where a pass changes the page. */
export function write(view: WrittenTable, measures: Measures, plan: Plan, last: Plan | undefined): void {
  const { game, panel } = view
  const { reserves, inner, fan, buttons } = plan
  // A reserve of 0 is removed rather than written, which lets a fallback in the stylesheet apply.
  // The inner edges keep their 0. Right and bottom are turned into distances from the far edge:
  // width 800 with inner right 700 gives 100px.
  setStyles(panel, {
    '--box-air': px(reserves.air || undefined),
    '--bottombox-height': px(reserves.bottom || undefined),
    '--topbox-height': px(reserves.top || undefined),
    '--sidebox-height': px(plan.sideReserve.height || undefined),
    '--tablewidth': px(measures.panel.width),
    '--innerheight': px(inner.height),
    '--innerleft': px(inner.left),
    '--innerright': px(measures.panel.width - inner.right),
    '--innertop': px(inner.top),
    '--bottomhand_height': px(measures.panel.height - inner.bottom),
  })
  setStyles(game.areas.playArea, {
    '--fan-width': px(fan.width || undefined),
    '--fan-width-top': px(fan.top || undefined),
  })
  setStyles(game.areas.centeredButtons, { bottom: px(buttons && measures.panel.height - buttons.bottom) })
  game.areas.centeredButtons.classList.toggle('abovehand', buttons !== undefined)
  setStyles(game.areas.elbigstate, { visibility: buttons?.hidesBanner ? 'hidden' : '' })
  writeSides(view, plan)
  writeTrick(view, plan)
  writeLastTrick(view, plan)
  for (const position of POSITIONS) writeSeat(view, plan, position)
  // Without a previous plan both notes are logged.
  if (plan.trick.note !== last?.trick.note) log(`trick box: ${plan.trick.note}`)
  if (plan.lastTrick.mode !== last?.lastTrick.mode) log(`last trick box: ${plan.lastTrick.mode}`)
}

function writeSides({ holders }: WrittenTable, { sides }: Plan): void {
  for (const hand of holders.cardHolder) {
    // Hands that are not at a side get shift 0, which takes back a shift from an earlier place.
    // For side hands a top, if planned, goes before the shift.
    const { top, shift = 0 } = isSide(hand.position) ? sides[hand.position] : {}
    if (top === undefined ? hand.setSideShift(shift) : hand.setSideTop(top)) {
      log(`side hand ${hand.position}: ${top === undefined ? `shift ${shift}` : `top ${top}`}px`)
    }
  }
}

function writeTrick({ holders }: WrittenTable, { trick }: Plan): void {
  setStyles(holders.trickBox, {
    width: px(trick.rect.width),
    height: px(trick.rect.height),
    translate: px(trick.shift || undefined),
    '--spread-x': px(trick.spread.x),
    '--spread-y': px(trick.spread.y),
  })
  holders.trickBox.classList.toggle('tight', trick.isTight)
  for (const place of holders.cardMove) {
    const coveredFrom = trick.covered === 'left' ? 'right' : 'left'
    // The option names the side that covers: when the left card lies under, the left place gets
    // "right" and the others get undefined.
    const covered = trick.covered && place.position === trick.covered ? coveredFrom : undefined
    // Places are told of a change only when the option really differs.
    if (place.options.covered === covered) continue
    place.options.covered = covered
    place.changed('covered')
  }
}

function writeLastTrick({ holders: { trickLast, lastMove } }: WrittenTable, { lastTrick }: Plan): void {
  const { room, under, isPair, isShown } = lastTrick
  setStyles(trickLast, {
    '--tricklast-max': px(room),
    '--tricklast-under-w': px(under?.w),
    '--tricklast-under-h': px(under?.h),
  })
  trickLast.classList.toggle('under', under !== undefined)
  trickLast.classList.toggle('pair', isPair)
  trickLast.classList.toggle('noroom', !isShown)
  for (const place of lastMove) setStyles(place.holder, { '--count': String(place.count) })
}

function writeSeat({ game, holders }: WrittenTable, plan: Plan, position: Position): void {
  // A position without a hand looks up index -1, finds no player and is skipped.
  const player = game.seats.players[holders.at(position)?.plno ?? -1]
  const arrow = plan.arrows[position]
  const message = plan.messages[position]
  if (player && arrow) writeArrow(player.elarrow, arrow, position)
  if (player && message) setStyles(player.elmsg, { left: px(message.x), top: px(message.y) })
}

function writeArrow(element: HTMLElement, { mode, rect }: Arrow, dir: Position): void {
  setData(element, { dir, mode })
  // Position goes through translate, so that moving an arrow does not by itself cause a new page
  // layout.
  setStyles(element, { width: px(rect.width), height: px(rect.height), translate: `${px(rect.left)} ${px(rect.top)}` })
}
