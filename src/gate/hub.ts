import { Gate } from './gate'

declare module '../base/slots' {
  interface Slots {
    /** Starts the gate's connection; does its work once. */
    gateConnect(): void
    /** Shows what a reply of the game service asks for: notices, windows, jumps. */
    showResponse(reply: Readonly<Record<string, unknown>>): void
  }
}

export interface ShowOptions {
  /** The caller shows the reply itself. */
  quiet?: boolean
}

const coming = (): never => {
  throw new Error('gate: being built')
}

/** The gate with what this application adds: it connects on first use and knows the game service's commands. */
export class GameGate extends Gate {
  /**
   * A command of the table or lobby in the user's name: "type=sit item=game_31". It is never lost and never done twice.
   * `automatic` commands are sent by the client itself. Gives the reply, {ok: false, error} when it failed,
   * false when nobody is signed in.
   */
  play(_command: string, _automatic?: boolean, _options?: ShowOptions): Promise<unknown> {
    return coming()
  }

  /** A command to the service's `verb` ("DO" unless given). Gives the reply, null when it failed. */
  do(_command: string, _verb?: string, _options?: ShowOptions): Promise<unknown> {
    return coming()
  }

  /** A record of the signed-in user's public topic; all of them without a name. */
  getMy(_record?: string): unknown {
    return coming()
  }
}

/** The one gate of the page. */
export const wsGate = new GameGate()

/** Resolves when the gate is online, or after `limitMs` in any case. */
export function gateReady(_limitMs = 12_000): Promise<void> {
  return coming()
}

/** Resolves with the gate once `startHub` has run. */
export const gateLoaded: Promise<GameGate> = new Promise(() => {})

/** Called once by `boot/`: copies the user's records into the session and turns the gate's troubles into reports. */
export function startHub(): void {
  coming()
}
