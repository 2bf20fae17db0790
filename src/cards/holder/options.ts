import type { Cardholder } from './cardholder'

export type SortType = 'suit' | 'range' | 'poker' | (string & {})

/** How a holder behaves. The holder keeps a copy as `options`, and always reads the latest value there. */
export interface HolderOptions {
  holder?: HTMLElement | undefined
  /** The seat that the holder belongs to. */
  plno?: number | undefined
  /** The element's class is "cardholder_<className>" instead of "cardholder". */
  className?: string | undefined
  classes?: string | undefined
  /** "full" sorts only while `maxVisible` cards are shown; "none" stacks the cards by their place in the list. */
  sort?: 'always' | 'full' | 'none' | undefined
  sortType?: SortType | undefined
  /** Always one row a suit. */
  multiline?: boolean | undefined
  /** One row a suit at a side seat. */
  resizeIfSide?: boolean | undefined
  narrowScale?: number | undefined
  /** Pixels between the suits; true is 15 % of a card's width. */
  suitsplit?: number | boolean | undefined
  /** "holder": as tall as the element; "half": half of its parent. Without a scale the cards shrink to fit. */
  scale?: number | 'holder' | 'half' | undefined
  /** The width of a line in cards. */
  capacity?: number | undefined
  align?: 'l' | 'c' | 'r' | undefined
  /** Empty spots stay in the list, and dropped cards fill them. */
  keepSpot?: boolean | undefined
  group?: string | undefined
  /** The base of the cards' z-index. */
  zAdd?: number | undefined
  /** The holder shows elements of its own, from this family of the pack. */
  prefix?: string | undefined
  cardsParent?: HTMLElement | undefined
  maxVisible?: number | undefined
  /** The step between cards in percent of a card's width, or of the element's. */
  stepPercent?: number | undefined
  stepPercentParent?: number | undefined
  /** The least step in card widths. */
  mincardstep?: number | undefined
  nooverlap?: boolean | undefined
  noclip?: boolean | undefined
  /** A fixed number of rows. */
  lines?: number | undefined
  /** Shows the backs instead of the holder's element. */
  closedHolder?: HTMLElement | undefined
  waituntilready?: boolean | undefined
  /** The holder never sizes its element. */
  noresize?: boolean | undefined
  covered?: 'left' | 'right' | undefined
  onchange?: ((holder: Cardholder) => void) | undefined
}

/** How cards are taken in. */
export interface TakeOptions {
  pos?: number | 'fillspot' | undefined
  /** The place in the stack, for holders that do not sort. */
  z?: number | undefined
  /** The flight waits for its turn in the table's chain; a number above 1 is its group. */
  move?: boolean | number | undefined
  /** Cards of other holders are left alone. */
  onlyInvisible?: boolean | undefined
}
