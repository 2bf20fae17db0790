/** What the page kit asks of upper floors. Whoever answers fills the slot; until then the control does nothing. */
declare module '../base/slots' {
  interface Slots {
    /** The HTTP API; undefined stands for every failure. An element is the target of the reply's page actions. */
    API(path: string, fields?: object, mode?: 'internal' | Element | FormData): Promise<{ ok?: unknown } | undefined>
    signout(): Promise<void>
    /** Follows an address inside the client; without one, page and address bar are made to agree. */
    navigate(address?: string): unknown
    /** A step back in what the client shows; false when there is none. */
    goBackInCore(): boolean
    /** Opens a hint's window; false when it was shown before. */
    showHint(id: string, once: true): boolean
    callBugReport(): void
  }
}

export type {}
