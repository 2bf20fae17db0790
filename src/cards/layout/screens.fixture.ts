/*
 * Checks in a real browser that whole card tables stay readable and usable from 320x568 up to
 * 2560x1440. `testScreens` registers one test for each entry of `TABLES`; the test stores the
 * layout's switches, builds the table, stretches it over the window and takes that same table
 * through the sizes in turn. A size therefore starts from the layout that the one before it left.
 * Findings of the audit and of the card and button checks are collected as text and compared once
 * at the end.
 */
import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { stored } from '../../base/storage'
import { bridgeModules } from '../../bridge/modules'
import { defineModules } from '../../runtime/modules/loader'
import { DEAL, makeCards } from '../tricks/cards.fixture'
import { sayIssue } from './findings'

/**
 * Width first. Three sizes come both upright and on their side, so the table is turned as well as
 * enlarged.
 */
const SCREENS = [
  [320, 568],
  [568, 320],
  [390, 844],
  [844, 390],
  [768, 1024],
  [1024, 768],
  [1440, 900],
  [2560, 1440],
] as const

/**
 * Shared by the two bridge tables in play. They spread it first, so their own keys win, as
 * `contract` does for the dummy at the side.
 */
const BRIDGE = { contract: '2s4', tricks: '1,0,0,0', tricklast: '3d9,0d3,1dt,2d2', arrows: '2' }

/** The fullest moment of each game: the viewer's hand, the hands that lie open, and a trick. */
const TABLES = {
  'bridge, dummy opposite': {
    type: 'bridge',
    sides: 4,
    records: { ...BRIDGE, hands: `${DEAL[0]},13,${DEAL[2]},13`, cardmoves: '2h7,3h2,0h5,1h6' },
  },
  'bridge, dummy at the side': {
    type: 'bridge',
    sides: 4,
    records: { ...BRIDGE, contract: '1s4', hands: `13,13,${DEAL[2]},43.543.9876.765`, cardmoves: '2h7,3h2,0hj,1h6' },
  },
  'bridge, the viewer to call': {
    type: 'bridge',
    sides: 4,
    records: {
      state: 'bidding',
      hands: `13,13,${DEAL[2]},13`,
      bids: 'c1,pass,,',
      arrows: '2',
      bidbox: { type: 'bridge', plno: 2, first: 'd1', spec: 'pass' },
    },
  },
  'preferans, the viewer to call': {
    type: 'pref',
    sides: 3,
    records: {
      state: 'bidding',
      hands: '10,qj98.j.kqj.aq,10',
      arrows: '1',
      bidbox: { type: 'pref', subtype: 'final', plno: 1, first: 's6', last: 'n10', spec: 'pass' },
    },
  },
  'preferans with open whist': {
    type: 'pref',
    sides: 3,
    records: {
      hands: 'ak.akq7.a.kq,qj98.j.kqj.a,t7.t98.t98.jt',
      cardmoves: '1c8,2d7,0c7',
      tricks: '1,0,0',
      arrows: '1',
    },
  },
  'durak of three': {
    type: 'durak',
    sides: 3,
    records: {
      hands: '6,ak.q7.a6.9,6',
      pack: 'h6,14',
      battle: { except: 0, lines: ['s6s7c7c6', 's8s9c8'] },
      arrows: '1',
      move: { special: 'hvatit' },
    },
  },
  'durak of two': {
    type: 'durak',
    sides: 2,
    records: { hands: 'ak.q7.a6.9,6', pack: 'h6,14', battle: { except: 0, lines: ['s6s7c7', 's8s9'] }, arrows: '0' },
  },
}

/**
 * Each layout sets all four switches, so a result does not hang on a default. The keys are the
 * names that the test files pass in.
 */
const LAYOUTS = {
  newer: { newlayout: '1', layoutpass: '1', handplaces: '0', sidepanel: '1' },
  'newer with hand places': { newlayout: '1', layoutpass: '1', handplaces: '1', sidepanel: '0' },
  older: { newlayout: '0', layoutpass: '0', handplaces: '0', sidepanel: '0' },
}

/** Nothing lies on the card's index. */
function isReadable(card: HTMLElement): boolean {
  const { left, top, width } = card.getBoundingClientRect()
  // A card covered from the left is probed at three quarters of its width, others at a fifth: for
  // a card 60 wide at 100 that is 145 or 112.
  const x = left + width * (card.dataset.covered === 'left' ? 0.75 : 0.2)
  // The card itself must be the topmost element at that point. Outside the viewport
  // `elementFromPoint` gives null, so a card that has left the screen fails too, as does one
  // narrower than 20px.
  return width >= 20 && document.elementFromPoint(x, top + width * 0.25) === card
}

function lyingOn(card: HTMLElement): string {
  const { left, top, width } = card.getBoundingClientRect()
  // Cut to 120 characters to keep the fault message short; `nothing` stands for a point outside
  // the viewport.
  return document.elementFromPoint(left + width / 4, top + width / 4)?.outerHTML.slice(0, 120) ?? 'nothing'
}

/** All of the button is on the screen, and its middle takes a press. */
function isReachable(button: HTMLElement): boolean {
  const { left, top, right, bottom } = button.getBoundingClientRect()
  const isInside = left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight
  // `contains` also accepts an icon or a label inside the button as the thing that was hit, and is
  // false for null.
  return isInside && button.contains(document.elementFromPoint((left + right) / 2, (top + bottom) / 2))
}

/** Lays each game out on every screen. It takes long, so each layout has a file: they run side by side. */
export function testScreens(layout: keyof typeof LAYOUTS): void {
  const switches = LAYOUTS[layout]
  defineModules(bridgeModules)
  // The switches live in `localStorage` and would otherwise carry over into the next test.
  afterEach(() => localStorage.clear())

  test.each(Object.entries(TABLES))(`%s fits every screen in the ${layout} layout`, async (_, wish) => {
    // A low lot would bring the tab bar, which lies on a table that is stretched over the whole window.
    stored.set('testaudience', 'lot:45')
    // Stored ahead of `makeCards`, so that they are in place when the table is built.
    for (const [name, value] of Object.entries(switches)) stored.set(name as keyof typeof switches, value)
    const { cards, game, rest } = await makeCards(wish.type, wish.sides, { records: wish.records })
    // Fixed to the window, the table's parent follows each change of viewport below.
    Object.assign(game.holder.parentElement?.style ?? {}, {
      position: 'fixed',
      inset: '0',
      width: '100vw',
      height: '100vh',
    })
    // A function and not a list, so that the buttons are looked up afresh at each size.
    const buttons = () =>
      [...game.holder.querySelectorAll<HTMLElement>('.bidbox.visible button, .specialmove.visible')].filter(button =>
        button.checkVisibility(),
      )
    // These tables must show something to press. Without the wait, a list that is still empty
    // would pass the button check unnoticed.
    if ('bidbox' in wish.records || 'move' in wish.records) await expect.poll(buttons).not.toEqual([])
    const faults: string[] = []
    for (const [width, height] of SCREENS) {
      await page.viewport(width, height)
      // It ends only when a further pass has changed nothing.
      await rest()
      const { issues, size } = cards.audit.describe()
      // Issues marked `extra` do not fail the test.
      const found = issues.filter(issue => !issue.extra).map(sayIssue)
      // The table has to fill at least half of the window and not exceed it: at 1440 wide, 720 to
      // 1440 passes.
      if (size.width < width / 2 || size.width > width) found.push(`the table is ${size.width} wide`)
      // Holders that have a `prefix` option are left out of the reading check.
      for (const card of [...cards.table.allCardHolders].flatMap(holder =>
        holder.options.prefix ? [] : holder.cards,
      )) {
        if (!isReadable(card)) found.push(`${card.str} of ${card.owner?.id} cannot be read under ${lyingOn(card)}`)
      }
      for (const button of buttons()) if (!isReachable(button)) found.push(`"${button.textContent}" cannot be pressed`)
      faults.push(...found.map(text => `${width}x${height}: ${text}`))
    }
    // Comparing the whole list makes a failure show the faults of all sizes together, not just the
    // first.
    expect(faults).toEqual([])
  })
}
