/*
 * Builds the pieces of markup that make up a view of one deal: the rows of results, the summary of
 * one result, the table of tricks with open cards and the par line. The functions keep no state
 * and touch no page. Scores come in as North-South's, and each function turns them, and the seat
 * labels, towards the `pov` of its viewer. Clicks are not handled here: the markup only carries
 * the classes and the `data-row` by which the owner finds its way back.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import { SUITS, seatLetter } from '../../cards/deal/cards'
import { numberOf } from '../../gate/read'
import { formatNumber } from '../../lang/region'
import { againstContract, prettyContract } from '../brief'
import { suitSign } from './common'
import {
  matchScoreOf,
  type Protocol,
  type ProtocolRow,
  rating,
  readParContracts,
  scoreOf,
  seenFrom,
  tricksText,
  type Viewer,
} from './protocol-list'
import { bottomSeat, type SeatName, seatIndex, seatsFromLeft, sideLabel } from './seats'

/** Tricks with all cards open, by "<strain>_<seat>": `nt_s`, `h_e`. */
export type DoubleDummy = Readonly<Record<string, number | undefined>>

export interface Par {
  score?: number | string | undefined
  contracts?: string | readonly string[] | undefined
}

/**
 * The fewest tricks that make a contract: six and one for the lowest level.
 */
const LEAST_CONTRACT = 7

const declarerLabel = (declarer: SeatName, { pov }: Viewer): Markup => sideLabel(seatIndex(declarer), bottomSeat(pov))

/** "+3" or "55.5%"; only the viewer's own result is coloured. */
function matchScore(protocol: Protocol, viewer: Viewer, isMine: boolean): Markup | undefined {
  const value = matchScoreOf(protocol, viewer)
  if (value === undefined) return undefined
  // Parts the whole from a last sign with one digit, whatever decimal sign the region has: "55.5"
  // gives "55" and ".5", while "55" has no tenth.
  const [, whole, tenth] = /^(.+?)(\D\d)?$/.exec(formatNumber(value, { maximumFractionDigits: 1 })) ?? []
  const text =
    viewer.scoring === 'mp'
      ? markup`${whole}${tenth && markup`<small>${tenth}</small>`}%`
      : `${value > 0 ? '+' : ''}${formatNumber(value)}`
  // The value is already turned to the viewer, so the rating tells what is good for him and not
  // for North-South.
  return markup`<span${isMine && markup` data-rating="${rating(value, viewer.scoring)}"`}>${text}</span>`
}

const opponents = ({ teams }: Protocol): string => (teams ?? []).filter(Boolean).join(' vs ')

function whoPlayed({ protocol, members, isMine }: ProtocolRow): Markup {
  if (isMine) return markup`<span class="dv_mine" title="{Myresult}">●</span>`
  if (members.length > 1) {
    return markup`<span title="${asWritten(members.map(opponents).filter(Boolean).join('\n'))}">×${members.length}</span>`
  }
  // The list runs by seat from North, so the third entry is South and East is skipped.
  const [north, , south] = protocol.names ?? protocol.players ?? []
  const text = asWritten(protocol.teams ? opponents(protocol) : [north, south].filter(Boolean).join(' – '))
  return markup`<span class="dv_names" title="${text}">${text}</span>`
}

/**
 * `index` must be the row's place in the list that the owner keeps, because a click reads it back
 * from `data-row`.
 */
export function protocolRow(row: ProtocolRow, index: number, viewer: Viewer): Markup {
  const { protocol, isMine } = row
  // A missing score still gets its span, so each row has the same six cells.
  const cells = [
    whoPlayed(row),
    prettyContract(protocol.contract),
    declarerLabel(protocol.declarer, viewer),
    asWritten(tricksText(protocol)),
    scoreOf(protocol, viewer),
    matchScore(protocol, viewer, isMine),
  ]
  return markup`<div class="dv_row${isMine && ' mine'}" data-row="${index}">${cells.map(cell => markup`<span>${cell}</span>`)}</div>`
}

/** Who played what and with which result, in a few short lines. */
export function summary(protocol: Protocol, viewer: Viewer, isMine: boolean): Markup {
  const teams = [protocol.nsname || protocol.teams?.[0], protocol.ewname || protocol.teams?.[1]]
  // Both names or none: a single one would not tell which side it belongs to.
  const names = teams.every(Boolean) ? teams.map(name => asWritten(name ?? '')) : []
  // A seat digit may stand before the code: the level is the last digit then.
  const level = /([1-7])\D*$/.exec(protocol.contract ?? '')?.[1]
  // A contract without a digit, such as a passed deal, gets no result; "s4*" gives level 4,
  // against which the tricks are counted.
  const result = level ? againstContract(tricksText(protocol), Number(level)) : ''
  const lines = [
    markup`<b>${prettyContract(protocol.contract)} ${declarerLabel(protocol.declarer, viewer)} ${asWritten(result)}</b>`,
    scoreOf(protocol, viewer),
    matchScore(protocol, viewer, isMine),
  ]
  return markup`${names.map(name => markup`<div class="dv_team" title="${name}">${name}</div>`)}${lines.map(
    line => line !== undefined && markup`<div>${line}</div>`,
  )}`
}

export function doubleDummyTable(tricks: DoubleDummy, { pov }: Viewer, showsAll: boolean): Markup {
  const viewer = bottomSeat(pov)
  const rows = seatsFromLeft(viewer).map(seat => {
    // The strains must run in the same order as the heads below: no trumps, then `SUITS`.
    const cells = ['nt', ...SUITS].map(strain => {
      const count = tricks[`${strain}_${seatLetter(seat).toLowerCase()}`]
      // Unless all are wanted, a count of 6 leaves its cell empty and 7 is written. The cell
      // itself stays, or the later strains would slip to the left.
      return markup`<td>${count !== undefined && (showsAll || count >= LEAST_CONTRACT) && count}</td>`
    })
    return markup`<tr><th>${sideLabel(seat, viewer)}</th>${cells}</tr>`
  })
  const heads = [markup`<td></td>`, ...['NT', ...[...SUITS].map(suitSign)].map(head => markup`<th>${head}</th>`)]
  return markup`<table class="dv_dd${showsAll && ' all'}" title="{Minimax}"><tr>${heads}</tr>${rows}</table>`
}

export function parLine({ score, contracts }: Par, viewer: Viewer): Markup | undefined {
  const entries = readParContracts(contracts).map((entry, index) => {
    const text =
      typeof entry === 'string'
        ? asWritten(entry)
        : markup`${prettyContract(entry.contract)}${declarerLabel(entry.declarer, viewer)}${entry.result}`
    // The first contract follows the score after a colon, the others after a comma.
    return markup`${index > 0 ? ', ' : ': '}${text}`
  })
  if (score === undefined && entries.length === 0) return undefined
  const points = numberOf(score)
  // A par of 620 reads -620 for East. A score in which no number is found is written as it came.
  const own = points === undefined ? score : seenFrom(bottomSeat(viewer.pov), points)
  return markup`<div class="dv_par">{Parscore} ${own}${entries}</div>`
}
