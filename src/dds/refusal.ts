/** How a solver answers what it cannot solve. */
export interface Failure {
  readonly error: number
  readonly message: string
}

/** A question that cannot be answered; the code is what callers tell the cases apart by. */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }

  get failure(): Failure {
    return { error: this.code, message: this.message }
  }
}
