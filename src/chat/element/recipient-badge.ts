/*
 * Keeps the recipient button, placeholder and heading of an input line in step with the addressee,
 * and offers a menu of other recipients. Drawing reads the state afresh, updates the elements,
 * announces a change on the bus and then waits for a name that may still be loading, which leads
 * to another draw. The remembered values of the last draw, the last announcement and the awaited
 * person keep these repeats from pulsing, firing or waiting twice. The menu changes nothing itself
 * but hands the choice to its caller.
 */
import { Bus } from '../../base/bus'
import { asWritten, type Markup, markup } from '../../base/markup'
import { phraseWith } from '../../base/text'
import type { Addressee, Recipient } from '../../core/addressee'
import { User } from '../../core/users/user'
import { session } from '../../gate/session'
import { localizePlain, setContent, setLabel } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { icon } from '../../runtime/icons'
import { prefersStillness } from '../../runtime/kit/elements'
import { assist } from '../assist/assist'
import type { InputLine } from '../view/input-line'
import { openMenu } from '../view/parts'
import { bareId, kindOf, recents } from './recipient'

declare module '../../base/bus' {
  interface BusEvents {
    /** A chat element writes to somebody else now; null: to nobody. */
    chat_recipientselected: { recipient: string; id: string; type: string; title: string; explicit: boolean } | null
  }
}

const SIZE = 24
const PUFF_MS = 300

/** Somebody may be chosen before the name has come. */
const named = (to: Recipient): Recipient => {
  // The kind has to be filled in first, because hasName looks at nothing else: a bare "team_12"
  // would otherwise keep its old title.
  const whole = { ...to, kind: kindOf(to) }
  return hasName(whole) ? { ...whole, title: User.set(to.recipient)?.getShowName || to.title } : whole
}

const hasName = ({ kind }: Recipient) => kind === 'private' || kind === 'team'

/** A person's name is no phrase. */
const titleOf = ({ kind, title = '' }: Recipient) => (kind === 'private' ? title : localizePlain(title))

const personPicture = (id: string) =>
  markup`<ozu-person data-id="${id}" data-size="${SIZE}" data-caption="none" data-noinfo="1"></ozu-person>`

/** Shows whom the input line writes to, and lets the user choose. */
export class RecipientBadge {
  /**
   * Starts as the signature that also stands for nobody, so a first draw without a recipient fires
   * no event.
   */
  private announced = ''
  /**
   * Undefined before the first draw and after a draw for nobody; the button does not pulse when a
   * recipient follows either.
   */
  private drawn: string | undefined
  /** The person whose name is awaited. */
  private awaited: string | undefined

  constructor(
    private readonly dataset: DOMStringMap,
    private readonly line: InputLine,
    private readonly addressee: Addressee,
  ) {}

  get current(): Recipient | undefined {
    const { current } = this.addressee
    return current && named(current)
  }

  draw(): void {
    const { line, current } = this
    const title = current ? titleOf(current) : ''
    const words = placeholderOf(current)
    setLabel(line.input, words, 'placeholder')
    line.input.dataset.addressee = current?.recipient ?? ''
    // Where there is one chat there is no mistaking it; two tables have one placeholder.
    const isTable = current?.kind === 'table' && title
    // An element bound to a key has a fixed recipient: its heading is left alone and the button is
    // disabled.
    if (!this.dataset.key) setContent(line.heading, isTable ? phraseWith('Messageto', title) : words)
    line.recipient.hidden = !title
    line.recipient.disabled = Boolean(this.dataset.key)
    line.recipient.title = title
    if (current && title) setContent(line.recipient, this.pictureOf(current))
    const isOther = this.drawn !== undefined && this.drawn !== current?.recipient
    if (isOther && !prefersStillness()) line.recipient.animate({ scale: [1, 1.25, 1] }, PUFF_MS)
    this.drawn = current?.recipient
    this.announce(current, title)
    if (current && hasName(current)) this.awaitName(current.recipient)
  }

  /** The place in view comes first. */
  openMenu(options: readonly Recipient[], choose: (recipient: Recipient | undefined) => void, event: MouseEvent): void {
    const { recipient, recipientkind, title } = this.dataset
    const ownTitle = recipientkind === 'table' ? ['{Table}', title].filter(Boolean).join(' · ') : title
    // Built without a kind, so titleOf localizes the title, which may contain '{Table}'.
    const own: Recipient | undefined = recipient ? { recipient, title: ownTitle } : undefined
    const all = [...(own ? [own] : []), ...options, ...recents.all().map(named)]
    // The first of several equal recipients wins, so the own place beats an option, and an option
    // beats a recent person.
    const entries = all
      .filter((each, at) => all.findIndex(other => other.recipient === each.recipient) === at)
      .map(each => {
        const name = asWritten(titleOf(each) || each.recipient)
        const picture = each.kind === 'private' && personPicture(each.recipient)
        const content = markup`${picture}${each.recipient === this.current?.recipient ? markup`<b>${name} ✓</b>` : name}`
        // The own place is recognized by identity, which holds because it went into the list
        // uncopied. Choosing it passes undefined, not a recipient.
        return { content, act: () => choose(each === own ? undefined : each) }
      })
    openMenu(this.line.recipient, entries, event)
  }

  private awaitName(id: string): void {
    // Without this check each draw would wait for the name again and its answer would cause the
    // next draw, without end.
    if (id === this.awaited) return
    this.awaited = id
    void User.whenloaded(id)?.then(() => this.draw())
  }

  private pictureOf({ recipient, kind }: Recipient): Markup {
    const club = kind === 'team' ? User.setTeam(bareId(recipient)) : undefined
    const { recipienticon } = this.dataset
    // The order decides: people and clubs show their own picture even where the element names an
    // icon for its place.
    if (kind === 'private') return personPicture(recipient)
    if (club) return fillPlayerHTML(club, { size: SIZE, notext: true, noinfo: true, nozoom: true })
    if (recipient === this.dataset.recipient && recipienticon)
      return markup`<img src="${recipienticon}" alt="" width="${SIZE}" height="${SIZE}">`
    return icon(kind === 'friends' ? 'users' : kind === 'table' ? 'cards' : 'home')
  }

  private announce(current: Recipient | undefined, title: string): void {
    const explicit = current !== undefined && this.addressee.choice?.recipient === current.recipient
    // The title is part of the signature, so a name that comes late is announced too: "17||true"
    // is followed by "17|Ann|true".
    const signature = current ? [current.recipient, title, explicit].join('|') : ''
    if (signature === this.announced) return
    this.announced = signature
    if (!current) {
      Bus.fire('chat_recipientselected', null)
      return
    }
    const { recipient, kind = '' } = current
    // Listeners get the kind 'team' as 'club', and an id without its prefix: "team_12" gives "12".
    const type = kind === 'team' ? 'club' : kind
    Bus.fire('chat_recipientselected', { recipient, id: bareId(recipient), type, title, explicit })
  }
}

function placeholderOf(current: Recipient | undefined): string {
  if (!session.uid) return '{Signintowrite}'
  if (!current) return '...'
  const { kind, recipient } = current
  const title = titleOf(current)
  if (kind === 'private' && assist.is(recipient)) {
    // "Ada Assistant" is asked as "Ada"; a title of nothing but "Assistant" would leave no name,
    // so it is used whole.
    const name = title.replace(/\bassistant\b/gi, '').replace(/\s+/g, ' ')
    return phraseWith('Chat_ask', name.trim() || title)
  }
  if (kind === 'private') return phraseWith('Privateto', title || recipient)
  if (kind === 'friends') return '{Messagetofriends}'
  return kind === 'table' || !title ? '{Message}' : phraseWith('Messageto', title)
}
