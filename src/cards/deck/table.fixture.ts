import { vi } from 'vitest'
import { systemClock } from '../../base/clock'
import { Scope } from '../../base/scope'
import { construct } from '../../runtime/kit/construct'
import { cssInject } from '../../runtime/styles'
import '../../styles/_tokens.css'
import '../../styles/_common.css'
import '../../styles/_deck.css'
import { isMoving } from './card'
import type { CardHost } from './host'

export type FakeTable = { -readonly [K in keyof CardHost]: CardHost[K] }

/** The holders wait for their sheet; here its rules come by import, and the sheet only has to have "arrived". */
export function pretendSheet(): void {
  void cssInject('cards')
  const link = document.querySelector<HTMLLinkElement>('link[href*="cards.css"]')
  link?.dispatchEvent(new Event('load'))
  if (link) link.onerror = null
}

/** A bridge table of 1000 by 700 on the page, with the viewer at seat 0 below. `scope.end()` takes it away. */
export function fakeTable(given: Partial<CardHost> = {}): FakeTable {
  pretendSheet()
  const area = construct('.playarea', document.body)
  area.style.cssText = 'position:fixed;left:1px;top:1px;width:1000px;height:700px'
  const scope = new Scope()
  scope.add(() => area.remove())
  return {
    scope,
    clock: systemClock,
    game: {},
    pack: undefined,
    allCardHolders: new Set(),
    hooks: {},
    playArea: area,
    playZone: area,
    topPanel: area,
    type: 'bridge',
    isbridge: true,
    ispref: false,
    isdomino: false,
    ispoker: false,
    iscards: true,
    isClosedHandsInvisible: false,
    suits: undefined,
    handCount: 13,
    newLayout: true,
    isPreview: false,
    gameState: 'cardplay',
    inprogress: true,
    trump: undefined,
    dealKey: '1',
    prefdummy: undefined,
    maxPlayers: 4,
    seatCount: 4,
    myPlace: 0,
    isPlayer: true,
    canOperate: false,
    noNames: false,
    sideStat: undefined,
    positionOf: () => undefined,
    setAttr: () => false,
    addResizeListener() {},
    holdersIdle() {},
    ...given,
  }
}

/** Waits until every holder has placed its cards and they have arrived. */
export const settled = (table: CardHost): Promise<unknown> =>
  vi.waitUntil(
    () =>
      ![...table.allCardHolders].some(holder => holder.layoutPending) &&
      ![...(table.pack?.allSet ?? [])].some(isMoving),
    { interval: 20 },
  )
