import type { Sheets } from './sheets'

/** What the shell needs to know of a game table. The table floor's class has all of it and more. */
export interface TableOnPage {
  obsolete?: boolean
  isPlayer?: boolean
  isFounder?: boolean
  isTeacher?: boolean
  /** The table waits for the user: for a move, or for the answer to a question. */
  waitAction?: boolean
  /** Another player has asked the user something. They are called to it, but nothing holds them there. */
  isAsked?: boolean
  /** The user sits in a game with others that goes on. */
  isPlaying?: boolean
  /** The game has ended. */
  isOver?: boolean
  /** It has ended a moment ago, and the user still reads how. */
  isJustOver?: boolean
  /** The user goes, or has gone, of their own will; otherwise it ends by itself. */
  isLeft?: boolean
  /** Carries out what a control names in `data-gameaction`. */
  externalAction?(action: string, event: Event): void
  /** Adds what a bug report should tell of the table. */
  bugReportData?(form: FormData): void
}

/** A full-screen page of the client: the lobby, a table, a phone page of the side panel. */
export interface Page extends HTMLElement {
  gameObject?: TableOnPage | undefined
  classGame?: TableOnPage | undefined
  /** Where the count of other tables that wait stands while this page is in front. */
  notifierPlace?: HTMLElement
  /** Called when the page comes to the front (true) and when it leaves it (false). */
  onSwiperChange?(active: boolean, stack: Sheets): void
  /** The client goes elsewhere: a page that is only looked at may end. */
  onRelocate?(): void
}

export interface SwipeChange {
  page: Page | undefined
  prev: Page | undefined
}

declare global {
  interface WindowEventMap {
    swipechange: CustomEvent<SwipeChange>
  }
  interface HTMLElementEventMap {
    swipechange: CustomEvent<SwipeChange>
  }
}

export const isMyTable = ({ gameObject: table }: Page): boolean =>
  table !== undefined && !table.obsolete && Boolean(table.isPlayer || table.isFounder || table.isTeacher)

/** Another player asks the user something there, in an element marked with `data-asks`. */
export const asksUser = (page: Page): boolean =>
  [...page.querySelectorAll('[data-asks]')].some(question => question.checkVisibility())

export const isWaiting = (page: Page): boolean => page.gameObject?.waitAction === true

/** The user can do something at that table that others wait for. */
export const isCalling = (table: TableOnPage | undefined): boolean => !!table && !!(table.waitAction || table.isAsked)
