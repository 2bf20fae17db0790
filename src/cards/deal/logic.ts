/** The deal model in one module, as it is loaded by name. */
export { Auction } from './auction'
export { Cardlayout } from './cardlayout'
export { makeplno } from './cards'
export { Cardset } from './cardset'
export { Contract } from './contract'
export { Trick } from './trick'
