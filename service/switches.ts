/** What tests can make the service do wrong. Each holds until it is used up or set back. */
export class Switches {
  /** Reads and answers nothing; whatever connection was used meanwhile stays so. */
  silent = false
  /** Milliseconds between a `LOGIN` and its `AUTH`. */
  authDelay = 0
  /** The error with which every `LOGIN` is refused; empty: none is. */
  refuseLogin = ''
  private readonly absent = new Map<string, number>()
  private readonly replies = new Map<string, unknown[]>()

  /** Answers the next requests for the topic with `NOTFOUND`. */
  notFound(topic: string, times = 1): void {
    this.absent.set(topic, times)
  }

  /** Replies to the next commands of this type, one each: to play out what the client does with a reply. */
  reply(type: string, ...replies: unknown[]): void {
    this.replies.set(type, [...(this.replies.get(type) ?? []), ...replies])
  }

  takeNotFound(topic: string): boolean {
    const left = this.absent.get(topic) ?? 0
    if (left > 0) this.absent.set(topic, left - 1)
    return left > 0
  }

  takeReply(type: string): { reply: unknown } | undefined {
    const replies = this.replies.get(type)
    return replies && replies.length > 0 ? { reply: replies.shift() } : undefined
  }
}
