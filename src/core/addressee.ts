import { type Clock, systemClock } from '../base/clock'
import type { End } from '../base/scope'
import { slot } from '../base/slots'

/** Whom a typed line goes to: a person, "team_12", "game_31", "room_9" or "friends". */
export interface Recipient {
  recipient: string
  title?: string | undefined
  /** "private", "team", "table", "room" or "friends". */
  kind?: string | undefined
  /** The one chat that an input is bound to. */
  key?: string | undefined
}

interface Kept {
  choice: Recipient | undefined
  at: string | undefined
  begun: Recipient | undefined
}

/** What is typed so soon after a text was erased is the same text, written anew. */
const ANEW_MS = 2000

const isOne = (to: Recipient | undefined) => to?.kind === 'private'
const isAssistant = (to: Recipient) => slot('assistant')?.().uid === to.recipient
const isSame = (one: Recipient | undefined, other: Recipient | undefined) => one?.recipient === other?.recipient

/**
 * Whom the user believes they write to. Only a press that means it may call `choose`; what merely shows people, rooms or
 * cards never turns a line to anybody.
 *
 * What nobody has chosen is a default, and one that was written to counts as chosen. A person is written to wherever the
 * user goes; a group, the place and the assistant only where they were chosen.
 */
export class Addressee {
  /** Whose chat is in view: "room_9", "game_31". */
  private place: Recipient | undefined
  /** To whom lines go there by default, where that is not the place itself. */
  private usual: Recipient | undefined
  private person: Recipient | undefined
  /** By place. */
  private readonly chosen = new Map<string | undefined, Recipient>()
  /** For whom the text in the input was begun, or the one that was erased a moment ago. */
  private begun: Recipient | undefined
  private hasText = false
  private stopWaiting: End | undefined
  private readonly listeners = new Set<() => void>()
  /** Takes a line out of the input that was not delivered and has only come back there. */
  putBack: End = () => {}

  constructor(private readonly clock: Clock = systemClock) {}

  get current(): Recipient | undefined {
    return this.begun ?? this.next
  }

  /** Whom a new text would be for. */
  get next(): Recipient | undefined {
    const to = this.choice ?? this.usual
    return !to || isSame(to, this.place) ? this.place : to
  }

  /** Missing while a new text would go to a default. */
  get choice(): Recipient | undefined {
    return this.person ?? this.chosen.get(this.place?.recipient)
  }

  /** The user talks to somebody else in private: nothing that is for these comes under the cursor by itself. */
  isAwayFrom(others: Recipient | undefined): boolean {
    return isOne(this.current) && !isSame(others, this.current)
  }

  /** The user writes to others than these by now, or will with the next text. */
  isPast(to: Recipient): boolean {
    return [this.current, this.next].some(each => each && !isSame(each, to))
  }

  onChange(listener: () => void): End {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** The chat of another place is in view. `usual` is whom the user writes to there unless they say otherwise. */
  enter(place: Recipient | undefined, usual?: Recipient): void {
    this.place = place
    this.usual = usual
    this.changed()
  }

  /**
   * The user turns to somebody, or to the place in view. A text that was begun goes along only if the press was at its
   * own line (`withText`), or gives to one person what was for many.
   */
  choose(to: Recipient | undefined = this.place, { withText = false } = {}): void {
    if (to && !isSame(to, this.begun)) this.putBack()
    if (!to || (!withText && this.isHeld(to))) return
    this.person = isOne(to) && !isAssistant(to) ? to : undefined
    if (!this.person) this.chosen.set(this.place?.recipient, to)
    if (!isSame(to, this.begun)) this.begun = this.hasText ? to : undefined
    this.changed()
  }

  /** Ends a private talk, unless the user only erases a letter too many. Tells whether there was one. */
  endTalk(): boolean {
    if (this.begun || !isOne(this.choice)) return false
    if (this.person) this.person = undefined
    else this.chosen.delete(this.place?.recipient)
    this.changed()
    return true
  }

  /** The input has a text, or none any more. `byHand`: the user has erased it. */
  write(hasText: boolean, byHand = false): void {
    if (hasText === this.hasText) return
    this.hasText = hasText
    this.stopWaiting?.()
    if (hasText) this.begun ??= this.next
    else if (byHand) this.stopWaiting = this.clock.after(ANEW_MS, () => this.letGo())
    else this.begun = undefined
    this.changed()
  }

  /** What is put into the input is for them. */
  begin(to: Recipient | undefined): void {
    this.begun = to
    this.changed()
  }

  /** The text is on its way. */
  sent(): void {
    const { next } = this
    if (next && !next.key && !this.choice && isSame(next, this.current)) this.chosen.set(this.place?.recipient, next)
    this.hasText = false
    this.letGo()
  }

  /** A press on the empty table is meant for its chat, if that is in view. */
  chooseTable(table: string): void {
    if (table === this.place?.recipient) this.choose()
  }

  /** The user plays on at the table: groups that they only looked at give way to it, in a new game the assistant too. */
  playOn(table: string, isNewGame = false): void {
    const to = this.chosen.get(table)
    if (!to || (isOne(to) && !isNewGame)) return
    this.chosen.delete(table)
    this.changed()
  }

  /** The next game comes by itself, perhaps as the user is about to write to others: only the assistant gives way. */
  gameEnded(table: string): void {
    if (isOne(this.chosen.get(table))) this.playOn(table, true)
  }

  /** These cannot be written to any more. */
  leave(isLeft: (recipient: string) => boolean): void {
    if (this.person && isLeft(this.person.recipient)) this.person = undefined
    for (const [place, { recipient }] of this.chosen) if (isLeft(recipient)) this.chosen.delete(place)
    this.changed()
  }

  /** Somebody else sits here now. */
  reset(): void {
    this.person = undefined
    this.chosen.clear()
    this.letGo()
  }

  /** What a reload must not lose: `at` names the place of a choice that holds only there. */
  get kept(): Kept {
    return {
      choice: this.choice,
      at: this.person ? undefined : this.place?.recipient,
      begun: this.hasText ? this.begun : undefined,
    }
  }

  restore({ choice, at, begun }: Kept): void {
    if (choice && at) this.chosen.set(at, choice)
    else if (isOne(choice)) this.person = choice
    this.begin(begun)
  }

  private isHeld(to: Recipient): boolean {
    return this.hasText && !isSame(to, this.begun) && (!isOne(to) || isOne(this.begun))
  }

  private letGo(): void {
    this.stopWaiting?.()
    this.begun = undefined
    this.changed()
  }

  private changed(): void {
    if (this.begun && this.isPast(this.begun)) this.putBack()
    for (const listener of this.listeners) listener()
  }
}

/** Whom the line under the panel's chat is for. */
export const addressee = new Addressee()
