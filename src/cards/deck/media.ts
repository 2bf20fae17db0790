import { media } from '../../base/read-env'

let fine: MediaQueryList | undefined

/** A mouse or a pen: cards may lie closer than a finger needs them. */
export const pointerFine = (): boolean => (fine ??= matchMedia('(pointer: fine)')).matches

/** A phone held upright. */
export const isNarrow = (): boolean => media('mediaNarrow').matches
