import { slot } from '../base/slots'
import type { User } from './users'

declare module '../base/slots' {
  interface Slots {
    /** Shows the fields of a record wherever the page is bound to them: updateOrigin('user_17', { showname: 'Anna' }). */
    updateOrigin(origin: string, record: Readonly<Record<string, unknown>>): void
    /** Draws the person's picture in an image. */
    setMagicUser(image: HTMLImageElement, user: User): void
  }
}

export const updateOrigin = (origin: string, record: Readonly<Record<string, unknown>>): void =>
  slot('updateOrigin')?.(origin, record)
