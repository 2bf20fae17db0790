declare module 'pokersolver' {
  export interface Hand {
    /** "Two Pair" */
    name: string
  }
  const solver: {
    Hand: {
      /** Cards are written "Ad", "Tc". */
      solve(cards: readonly string[]): Hand
      winners(hands: readonly Hand[]): Hand[]
    }
  }
  export default solver
}
