/*
 * Keeps the badges of one avatar, made from a table of markup functions. A call to set makes the
 * badge if need be, fills in a text, and then shows or hides it; later calls for that name reuse
 * the same element.
 */
import { type Markup, markup } from '../../base/markup'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { html, makeVisible } from '../../runtime/kit/elements'
import { robotIconUrl } from '../../runtime/pictures/addresses'

/**
 * Functions, so that markup, icons and the robot's address are worked out only for a badge that is
 * made.
 */
const BADGES = {
  seatman: () => markup`<div class="seatman display_none">${icon('person')}</div>`,
  presence: () => markup`<div class="play_presence display_none"></div>`,
  disconnected: () => markup`<div class="play_offline display_none" title="{Nonetwork}"></div>`,
  robot: () => markup`<img class="play_robot display_none" src="${robotIconUrl()}" alt="{Robot}">`,
  nochat: () =>
    markup`<div class="nochat display_none" role="img" title="{Nochat}" aria-label="{Nochat}">${icon('chat')}</div>`,
  media: () => markup`<div class="play_media display_none"></div>`,
  reward: () => markup`<div class="play_reward display_none"></div>`,
} satisfies Record<string, () => Markup>

/** The small marks on a seat's face; each is made when it first shows. */
export class Badges {
  private readonly made: Partial<Record<keyof typeof BADGES, HTMLElement>> = {}

  constructor(private readonly avatar: HTMLElement) {}

  /** A text becomes the badge's content. Gives the badge while it shows. */
  set(name: keyof typeof BADGES, shown: boolean | string | undefined): HTMLElement | undefined {
    // Hiding a badge that was never made creates nothing.
    const badge = shown ? (this.made[name] ??= html(BADGES[name](), this.avatar)!) : this.made[name]
    if (!badge) return undefined
    // An empty string hides the badge like false does, and its old content stays; true shows it
    // with the content it has.
    if (shown && typeof shown === 'string') setContent(badge, shown)
    void makeVisible(badge, shown)
    return shown ? badge : undefined
  }
}
