import type { Outcome, Records, Referee, Step, Told } from './referee'

/** One moment of an exhibition. The show stops at a scene with `pause` or `wait`, and at its last. */
export interface Scene {
  send?: readonly Told[]
  /** Records for all; they stand until a later scene sets them again. */
  set?: Records
  /** Records for single seats: `{ 2: { move: … } }`. */
  seats?: Readonly<Record<number, Records>>
  pause?: number
  /** Goes on after any move of this seat; `move` is the one that a robot makes. */
  wait?: { seat: number; move: string }
}

interface Options {
  quiet?: readonly string[]
  verbs?: readonly string[]
  outcome?: Outcome
}

/** A list of scenes as a referee; its state is the number of the scene on show. */
export function exhibition(scenes: readonly Scene[], { outcome, ...lists }: Options = {}): Referee<number> {
  const playFrom = (first: number): Step<number> => {
    const stop = scenes.findIndex((scene, at) => at >= first && (scene.pause !== undefined || scene.wait))
    const state = stop < 0 ? scenes.length - 1 : stop
    const played = scenes.slice(first, state + 1)
    const pause = stop < 0 ? undefined : scenes[stop]!.pause
    return {
      state: stop < 0 ? scenes.length : stop,
      events: played.flatMap(scene => scene.send ?? []),
      ...(pause !== undefined && { pause }),
    }
  }
  const isAwaited = (state: number, seat: number) => scenes[state]?.wait?.seat === seat
  return {
    ...lists,
    start: () => playFrom(0),
    legal: (state, seat) => (isAwaited(state, seat) ? [scenes[state]!.wait!.move] : []),
    allows: isAwaited,
    apply: state => playFrom(state + 1),
    resume: state => playFrom(state + 1),
    records: (state, seat) =>
      Object.assign(
        {},
        ...scenes.slice(0, state + 1).map(scene => (seat === undefined ? scene.set : scene.seats?.[seat])),
      ),
    outcome: () => outcome ?? { winners: [0] },
  }
}
