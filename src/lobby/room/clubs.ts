/*
 * Keeps a picture link for each club in which the user's role has a `c`. `show()` compares
 * `core.myTeamsMap` with the links in `shown`, adds what is new and removes what is gone, so it
 * can be called after any change. The size of the pictures follows the doors through the CSS
 * property `--clubsize`.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { toRoute } from '../../core/places/routes'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { setContent, setLabel } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { construct } from '../../runtime/kit/elements'
import { follow } from './door'

const SIZE = 256
const SMALLEST = 48
const MANY = 10

/** The user's clubs, as pictures that lead there. */
export class Clubs {
  readonly area = construct('.clubs.display_none')
  private readonly shown = new Map<string, HTMLElement>()

  constructor(
    private readonly doors: HTMLElement,
    private readonly open: (room: string) => void,
  ) {
    new ResizeObserver(() => this.fitToDoors()).observe(doors)
  }

  get isEmpty(): boolean {
    return this.shown.size === 0
  }

  show(): void {
    // A `c` after the `$` of a role does not count.
    const mine = [...core.myTeamsMap].filter(([, role]) => role.split('$')[0]?.includes('c')).map(([id]) => id)
    for (const id of mine) if (!this.shown.has(id)) this.add(id)
    for (const [id, element] of this.shown) {
      if (mine.includes(id)) continue
      log(`Removing disappeared club ${id}`)
      element.remove()
      // A Map may lose the entry being visited without upsetting the loop.
      this.shown.delete(id)
    }
    this.area.classList.toggle('highdensity', this.shown.size > MANY && !env.ZENTOLA && !env.OZVENA)
  }

  private add(id: string): void {
    const room = `team_${id}`
    const link = construct('a.grayhover', this.area)
    link.href = `/${toRoute(room)}`
    // Sorted by number whatever the order of adding; an id that is no number gets 0.
    link.style.order = String(Number(id) || 0)
    link.onclick = event => follow(event, () => this.open(room))
    // The part after the comma holds until a door's width has been measured.
    const stylesize = `var(--clubsize, max(${SMALLEST}px, 10vmin))`
    const options = { size: SIZE, classes: 'column', textonpicture: true, noinfo: true, nozoom: true }
    const club = User.setTeam(id)
    // Until its name has come, the link has no text.
    const coming = User.whenloaded(room)
    if (coming) setLabel(link, `{Club} ${id}`, 'aria-label')
    // The label goes when a name has come to replace it; without one it stays.
    void coming?.then(() => club?.getShowName && link.removeAttribute('aria-label'))
    setContent(link, fillPlayerHTML(club, { ...options, imgoptions: { stylesize } }))
    this.shown.set(id, link)
  }

  /** Clubs are half as wide as doors. */
  private fitToDoors(): void {
    const widths = Array.from(this.doors.children, door => (door as HTMLElement).offsetWidth)
    // A hidden door measures 0 and is passed over. If all are hidden, the former size remains.
    const width = widths.find(each => each > 0)
    // A door of 300 px gives 150; one of 80 would give 40 and is raised to 48.
    if (width) this.area.style.setProperty('--clubsize', `${Math.max(SMALLEST, Math.round(width / 2))}px`)
  }
}
