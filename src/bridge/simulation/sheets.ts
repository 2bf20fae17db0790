/*
 * Builds the markup of the conditions window and the faces of its buttons, without any state or
 * handlers. dialogBody() lays out one sheet for contracts, one for results and, for each side,
 * either a hand editor or range boxes. The dialog finds its parts by the names and data attributes
 * written here, shows one `data-sheet` at a time and reads fields back by `name` or `data-name`,
 * so these must match on both sides.
 */
import { type Markup, markup } from '../../base/markup'
import { SUITS } from '../../cards/deal/cards'
import { dblMark, strainSign } from '../../dds/task/results-view'
import { icon } from '../../runtime/icons'
import { suitSign } from '../elements/common'
import { suitsOf } from '../elements/hand-text'
import { type Conditions, countCards, getMinMax, type Params, SIDES } from './record'

const SIDE_ARROWS = '▲▶▼◀'
/**
 * In the order of 'NESW', like SIDE_ARROWS, since both are indexed by seat.
 */
const DECLARER_ARROWS = '↑→↓←'
const SUIT_COLOURS = ['#222', '#e03', '#f80', '#1D9E75']
const PICTURE_FROM = 6
/**
 * Counted in visible characters, for all four suits together.
 */
const LONGEST_SHAPE = 10

/** The dialog's body. `dealsOnly`: conditions for dealing, without all that belongs to a run. */
export function dialogBody(params: Params, dealsOnly: boolean): Markup {
  // Parts for runs are hidden, not left out: the dialog looks some of them up in both modes and
  // relies on finding them.
  const forRuns = dealsOnly && 'hidden'
  // The order matters: the dialog takes a button's position in the cross as its seat.
  const sides = SIDES.map(
    side => markup`<button type="button" data-go="${side}" aria-label="${side.toUpperCase()}"></button>`,
  )
  return markup`<div class="sim">
    <div class="sim_head">
      <fieldset class="sim_contracts" data-go="contract" ${forRuns}><legend>{Contract}</legend>
        <span class="sim_chips"></span>
        <button type="button" data-do="add" data-help="sim.addcontract">${icon('add')}{Add}</button></fieldset>
      <div class="sim_cross" data-help="sim.sides">${sides}
        <ozu-compass data-name="vul" data-editable="1" data-help="sim.vul" data-value="${params.vul}" title="{Vulnerable}"></ozu-compass></div>
    </div>
    <div class="sim_sheets">
      ${contractSheet(params)}
      <div class="sim_results" data-sheet="results"></div>
      ${SIDES.map(side => (params[side] ? handSheet(side, params) : conditionSheets(side, params, dealsOnly)))}
    </div>
    <div class="sim_foot">
      <button type="button" class="default" data-do="main" data-help="sim.start"></button>
      <button type="button" data-go="results" data-help="sim.results" ${forRuns}>{Results}</button>
      <button type="button" class="control" data-do="share" data-help="sim.share" aria-label="{Share}" ${forRuns}>${icon('share')}</button>
    </div>
    <div hidden><button type="button" data-do="runners"></button></div>
  </div>`
}

/**
 * The blank first option stands for no condition and is dropped on collecting. A stored value that
 * is not among the options selects nothing.
 */
function select(name: string, params: Params, options: readonly (readonly [value: string, text: string])[]): Markup {
  const option = ([value, text]: readonly [string, string]) =>
    markup`<option value="${value}" ${value === params[name] && 'selected'}>${text}</option>`
  return markup`<select name="${name}">${option(['', ''])}${options.map(option)}</select>`
}

/**
 * "4-" is the loose form of "at least 4", hence the text 4+. The name has no .min or .max, so the
 * value passes through collecting unchanged. A ticked box is stored as true, which arrives here as
 * the text 'true'.
 */
const contractSheet = (params: Params): Markup => markup`<div class="column" data-sheet="contract">
  <div class="sim_slam">
    <label><input type="checkbox" name="controls" ${params.controls === 'true' && 'checked'}>{Sim_allcontrols}</label>
    <label class="sim_aces"><span>{Sim_aces} (6) <span class="sim_slamtrump"></span></span>${select('aces', params, [
      ['4-', '4+'],
      ['5-', '5+'],
      ['6', '6'],
    ])}</label></div>
  <fieldset class="sim_picker" hidden><legend>{Sim_addcontract}</legend>
    <ozu-biddingbox data-selectside="yes" data-arrows></ozu-biddingbox></fieldset></div>`

/**
 * The editor has no form field; its hand is read from `data-value` under `data-name`.
 */
const handSheet = (side: string, params: Params): Markup =>
  markup`<div data-sheet="${side}"><ozu-handeditor data-name="${side}" data-value="${params[side]}" data-placeholder="{Sim_selecthand}"></ozu-handeditor></div>`

/**
 * Makes the "<name>.min" and "<name>.max" boxes that are joined again on collecting. The pair of
 * numbers gives the highest entry that each box takes, not the bounds of one range.
 */
function rangeBoxes(name: string, params: Params, [lowest, highest]: readonly [number, number], title: string): Markup {
  const [min, max] = getMinMax(params[name])
  const box = (end: string, value: string, limit: number, word: string) =>
    markup`<input type="number" inputmode="numeric" name="${name}.${end}" min="0" max="${limit}" value="${value}" placeholder="${word}" aria-label="${title} ${word}">`
  // For suit lengths a lower bound of 0 is shown as blank. Nothing is lost: a blank with an upper
  // 4 is collected as "0-4" again.
  const least = min === '0' && !name.endsWith('hcp') ? '' : min
  return markup`${box('min', least, lowest, '{sim_from}')}${box('max', max, highest, '{sim_to}')}`
}

function conditionSheets(side: string, params: Params, dealsOnly: boolean): Markup {
  const suitLine = (suit: string, index: number) => {
    // Only in a window for runs does the suit sign lead to the suit's own sheet.
    const label = dealsOnly
      ? markup`<span class="sim_suit">${suitSign(suit)}</span>`
      : markup`<button type="button" class="sim_suit" data-go="${side}_${suit}">${suitSign(suit)}${icon('right')}</button>`
    return markup`${label}${rangeBoxes(`${side}.${suit}`, params, [13, 13], '♠♥♦♣'.charAt(index))}`
  }
  const shape = select(`${side}.distribution`, params, [
    ['bal', '{sim_balanced}'],
    ['unbal', '{sim_unbalanced}'],
  ])
  // The suit sheets are built in both modes, so a value such as "n.s_aces" is collected even where
  // no button leads to its sheet.
  return markup`<div class="sim_conditions" data-sheet="${side}">
    <label><span>{Distribution}</span>${shape}</label>
    <span>{Sim_hcp}</span>${rangeBoxes(`${side}.hcp`, params, [35, 40], '{Sim_hcp}')}
    ${[...SUITS].map(suitLine)}</div>${[...SUITS].map(suit => suitSheet(side, suit, params))}`
}

function suitSheet(side: string, suit: string, params: Params): Markup {
  const name = `${side}.${suit}`
  const sign = suitSign(suit)
  // Each count serves as both value and text.
  const counts = ['5', '4-5', '4'].map(count => [count, count] as const)
  return markup`<div class="column" data-sheet="${side}_${suit}"><b>{Sim_optionsfor} ${side.toUpperCase()}:${sign}</b>
    <label><span>${sign}{Sim_aces} (5)</span>${select(`${name}_aces`, params, counts)}</label>
    <label><input type="checkbox" name="${name}_control" disabled><span>${sign} {Sim_control}</span></label>
    <label><input type="checkbox" name="${name}_stopper" disabled><span>${sign} {Sim_stopper}</span></label></div>`
}

/** "4sEX" as 4♠x. */
export const contractText = (code: string): Markup =>
  markup`${code.charAt(0)}${strainSign(code.charAt(1))}${dblMark(code.slice(3).length)}`

/**
 * `data-code` carries the whole code, modifier included: removing compares it in full, while
 * shaking matches its first three characters. Any X after those makes the chip doubled.
 */
export const contractButton = (code: string): Markup =>
  markup`<span class="sim_chip ${code.length > 3 && 'doubled'}" data-code="${code}">
    <button type="button" data-do="double" title="{Sim_double}">${DECLARER_ARROWS.charAt('NESW'.indexOf(code.charAt(2)))} ${contractText(code)}</button>
    <button type="button" data-do="remove" aria-label="{Sim_removecontract}">×</button></span>`

/** A hand at a glance: honours by their letters, the rest as crosses. */
function handSVG(hand: string): Markup {
  // The index of a suit sets both its colour and its line, with baselines at 11, 22, 33 and 44 in
  // a picture 48 high.
  const lines = suitsOf(hand).map((ranks, suit) => {
    // More than five cards are squeezed into a width of 44, which with the offset of 2 stays
    // inside the 48; shorter suits keep their natural width.
    const squeeze = ranks.length > 5 && markup`textLength="44" lengthAdjust="spacingAndGlyphs"`
    // "AKT92" is drawn as "AKxxx".
    return markup`<text x="2" y="${11 + suit * 11}" fill="${SUIT_COLOURS[suit]}" ${squeeze}>${ranks.replace(/[^AKQJ]/g, 'x')}</text>`
  })
  return markup`<svg width="48" height="48" viewBox="0 0 48 48" aria-hidden="true">${lines}</svg>`
}

function summary(side: string, conditions: Conditions): string {
  const of = (field: string) => conditions[`${side}.${field}`]
  const shape = [...SUITS].map((suit, index) => (of(suit) ? `${'♠♥♦♣'[index]}\uFE0E${of(suit)}` : '')).join('')
  // The invisible selectors are not counted. "♠5+♥4-5" has 7 characters and is shown; with "♦2-3"
  // it has 11 and becomes "**".
  const isLong = shape.replaceAll('\uFE0E', '').length > LONGEST_SHAPE
  // Fields without a value leave no stray spaces, and no conditions at all give an empty text.
  return [of('hcp'), of('distribution'), isLong ? '**' : shape].filter(Boolean).join(' ')
}

/** What a side's button tells of its hand or its conditions. `picked`: the contract of a lead problem as it was chosen. */
export function sideFace(seat: number, conditions: Conditions, contracts: readonly string[], picked?: Markup): Markup {
  const side = SIDES[seat]!
  const hand = conditions[side]
  // A fixed hand goes before everything else. Below six cards, as with ".k" or the "-" of an empty
  // hand, an anchor stands for it.
  if (hand) return countCards(hand) >= PICTURE_FROM ? handSVG(String(hand)) : markup`⚓`
  const text = summary(side, conditions)
  // The contract of a lead problem and the conditions share the button; either is enough to
  // replace the arrow.
  if (picked || text) return markup`<small>${picked} ${text}</small>`
  const [only = ''] = contracts
  // Only a sole contract is shown at its declarer: "4sN" alone puts 4♠ on North's button, while
  // with two contracts the sides keep their arrows.
  const declares = contracts.length === 1 && only.charAt(2).toLowerCase() === side
  return declares ? markup`<span>${contractText(only)}</span>` : markup`${SIDE_ARROWS.charAt(seat)}\uFE0E`
}
