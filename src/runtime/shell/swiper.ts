import { Sheets } from './sheets'

let made: Sheets | undefined

/** The page stack of the client; made on first use, when the page stands. */
export const swiper = (): Sheets => (made ??= new Sheets())
