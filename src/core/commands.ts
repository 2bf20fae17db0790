/** A reply of the game service; each command adds fields of its own. */
export interface Reply {
  ok?: unknown
  error?: string
  data?: unknown
  readonly [field: string]: unknown
}

/**
 * Sends a command line and shows what the reply asks for: sendCommand('type=friend id=17'). Null stands for every
 * failure. `verb` is another method of the service, or "internal" to keep errors from the user. `kobrCore.do`.
 */
export async function sendCommand(_command: string, _verb?: string): Promise<Reply | null> {
  throw new Error('commands: being built')
}

/** A command of the table or lobby, never lost and never done twice: sendPlay('type=sit item=game_31'). */
export async function sendPlay(
  _command: string,
  _automatic?: boolean,
  _options?: { quiet?: boolean },
): Promise<Reply | false> {
  throw new Error('commands: being built')
}

/** Carries out what a reply asks of the page, once for each reply record, and gives the reply back. */
export function showResponse<T>(_reply: T, _quiet?: boolean): T {
  throw new Error('commands: being built')
}
