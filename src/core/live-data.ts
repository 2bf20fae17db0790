import { slot } from '../base/slots'

declare module '../base/slots' {
  interface Slots {
    /** Shows the fields of a record wherever the page is bound to them: updateOrigin('user_17', { showname: 'Anna' }). */
    updateOrigin(origin: string, record: Readonly<Record<string, unknown>>): void
    /** Shows a value wherever the page names it. */
    setGlobalData(name: string, value: unknown): void
  }
}

export const updateOrigin = (origin: string, record: Readonly<Record<string, unknown>>): void =>
  slot('updateOrigin')?.(origin, record)

export const setGlobalData = (name: string, value: unknown): void => slot('setGlobalData')?.(name, value)
