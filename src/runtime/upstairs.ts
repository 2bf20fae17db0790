/** What the page kit asks of upper floors. Whoever answers fills the slot; until then the control does nothing. */
declare module '../base/slots' {
  interface Slots {
    /** The HTTP API; undefined stands for every failure. An element is the target of the reply's page actions. */
    API(path: string, fields?: object, mode?: 'internal' | Element | FormData): Promise<{ ok?: unknown } | undefined>
  }
}

export type {}
