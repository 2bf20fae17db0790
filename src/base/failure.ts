/** What was thrown, in words: the message of an error, anything else as text. */
export const messageOf = (failure: unknown): string => (failure instanceof Error ? failure.message : String(failure))
