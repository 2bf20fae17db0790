import type { Clock } from '../../base/clock'
import type { Scope } from '../../base/scope'
import type { LaidOutGame } from '../../runtime/layout/table'
import type { Draginfo } from '../../table/drag/draginfo'
import type { Cardholder } from '../holder/cardholder'
import type { Pack } from './pack'

export type SeatPosition = 'top' | 'bottom' | 'left' | 'right'
export type Orientation = 'central' | 'side'

/** How many hands or avatars are shown above and below (`center`), and left and right (`side`). */
export interface SideCounts {
  center: number
  side: number
  total: number
}

/** What the pack and the holders ask of the kind module that lays the table out. All of it is optional. */
export interface CardHooks {
  readonly hiddenFirstFrame?: boolean | undefined
  readonly sideBoxMax?: number | undefined
  readonly sideReserve?: number | undefined
  /** Side hands slide when their height changes. */
  readonly smoothSide?: boolean | undefined
  /** A fresh hand comes up card after card, within some seconds after `dealAt`. */
  readonly dealWave?: boolean | undefined
  readonly dealAt?: number | undefined
  readonly dominoBackScale?: number | undefined
  readonly dominoSideBackScale?: number | undefined
  readonly dominoBoneW?: number | undefined
  checkCompact?(): void
  checkTrickBox?(): void
  scheduleAudit?(): void
  reportLayoutExtra?(text: string, kind: string): void
  handEdgeChanged?(holder: Cardholder): void
  sideShiftNow?(): void
}

/** A table as its cards see it. `cardHost(game)` gives it for a `Game`; tests use `fakeTable`. */
export interface CardHost {
  readonly scope: Scope
  readonly clock: Clock
  /** The game itself: what the layout monitor counts by, and the key of the table's animation chain. */
  readonly game: LaidOutGame
  /** Made by the first holder. */
  pack: Pack | undefined
  readonly allCardHolders: Set<Cardholder>
  /** The kind module sets this once, before it makes holders. */
  hooks: CardHooks

  readonly playArea: HTMLElement
  readonly playZone: HTMLElement
  /** The cards lie in it. */
  readonly topPanel: HTMLElement | undefined

  /** The game record's type: "bridge", "pref", "chio" … */
  readonly type: string
  readonly isbridge: boolean
  readonly ispref: boolean
  readonly isdomino: boolean
  readonly ispoker: boolean
  readonly iscards: boolean
  readonly isClosedHandsInvisible: boolean
  readonly suits: string | undefined
  readonly handCount: number | undefined
  /** At most one hand is to be seen, as in a problem. */
  readonly isonehandonly?: boolean
  readonly newLayout: boolean
  readonly isPreview: boolean
  readonly gameState: string | undefined
  readonly inprogress: boolean
  /** The strain letter of the contract. */
  readonly trump: string | undefined
  /** Changes with every deal. */
  readonly dealKey: string
  readonly prefdummy: number | undefined

  readonly maxPlayers: number
  readonly seatCount: number
  /** The viewer's seat, -1 without one. */
  readonly myPlace: number
  readonly isPlayer: boolean
  readonly canOperate: boolean
  readonly noNames: boolean
  readonly sideStat: SideCounts | undefined

  positionOf(seat: number): SeatPosition | undefined
  setAttr(name: string, value: boolean): unknown
  addResizeListener(listener: () => void): void
  /** Tells the table's watcher "cardholderidle". */
  holdersIdle(): void
  /** The table's drag input, once it has been loaded. */
  readonly dragInfo?: Draginfo | undefined
}
