import { asWritten, type Markup, markup } from '../../base/markup'
import { suitSign } from '../elements/common'
import type { ProtocolGroup, scoreboardOf } from './record'

const ARROWS: Readonly<Record<string, string>> = { S: '↓', W: '←', N: '↑', E: '→', NS: '↕', SN: '↕', EW: '↔', WE: '↔' }
const SHORT_TRICKS = new Map([
  ['+1', '+'],
  ['-1', '-'],
])

export const numformat = (value: number | undefined): string =>
  value === undefined ? '' : `${value > 0 ? '+' : ''}${value}`

/** Whole per cent; with `icons` a top and a bottom are signs. */
export function mpformat(value: number | undefined, icons = false): Markup | string {
  if (value === undefined) return ''
  if (icons && (value === 100 || value === 0)) return value ? '🟢' : '🔴'
  return markup`${Math.floor(value)}<small>%</small>`
}

/** Above what a result is good, and below what it is bad. */
function resultTone(value: number | undefined, isPercent: boolean): 'good' | 'bad' | 'even' {
  const [good, bad] = isPercent ? [55, 40] : [0, 0]
  if (value !== undefined && value > good) return 'good'
  return value !== undefined && value < bad ? 'bad' : 'even'
}

/** Suits in the theme's colours: their emoji are black on black in the dark. */
function contractCell(contract: string): Markup {
  if (/^pass$/i.test(contract)) return markup`{pass}`
  const sign = (part: string) =>
    /^[SHDC]$/.test(part) ? suitSign(part.toLowerCase()) : part === 'X' ? '❌' : asWritten(part)
  return markup`<span class="dealtext">${contract.split(/([SHDCX])/).map(sign)}</span>`
}

/** The results of a board, one row for each score. */
export function groupsTable(groups: readonly ProtocolGroup[], isPercent: boolean, selected?: string): Markup {
  const rows = groups.map(({ first, declarers, count }) => {
    const cells = [
      count > 1 && markup`<small>${count}x</small>`,
      ARROWS[declarers],
      contractCell(first.pureContract),
      asWritten(first.tricks),
      numformat(first.score),
      isPercent ? mpformat(first.mscore) : numformat(first.mscore),
    ]
    return markup`<button type="button" class="control${first.hash === selected && ' selected'}" data-protocolhash="${first.hash}">${cells.map(
      cell => markup`<span>${cell}</span>`,
    )}</button>`
  })
  return markup`<div class="eventsheet">${rows}</div>`
}

/** A pair's results over all boards; a row closes its window with "row" and its index. */
export function scoreboardTable(rows: ReturnType<typeof scoreboardOf>['rows'], isPercent: boolean): Markup {
  const lines = rows.map(({ board, protocol: { pureContract, tricks }, score, result }, index) => {
    const cells = [
      markup`<small>${board.no}</small>`,
      '',
      contractCell(pureContract),
      asWritten(SHORT_TRICKS.get(tricks) ?? tricks),
      numformat(score),
    ]
    return markup`<button type="button" class="control" data-closeselect="row${index}">${cells.map(
      cell => markup`<span>${cell}</span>`,
    )}<span data-tone="${resultTone(result, isPercent)}">${isPercent ? mpformat(result, true) : numformat(result)}</span></button>`
  })
  return markup`<div class="eventsheet">${lines}</div>`
}
