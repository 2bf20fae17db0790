import type { Addressee, Recipient } from '../core/addressee'
import type { Page } from '../runtime/shell/page'
import type { Shell } from '../runtime/shell/shell'
import type { OzuTabs } from '../runtime/tabs/tabs'
import type { PageChat } from './registration'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'custom/chat': unknown
  }
}

export interface ChatLine {
  text: string
  /** A line of the client itself. */
  system?: boolean
  readonly [field: string]: unknown
}

/** A line that tells how something goes on. */
export interface StatusLine {
  set(text: string): void
  remove(): void
}

export type TitleOf = (id: string) => string

/** The chat element. Its module may load later than the panel: until then it is an element without these. */
export interface PanelChat extends HTMLElement {
  /** Which lines of the channels are shown. */
  messageFilter?: ((line: ChatLine) => boolean) | undefined
  checkLines?(): void
  /** More recipients to choose from. */
  recipientOptions?: () => Recipient[]
  addChannel?(key: string, title?: string | (() => string)): void
  addPrivateChannel?(key: string, title?: string): void
  removeChannel?(key: string): void
  addGroupChannel?(pattern: string, titleOf: TitleOf): void
  removeGroupChannel?(pattern: string): void
  addressee?: Addressee
  receiveExternal?(line: ChatLine): void
  addStatus?(text: string): StatusLine
}

/** What the parts of the panel know of the whole. */
export interface PanelFrame {
  readonly shell: Shell
  readonly holder: HTMLElement
  readonly tabs: OzuTabs
  /** Missing while the client has no chat. */
  readonly chat: PanelChat
  /** The page in front. */
  readonly page: Page | undefined
  /** Whose chat the panel's is: the page in front, what stands behind a phone's tab, or the room. */
  readonly place: Page | undefined
  /** To whom lines go where the place names nobody. */
  readonly fallbackChat: PageChat | undefined
  /** The user's own group: what is written in a room is for them, unless the user says otherwise. */
  readonly usual: Recipient | undefined
  /** The panel stands beside the pages. */
  readonly visible: boolean
  /** The panel's lists and chat are pages behind the tab bar. */
  readonly isPhone: boolean
}

/** Names an element in the log: "div#rightpanel.sheet". */
export function desc(element: Element | null | undefined): string {
  if (!element) return 'null'
  const id = element.id && `#${element.id}`
  return element.localName + id + [...element.classList].map(name => `.${name}`).join('')
}
